// The push buttons of the mail programs, which look alike in dialogs, alerts, bars and column headers.
//
// `state` holds ODS_SELECTED for a pressed button, ODS_DISABLED and ODS_FOCUS.
#pragma once

#include <string_view>

#include "platform/controls/controls.h"
#include "uikit/namespace.h"

namespace uikit {

void FillButtonFace(HDC dc, const RECT& area);
void DrawButtonFrame(HDC dc, const RECT& area, UINT state, bool thick = false);
// One line, or two with a line end between them. `content` is the part of the button that its text and focus mark
// keep to; empty for all of it.
void DrawButtonCaption(HDC dc, const RECT& area, UINT state, std::string_view caption, const RECT& content = {});
void DrawOwnerButton(const DRAWITEMSTRUCT& item, bool thick = false);  // with the window's text

// Where a picture or text begins in a button, and how much room it has.
constexpr POINT InsetPoint(POINT corner, bool flat) {
  const int inset = flat ? 5 : 6;
  return {corner.x + inset, corner.y + inset};
}
constexpr RECT InsetButtonRect(const RECT& area, bool flat, bool pressed) {
  const int corner = 3 + (pressed ? 0 : 1) - (flat ? 0 : 1), far = 2 + (flat ? 0 : 1);
  return {area.left + corner, area.top + corner, area.right - far, area.bottom - far};
}

}  // namespace uikit
