/*
 * Draws the thumb and turns the mouse into positions. DragTo and presses beside the thumb do not
 * change `position_`; they pass a wish to `scrolled_`, and the thumb moves once SetBar brings the
 * new position. Thumb and DragTo are each other's inverse and must be changed together.
 */
#include "outside/skin/controls/scroll_bar.h"

#include <cstdint>

#include "outside/skin/drawing.h"
#include "platform/controls/control.h"

using namespace skin;

void CTSScrollBar::PlaceIn(const RECT& area) {
  MoveWindow({area.right - kScrollBarWidth, area.top, area.right, area.bottom});
}

void CTSScrollBar::SetBar(int length, int page, int position) {
  // At least 1, so that any length above the page is positive too and Thumb can divide by it.
  page = std::max(page, 1);
  if (length == length_ && page == page_ && position == position_) return;
  length_ = length, page_ = page, position_ = position;
  if (GetVisible() != (length > page)) SetVisible(length > page);
  Redraw();
}

RECT CTSScrollBar::Thumb() const {
  const RECT client = GetClientRect();
  if (length_ <= page_) return client;
  // In a bar 200 high, a page of 10 in a length of 50 gives a thumb of 40, if kRowHeight is no
  // more than that. Position 20 then puts its top at 160 * 20 / 40 = 80. The least size is itself
  // limited to the bar's height.
  const int size = std::max(int(std::int64_t{client.bottom} * page_ / length_), std::min(kRowHeight, client.bottom));
  const int top = int(std::int64_t{client.bottom - size} * position_ / (length_ - page_));
  return {0, top, client.right, top + size};
}

void CTSScrollBar::DragTo(int y) {
  const int travel = std::max(GetClientRect().bottom - Height(Thumb()), 1);
  // Adding half the travel rounds to the nearest position.
  scrolled_(int((std::int64_t{std::clamp(y - grip_, 0, travel)} * (length_ - page_) + travel / 2) / travel));
}

LRESULT CTSScrollBar::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  const POINT mouse = MousePoint(lparam);
  switch (message) {
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      if (const RECT thumb = Thumb(); PtInRect(thumb, mouse)) {
        grip_ = mouse.y - thumb.top;
        SetCapture();
        Redraw();
      } else {
        // This can lie below 0 or past the end, so the receiver has to limit it.
        scrolled_(position_ + (mouse.y < thumb.top ? -page_ : page_));
      }
      return 0;
    case WM_MOUSEMOVE:
      if (GetCapture() == m_hWnd) DragTo(mouse.y);
      return 0;
    case WM_LBUTTONUP:
      if (GetCapture() == m_hWnd) ReleaseCapture();
      // Paint takes the thumb's colour from the capture, so the redraw follows its release.
      Redraw();
      return 0;
  }
  return Control::WindowProc(message, wparam, lparam);
}

void CTSScrollBar::Paint(HDC dc) {
  const auto* owner = FromHandle<skin::Control>(GetParent());
  const bool faded = owner && !owner->GetEnabled();
  const COLORREF thumb = GetCapture() == m_hWnd ? color::kAccent : IsHovered() ? color::kEdge : color::kButton;
  FillSolidRect(dc, GetClientRect(), faded ? color::Faded(color::kField) : color::kField);
  FillRounded(dc, InflateRect(Thumb(), -kGrid / 2, 0), faded ? color::Faded(thumb) : thumb);
}
