// The time that mouse input is stamped with.
#pragma once

#include "platform/base/types.h"

namespace input {

DWORD MouseTime();

// While it lives, all mouse input has the same time. Tests use it, so that two clicks are a double click however busy
// the machine is.
class OneMoment {
 public:
  OneMoment();
  OneMoment(const OneMoment&) = delete;
  ~OneMoment();
};

}  // namespace input
