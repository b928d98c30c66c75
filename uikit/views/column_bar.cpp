#include "uikit/views/column_bar.h"

#include <algorithm>

#include "uikit/views/lscroll_view.h"

namespace uikit {

bool ColumnBar::Create(HWND frame, LScrollView& view, unsigned id) {
  const int frame_lines = has_buttons() ? 6 : 2;
  const int height = CreateHeaderFont(20) + frame_lines;
  if (!LControlBar::Create(frame, height, id)) return false;
  capture_.SetOwner(m_hWnd);
  view.AttachHeaderBar(this);
  if (header_font()) SetFont(header_font());
  Show();
  return true;
}

void ColumnBar::FollowView() {
  if (!scrolls() || !view()) return;
  const int x = view()->GetScrollPosition().x;
  if (x != GetOriginDoc().x) ScrollToDoc({x, 0}, true);
}

RECT ColumnBar::LineBand(int x) const {
  RECT band = GetViewRect();
  band.left = std::max(x - 1, 0);
  band.right = x + 1;
  return band;
}

RECT ColumnBar::GetDragLine() const { return IsDragging() ? LineBand(GetDragPosition()) : RECT{}; }

void ColumnBar::OnColumnMoved(int from, int to) { InvalidateView(UnionRect(LineBand(from), LineBand(to))); }

void ColumnBar::InvalidateView(const RECT& rect) {
  if (!view()) return;
  const RECT area = view()->DocToClient(rect);
  view()->InvalidateRect(&area);
  view()->UpdateWindow();
}

void ColumnBar::InvalidateHeader(const RECT& rect) {
  const RECT area = DocToBar(rect);
  InvalidateRect(&area);
  UpdateWindow();
}

RECT ColumnBar::GetViewRect() const { return view() ? view()->GetClientRectDoc() : RECT{}; }

int ColumnBar::GetFullWidth() const {
  if (!view()) return ColumnSet::GetFullWidth();
  const SIZE total = view()->GetTotalSize();
  return total.cx + (Height(GetViewRect()) < total.cy ? GetSystemMetrics(SM_CXVSCROLL) : 0);
}

void ColumnBar::HoldMouse(bool hold) {
  if (hold)
    capture_.Capture();
  else
    capture_.Release();
}

}  // namespace uikit
