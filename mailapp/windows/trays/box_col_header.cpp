/*
 * Keeps the order and the left edges of the tray columns and converts them from and to the
 * settings text. The text lists the edges by column, while the bar holds them by position on the
 * screen; ColumnAt() leads from a position to its column, and loading, saving and the captions all
 * depend on it.
 */
#include "mailapp/windows/trays/box_col_header.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <numeric>

#include "core/base/format.h"
#include "mailapp/windows/trays/strings.h"

namespace mailapp {
namespace {

constexpr unsigned kColumnBarId = 0xE810;
constexpr int kClosedWidth = 5;
constexpr int kFarthestColumn = 30000;

using Lefts = std::array<int, BoxColHeader::kColumns>;

Lefts ReadLefts(const std::string& text) {
  Lefts at;
  // At most nine characters are read for a number, so the difference of any two still fits an int.
  // Elements beyond the count stay unset and must not be read. Four numbers {58,200,350,500}
  // become {58,200,205,350,500}.
  const int count =
      std::sscanf(text.c_str(), " { %9d , %9d , %9d , %9d , %9d }", &at[0], &at[1], &at[2], &at[3], &at[4]);
  if (count == BoxColHeader::kColumns) return at;
  // Older settings have no column for the arrival.
  if (count == BoxColHeader::kColumns - 1) return {at[0], at[1], at[1] + kClosedWidth, at[2], at[3]};
  return {58, 200, 205, 350, 500};
}

}  // namespace

BoxColHeader::BoxColHeader()
    : ColumnBar(kColumns, {.minimum = kFirstColumnLeft, .text_margin = kTextInset, .scrolls = true}) {
  LoadLayout({});
}

bool BoxColHeader::Create(HWND frame, uikit::LScrollView& view) { return ColumnBar::Create(frame, view, kColumnBarId); }

void BoxColHeader::LoadLayout(std::string_view text) {
  const Lefts lefts = ReadLefts(std::string(text));
  Lefts order;
  std::iota(order.begin(), order.end(), 0);
  // Sorts column numbers by their left edges. Columns with equal edges keep the order of
  // TrayColumn.
  std::ranges::stable_sort(order, {}, [&](int index) { return lefts[index]; });
  for (int position = 0; position < kColumns; position++) {
    // Shifts the whole layout so that the leftmost column begins at 58: edges of 100 and 300
    // become 58 and 258. The cap applies before the shift, so no column begins beyond 30058.
    const int left = std::min(lefts[order[position]] - lefts[order[0]], kFarthestColumn) + kFirstColumnLeft;
    column(position) = {.left = left, .order = order[position], .saved = left};
  }
}

std::string BoxColHeader::SaveLayout() const {
  Lefts at;
  // Undoes the sorting, so each number is written at the place of its column wherever that stands
  // now.
  for (int position = 0; position < kColumns; position++) at[ColumnAt(position)] = GetListLeft(position);
  return core::FormatStr("{%1!ld!,%2!ld!,%3!ld!,%4!ld!,%5!ld!}", at[0], at[1], at[2], at[3], at[4]);
}

unsigned BoxColHeader::GetCaptionId(int position) const {
  // Must stay in the order of TrayColumn, whose values are the indexes.
  constexpr unsigned kTitles[] = {text::kSentColumn, text::kArrivedColumn, text::kAuthorColumn, text::kRecipientColumn,
                                  text::kSubjectColumn};
  return kTitles[ColumnAt(position)];
}

void BoxColHeader::OnColumnsChanged(const RECT&) {
  InvalidateView(GetViewRect());
  // The handle may outlive its window, so it is tested first.
  if (second_view_ && IsWindow(second_view_)) ::InvalidateRect(second_view_, nullptr, false);
}

}  // namespace mailapp
