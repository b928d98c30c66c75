// Collects the people that a reply goes to.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "message/header/mailbox.h"

namespace message {

// Adds those of the source that are not there yet nor excluded, addresses compared without regard to case. The user's
// own addresses, if a test for them is given, are left out; the result tells whether there was one.
using IsOwnAddress = std::function<bool(const AddressParts&)>;
bool MergeRecipients(Mailboxes& recipients, const Mailboxes& source, const Mailboxes& excluded,
                     const IsOwnAddress& is_own = {});

}  // namespace message
