// Names and filters, as clients send them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/letters.h"

namespace games::service {

// Who owns the official chat room, the club and the world game. No player can take this nickname.
constexpr std::string_view kServiceName = "TESSARIL";
// A filter's field that matches everything.
constexpr std::string_view kAnything = "*";

// The fields without their outer blanks. An empty text has none.
std::vector<std::string> SplitAtCommas(std::string_view text);
// 0 when the text is no number.
int IdOf(std::string_view text);

bool IsValidNickname(std::string_view nickname);
// The names of clubs and chat rooms may have accents. Clients write some of them in capitals.
inline bool IsSameName(std::string_view a, std::string_view b) { return CompareNoCase(a, b) == 0; }
struct LessName {
  using is_transparent = void;
  bool operator()(std::string_view a, std::string_view b) const { return CompareNoCase(a, b) < 0; }
};

// Whether it can name a club or a chat room. Commas would break filters, and braces the clients' lists.
bool IsValidName(std::string_view name);

}  // namespace games::service
