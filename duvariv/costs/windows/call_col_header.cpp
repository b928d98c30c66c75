/*
 * Draws the headings of the call list and turns a click on one into a sort order. The document's
 * ledger holds the sort key, its direction and the mode; the header asks for them when it needs
 * them and keeps no copy. Column positions go through the settings as a text, which is checked on
 * the way in.
 */
#include "duvariv/costs/windows/call_col_header.h"

#include <algorithm>
#include <array>
#include <optional>
#include <sstream>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/windows/call_columns.h"

namespace duvariv {
namespace {

constexpr int kFarthestLeft = 30000;
constexpr std::string_view kColumnsKey = "Columns";

// Written as {0,85,235}. Returns nothing unless there is one for each column, in ascending order.
std::optional<std::array<int, kCallColumnCount>> ParseLefts(const std::string& text) {
  std::array<int, kCallColumnCount> lefts;
  std::istringstream in(text);
  char mark;
  // The mark takes whatever character comes next, so braces and commas aren't checked. With a
  // number too few, the closing brace is taken as a mark and the next read fails.
  for (int& left : lefts) in >> mark >> left;
  // The stream is tested first, since after a failed read some numbers may be unset.
  if (!in || !std::ranges::is_sorted(lefts)) return std::nullopt;
  return lefts;
}

int ColumnOf(SortKey key) {
  // The time of day has no column of its own and shares that of the date.
  if (key == SortKey::kTimeOfDay) key = SortKey::kDate;
  return static_cast<int>(std::ranges::find(kCallColumns, key, &CallColumn::key) - kCallColumns);
}

}  // namespace

CallColHeader::CallColHeader(CallcostDoc& document, std::function<void()> on_moved)
    : ColumnBar(kCallColumnCount, {.scrolls = true, .buttons = true}),
      document_(document),
      on_moved_(std::move(on_moved)) {
  for (int i = 0; i < count(); ++i) column(i).left_aligned = kCallColumns[i].style != CellStyle::kRight;
}

void CallColHeader::LoadLayout(const ProfileStore& settings) {
  // The first column is moved to 0 and the others with it: a stored 10, 90 becomes 0, 80.
  const auto lefts = ParseLefts(settings.GetString(kCostSection, "", kColumnsKey));
  for (int i = 0; i < count(); ++i)
    column(i).left = lefts ? std::min((*lefts)[i] - lefts->front(), kFarthestLeft) : kCallColumns[i].usual_left;
}

void CallColHeader::SaveLayout(ProfileStore& settings) const {
  std::string lefts;
  for (int i = 0; i < count(); ++i) lefts += (i ? "," : "{") + std::to_string(GetListLeft(i));
  settings.SetString(kCostSection, "", kColumnsKey, lefts + "}");
}

int CallColHeader::CaptionWidth(std::string_view caption) const {
  const CClientDC dc(m_hWnd);
  SelectObject(dc, header_font());
  return GetTextExtent(dc, StripAmpersands(caption)).cx;
}

std::string CallColHeader::GetCaption(int column) const {
  return ShowsSummaries() && kCallColumns[column].key == SortKey::kState ? " " : ColumnBar::GetCaption(column);
}

unsigned CallColHeader::GetCaptionId(int column) const {
  const CallColumn& shown = kCallColumns[column];
  return ShowsSummaries() && shown.key == SortKey::kDate ? text::kDateHeading : shown.heading;
}

void CallColHeader::OnBarLButtonUp(UINT flags, POINT point) {
  // Kept before the base class handles the release, because OnColumnClick is told the column but
  // not the position.
  clicked_x_ = point.x;
  ColumnBar::OnBarLButtonUp(flags, point);
}

// In "Date & time", the word "time" sorts by the time of day. Summaries have a date in both of the first columns.
void CallColHeader::OnColumnClick(int column) {
  SortKey key = kCallColumns[column].key;
  if (ShowsSummaries()) {
    if (key == SortKey::kState) key = SortKey::kDate;
  } else if (key == SortKey::kDate) {
    const std::string caption = GetCaption(column);
    // A doubled ampersand is drawn as one, so this measures the caption up to and including it; a
    // click to the right of that means the time.
    const std::string date_part = caption.substr(0, caption.find('&')) + "&&";
    if (clicked_x_ > GetColumnLeft(column) + text_margin() + CaptionWidth(date_part)) key = SortKey::kTimeOfDay;
  }
  document_.ToggleSort(key);
}

void CallColHeader::DrawExtra(HDC dc) {
  constexpr int kRows = 4, kGap = 8;
  const CostSettings& settings = document_.ledger().settings();
  const int sorted = ColumnOf(settings.sort);
  const RECT cell = ToBarRect(GetColumnRect(sorted));
  const int offset = text_margin() + CaptionWidth(GetCaption(sorted)) + kGap;
  // A column too narrow to hold the triangle beside its caption gets none.
  if (offset + kRows >= Width(cell)) return;
  const int x = column(sorted).left_aligned ? cell.left + offset : cell.right - offset;
  const int top = cell.top + (Height(cell) - kRows) / 2;
  for (int row = 0; row < kRows; ++row) {
    // The rows are 1, 3, 5 and 7 pixels wide, with the point upwards; a reversed sort turns the
    // triangle over.
    const int half = settings.reverse ? kRows - 1 - row : row;
    FillSolidRect(dc, {x - half, top + row, x + half + 1, top + row + 1}, GetSysColor(COLOR_BTNTEXT));
  }
}

}  // namespace duvariv
