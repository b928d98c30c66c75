// What the store needs of a user's address book: its mail lists, under which messages are listed.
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
  static constexpr std::uint16_t kEverybody = 0xFFFF;

  virtual ~AddressBook() = default;

  // Returns the mail lists that a message belongs to, by the addresses in its header. Both shared lists and those of
  // `owner` count.
  [[nodiscard]] virtual std::optional<std::vector<std::uint32_t>> ExpandRecipients(const MessageHeader& header,
                                                                                   std::uint16_t owner) = 0;
};

}  // namespace store
