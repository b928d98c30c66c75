// Takes attachments out of a stored message: it is stored again without them, with a line that tells of it.
#pragma once

#include "items/message_item.h"
#include "items/transfer/rewritten_text.h"

namespace items {

// The item then is the new one. Its message is 0 when there is none.
// `fragments` are the messages that make it up, none for the item's own.
[[nodiscard]] bool RemoveAttachments(MessageItem& item, const std::vector<RemovedPart>& removed,
                                     std::vector<std::uint32_t> fragments = {});

}  // namespace items
