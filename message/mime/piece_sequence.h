// Joins the pieces of a file that was cut into several sections of a message.
#pragma once

#include <vector>

#include "message/decode/attachment_decoder.h"

namespace message {

// Returns, for each file that can be completed, the indexes in `files` of its pieces in order. Among duplicate pieces,
// those are chosen that match the file's checksum and size.
std::vector<std::vector<std::size_t>> FindPieceSequences(const std::vector<AttachmentDecoder::File>& files);

}  // namespace message
