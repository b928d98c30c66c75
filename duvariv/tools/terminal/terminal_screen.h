// The 24 lines of an emulated terminal, with its cursor and modes. Rows and columns are counted from 1.
//
// Lines that scroll off the top, or that are cleared from the top, are copied into the history.
//
// A character in the last column takes the cursor to the next line at once. Programs that fill a VT100's line and then
// end it expect no empty line, though. So until FinishWrap, CR, LF and erasing still count for the line that was
// filled.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/tools/terminal/telnet_line_store.h"

namespace duvariv {

namespace attribute {
enum : std::uint8_t {
  kBold = 0x01,
  kUnderline = 0x02,
  kReverse = 0x04,
  kBlink = 0x08,
  kHidden = 0x10,
  kGraphic = 0x20
};
}

struct ScreenCell {
  char character = ' ';
  std::uint8_t attributes = 0;
  bool operator==(const ScreenCell&) const = default;
};

enum class LineSize { kNormal, kDoubleWidth, kDoubleTop, kDoubleBottom };

struct ScreenLine {
  std::vector<ScreenCell> cells;  // half as many on a line of double size
  LineSize size = LineSize::kNormal;
  bool is_dirty = false;  // It has text that the history lacks.

  // Without blanks at the end. Line-drawing characters become "+", "-" and "|".
  std::string Text() const;
};

struct TerminalModes {
  bool reverse = false, autowrap = true, insert = false, new_line = false, cursor_visible = true;
  bool application_keypad = false, application_cursor = false;
};

class TerminalScreen {
 public:
  static constexpr int kRows = 24, kNarrow = 40, kUsualColumns = 80, kWide = 132;
  static constexpr char kAsciiSet = 'B';
  enum class Extent { kToEnd, kFromStart, kWhole };

  explicit TerminalScreen(TelnetLineStore& history);

  const ScreenLine& Line(int row) const { return lines_[row - 1]; }
  std::string Text() const;  // with CR LF after each line
  int columns() const { return columns_; }
  int row() const { return cursor_.row + IsShownWrapped(); }
  int column() const { return IsShownWrapped() ? 1 : cursor_.column; }
  int RowInRegion() const { return row() - FirstRow() + 1; }

  void Reset();
  void SetColumns(int columns);  // It also clears the screen.
  void CopyToHistory(int last_row = kRows);

  // ---- Writing
  void PutCharacter(unsigned char character);
  void FinishWrap();
  void SetAttribute(std::uint8_t bit) { cursor_.attributes |= bit; }
  void ClearAttributes() { cursor_.attributes = 0; }
  void DesignateSet(int set, char final) { cursor_.sets[set] = final; }
  void ActivateSet(int set) { cursor_.active_set = set; }
  void SingleShift(int set) { single_shift_ = set; }
  void InsertNextCharacter() { inserts_once_ = true; }
  void SetLineSize(LineSize size);

  // ---- The cursor
  void MoveTo(int row, int column);  // within the region in origin mode
  void MoveBy(int rows, int columns);
  void CarriageReturn();
  void Index();
  void ReverseIndex();
  void Tab();
  void SetTabStop(bool on) { tab_stops_[cursor_.column] = on; }
  void ClearTabStops() { tab_stops_.reset(); }
  void SetRegion(int top, int bottom);
  void SetOriginMode(bool on);
  void SaveCursor() { saved_ = cursor_; }
  void RestoreCursor();

  // ---- Erasing and shifting
  void EraseInLine(Extent extent);
  void EraseInScreen(Extent extent);
  void DeleteCharacters(int count);
  void InsertLines(int count);
  void DeleteLines(int count);

  TerminalModes modes;

 private:
  struct Cursor {
    int row = 1, column = 1;
    bool origin_mode = false, is_wrapping = false;
    std::uint8_t attributes = 0;
    std::array<char, 4> sets{kAsciiSet, kAsciiSet, kAsciiSet, kAsciiSet};  // G0 to G3
    int active_set = 0;
  };

  ScreenLine& Current() { return lines_[cursor_.row - 1]; }
  int FirstRow() const { return cursor_.origin_mode ? top_ : 1; }
  int LastRow() const { return cursor_.origin_mode ? bottom_ : kRows; }
  bool IsInRegion() const { return cursor_.row >= top_ && cursor_.row <= bottom_; }
  bool IsShownWrapped() const { return cursor_.is_wrapping && cursor_.row != bottom_ && cursor_.row != kRows; }
  void KeepCursorOnLine();
  void Clear(ScreenLine& line) const;
  void ClearRows(int first, int last);
  void ScrollUp(int first_row, int count);
  void ScrollDown(int first_row, int count);

  TelnetLineStore& history_;
  std::array<ScreenLine, kRows> lines_;
  int columns_ = kUsualColumns;
  int top_ = 1, bottom_ = kRows;  // of the scrolling region
  Cursor cursor_, saved_;
  std::optional<int> single_shift_;
  bool inserts_once_ = false;
  std::bitset<kWide + 1> tab_stops_;
};

}  // namespace duvariv
