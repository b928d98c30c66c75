// Finds where to resume in one group, on a server that is queried by article numbers.
#pragma once

#include <cstdint>
#include <string>

namespace duvariv {

struct GroupScan {
  enum class Position {
    kFresh,      // the user wants a number of old articles, too
    kConfirmed,  // the last known article still has its number
    kRenumbered,
    kUnknown,
  };

  std::uint32_t group = 0;
  std::string name;
  bool header_first = false;
  int own_back = 0;  // negative: never take more than that many
  Position position = Position::kUnknown;

  std::string known_id;  // of the last article that was seen
  std::uint32_t known_number = 0;
  std::uint32_t found_number = 0;  // The number that this article has now.

  std::uint32_t count = 0, first = 0, last = 0;  // as the server says

  // Takes what the server has under the known number.
  void NoteArticle(std::uint32_t number, std::string_view message_id);
  bool WasRenumbered() const { return position == Position::kRenumbered || (!known_id.empty() && known_number == 0); }
  // The first article to take, or 0 for none. `numbers_hold` says that no group of this server was renumbered, and
  // that at least one is known not to be.
  std::uint32_t FirstToTake(unsigned max_back, bool numbers_hold) const;
};

}  // namespace duvariv
