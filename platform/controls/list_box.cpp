/*
 * Runs a list box in its four selection modes, with rows drawn here or by the owner. A message
 * passes through three handlers, for window, items and selection, and what none of them takes goes
 * to the base control. The entries, the current row, the anchor of a range and the top row are
 * shared by all of it, so inserting and deleting must shift these indexes along. Keys, typed
 * letters and mouse end in the same selection routines. Those stay silent, and the user's paths
 * add the notification, so a program's own messages cause none.
 */
#include "platform/controls/list_box.h"

#include <algorithm>
#include <cstring>

#include "platform/base/letters.h"
#include "platform/window/bevel.h"

LRESULT ListBoxControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  const POINT point = MousePoint(lparam);
  switch (message) {
    case WM_CREATE:
      return OnCreate();
    case WM_SIZE:
      Redraw();
      return 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      return OnFocus(message == WM_SETFOCUS);
    case WM_VSCROLL:
      // Brings range and page of the bar up to date before the scroll target is worked out from
      // it.
      Arrange();
      ScrollTo(ScrollTarget(SB_VERT, wparam, top_));
      return 0;

    case WM_KEYDOWN:
      // A key that is not used goes on to the later handlers.
      if (Key(int(wparam))) return 0;
      break;
    case WM_CHAR:
      return OnChar(wparam);
    case WM_LBUTTONDOWN:
      if (!Focused()) SetFocus(window_);
      Press(point);
      return 0;
    case WM_LBUTTONDBLCLK:
      return OnLButtonDblClk(point);
    case WM_MOUSEMOVE:
      if (pressed_) Drag(point);
      return 0;
    // While the mouse rests outside the list it sends no moves, so the timer repeats the last
    // point and the list keeps scrolling.
    case WM_TIMER:
      if (wparam != kDragTimer) break;
      if (!PtInRect(Client(), mouse_)) Drag(mouse_);
      return 0;
    case WM_LBUTTONUP:
      // ReleaseCapture sends WM_CAPTURECHANGED, which may end the press first; EndPress can run
      // twice without harm.
      if (pressed_ && GetCapture() == window_) ReleaseCapture();
      EndPress();
      return 0;
    case WM_CAPTURECHANGED:
      if (HWND(lparam) != window_) EndPress();
      return 0;
  }
  return HandleItems(message, wparam, lparam);
}

LRESULT ListBoxControl::HandleItems(UINT message, WPARAM wparam, LPARAM lparam) {
  const auto text = reinterpret_cast<const char*>(lparam);
  const int index = int(wparam);
  switch (message) {
    case LB_ADDSTRING:
      return Add(-1, lparam, true);
    case LB_INSERTSTRING:
      return Add(index, lparam, false);
    case LB_DELETESTRING:
      return Delete(index);
    case LB_RESETCONTENT:
      return OnResetContent();
    case LB_GETCOUNT:
      return Count();
    case LB_GETTEXT:
      return OnGetText(index, reinterpret_cast<char*>(lparam));
    case LB_GETTEXTLEN:
      return OnGetTextLen(index);
    case LB_GETITEMDATA:
      return Valid(index) ? LRESULT(items_[index].data) : LB_ERR;
    case LB_SETITEMDATA:
      return OnSetItemData(index, lparam);
    case LB_FINDSTRING:
      return Find(index, text, false);
    case LB_FINDSTRINGEXACT:
      return Find(index, text, true);

    case LB_GETTOPINDEX:
      return top_;
    case LB_SETTOPINDEX:
      // Index 0 is accepted even for an empty list.
      if (!Valid(index) && index != 0) return LB_ERR;
      ScrollTo(index);
      return LB_OKAY;
    case LB_GETITEMRECT:
      if (!Valid(index)) return LB_ERR;
      *reinterpret_cast<RECT*>(lparam) = RowRect(index);
      return LB_OKAY;
    case LB_GETITEMHEIGHT:
      return RowHeight();
    case LB_SETITEMHEIGHT:
      return OnSetItemHeight(LOWORD(lparam));
    case LB_ITEMFROMPOINT:
      return OnItemFromPoint(MousePoint(lparam));
  }
  return HandleSelection(message, wparam, lparam);
}

