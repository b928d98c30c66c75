// When input comes.
#pragma once

#include <optional>

#include "platform/base/types.h"

namespace input {

DWORD EventTime();                    // what input is stamped with
DWORD LastKeyTime();                  // when a key was last pressed in one of the program's windows
std::optional<DWORD> LastTextTime();  // none if it was another key, such as a command

// While it lives, all input has the same time. Tests use it, so that two clicks are a double click, and keys are typed
// without a pause, however busy the machine is.
class OneMoment {
 public:
  OneMoment();
  OneMoment(const OneMoment&) = delete;
  ~OneMoment();
};

}  // namespace input
