/*
 * Measures, shows and paints one popup of a menu, and offers the text drawing that it uses. The
 * constructor lays the items out in columns, so that the size is known before Open needs a corner
 * that depends on it. From then on places_ stands fixed in window coordinates, and painting, hit
 * tests and selection all go by it, even if the menu's items change meanwhile. Input is decided
 * elsewhere: the window procedure paints and refuses activation, and leaves the rest to
 * DefWindowProc.
 */
#include "platform/menus/menu_popup.h"

#include <algorithm>
#include <utility>

#include "platform/controls/controls.h"
#include "platform/window/bevel.h"

namespace {

constexpr const char* kPopupClass = "#32768";

int Frame() { return 3; }
int MarkWidth() { return MenuRowHeight(); }  // of the column for check marks, and of that for arrows

// Parts at the first tab: "&New\tCtrl+N" gives "&New" and "Ctrl+N", and a text without a tab gets
// an empty second part. Both are views, so the text must outlive them.
std::pair<std::string_view, std::string_view> SplitAtTab(std::string_view text) {
  size_t tab = text.find('\t');
  if (tab == std::string_view::npos) return {text, {}};
  return {text.substr(0, tab), text.substr(tab + 1)};
}

int TextWidth(HDC dc, std::string_view text) {
  RECT area{};
  DrawText(dc, text, &area, DT_CALCRECT | DT_SINGLELINE);
  return Width(area);
}

}  // namespace

int MenuRowHeight() {
  // The font is measured on the first call and the height then kept for the whole run.
  static const int height = [] {
    HDC dc = CreateDC(nullptr);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    TEXTMETRIC metrics;
    GetTextMetrics(dc, &metrics);
    DeleteDC(dc);
    return metrics.tmHeight + 6;
  }();
  return height;
}

WPARAM MenuSelectCode(const MenuItem& item, int position) {
  // The mask keeps the four highest bits free, where SelectItem adds MF_MOUSESELECT and
  // MF_SYSMENU. An item that opens a popup is reported by its position, any other by its command.
  UINT flags = (item.flags & 0x0FFF) | MF_HILITE;
  return WPARAM(WORD(item.popup ? unsigned(position) : item.command) | DWORD(flags) << 16);
}

namespace {

// The usual grey can't be read on the highlight, so a lighter one stands there.
COLORREF MenuInk(bool selected, bool grayed) {
  constexpr COLORREF kLightGray = RGB(176, 188, 204);
  if (selected) return grayed ? kLightGray : GetSysColor(COLOR_HIGHLIGHTTEXT);
  return GetSysColor(grayed ? COLOR_GRAYTEXT : COLOR_MENUTEXT);
}

}  // namespace

void DrawMenuText(HDC dc, std::string_view text, RECT area, bool selected, bool grayed, unsigned format) {
  format |= DT_SINGLELINE | DT_VCENTER;
  SetBkMode(dc, TRANSPARENT);
  if (grayed && !selected) {  // engraved
    SetTextColor(dc, GetSysColor(COLOR_BTNHIGHLIGHT));
    // The light copy one pixel down and right has to be drawn first, because the grey text then
    // covers it except for an edge.
    RECT below = OffsetRect(area, 1, 1);
    DrawText(dc, text, &below, format);
  }
  SetTextColor(dc, MenuInk(selected, grayed));
  DrawText(dc, text, &area, format);
}

MenuPopup::MenuPopup(HMENU menu, HWND owner) : menu_(menu), owner_(owner) { Measure(); }

MenuPopup::~MenuPopup() {
  if (!window_) return;
  // Destroying the window still sends it messages; with the user data cleared, Procedure finds no
  // popup and can't call into an object half gone.
  SetWindowUserData(window_, nullptr);
  DestroyWindow(window_);
}

void MenuPopup::Measure() {
  HDC dc = CreateDC(nullptr);
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  int widest = 0, widest_shortcut = 0;
  std::vector<int> heights;
  for (MenuItem& item : menu_->items) {
    int width = 0, height = MenuRowHeight();
    if (item.IsSeparator()) {
      height = 9;
    } else if (item.flags & MF_OWNERDRAW) {
      // A height of zero means not yet measured. The answer is kept in the item, so that opening
      // the menu again doesn't ask again, and raised to at least 1 so that an answer of 0 counts
      // too.
      if (!item.drawn_by_owner.cy) {
        MEASUREITEMSTRUCT measure{.CtlType = ODT_MENU, .itemID = int(item.command)};
        SendMessage(owner_, WM_MEASUREITEM, 0, LPARAM(&measure));
        item.drawn_by_owner = {measure.itemWidth, std::max(measure.itemHeight, 1)};
      }
      width = item.drawn_by_owner.cx;
      height = item.drawn_by_owner.cy;
    } else {
      auto [text, shortcut] = SplitAtTab(item.text);
      width = TextWidth(dc, text);
      if (!shortcut.empty()) widest_shortcut = std::max(widest_shortcut, TextWidth(dc, shortcut));
    }
    widest = std::max(widest, width);
    heights.push_back(height);
  }
  DeleteDC(dc);

  if (widest_shortcut) widest_shortcut += 16;
  const int column_width = MarkWidth() + widest + widest_shortcut + MarkWidth();

  // A menu taller than the screen goes on in further columns.
  const int bottom = Height(MonitorFromWindow(GetActiveWindow()).area) - Frame();
  int x = Frame(), y = Frame();
  size_.cy = 2 * Frame();
  for (int height : heights) {
    // With a screen 600 high and rows of 20, bottom is 597: the 29th row ends at 583, the next
    // would end at 603 and starts a new column. The test for the top keeps an item taller than the
    // screen from leaving an empty column before it.
    if (y + height > bottom && y > Frame()) {
      x += column_width;
      y = Frame();
    }
    places_.push_back({x, y, x + column_width, y + height});
    y += height;
    size_.cy = std::max(size_.cy, y + Frame());
  }
  size_.cx = x + column_width + Frame();
}