LRESULT ListBoxControl::HandleSelection(UINT message, WPARAM wparam, LPARAM lparam) {
  int index = int(wparam);
  bool many = SelectsMany();
  switch (message) {
    case LB_SETCURSEL:
      if (many) return LB_ERR;
      // An index out of range clears the selection, and the answer is then LB_ERR as well, though
      // the message has done its work.
      SelectOnly(Valid(index) ? index : -1);
      return current_ < 0 ? LB_ERR : current_;
    case LB_GETCURSEL:
      return current_;
    case LB_SELECTSTRING:
      return OnSelectString(index, reinterpret_cast<const char*>(lparam));
    case LB_SETSEL:
      // Here the item comes in lparam and the new state in wparam, the other way round from the
      // messages around it.
      return OnSetSel(int(lparam), wparam != 0);
    case LB_GETSEL:
      return Valid(index) ? LRESULT(items_[index].selected) : LB_ERR;
    case LB_GETSELCOUNT:
      return many ? std::count_if(items_.begin(), items_.end(), [](auto& item) { return item.selected; }) : LB_ERR;
    case LB_GETSELITEMS:
      return OnGetSelItems(wparam, reinterpret_cast<int*>(lparam));
    case LB_SELITEMRANGE:
      if (!many) return LB_ERR;
      SelectRange(LOWORD(lparam), HIWORD(lparam), wparam != 0);
      return LB_OKAY;
    case LB_SELITEMRANGEEX:
      if (!many) return LB_ERR;
      // The order of the two ends carries the state: 2 to 5 selects these rows, 5 to 2 deselects
      // the same ones.
      SelectRange(std::min(index, int(lparam)), std::max(index, int(lparam)), index <= int(lparam));
      return LB_OKAY;
    case LB_SETANCHORINDEX:
      anchor_ = std::clamp(index, 0, std::max(Count() - 1, 0));
      return LB_OKAY;
    case LB_GETANCHORINDEX:
      return anchor_;
    case LB_SETCARETINDEX:
      return OnSetCaretIndex(index);
    case LB_GETCARETINDEX:
      // With no current row the caret counts as being on row 0, where the focus mark is drawn too.
      return std::max(current_, 0);
  }
  return Control::Handle(message, wparam, lparam);
}

LRESULT ListBoxControl::OnCreate() {
  // With several of these styles set, the first in this order wins.
  mode_ = Has(LBS_NOSEL)         ? Mode::kNone
          : Has(LBS_EXTENDEDSEL) ? Mode::kExtended
          : Has(LBS_MULTIPLESEL) ? Mode::kMultiple
                                 : Mode::kSingle;
  owner_draws_ = Has(LBS_OWNERDRAWFIXED);
  // An owner-drawn list without LBS_HASSTRINGS keeps just a number for each entry; adding and
  // reading then treat lparam as data, not as text.
  strings_ = !owner_draws_ || Has(LBS_HASSTRINGS);
  if (owner_draws_) {
    MEASUREITEMSTRUCT measure{.CtlType = ODT_LISTBOX,
                              .CtlID = GetDlgCtrlID(window_),
                              .itemWidth = Width(Client()),
                              .itemHeight = Sizes().line};
    SendMessage(Receiver(), WM_MEASUREITEM, measure.CtlID, reinterpret_cast<LPARAM>(&measure));
    // An unchanged answer is not stored, so RowHeight goes on following Sizes().line. At least 1,
    // because row heights are divided by.
    if (measure.itemHeight != Sizes().line) row_height_ = std::max(measure.itemHeight, 1);
  }
  bar_ = Has(WS_VSCROLL);
  return 0;
}

LRESULT ListBoxControl::OnFocus(bool gained) {
  Redraw();
  if (Has(LBS_NOTIFY)) Notify(gained ? LBN_SETFOCUS : LBN_KILLFOCUS);
  return 0;
}

LRESULT ListBoxControl::OnChar(WPARAM character) {
  if (!type_ahead_.Takes(character, GetMessageTime())) return 0;
  int found =
      type_ahead_.Find(char(character), GetMessageTime(), current_, Count(), [this](int i) { return items_[i].text; });
  // Finding the row that is already current and selected changes nothing and sends no
  // notification.
  if (found >= 0 && (found != current_ || !items_[found].selected)) MoveTo(found);
  return 0;
}

