#include "platform/controls/tab_control.h"

#include <algorithm>

#include "platform/window/bevel.h"

namespace {

constexpr int kLift = 2;  // the chosen tab stands out by so much on three sides
constexpr int kPageEdge = 4;

}  // namespace

LRESULT TabControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  int index = int(wparam);
  switch (message) {
    case WM_SIZE:
      first_ = std::min(first_, LastFirst());
      Redraw();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      Redraw();
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      Press(MousePoint(lparam));
      return 0;
    case WM_KEYDOWN:
      if (Key(int(wparam))) return 0;
      break;

    case TCM_GETITEMCOUNT:
      return Count();
    case TCM_INSERTITEM:
      return OnInsertItem(index, *reinterpret_cast<const TCITEM*>(lparam));
    case TCM_SETITEM:
      return OnSetItem(index, *reinterpret_cast<const TCITEM*>(lparam));
    case TCM_GETITEM:
      return OnGetItem(index, *reinterpret_cast<TCITEM*>(lparam));
    case TCM_DELETEITEM:
      return OnDeleteItem(index);
    case TCM_DELETEALLITEMS:
      return OnDeleteAllItems();
    case TCM_GETITEMRECT:
      if (!Valid(index)) return 0;
      *reinterpret_cast<RECT*>(lparam) = TabRect(index);
      return 1;
    case TCM_GETCURSEL:
      return current_;
    case TCM_SETCURSEL:
      return OnSetCurSel(index);
    case TCM_HITTEST:
      return TabAt(*reinterpret_cast<const POINT*>(lparam));
    case TCM_ADJUSTRECT:
      return OnAdjustRect(*reinterpret_cast<RECT*>(lparam), wparam != 0);
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT TabControl::OnInsertItem(int index, const TCITEM& item) {
  index = std::clamp(index, 0, Count());
  tabs_.insert(tabs_.begin() + index, {item.text, item.param});
  if (current_ >= index || Count() == 1) ++current_;
  Redraw();
  return index;
}

LRESULT TabControl::OnSetItem(int index, const TCITEM& item) {
  if (!Valid(index)) return 0;
  if (item.mask & TCIF_TEXT) tabs_[index].text = item.text;
  if (item.mask & TCIF_PARAM) tabs_[index].param = item.param;
  Redraw();
  return 1;
}

LRESULT TabControl::OnGetItem(int index, TCITEM& item) {
  if (!Valid(index)) return 0;
  item.text = tabs_[index].text;
  item.param = tabs_[index].param;
  return 1;
}

LRESULT TabControl::OnDeleteItem(int index) {
  if (!Valid(index)) return 0;
  tabs_.erase(tabs_.begin() + index);
  if (current_ == index)
    current_ = -1;
  else if (current_ > index)
    --current_;
  first_ = std::min(first_, LastFirst());
  Redraw();
  return 1;
}

LRESULT TabControl::OnDeleteAllItems() {
  tabs_.clear();
  current_ = -1;
  first_ = 0;
  Redraw();
  return 1;
}

LRESULT TabControl::OnSetCurSel(int index) {
  int before = current_;
  if (index != -1 && !Valid(index)) return -1;
  current_ = index;
  Show(index);
  Redraw();
  return before;
}

LRESULT TabControl::OnAdjustRect(RECT& rect, bool outwards) {
  int sign = outwards ? -1 : 1;
  rect = {rect.left + sign * kPageEdge, rect.top + sign * (HeadHeight() + kPageEdge), rect.right - sign * kPageEdge,
          rect.bottom - sign * kPageEdge};
  return 0;
}

int TabControl::HeadHeight() { return Sizes().line + 6 + kLift; }

int TabControl::TabWidth(const Tab& tab) { return std::max(Sizes().TextWidth(tab.text) + 2 * 8, 42); }

RECT TabControl::TabRect(int index) {
  int left = kLift;
  for (int i = first_; i < index; ++i) left += TabWidth(tabs_[i]);
  for (int i = index; i < first_; ++i) left -= TabWidth(tabs_[i]);
  return {left, kLift, left + TabWidth(tabs_[index]), HeadHeight()};
}

RECT TabControl::ArrowRect(bool right) {
  int size = std::min(GetSystemMetrics(SM_CXVSCROLL), HeadHeight() - 2), edge = Width(Client()) - (right ? 0 : size);
  return {edge - size, HeadHeight() - size - 1, edge, HeadHeight() - 1};
}

bool TabControl::Overflows() {
  int width = 2 * kLift;
  for (auto& tab : tabs_) width += TabWidth(tab);
  return width > Width(Client());
}

int TabControl::LastFirst() {
  if (tabs_.empty() || !Overflows()) return 0;
  int room = ArrowRect(false).left - kLift, first = Count();
  while (first > 0 && (room -= TabWidth(tabs_[first - 1])) >= 0) --first;
  return std::min(first, Count() - 1);
}

int TabControl::TabAt(POINT point) {
  if (Overflows() && point.x >= ArrowRect(false).left) return -1;
  for (int i = first_; i < Count(); ++i)
    if (PtInRect(TabRect(i), point)) return i;
  return -1;
}

bool TabControl::Key(int key) {
  if (key == VK_LEFT || key == VK_UP)
    Choose(std::max(current_ - 1, 0));
  else if (key == VK_RIGHT || key == VK_DOWN)
    Choose(std::min(current_ + 1, Count() - 1));
  else if (key == VK_HOME)
    Choose(0);
  else if (key == VK_END)
    Choose(Count() - 1);
  else
    return false;
  return true;
}

void TabControl::Press(POINT point) {
  if (Overflows())
    for (bool right : {false, true})
      if (PtInRect(ArrowRect(right), point)) {
        first_ = std::clamp(first_ + (right ? 1 : -1), 0, LastFirst());
        return Redraw();
      }
  int index = TabAt(point);
  if (index < 0) return;
  if (index == current_)
    SetFocus(window_);
  else
    Choose(index);
}

void TabControl::Choose(int index) {
  if (!Valid(index) || index == current_) return;
  NMHDR header;
  if (NotifyWith(header, TCN_SELCHANGING) != 0 || !Valid(index)) return;
  current_ = index;
  Show(index);
  Redraw();
  NotifyWith(header, TCN_SELCHANGE);
}

void TabControl::Show(int index) {
  if (!Valid(index)) return;
  if (!Overflows()) first_ = 0;
  first_ = std::min(first_, index);
  while (Overflows() && first_ < index && TabRect(index).right > ArrowRect(false).left) ++first_;
}

void TabControl::PaintTab(HDC dc, int index) {
  bool chosen = index == current_;
  RECT r = TabRect(index);
  if (chosen) r = {r.left - kLift, 0, r.right + kLift, r.bottom + 1};
  COLORREF light = GetSysColor(COLOR_BTNHIGHLIGHT), dark = GetSysColor(COLOR_3DDKSHADOW);
  FillSolidRect(dc, {r.left, r.top + 2, r.right, r.bottom}, GetSysColor(COLOR_BTNFACE));
  FillSolidRect(dc, {r.left, r.top + 2, r.left + 1, r.bottom}, light);
  FillSolidRect(dc, {r.left + 1, r.top + 1, r.left + 2, r.top + 2}, light);
  FillSolidRect(dc, {r.left + 2, r.top, r.right - 2, r.top + 1}, light);
  FillSolidRect(dc, {r.left + 2, r.top + 1, r.right - 2, r.top + 2}, GetSysColor(COLOR_BTNFACE));
  FillSolidRect(dc, {r.right - 2, r.top + 1, r.right - 1, r.top + 2}, dark);
  FillSolidRect(dc, {r.right - 1, r.top + 2, r.right, r.bottom}, dark);
  FillSolidRect(dc, {r.right - 2, r.top + 2, r.right - 1, r.bottom}, GetSysColor(COLOR_BTNSHADOW));
  RECT text = TabRect(index);
  if (chosen) text = OffsetRect(text, 0, -1);
  SetTextColor(dc, GetSysColor(Enabled() ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
  DrawText(dc, tabs_[index].text, &text, DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
  if (chosen && Focused()) DrawFocusRect(dc, InflateRect(text, -3, -2));
}

void TabControl::Paint(HDC dc) {
  RECT client = Client();
  HBRUSH back = AskColors(dc, WM_CTLCOLORSTATIC, COLOR_BTNTEXT, COLOR_BTNFACE);
  FillRect(dc, {0, 0, client.right, HeadHeight()}, back);
  RECT page{0, HeadHeight(), client.right, client.bottom};
  FillSolidRect(dc, page, GetSysColor(COLOR_BTNFACE));
  DrawBevel(dc, page, Bevel::kRaised);
  int saved = SaveDC(dc);
  if (Overflows()) IntersectClipRect(dc, {0, 0, ArrowRect(false).left, HeadHeight() + 1});
  for (int i = first_; i < Count(); ++i)
    if (i != current_) PaintTab(dc, i);
  if (current_ >= first_) PaintTab(dc, current_);
  RestoreDC(dc, saved);
  if (!Overflows()) return;
  DrawArrowButton(dc, ArrowRect(false), Arrow::kLeft, false, first_ > 0);
  DrawArrowButton(dc, ArrowRect(true), Arrow::kRight, false, first_ < LastFirst());
}
