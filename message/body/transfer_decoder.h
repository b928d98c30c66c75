// Turns what was encoded for transport back into bytes.
#pragma once

#include <string>
#include <string_view>

#include "message/names.h"

namespace message {

class Base64Decoder {
 public:
  std::string DecodeString(std::string_view text);
};

}  // namespace message