LRESULT ListBoxControl::OnLButtonDblClk(POINT point) {
  bool outside = false;
  // A double click below the last entry is not a choice.
  if (RowAt(point, &outside) < 0 || outside) return 0;
  if (mode_ == Mode::kMultiple) Press(point);  // The second click toggles the entry again.
  Chosen(LBN_DBLCLK);
  return 0;
}

LRESULT ListBoxControl::OnResetContent() {
  items_.clear();
  current_ = -1;
  top_ = anchor_ = 0;
  Redraw();
  return 0;
}

// The caller's buffer must hold the text and its terminating zero, or the data value where the
// list keeps no strings; LB_GETTEXTLEN tells the length without the zero.
LRESULT ListBoxControl::OnGetText(int index, char* buffer) {
  if (!Valid(index)) return LB_ERR;
  if (strings_)
    std::strcpy(buffer, items_[index].text.c_str());
  else
    std::memcpy(buffer, &items_[index].data, sizeof items_[index].data);
  return OnGetTextLen(index);
}

LRESULT ListBoxControl::OnGetTextLen(int index) {
  if (!Valid(index)) return LB_ERR;
  return strings_ ? LRESULT(items_[index].text.size()) : LRESULT(sizeof items_[index].data);
}

LRESULT ListBoxControl::OnSetItemData(int index, LPARAM data) {
  if (!Valid(index)) return LB_ERR;
  items_[index].data = std::uintptr_t(data);
  // The owner may draw from the data, so the rows can look different now.
  if (owner_draws_) Redraw();
  return LB_OKAY;
}

LRESULT ListBoxControl::OnSetItemHeight(int height) {
  // Zero would lead RowHeight back to the standard height, so it is refused.
  if (height == 0) return LB_ERR;
  row_height_ = height;
  Redraw();
  return LB_OKAY;
}

LRESULT ListBoxControl::OnItemFromPoint(POINT point) {
  bool outside = false;
  int row = RowAt(point, &outside);
  // In an empty list the row is -1, which arrives as 65535 in the low word, with the high word set
  // to 1.
  return MAKELPARAM(row, outside);
}

LRESULT ListBoxControl::OnSelectString(int after, const char* text) {
  int found = Find(after, text, false);
  if (found >= 0) SelectOnly(found);
  return found;
}

LRESULT ListBoxControl::OnSetSel(int item, bool on) {
  if (!SelectsMany() || (item != -1 && !Valid(item))) return LB_ERR;
  // Item -1 means all entries; current row and anchor then stay where they are.
  if (item == -1) {
    SelectRange(0, Count() - 1, on);
  } else {
    SelectRange(item, item, on);
    if (on) {
      current_ = anchor_ = item;
      ShowRow(item);
    }
  }
  return LB_OKAY;
}

LRESULT ListBoxControl::OnGetSelItems(size_t room, int* items) {
  if (!SelectsMany()) return LB_ERR;
  size_t written = 0;
  // Stops when the caller's array is full, even if more entries are selected.
  for (int i = 0; i < Count() && written < room; ++i)
    if (items_[i].selected) items[written++] = i;
  return LRESULT(written);
}

LRESULT ListBoxControl::OnSetCaretIndex(int index) {
  if (!SelectsMany() || !Valid(index)) return LB_ERR;
  current_ = index;
  ShowRow(index);
  Redraw();
  return LB_OKAY;
}

// ---- Items

LRESULT ListBoxControl::Add(int index, LPARAM text, bool sorted) {
  Item item;
  if (strings_)
    item.text = text ? reinterpret_cast<const char*>(text) : "";
  else
    item.data = std::uintptr_t(text);
  // Relies on the entries being in this order already. Equal ones keep their order of arrival: "b"
  // added to "a", "B", "c" gets index 2.
  if (sorted && Has(LBS_SORT) && strings_) {
    auto before = [](const std::string& a, const Item& b) { return CompareNoCase(a, b.text) < 0; };
    index = int(std::upper_bound(items_.begin(), items_.end(), item.text, before) - items_.begin());
  }
  // After a sorted search the index is never -1, so this appends for plain adding and for
  // inserting at -1.
  if (index == -1) index = Count();
  if (index < 0 || index > Count()) return LB_ERR;
  items_.insert(items_.begin() + index, std::move(item));
  // Keeps the current row on the same entry when one is put at or before it; -1 stays -1.
  if (current_ >= index) ++current_;
  // The first entry ever added leaves the anchor at 0, as there was nothing for it to point to.
  if (anchor_ >= index && Count() > 1) ++anchor_;
  Redraw();
  return index;
}

