// The query that the program sends to the kit's windows when the mouse hovers or clicks in single-click mode.
//
// The query comes as wm::kHoverQuery or wm::kClickQuery with the record in lParam; wParam is 1 when another window
// passes it on. A window that takes part fills the area and returns kTakesPart.
#pragma once

#include "core/app/window_messages.h"
#include "platform/base/types.h"

namespace uikit {

constexpr LRESULT kTakesPart = 301065;

struct KitQuery {
  bool over = false;    // the mouse is over the window; else it has left
  bool select = false;  // it has rested: select what is under it
  POINT point;          // in the window's client area
  RECT area;            // The window sets this to the hot area at the point.
};

// How the user wants to open items; the main frame keeps both between runs.
struct MouseOptions {
  bool single_click = false;   // one click opens, resting selects
  bool system_colors = false;  // what is selected has the desktop's colours
};
inline MouseOptions mouse_options;

}  // namespace uikit
