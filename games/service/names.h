// Names and filters, as clients send them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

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
// Whether it can name a club or a chat room. Commas would break filters, and braces the clients' lists.
bool IsValidName(std::string_view name);

}  // namespace games::service
