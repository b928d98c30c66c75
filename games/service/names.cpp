/*
 * Splits and checks the text that clients send.
 */
#include "games/service/names.h"

#include <algorithm>

#include "core/base/text.h"

namespace games::service {

std::vector<std::string> SplitAtCommas(std::string_view text) {
  std::vector<std::string> fields;
  // CutToken takes a field off the front of rest, so the loop ends once nothing is left.
  for (std::string rest(text); !rest.empty();) fields.emplace_back(core::Trim(core::CutToken(rest, ',')));
  return fields;
}

int IdOf(std::string_view text) { return int(core::ParseWholeNumber(text).value_or(0)); }

bool IsValidNickname(std::string_view nickname) {
  return !nickname.empty() && core::Trim(nickname) == nickname && std::ranges::all_of(nickname, [](char c) {
    // A letter is whatever has two different cases.
    return c == ' ' || core::IsDigit(c) || core::ToLower(c) != core::ToUpper(c);
  });
}

bool IsValidName(std::string_view name) {
  // The characters are compared unsigned, since accented letters can be negative as char and would
  // pass for control characters.
  return !core::Trim(name).empty() && name.find_first_of(",{}") == name.npos &&
         std::ranges::none_of(name, [](unsigned char c) { return c < ' '; });
}

}  // namespace games::service
