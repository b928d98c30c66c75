// How the rows of the kit's lists look: columns at tab stops, in the colours of their state.
#pragma once

#include <string_view>

#include "platform/draw/gdi.h"
#include "uikit/draw/tab_stops.h"

namespace uikit {

struct RowColors {
  COLORREF text, back;
  bool dimmed = false;  // there is no grey that could be read on this background
};
enum class RowState { kNormal, kSelected, kHot, kDisabled };
RowColors GetRowColors(RowState state, bool grey_look = false);

// The texts stand in the middle of the row's height, the first one `left` pixels from its edge.
void DrawRowColumns(HDC dc, const RECT& row, int left, std::string_view text, const TabStops& stops,
                    const RowColors& colors);

}  // namespace uikit
