// What the store needs of the address book: the numbers of its addresses, under which messages are listed.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "store/namespace.h"

namespace message {
class MessageHeader;
}

namespace store {

class AddressBook {
 public:
  enum class Learn { kNobody, kRecipients };

  virtual ~AddressBook() = default;

  // Returns the numbers of all known addresses in a message's header. With Learn::kRecipients, recipients that aren't
  // known yet are added first.
  [[nodiscard]] virtual std::optional<std::vector<std::uint32_t>> ExpandRecipients(const MessageHeader& header,
                                                                                   Learn learn) = 0;
};

}  // namespace store
