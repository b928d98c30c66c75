// What became of a page, as the service counts it: "1,0,0,0,0".
#pragma once

#include <string>
#include <string_view>

namespace games {

constexpr int kLongestPage = 127;

struct PageStatus {
  int delivered = 0, offline = 0, in_game = 0, unsupported = 0;
  int not_disturbed = 0;  // In the answer to "Don't disturb me" it is the new state.

  static PageStatus Parse(std::string_view counts);
  // For the sender. A page that reached its one player needs no words.
  std::string Text(bool to_club) const;
};

}  // namespace games
