// Takes attachments out of a stored message: it is stored again without them, with a note in their place.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "items/message_item.h"
#include "items/transfer/rewritten_text.h"

namespace items {

// Afterwards `item` is the new item; its message number is 0 if there is none. `fragments` lists the messages that make
// up a joined message, and is empty for an ordinary one.
[[nodiscard]] bool RemoveAttachments(MessageItem& item, const std::vector<RemovedPart>& removed,
                                     std::vector<std::uint32_t> fragments = {});

// The header fields in which a stored message tells of this. Each is unlike all others.
std::vector<std::string> FindRemovals(std::span<const std::string> header_lines);

}  // namespace items
