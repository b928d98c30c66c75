#include "duvariv/costs/windows/call_col_header.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "core/base/format.h"
#include "core/base/text.h"
#include "duvariv/costs/windows/call_texts.h"
#include "duvariv/costs/windows/strings.h"

namespace duvariv {
namespace {

using Lefts = std::array<int, kCallColumns>;

constexpr Lefts kUsualLefts{0, 85, 235, 340, 410, 475, 565};
constexpr int kFarthestLeft = 30000;
constexpr std::string_view kColumnsKey = "Columns";

}  // namespace

CallColHeader::CallColHeader(CallcostDoc& document, std::function<void()> on_moved)
    : ColumnBar(kCallColumns, {.scrolls = true, .buttons = true}), document_(document), on_moved_(std::move(on_moved)) {
  for (const SortKey key : {SortKey::kDuration, SortKey::kCost}) column(static_cast<int>(key)).left_aligned = false;
}

void CallColHeader::LoadLayout(const ProfileStore& settings) {
  Lefts at;
  if (std::sscanf(settings.GetString(kCostSection, "", kColumnsKey).c_str(),
                  " { %9d , %9d , %9d , %9d , %9d , %9d , %9d}", &at[0], &at[1], &at[2], &at[3], &at[4], &at[5],
                  &at[6]) != kCallColumns ||
      !std::ranges::is_sorted(at))
    at = kUsualLefts;
  for (int i = 0; i < count(); ++i) column(i).left = std::min(at[i] - at[0], kFarthestLeft);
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
  return ShowsSummaries() && static_cast<SortKey>(column) == SortKey::kState ? " " : ColumnBar::GetCaption(column);
}

unsigned CallColHeader::GetCaptionId(int column) const {
  constexpr unsigned kHeadings[] = {text::kStateHeading,    text::kDateTimeHeading, text::kNumberHeading,
                                    text::kDurationHeading, text::kCostHeading,     text::kUserHeading,
                                    text::kCarrierHeading};
  return ShowsSummaries() && static_cast<SortKey>(column) == SortKey::kDate ? text::kDateHeading : kHeadings[column];
}

void CallColHeader::OnBarLButtonUp(UINT flags, POINT point) {
  clicked_x_ = point.x;
  ColumnBar::OnBarLButtonUp(flags, point);
}

// In "Date & time", the word "time" sorts by the time of day. Summaries have a date in both of the first columns.
void CallColHeader::OnColumnClick(int column) {
  SortKey key = static_cast<SortKey>(column);
  if (ShowsSummaries()) {
    key = std::max(key, SortKey::kDate);
  } else if (key == SortKey::kDate) {
    const std::string caption = GetCaption(column);
    const std::string date_part = caption.substr(0, caption.find('&')) + "&&";
    if (clicked_x_ > GetColumnLeft(column) + text_margin() + CaptionWidth(date_part)) key = SortKey::kTimeOfDay;
  }
  document_.ToggleSort(key);
}

void CallColHeader::DrawExtra(HDC dc) {
  constexpr int kRows = 4, kGap = 8;
  const CostSettings& settings = document_.ledger().settings();
  const int sorted = static_cast<int>(settings.sort == SortKey::kTimeOfDay ? SortKey::kDate : settings.sort);
  const RECT cell = ToBarRect(GetColumnRect(sorted));
  const int offset = text_margin() + CaptionWidth(GetCaption(sorted)) + kGap;
  if (offset + kRows >= Width(cell)) return;
  const int x = column(sorted).left_aligned ? cell.left + offset : cell.right - offset;
  const int top = cell.top + (Height(cell) - kRows) / 2;
  for (int row = 0; row < kRows; ++row) {
    const int half = settings.reverse ? kRows - 1 - row : row;
    FillSolidRect(dc, {x - half, top + row, x + half + 1, top + row + 1}, GetSysColor(COLOR_BTNTEXT));
  }
}

}  // namespace duvariv
