// Which chat rooms the chat area lists.
#pragma once

#include <string>

namespace games {

struct RoomFilter {
  enum class Kind { kAll, kOfficial, kPlayers };

  Kind kind = Kind::kAll;
  std::string name, moderator;  // empty: any

  // As the service reads it.
  std::string Key() const {
    const auto or_any = [](const std::string& text) { return text.empty() ? "*" : text; };
    const char* const letter = kind == Kind::kAll ? "*" : kind == Kind::kOfficial ? "P" : "T";
    return letter + ("," + or_any(name)) + "," + or_any(moderator);
  }
};

constexpr char kOfficialRoom = 'P';
constexpr int kLongestRoomName = 40;

}  // namespace games
