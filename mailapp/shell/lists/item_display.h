// The key of a row of a list. Row numbers change whenever a list does; the key finds the row again.
#pragma once

#include <cstddef>
#include <cstdint>

#include "core/base/time_value.h"

namespace mailapp {

struct ItemDisplay {
  std::uint32_t id = 0;  // of the message, article or newsgroup; 0 is no key

  // Only for mail.
  std::uint16_t recipient = 0;  // the number of the copy
  std::uint16_t delivery = 0;   // in the out tray, the row of one recipient, from 1
  core::TimeValue arrival, sent;

  explicit operator bool() const { return id != 0; }
  bool operator==(const ItemDisplay&) const = default;

  struct Hash {
    std::size_t operator()(const ItemDisplay& key) const {
      return key.id ^ std::size_t{key.recipient} << 32 ^ std::size_t{key.delivery} << 48;
    }
  };
};

}  // namespace mailapp