LRESULT ListBoxControl::Delete(int index) {
  if (!Valid(index)) return LB_ERR;
  items_.erase(items_.begin() + index);
  // A single selection goes with its entry. In the other modes the index stays and now means the
  // next entry, or moves up if the last one went: with rows 0 to 2 and current 2, deleting 2 gives
  // 1.
  if (current_ == index && mode_ == Mode::kSingle)
    current_ = -1;
  else if (current_ > index || current_ == Count())
    --current_;
  if (anchor_ > index) --anchor_;
  // The shorter list may no longer reach down to the old top row, so it is clamped again.
  ScrollTo(top_);
  Redraw();
  return Count();
}

int ListBoxControl::Find(int after, std::string_view text, bool exact) const {
  for (int i = 0; i < Count(); ++i) {
    // Begins behind the given entry and wraps round, coming to that entry last: after 2 of 5 the
    // order is 3, 4, 0, 1, 2. An empty list doesn't enter the loop, so there is no division by
    // zero.
    int index = (std::max(after, -1) + 1 + i) % Count();
    const std::string& item = items_[index].text;
    if (exact ? CompareNoCase(item, text) == 0 : StartsWithNoCase(item, text)) return index;
  }
  return LB_ERR;
}

void ListBoxControl::SelectOnly(int index) {
  // Clears and sets in one pass; -1 matches no row and so clears all. Without selection the
  // current row still moves, but nothing is marked.
  for (int i = 0; i < Count(); ++i) items_[i].selected = i == index && mode_ != Mode::kNone;
  current_ = index;
  anchor_ = std::max(index, 0);
  if (index >= 0) ShowRow(index);
  Redraw();
}

void ListBoxControl::SelectRange(int from, int to, bool on) {
  // Both ends are cut to the list, so callers may pass Count() - 1 for an empty list, which does
  // nothing.
  for (int i = std::max(from, 0); i <= std::min(to, Count() - 1); ++i) items_[i].selected = on;
  Redraw();
}

void ListBoxControl::Chosen(int notification) {
  if (Has(LBS_NOTIFY)) Notify(notification);
}

// ---- Rows

int ListBoxControl::RowHeight() { return row_height_ > 0 ? row_height_ : Sizes().line; }
// At least one row, even in a window lower than a row, so paging and scrolling still move.
int ListBoxControl::PageRows() { return std::max(1, Height(Client()) / RowHeight()); }

// Gives the nearest row and reports separately whether the point really hits one. An empty list
// gives -1.
int ListBoxControl::RowAt(POINT point, bool* outside) {
  if (outside) *outside = !PtInRect(Client(), point) || top_ + point.y / RowHeight() >= Count();
  // Above the window -1 is used outright, since dividing a small negative y would round to 0 and
  // give the top row.
  int row = top_ + (point.y < 0 ? -1 : std::min(point.y, Height(Client())) / RowHeight());
  return std::clamp(row, Count() ? 0 : -1, Count() - 1);
}

RECT ListBoxControl::RowRect(int index) {
  int top = (index - top_) * RowHeight();
  return {0, top, Width(Client()), top + RowHeight()};
}

void ListBoxControl::Arrange() {
  ScrollTo(top_);
  if (bar_) SetBar(SB_VERT, Count(), PageRows(), top_, Has(LBS_DISABLENOSCROLL));
}

void ListBoxControl::ScrollTo(int top) {
  // The last page stays full: 10 entries with 4 to a page allow a top row of 6 at most.
  top = std::clamp(top, 0, std::max(0, Count() - PageRows()));
  // Without a change there is no redraw, so callers may scroll to top_ merely to have it clamped.
  if (top == top_) return;
  top_ = top;
  if (bar_) SetScrollPos(window_, SB_VERT, top);
  Redraw();
}

