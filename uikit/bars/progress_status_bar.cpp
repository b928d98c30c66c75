#include "uikit/bars/progress_status_bar.h"

#include <algorithm>

#include "core/base/text.h"
#include "platform/base/resources.h"

namespace uikit {

const MessageMap& ProgressStatusBar::Messages() {
  static const MessageMap map{PaneStatusBar::Messages(),
                              {
                                  On(WM_LBUTTONDOWN, &ProgressStatusBar::OnLButtonDown),
                                  On(WM_LBUTTONDBLCLK, &ProgressStatusBar::OnLButtonDown),
                                  On(WM_MOUSEMOVE, &ProgressStatusBar::OnMouseMove),
                                  On(WM_LBUTTONUP, &ProgressStatusBar::OnLButtonUp),
                                  On(WM_CAPTURECHANGED, &ProgressStatusBar::OnCaptureChanged),
                              }};
  return map;
}

bool ProgressStatusBar::Create(HWND parent, int panes, DWORD style, unsigned id) {
  if (!PaneStatusBar::Create(parent, panes, style, id)) return false;
  capture_.SetOwner(m_hWnd);
  return true;
}

int ProgressStatusBar::MeasureText(std::string_view text) const {
  return PaneStatusBar::MeasureText(StripAmpersands(text));
}

void ProgressStatusBar::AddItem(HotSpot& item, int pane, unsigned caption) {
  item.SetOwner(GetParent(), m_hWnd);
  item.SetText(LoadString(caption), false);
  items_.push_back({&item, pane});
  LayoutItems();
}

void ProgressStatusBar::LayoutItems() {
  for (const Item& item : items_) item.spot->SetArea(GetItemRect(item.pane));
}

void ProgressStatusBar::DoPaint(HDC dc) {
  LayoutItems();
  PaneStatusBar::DoPaint(dc);
}

void ProgressStatusBar::DrawPane(HDC dc, const Pane& pane, const RECT& place) {
  const auto item = std::ranges::find(items_, int(&pane - panes_.data()), &Item::pane);
  if (item != items_.end()) return item->spot->Draw(dc);
  Pane frame = pane;
  frame.text.clear();
  PaneStatusBar::DrawPane(dc, frame, place);
  if (pane.style & SBPS_DISABLED) return;
  RECT inside = InflateRect(place, -3, -1);
  SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
  SetBkMode(dc, TRANSPARENT);
  const unsigned align = pane.style & SBPS_RIGHT ? DT_RIGHT : pane.style & SBPS_CENTER ? DT_CENTER : DT_LEFT;
  DrawText(dc, pane.text, &inside, align | DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS);
}

void ProgressStatusBar::OnLButtonDown(UINT flags, POINT point) {
  LayoutItems();
  const auto taker =
      std::ranges::find_if(items_, [&](const Item& item) { return item.spot->OnLButtonDown(flags, point, capture_); });
  pressed_ = taker == items_.end() ? nullptr : taker->spot;
  if (!pressed_) PaneStatusBar::OnLButtonDown(flags, point);
}

void ProgressStatusBar::OnMouseMove(UINT flags, POINT point) {
  if (!pressed_) return PaneStatusBar::OnMouseMove(flags, point);
  pressed_->OnMouseMove(point, flags & MK_LBUTTON, capture_);
  if (!(flags & MK_LBUTTON)) pressed_ = nullptr;
}

void ProgressStatusBar::OnLButtonUp(UINT flags, POINT point) {
  if (HotSpot* item = std::exchange(pressed_, nullptr))
    item->OnLButtonUp(point, capture_);
  else
    PaneStatusBar::OnLButtonUp(flags, point);
}

void ProgressStatusBar::OnCaptureChanged(HWND gainer) {
  if (HotSpot* item = gainer != m_hWnd ? std::exchange(pressed_, nullptr) : nullptr)
    item->OnMouseMove({}, false, capture_);
}

}  // namespace uikit
