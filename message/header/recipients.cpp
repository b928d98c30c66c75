/*
 * Appends new addresses to a list of recipients, with one set of lower-case addresses guarding
 * against both duplicates and excluded ones.
 */
#include "message/header/recipients.h"

#include <unordered_set>
#include <utility>

#include "core/base/text.h"

namespace message {

bool MergeRecipients(Mailboxes& recipients, const Mailboxes& source, const Mailboxes& excluded,
                     const IsOwnAddress& is_own) {
  std::unordered_set<std::string> known;
  for (const Mailboxes* list : {&std::as_const(recipients), &excluded})
    for (const NamedAddress& mailbox : *list) known.insert(ToLower(mailbox.address));
  bool found_own = false;
  for (const NamedAddress& mailbox : source) {
    // Tested before the set, so an own address is reported even if it is already known or
    // excluded.
    if (is_own && is_own(SplitAddress(mailbox.address)))
      found_own = true;
    else if (known.insert(ToLower(mailbox.address)).second)
      recipients.push_back(mailbox);
  }
  return found_own;
}

}  // namespace message
