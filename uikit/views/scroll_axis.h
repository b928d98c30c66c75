// One direction of a scrolling view, in dots, and its scroll bar.
//
// A bar counts to 16384 at most, since the positions in its messages have 16 bits. Longer documents share that range
// out, so that only their ends lie at the ends of the bar.
#pragma once

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

struct ScrollAxis {
  static constexpr int kBarRange = 16384;

  int total = 0;           // the document's length
  int page = 0, line = 0;  // 0 derives them from the length.
  int position = 0, maximum = 0;

  int range() const { return std::min(maximum, kBarRange); }
  int BarPosition(int position) const;
  int FromThumb(int thumb) const;
  int PageStep() const { return page ? page : std::max(range() / 10, 1); }
  int LineStep() const { return line ? line : std::max(PageStep() / 10, 1); }
  // Returns the position that a scroll bar message asks for, not yet clamped to the document.
  int Target(UINT code, int thumb) const;
};

// How far a document reaches beyond the window, and so which bars it needs. `window` counts the room of both bars.
SIZE FitScrollBars(SIZE document, SIZE window, SIZE bars);

}  // namespace uikit
