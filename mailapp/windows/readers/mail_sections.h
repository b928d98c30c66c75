// A long message may have been sent as several, which the mail base keeps as a set.
#pragma once

#include <optional>
#include <vector>

#include "items/message_item.h"

namespace mailapp {

// All sections of the item's set that the user may read, in their order, the item among them. Empty for a message that
// stands alone. None when the base can't be read.
std::optional<std::vector<items::MessageItem>> FindMailSections(const items::MessageItem& item);

}  // namespace mailapp