// Scrolls no further than needed: with 4 rows to a page and top 0, showing row 5 clamps to 2 and
// puts it at the bottom, while a row in view moves nothing.
void ListBoxControl::ShowRow(int index) { ScrollTo(std::clamp(top_, index - PageRows() + 1, index)); }

// ---- Keys and mouse

bool ListBoxControl::Key(int key) {
  bool control = IsKeyDown(VK_CONTROL), many = SelectsMany();
  switch (key) {
    case VK_SPACE:
      // While a name is being typed, a space belongs to it, so the key is left to WM_CHAR.
      if (!many || !Valid(current_) || type_ahead_.Typing(GetMessageTime())) return false;
      // In extended mode plain Space selects and doesn't deselect; with Ctrl, and in multiple
      // mode, it toggles.
      items_[current_].selected = mode_ == Mode::kExtended && !control ? true : !items_[current_].selected;
      anchor_ = current_;
      Redraw();
      Chosen(LBN_SELCHANGE);
      return true;
    case 'A':
      if (!control || !many) return false;
      SelectRange(0, Count() - 1, true);
      Chosen(LBN_SELCHANGE);
      return true;
  }
  if (key == VK_LEFT) key = VK_UP;
  if (key == VK_RIGHT) key = VK_DOWN;
  const std::optional<int> row = RowForKey(key, current_, {top_, PageRows(), Count()});
  if (!row) return false;
  // RowForKey may point beyond either end. In an empty list the key still counts as used, though
  // nothing moves.
  if (Count() > 0) MoveTo(std::clamp(*row, 0, Count() - 1));
  return true;
}

void ListBoxControl::MoveTo(int index) {
  bool shift = IsKeyDown(VK_SHIFT), control = IsKeyDown(VK_CONTROL);
  // These modes select with Space or a click, so moving changes no selection and sends no
  // notification.
  if (mode_ == Mode::kMultiple || (mode_ == Mode::kExtended && control && !shift)) {
    current_ = index;  // the focus alone
    ShowRow(index);
    return Redraw();
  }
  if (mode_ == Mode::kExtended && shift) {
    // The old range is cleared first, so it can shrink again: from anchor 3, going to 5 and then
    // to 4 leaves 3 and 4 selected. The anchor itself must not move here.
    SelectRange(0, Count() - 1, false);
    SelectRange(std::min(anchor_, index), std::max(anchor_, index), true);
    current_ = index;
    ShowRow(index);
  } else {
    // At the end of the list, pressing Down again would otherwise report a change each time.
    if (index == current_ && items_[index].selected) return;
    SelectOnly(index);
  }
  Chosen(LBN_SELCHANGE);
}

void ListBoxControl::Press(POINT point) {
  bool outside = false;
  int index = RowAt(point, &outside);
  if (index < 0 || outside) return;
  // Set before the capture and the timer, because moves, ticks and the release act on it.
  pressed_ = pressed_on_ = true;
  mouse_ = point;
  SetCapture(window_);
  SetTimer(window_, kDragTimer, kDragMilliseconds);
  bool control = IsKeyDown(VK_CONTROL), shift = IsKeyDown(VK_SHIFT);
  if (mode_ == Mode::kMultiple || (mode_ == Mode::kExtended && control && !shift)) {
    // Remembers the state this click gave the row, so that dragging on gives the same state to the
    // others: starting on a selected row with Ctrl deselects them.
    pressed_on_ = items_[index].selected = !items_[index].selected;
    current_ = anchor_ = index;
    ShowRow(index);
    Redraw();
    Chosen(LBN_SELCHANGE);
  } else if (mode_ == Mode::kExtended && shift) {
    MoveTo(index);
  } else {
    // Unlike a key, a click on the row already selected is reported again.
    SelectOnly(index);
    Chosen(LBN_SELCHANGE);
  }
}

void ListBoxControl::EndPress() {
  // Does nothing without a press, so the release and the loss of capture may both call it.
  if (pressed_) KillTimer(window_, kDragTimer);
  pressed_ = false;
}

