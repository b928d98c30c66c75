// Patterns as users type them: "*" for any text, "?" for any character.
#pragma once

#include <string>
#include <string_view>

#include "message/body/regexp.h"

namespace message {

struct Anchors {
  bool start = true, end = true;
};

// A "*" at either end takes that anchor away.
std::string WildcardToRegExp(std::string_view pattern, Anchors anchors = {});
std::string EscapeRegExp(std::string_view text);
inline std::string ExactRegExp(std::string_view text) { return "^" + EscapeRegExp(text) + "$"; }

}  // namespace message
