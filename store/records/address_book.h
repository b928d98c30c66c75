// What the store needs of a user's address book: its mail lists, under which messages are listed.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include "store/names.h"

namespace message {
class MessageHeader;
}

namespace store {

class AddressBook {
 public:
  static constexpr std::uint16_t kEverybody = 0xFFFF;

  virtual ~AddressBook() = default;

  // The mail lists that a message belongs to by those that it names, and by the address that it was delivered to. Those
  // of everybody count, and those of this owner.
  [[nodiscard]] virtual std::optional<std::vector<std::uint32_t>> ExpandRecipients(const MessageHeader& header,
                                                                                   std::string_view address,
                                                                                   std::uint16_t box_value,
                                                                                   std::uint16_t owner) = 0;
  // No message is on that list any more.
  [[nodiscard]] virtual bool ReleaseMailList(std::uint32_t list) = 0;
};

}  // namespace store
