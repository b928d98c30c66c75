// Turns text of other character sets into ISO 8859-1.
#pragma once

#include <string>
#include <string_view>

#include "message/names.h"

namespace message {

class CharsetConverter {
 public:
  struct Converted {
    std::string text;
    bool clean = true;  // the set is known, and every character was found
  };
  Converted Convert(std::string_view text, std::string_view charset, int target = 0);
};

}  // namespace message