void ListBoxControl::Drag(POINT point) {
  mouse_ = point;
  int index = RowAt(point);
  // Beyond an edge the target is the row just out of view, so each call scrolls by one: with top 2
  // and 4 rows to a page, below the window is row 6 and the new top is 3.
  if (point.y < 0)
    index = std::max(top_ - 1, 0);
  else if (point.y >= Height(Client()))
    index = std::min(top_ + PageRows(), Count() - 1);
  // Staying on the same row must not report a change with every move or timer tick. In multiple
  // mode a drag does nothing.
  if (index < 0 || index == current_ || mode_ == Mode::kMultiple) return;
  if (mode_ == Mode::kExtended) {
    // With Ctrl held, what was selected elsewhere stays, and the range from the anchor gets the
    // state of the pressed row.
    if (!IsKeyDown(VK_CONTROL)) SelectRange(0, Count() - 1, false);
    SelectRange(std::min(anchor_, index), std::max(anchor_, index), pressed_on_);
    current_ = index;
    ShowRow(index);
  } else {
    SelectOnly(index);
  }
  Chosen(LBN_SELCHANGE);
}

// ---- Painting

// While nothing is selected, the first row shows that the list has the focus.
bool ListBoxControl::HasFocusMark(int index) { return Focused() && index == std::max(current_, 0); }

void ListBoxControl::DrawOwner(HDC dc, int index) {
  DRAWITEMSTRUCT draw{.CtlType = ODT_LISTBOX,
                      .CtlID = GetDlgCtrlID(window_),
                      .itemID = index,
                      .itemAction = ODA_DRAWENTIRE,
                      .itemState = (items_[index].selected ? ODS_SELECTED : 0u) | (Enabled() ? 0u : ODS_DISABLED) |
                                   (HasFocusMark(index) ? ODS_FOCUS : 0u),
                      .hwndItem = window_,
                      .hDC = dc,
                      .rcItem = RowRect(index),
                      .itemData = items_[index].data};
  // The saved state undoes the clipping and whatever colors or objects the owner selects, so they
  // don't reach the next row.
  int saved = SaveDC(dc);
  IntersectClipRect(dc, draw.rcItem);
  if (items_[index].selected) {
    // Offered before the message, so an owner that sets no colors still draws a selected row
    // highlighted.
    SetTextColor(dc, GetSysColor(COLOR_HIGHLIGHTTEXT));
    SetBkColor(dc, GetSysColor(COLOR_HIGHLIGHT));
  }
  SetBkMode(dc, OPAQUE);
  SendMessage(Receiver(), WM_DRAWITEM, draw.CtlID, reinterpret_cast<LPARAM>(&draw));
  RestoreDC(dc, saved);
}

void ListBoxControl::Paint(HDC dc) {
  HBRUSH brush = AskColors(dc, WM_CTLCOLORLISTBOX, COLOR_WINDOWTEXT, COLOR_WINDOW);
  // Kept aside, because the loop sets the text color anew for each row and a highlighted one would
  // change it.
  COLORREF text_color = GetTextColor(dc);
  if (!Enabled()) {
    brush = GetSysColorBrush(COLOR_BTNFACE);
    text_color = GetSysColor(COLOR_GRAYTEXT);
  }
  RECT client = Client();
  FillRect(dc, client, brush);
  // A last row that would lose more than two pixels is not drawn.
  int last = std::min(Count(), top_ + std::max(1, (Height(client) + 2) / RowHeight()));
  // Among rows of 16 pixels, a height of 62 gives (62 + 2) / 16 = 4, but 61 gives 3.
  for (int i = top_; i < last; ++i) {
    RECT row = RowRect(i);
    if (!RectVisible(dc, row)) continue;
    if (owner_draws_) {
      DrawOwner(dc, i);
      continue;
    }
    // A disabled list shows its selected rows without the highlight, in gray like the rest.
    bool lit = items_[i].selected && Enabled();
    if (lit) FillSolidRect(dc, row, GetSysColor(COLOR_HIGHLIGHT));
    SetTextColor(dc, lit ? GetSysColor(COLOR_HIGHLIGHTTEXT) : text_color);
    RECT place{row.left + 3, row.top, row.right - 2, row.bottom};
    DrawText(dc, items_[i].text, &place, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
    // Drawn last, as the fill and the text would cover it.
    if (HasFocusMark(i)) DrawFocusRect(dc, row);
  }
}
