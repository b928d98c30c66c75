/*
 * Keeps the panes of a splitter within size limits while the window is resized and its bars are
 * dragged. A resize writes the wanted sizes into the row and column tables before the base class
 * handles the message. A finished drag stores the first pane's new size in the same limits, if one
 * was set, so later resizes start from it.
 */
#include "uikit/mdi/xsplitter_wnd.h"

#include <algorithm>

namespace uikit {

const MessageMap& XSplitterWnd::Messages() {
  static const MessageMap map{CSplitterWnd::Messages(),
                              {
                                  On(WM_LBUTTONDOWN, &XSplitterWnd::OnLButtonDown),
                                  On(WM_LBUTTONUP, &XSplitterWnd::OnLButtonUp),
                                  On(WM_SIZE, &XSplitterWnd::OnSize),
                              }};
  return map;
}

void XSplitterWnd::SetPaneLimits(int first_row_height, int min_row_height) {
  rows_ = {first_row_height, min_row_height};
}

// Needs at least one pane. With first 120, minimum 20, bar 5 and length 100, two panes need 20 +
// 120 + 5 = 145, so the last gets 20 and the first the remaining 100 - 25 = 75.
void XSplitterWnd::Limits::Apply(std::vector<CRowColInfo>& panes, int length, int bar) const {
  if (first) panes[0].nCurSize = panes[0].nIdealSize = first;
  if (!minimum) return;
  size_t last = panes.size() - 1;
  for (; last > 0 && length > 0; last--) {
    int needed = minimum;
    for (size_t i = 0; i < last; i++) needed += std::max(panes[i].nCurSize, 0) + bar;
    if (length >= needed) break;
    panes[last].nIdealSize = minimum;
    length -= minimum + bar;
  }
  if (length > 0 && length < panes[last].nIdealSize) panes[last].nIdealSize = length;
}

void XSplitterWnd::OnSize(UINT kind, int cx, int cy) {
  if (kind != SIZE_MINIMIZED && cx > 0 && cy > 0) {
    rows_.Apply(m_RowInfo, cy, m_cySplitter);
    columns_.Apply(m_ColInfo, cx, m_cxSplitter);
  }
  CSplitterWnd::OnSize(kind, cx, cy);
}

void XSplitterWnd::OnLButtonDown(UINT keys, POINT at) {
  CSplitterWnd::OnLButtonDown(keys, at);
  if (!m_bTracking) return;
  // A limit narrower than two minimums stays as it is, since shrinking it from both sides would
  // turn it inside out.
  const bool wide = Width(m_rectLimit) >= 2 * columns_.minimum, high = Height(m_rectLimit) >= 2 * rows_.minimum;
  m_rectLimit = InflateRect(m_rectLimit, wide ? -columns_.minimum : 0, high ? -rows_.minimum : 0);
}

void XSplitterWnd::OnLButtonUp(UINT keys, POINT at) {
  // Read first, because the base handler ends the drag and clears the flag.
  const bool dragged = m_bTracking;
  CSplitterWnd::OnLButtonUp(keys, at);
  if (!dragged) return;
  if (rows_.first) rows_.first = m_RowInfo[0].nCurSize;
  if (columns_.first) columns_.first = m_ColInfo[0].nCurSize;
}

}  // namespace uikit
