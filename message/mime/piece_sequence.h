// Joins the pieces of a file that was cut into several sections of a message.
#pragma once

#include <vector>

#include "message/decode/attachment_decoder.h"

namespace message {

// For each file that can be completed the pieces it consists of, in their order; they are numbered as given. Of pieces
// that exist several times those are taken that agree with the file's checksum and size.
std::vector<std::vector<std::size_t>> FindPieceSequences(const std::vector<AttachmentDecoder::File>& files);

}  // namespace message
