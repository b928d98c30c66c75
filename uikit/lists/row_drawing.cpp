/*
 * Picks a row's colours from its state and the system palette, then paints the row's texts, one
 * column per tab stop, centred by the font's height. The two steps meet in RowColors, whose dimmed
 * flag sends the text through GrayString instead of DrawText.
 */
#include "uikit/lists/row_drawing.h"

namespace uikit {

RowColors GetRowColors(RowState state, bool grey_look) {
  if (state == RowState::kSelected) return {GetSysColor(COLOR_HIGHLIGHTTEXT), GetSysColor(COLOR_HIGHLIGHT)};
  RowColors colors{GetSysColor(COLOR_WINDOWTEXT), GetSysColor(grey_look ? COLOR_BTNFACE : COLOR_WINDOW)};
  if (state == RowState::kHot && GetSysColor(COLOR_HIGHLIGHT) != colors.back) {
    colors.text = GetSysColor(COLOR_HIGHLIGHT);
  } else if (state == RowState::kDisabled) {
    const COLORREF grey = GetSysColor(COLOR_GRAYTEXT);
    // Grey counts as unreadable when it is 0 or matches the background or the highlight text; the
    // text then keeps the window text colour.
    colors.dimmed = grey == 0 || grey == colors.back || grey == GetSysColor(COLOR_HIGHLIGHTTEXT);
    if (!colors.dimmed) colors.text = grey;
  }
  return colors;
}

void DrawRowColumns(HDC dc, const RECT& row, int left, std::string_view text, const TabStops& stops,
                    const RowColors& colors) {
  const int saved = SaveDC(dc);
  SetTextColor(dc, colors.text);
  SetBkMode(dc, TRANSPARENT);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  const int top = row.top + (Height(row) - metrics.tmHeight) / 2;
  // The first column that isn't there ends the row.
  for (int i = 0; const auto column = stops.ColumnText(i, text, dc); i++) {
    const int x = row.left + left + column->position;
    RECT place{x, top, row.right - 2, row.bottom};
    if (colors.dimmed)
      GrayString(dc, column->text, x, top);
    else if (x < place.right)
      DrawText(dc, column->text, &place, DT_SINGLELINE | DT_NOPREFIX | DT_END_ELLIPSIS);
  }
  RestoreDC(dc, saved);
}

}  // namespace uikit
