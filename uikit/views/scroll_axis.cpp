/*
 * Converts between positions in a document and on its scroll bar, and works out which bars a
 * window needs.
 */
#include "uikit/views/scroll_axis.h"

#include <algorithm>

namespace uikit {

int ScrollAxis::BarPosition(int at) const {
  if (maximum <= kBarRange || at <= 0) return at;
  if (at >= maximum) return range();
  // Inner positions never show as an end: with a maximum of 32768, position 1 would give 0 and is
  // raised to 1.
  return std::clamp(int(double(at) / maximum * range()), 1, range() - 1);
}

int ScrollAxis::FromThumb(int thumb) const {
  return maximum <= kBarRange ? thumb : int(double(thumb) * maximum / range());
}

int ScrollAxis::Target(UINT code, int thumb) const {
  switch (code) {
    case SB_LINEUP:
      return position - LineStep();
    case SB_LINEDOWN:
      return position + LineStep();
    case SB_PAGEUP:
      return position - PageStep();
    case SB_PAGEDOWN:
      return position + PageStep();
    case SB_TOP:
      return 0;
    case SB_BOTTOM:
      return total;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
      return FromThumb(thumb);
    default:
      return position;
  }
}

SIZE FitScrollBars(SIZE document, SIZE window, SIZE bars) {
  SIZE beyond{document.cx - window.cx, document.cy - window.cy};
  const bool level = beyond.cx > 0;
  if (level) beyond.cy += bars.cy;
  if (beyond.cy > 0) {
    // One bar can force the other: a 110 by 200 document in 120 by 120 with bars of 17 gives 7 and
    // 97.
    beyond.cx += bars.cx;
    if (!level && beyond.cx > 0) beyond.cy += bars.cy;
  }
  return {std::max(beyond.cx, 0), std::max(beyond.cy, 0)};
}

}  // namespace uikit
