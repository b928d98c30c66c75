// The titles under icons: in the desktop's small font, centred, broken so that they are no wider than a cell.
#pragma once

#include <string>
#include <string_view>

#include "platform/draw/gdi.h"

namespace uikit {

// Inserts break points into words that are wider than `width`.
std::string WrapTitle(HDC dc, int width, std::string_view text);

// A window's title as it is shown: without double blanks, wrapped, and no longer than there is room.
std::string ShownTitle(std::string_view title, SIZE room);
SIZE ShownTitleSize(std::string_view shown, int width);
void DrawShownTitle(HDC dc, std::string_view shown, const RECT& area);

}  // namespace uikit
