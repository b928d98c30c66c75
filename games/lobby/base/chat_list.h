// A list of what people say: the speaker at the left, and beside it the text, broken into rows. A long name has a row
// of its own.
#pragma once

#include <climits>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "outside/skin/controls/edit_box.h"
#include "outside/skin/controls/list_box.h"

namespace games {

// The marked-up pieces of a text, none wider than 250 pixels. The first ":)" and the first "8)" become pictures.
std::vector<std::string> WrapChatText(std::string_view text);

class ChatList : public CTSListBox {
 public:
  static constexpr int kRoomRows = 25, kAllRows = INT_MAX;
  enum class Speaker { kShown, kLeftOut };

  // Beyond so many rows the oldest go.
  explicit ChatList(int most_rows = kRoomRows);

  // The list follows its end unless the player has scrolled away from there.
  void AddChatLine(std::string_view speaker, std::string_view text, Speaker shown = Speaker::kShown);
  void Clear();
  const std::string& SpeakerAt(int row) const { return speakers_[row]; }

 private:
  const int most_rows_;
  std::deque<std::string> speakers_;  // one for each row
};

// The box in which a line is typed.
class ChatEntry : public CTSEditBox {
 public:
  ChatEntry();
  // Empties the box. A line of blanks stays there, and "" is returned.
  std::string TakeLine();
  void GiveBack(const std::string& line);  // for one that couldn't be sent, unless the player has begun the next
};

}  // namespace games
