// The forms of a word in capitals and small letters.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "platform/base/letters.h"

namespace outside {

constexpr bool IsCapital(char c) { return ::ToLower(c) != c; }
constexpr bool IsSmall(char c) { return ::ToUpper(c) != c; }
inline bool HasCapital(std::string_view word) { return std::ranges::any_of(word, IsCapital); }
inline bool HasSmall(std::string_view word) { return std::ranges::any_of(word, IsSmall); }

inline std::string InSmall(std::string_view word) {
  std::string small(word);
  for (char& c : small) c = ::ToLower(c);
  return small;
}

inline std::string InCapitals(std::string_view word) {
  std::string capitals(word);
  for (char& c : capitals) c = ::ToUpper(c);
  return capitals;
}

// The other letters stay as they are.
inline std::string Capitalised(std::string_view word) {
  std::string capitalised(word);
  if (!capitalised.empty()) capitalised[0] = ::ToUpper(capitalised[0]);
  return capitalised;
}

}  // namespace outside
