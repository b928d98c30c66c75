// What is known of a stored message that is a fragment of a longer one.
#pragma once

#include <set>
#include <vector>

#include "core/base/time_value.h"
#include "store/namespace.h"

namespace store {

struct FragmentCopy {
  std::uint32_t message = 0;
  std::uint16_t recipient = 0;  // 0 when the message has no such copy
  std::uint16_t number = 0;     // from 1; an introduction is 0
  bool is_last = false;
  bool is_put_away = false;  // A reader has taken it out of the in tray.
  std::uint32_t set = 0;
  std::uint32_t sender = 0;
  std::multiset<std::vector<std::uint16_t>> holders;  // those who have each copy of the mail message
  TimeValue sent, arrival;
};

}  // namespace store
