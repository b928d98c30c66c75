// Finds what the mail base holds for a user or workgroup, which must be known before one is removed.
#pragma once

#include <optional>
#include <vector>

#include "store/mail/mail_base.h"

namespace store {

// Whether the seat owns a message, has one in a box, the out tray or its waste basket, or has begun one. It looks at
// every item.
[[nodiscard]] Found FindMailOfSeat(MailBase& base, std::uint16_t seat);

// The mail boxes of all users.
[[nodiscard]] std::optional<std::vector<MailBox>> ReadUserBoxes(MailBase& base);

}  // namespace store