bool MenuPopup::Open(POINT corner) {
  static const bool registered =
      RegisterClass({.name = kPopupClass, .procedure = Procedure, .cursor = LoadCursor(IDC_ARROW)});
  (void)registered;
  // The popup must not take the activation, since MenuSession::Run ends the menu as soon as
  // another window is active.
  window_ = CreateWindowEx({.class_name = kPopupClass,
                            .style = WS_POPUP,
                            .ex_style = WS_EX_NOACTIVATE | WS_EX_TOPMOST | WS_EX_TOOLWINDOW,
                            .x = corner.x,
                            .y = corner.y,
                            .cx = size_.cx,
                            .cy = size_.cy,
                            .parent = owner_});
  if (!window_) return false;
  // Before it is shown, or the first WM_PAINT would find no popup to draw.
  SetWindowUserData(window_, this);
  ShowWindow(window_, SW_SHOWNOACTIVATE);
  UpdateWindow(window_);
  return true;
}

bool MenuPopup::Contains(POINT screen) const { return PtInRect(GetWindowRect(window_), screen); }

int MenuPopup::ItemAt(POINT screen) const {
  POINT p = ScreenToClient(window_, screen);
  for (size_t i = 0; i < places_.size(); i++)
    if (PtInRect(places_[i], p)) return int(i);
  return -1;
}

RECT MenuPopup::ItemPlace(int item) const { return MapWindowRect(window_, 0, places_[size_t(item)]); }

void MenuPopup::Select(int item) {
  int before = std::exchange(selected_, item);
  if (before == item) return;
  for (int changed : {before, item})
    if (changed >= 0) InvalidateRect(window_, &places_[size_t(changed)], false);
  UpdateWindow(window_);
}

LRESULT MenuPopup::Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  auto popup = static_cast<MenuPopup*>(GetWindowUserData(window));
  switch (message) {
    case WM_ERASEBKGND:
      return true;
    case WM_MOUSEACTIVATE:
      return MA_NOACTIVATE;
    case WM_PAINT:
      if (popup) {
        PAINTSTRUCT paint;
        HDC dc = BeginPaint(window, &paint);
        popup->Paint(dc);
        EndPaint(window, paint);
        return 0;
      }
  }
  return DefWindowProc(window, message, wparam, lparam);
}

void MenuPopup::Paint(HDC dc) {
  if (!IsMenu(menu_)) return;
  const RECT all{0, 0, size_.cx, size_.cy};
  FillSolidRect(dc, all, GetSysColor(COLOR_MENU));
  DrawBevel(dc, all, Bevel::kRaised);
  HFONT before = SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  // The owner may have added or removed items since they were measured; the shorter of the two
  // lists limits the loop.
  for (size_t i = 0; i < std::min(places_.size(), menu_->items.size()); i++)
    if (RectVisible(dc, places_[i])) PaintItem(dc, int(i));
  SelectObject(dc, before);
}

void MenuPopup::PaintItem(HDC dc, int index) {
  const MenuItem& item = menu_->items[size_t(index)];
  const RECT& place = places_[size_t(index)];
  const bool selected = index == selected_, grayed = item.flags & MF_GRAYED;
  if (item.IsSeparator()) {
    // For a place from 23 to 32, middle is 27: a dark line at 26 and a light one at 27 look like a
    // groove.
    int middle = (place.top + place.bottom) / 2;
    FillSolidRect(dc, {place.left + 1, middle - 1, place.right - 1, middle}, GetSysColor(COLOR_BTNSHADOW));
    FillSolidRect(dc, {place.left + 1, middle, place.right - 1, middle + 1}, GetSysColor(COLOR_BTNHIGHLIGHT));
    return;
  }
  if (item.flags & MF_OWNERDRAW) {
    DRAWITEMSTRUCT draw{.CtlType = ODT_MENU, .itemID = int(item.command), .itemAction = ODA_DRAWENTIRE};
    draw.itemState = (selected ? ODS_SELECTED : 0u) | (grayed ? ODS_GRAYED : 0u) |
                     (item.flags & MF_DISABLED ? ODS_DISABLED : 0u) | (item.flags & MF_CHECKED ? ODS_CHECKED : 0u);
    draw.menu = menu_;
    draw.hDC = dc;
    draw.rcItem = place;
    // Fonts, colours and clipping that the owner sets must not reach the items drawn after this
    // one.
    int saved = SaveDC(dc);
    SendMessage(owner_, WM_DRAWITEM, 0, LPARAM(&draw));
    RestoreDC(dc, saved);
    return;
  }
  if (selected) FillSolidRect(dc, place, GetSysColor(COLOR_HIGHLIGHT));
  const COLORREF ink = MenuInk(selected, grayed);
  if (item.flags & MF_CHECKED) DrawCheckMark(dc, {place.left, place.top, place.left + MarkWidth(), place.bottom}, ink);
  if (item.popup) DrawArrow(dc, {place.right - MarkWidth(), place.top, place.right, place.bottom}, Arrow::kRight, ink);
  auto [text, shortcut] = SplitAtTab(item.text);
  DrawMenuText(dc, text, {place.left + MarkWidth(), place.top, place.right, place.bottom}, selected, grayed, DT_LEFT);
  if (!shortcut.empty())
    DrawMenuText(dc, shortcut, {place.left, place.top, place.right - MarkWidth(), place.bottom}, selected, grayed,
                 DT_RIGHT | DT_NOPREFIX);
}
