#include "duvariv/tools/terminal/terminal_screen.h"

#include <algorithm>
#include <utility>

#include "duvariv/tools/terminal/emulation.h"
#include "duvariv/tools/terminal/special_graphics.h"

namespace duvariv {
namespace {

constexpr char kDelete = '\x7f', kBritishSet = 'A';

bool IsGraphic(char character, char set) {
  if (character == kDelete) return true;
  if (set == kBritishSet) return character == '#';
  return (set == '0' || set == '2' || set == 'F') && character >= kFirstGraphic;
}

}  // namespace

std::string ScreenLine::Text() const {
  auto end = cells.end();
  while (end != cells.begin() && end[-1].character == ' ') --end;
  std::string text;
  for (auto cell = cells.begin(); cell != end; ++cell)
    text += cell->attributes & attribute::kGraphic ? GraphicOf(cell->character).plain : cell->character;
  return text;
}

TerminalScreen::TerminalScreen(TelnetLineStore& history) : history_(history) { Reset(); }

std::string TerminalScreen::Text() const {
  std::string text;
  for (const ScreenLine& line : lines_) text += line.Text() + "\r\n";
  return text;
}

void TerminalScreen::Reset() {
  modes = {};
  cursor_ = saved_ = {};
  single_shift_.reset();
  inserts_once_ = false;
  SetColumns(kUsualColumns);
}

void TerminalScreen::SetColumns(int columns) {
  columns_ = columns;
  EraseInScreen(Extent::kWhole);
  tab_stops_.reset();
  for (int column = 1; column <= kWide; column += kTabWidth) tab_stops_.set(column);
  SetRegion(1, kRows);
}

void TerminalScreen::CopyToHistory(int last_row) {
  for (int row = 0; row < last_row; ++row)
    if (std::exchange(lines_[row].is_dirty, false)) history_.PutLine(lines_[row].Text());
}

// ---- Writing

void TerminalScreen::PutCharacter(unsigned char character) {
  ScreenCell cell{std::max(static_cast<char>(character & kDelete), ' '), cursor_.attributes};
  if (IsGraphic(cell.character, cursor_.sets[std::exchange(single_shift_, std::nullopt).value_or(cursor_.active_set)]))
    cell.attributes |= attribute::kGraphic;
  if (cell.attributes & attribute::kHidden) cell.attributes = attribute::kHidden;

  FinishWrap();
  ScreenLine& line = Current();
  const auto place = line.cells.begin() + cursor_.column - 1;
  if (std::exchange(inserts_once_, false) || modes.insert) std::shift_right(place, line.cells.end(), 1);
  *place = cell;
  line.is_dirty |= cell != ScreenCell{};
  if (cursor_.column < std::ssize(line.cells))
    ++cursor_.column;
  else
    cursor_.is_wrapping = modes.autowrap;
}

void TerminalScreen::FinishWrap() {
  if (!cursor_.is_wrapping) return;
  CarriageReturn();
  Index();
}

void TerminalScreen::SetLineSize(LineSize size) {
  Current().size = size;
  Current().cells.resize(size == LineSize::kNormal ? columns_ : columns_ / 2);
  KeepCursorOnLine();
}

// ---- The cursor

void TerminalScreen::KeepCursorOnLine() { cursor_.column = std::clamp<int>(cursor_.column, 1, Current().cells.size()); }

void TerminalScreen::CarriageReturn() {
  cursor_.is_wrapping = false;
  cursor_.column = 1;
}

void TerminalScreen::MoveTo(int row, int column) {
  cursor_.is_wrapping = false;
  cursor_.row = std::clamp(FirstRow() + row - 1, FirstRow(), LastRow());
  cursor_.column = column;
  KeepCursorOnLine();
}

// A cursor outside the region is stopped only by the edge that it moves towards.
void TerminalScreen::MoveBy(int rows, int columns) {
  FinishWrap();
  const int first = cursor_.row >= top_ ? top_ : 1, last = cursor_.row <= bottom_ ? bottom_ : kRows;
  cursor_.row = std::clamp(cursor_.row + rows, first, last);
  cursor_.column += columns;
  KeepCursorOnLine();
}

void TerminalScreen::Index() {
  cursor_.is_wrapping = false;
  if (cursor_.row != bottom_) return MoveBy(1, 0);
  if (top_ == 1) CopyToHistory(1);
  ScrollUp(top_, 1);
}

void TerminalScreen::ReverseIndex() {
  FinishWrap();
  cursor_.row == top_ ? ScrollDown(top_, 1) : MoveBy(-1, 0);
}

void TerminalScreen::Tab() {
  FinishWrap();
  while (cursor_.column < std::ssize(Current().cells))
    if (tab_stops_[++cursor_.column]) return;
}

void TerminalScreen::SetRegion(int top, int bottom) {
  if (top < 1 || top >= bottom || bottom > kRows) return;
  top_ = top;
  bottom_ = bottom;
  MoveTo(1, 1);
}

void TerminalScreen::SetOriginMode(bool on) {
  cursor_.origin_mode = on;
  MoveTo(1, 1);
}

void TerminalScreen::RestoreCursor() {
  cursor_ = saved_;
  cursor_.row = std::clamp(cursor_.row, FirstRow(), LastRow());
  KeepCursorOnLine();
}

// ---- Erasing and shifting

void TerminalScreen::Clear(ScreenLine& line) const {
  line.cells.assign(columns_, {});
  line.size = LineSize::kNormal;
  line.is_dirty = false;
}

void TerminalScreen::ClearRows(int first, int last) {
  for (int row = first; row <= last; ++row) Clear(lines_[row - 1]);
}

void TerminalScreen::EraseInLine(Extent extent) {
  if (cursor_.is_wrapping && extent == Extent::kToEnd) return;
  std::vector<ScreenCell>& cells = Current().cells;
  const auto place = cells.begin() + cursor_.column - 1;
  std::fill(extent == Extent::kToEnd ? place : cells.begin(), extent == Extent::kFromStart ? place + 1 : cells.end(),
            ScreenCell{});
  if (std::ranges::count(cells, ScreenCell{}) == std::ssize(cells)) Current().is_dirty = false;
}

void TerminalScreen::EraseInScreen(Extent extent) {
  if (extent == Extent::kWhole || (extent == Extent::kToEnd && cursor_.row == 1 && cursor_.column == 1)) {
    CopyToHistory();
    return ClearRows(1, kRows);
  }
  if (extent == Extent::kFromStart) CopyToHistory(cursor_.row);
  EraseInLine(extent);
  extent == Extent::kToEnd ? ClearRows(cursor_.row + 1, kRows) : ClearRows(1, cursor_.row - 1);
}

void TerminalScreen::DeleteCharacters(int count) {
  std::vector<ScreenCell>& cells = Current().cells;
  const ScreenCell blank{' ', static_cast<std::uint8_t>(cells.back().attributes & ~attribute::kGraphic)};
  std::fill(std::shift_left(cells.begin() + cursor_.column - 1, cells.end(), count), cells.end(), blank);
}

void TerminalScreen::InsertLines(int count) {
  if (IsInRegion()) ScrollDown(cursor_.row, count);
}

void TerminalScreen::DeleteLines(int count) {
  if (IsInRegion()) ScrollUp(cursor_.row, count);
}

void TerminalScreen::ScrollUp(int first_row, int count) {
  count = std::min(count, bottom_ - first_row + 1);
  const auto first = lines_.begin() + first_row - 1;
  std::rotate(first, first + count, lines_.begin() + bottom_);
  ClearRows(bottom_ - count + 1, bottom_);
  KeepCursorOnLine();
}

void TerminalScreen::ScrollDown(int first_row, int count) {
  count = std::min(count, bottom_ - first_row + 1);
  const auto end = lines_.begin() + bottom_;
  std::rotate(lines_.begin() + first_row - 1, end - count, end);
  ClearRows(first_row, first_row + count - 1);
}

}  // namespace duvariv
