// Writes a telnet session's output into a LineStore: all of it without a terminal emulation, and otherwise the lines
// that leave the screen.
//
// A line shows what a printing terminal would have left of it. Saved or copied whole, it names the controls that it
// came with, such as "<BEL>".
#pragma once

#include <string>
#include <string_view>

#include "duvariv/shell/text/line_store.h"

namespace duvariv {

class TelnetLineStore {
 public:
  explicit TelnetLineStore(LineStore& lines) : lines_(lines) {}

  void Put(int event);
  void PutLine(std::string_view text);  // on a line of its own
  // Hands the unfinished line to the store.
  void Flush();
  void MarkEndOfSession();
  std::size_t column() const { return column_; }

 private:
  void PutCharacter(char character);
  void EndLine(std::string_view form, std::size_t next_column);

  LineStore& lines_;
  std::string shown_, form_;  // of the unfinished line
  std::size_t column_ = 0;
  bool is_changed_ = false;
};

}  // namespace duvariv
