/*
 * Shows rows of texts under column headings and lets the user scroll, select, search by typing and
 * resize columns. Handle takes the window's own messages and passes the rest to HandleItems, which
 * serves the parent's requests and leaves what remains to Control. Keys, typed letters and clicks
 * on rows mostly end in MoveTo, which sets the focus and selects through Select; Select stores the
 * change before Tell notifies the parent. Painting and hit testing share ColumnLeft and the row
 * height, so both follow top_ and left_. A parent may answer a notice by changing the list, so
 * rows are looked up by index again afterwards.
 */
#include "platform/controls/list_view.h"

#include <algorithm>
#include <utility>

#include "platform/window/bevel.h"

namespace {

// Holds for dragging only; a width that the parent sets may be smaller.
constexpr int kNarrowestColumn = 8;

// A format other than right or center counts as left. DT_VCENTER works only together with
// DT_SINGLELINE, and DT_NOPREFIX keeps an ampersand in a text visible.
unsigned TextFormat(int column_format) {
  unsigned align = column_format == LVCFMT_RIGHT ? DT_RIGHT : column_format == LVCFMT_CENTER ? DT_CENTER : DT_LEFT;
  return align | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS;
}

}  // namespace

LRESULT ListViewControl::Handle(UINT message, WPARAM wparam, LPARAM lparam) {
  const POINT point = MousePoint(lparam);
  switch (message) {
    case WM_SIZE:
      Redraw();
      return 0;
    // Without this a dialog would take the arrows to move between its controls and the letters as
    // mnemonics.
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
      return OnFocus(message == WM_SETFOCUS);
    case WM_VSCROLL:
      ScrollTo(ScrollTarget(SB_VERT, wparam, top_), left_);
      return 0;
    case WM_HSCROLL:
      // A step is two average characters, the same as for the left and right arrow keys.
      ScrollTo(top_, ScrollTarget(SB_HORZ, wparam, left_, Sizes().average * 2));
      return 0;
    case WM_KEYDOWN:
      if (Key(int(wparam))) return 0;
      break;
    case WM_CHAR:
      return OnChar(wparam);

    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
      return OnButtonDown(message, point);
    case WM_MOUSEMOVE:
      return OnMouseMove(point);
    case WM_LBUTTONUP:
      return OnLButtonUp(point);
    // ReleaseCapture in OnLButtonUp leads here too, as does another window taking the capture.
    // Either way the drag ends with the width reached so far.
    case WM_CAPTURECHANGED:
      sizing_ = pressed_head_ = -1;
      Redraw();
      return 0;
    case WM_SETCURSOR:
      // A break leaves the cursor to the base class; the 1 below tells Windows that it has been
      // set.
      if (LOWORD(lparam) != HTCLIENT || !IsOnColumnBorder(ScreenToClient(window_, GetCursorPos()))) break;
      SetCursor(LoadCursor(IDC_SIZEWE));
      return 1;
  }
  return HandleItems(message, wparam, lparam);
}

LRESULT ListViewControl::HandleItems(UINT message, WPARAM wparam, LPARAM lparam) {
  const int index = int(wparam);
  switch (message) {
    case LVM_GETITEMCOUNT:
      return Count();
    case LVM_INSERTITEM:
      return Insert(*reinterpret_cast<const LVITEM*>(lparam));
    case LVM_SETITEM:
      return Set(*reinterpret_cast<const LVITEM*>(lparam));
    case LVM_GETITEM:
      return OnGetItem(*reinterpret_cast<LVITEM*>(lparam));
    case LVM_DELETEITEM:
      return Delete(index);
    case LVM_DELETEALLITEMS:
      return OnDeleteAllItems();
    case LVM_GETNEXTITEM:
      return OnGetNextItem(index, lparam);
    case LVM_GETITEMRECT:
      if (!Valid(index)) return 0;
      *reinterpret_cast<RECT*>(lparam) = RowRect(index);
      return 1;
    case LVM_HITTEST:
      return RowAt(*reinterpret_cast<const POINT*>(lparam));
    case LVM_ENSUREVISIBLE:
      if (!Valid(index)) return 0;
      ShowRow(index);
      return 1;
    case LVM_GETTOPINDEX:
      return top_;
    case LVM_GETCOUNTPERPAGE:
      return PageRows();
    case LVM_GETITEMSTATE:
      // The caller's mask in lparam picks the state bits it wants to know.
      return Valid(index) ? LRESULT(State(index) & UINT(lparam)) : 0;
    case LVM_SETITEMSTATE:
      return OnSetItemState(index, *reinterpret_cast<const LVITEM*>(lparam));
    case LVM_GETSELECTEDCOUNT:
      return std::count_if(rows_.begin(), rows_.end(), [](auto& row) { return row.selected; });

    case LVM_INSERTCOLUMN:
    case LVM_DELETECOLUMN:
    case LVM_GETCOLUMNWIDTH:
    case LVM_SETCOLUMNWIDTH:
      return Columns(message, wparam, lparam);
  }
  return Control::Handle(message, wparam, lparam);
}

// Gives the keyboard a row to start from: the first selected one, else row 0. With rows 2 and 5
// selected, the focus goes to 2. This neither selects a row nor notifies the parent of an item
// change.
LRESULT ListViewControl::OnFocus(bool gained) {
  if (gained && focus_ < 0 && Count() > 0) {
    auto selected = std::find_if(rows_.begin(), rows_.end(), [](auto& row) { return row.selected; });
    focus_ = selected == rows_.end() ? 0 : int(selected - rows_.begin());
  }
  Redraw();
  NotifyFocus(gained);
  return 0;
}

LRESULT ListViewControl::OnChar(WPARAM character) {
  if (!type_ahead_.Takes(character, GetMessageTime())) return 0;
  // The search compares the texts of column 0 only and gets the focused row as its place in the
  // list.
  int found = type_ahead_.Find(char(character), GetMessageTime(), focus_, Count(), [&](int i) { return Text(i, 0); });
  if (found >= 0) MoveTo(found, false, false);
  return 0;
}

LRESULT ListViewControl::OnButtonDown(UINT message, POINT point) {
  if (point.y < HeadHeight())
    PressHead(message, point);
  else
    Press(message, point);
  return 0;
}

LRESULT ListViewControl::OnMouseMove(POINT point) {
  if (sizing_ >= 0) {
    columns_[sizing_].width = std::max(kNarrowestColumn, point.x - sizing_from_);
    Redraw();
  }
  return 0;
}

// A heading counts as clicked only if the button comes up over the same one. ColumnAt gets no
// border flag here, so the strip near a border belongs to its column.
LRESULT ListViewControl::OnLButtonUp(POINT point) {
  // Taken before the capture goes, because WM_CAPTURECHANGED resets pressed_head_.
  int head = std::exchange(pressed_head_, -1);
  if (GetCapture() == window_) ReleaseCapture();
  if (head < 0 || point.y >= HeadHeight() || ColumnAt(point.x, nullptr) != head) return 0;
  NMLISTVIEW notice;
  notice.column = head;
  NotifyWith(notice, LVN_COLUMNCLICK);
  return 0;
}

LRESULT ListViewControl::OnGetItem(LVITEM& item) {
  if (!Valid(item.item)) return 0;
  Get(item);
  return 1;
}

// Unlike Delete, this sends no LVN_DELETEITEM for the rows. The columns stay.
LRESULT ListViewControl::OnDeleteAllItems() {
  rows_.clear();
  focus_ = -1;
  anchor_ = top_ = 0;
  Redraw();
  return 1;
}

// The search starts behind the given row, so -1 begins at the top and each result can be passed
// back in. With rows 1 and 4 selected, LVNI_SELECTED gives 1, then 4, then -1.
LRESULT ListViewControl::OnGetNextItem(int after, LPARAM which) {
  for (int row = after + 1; row < Count(); ++row)
    if (which == LVNI_ALL || (State(row) & (which == LVNI_SELECTED ? LVIS_SELECTED : LVIS_FOCUSED))) return row;
  return -1;
}

// A negative index means every row. The item is a copy, because its mask and row number are
// overwritten for each call of Set. Count is read anew on each pass, since Set can notify the
// parent.
LRESULT ListViewControl::OnSetItemState(int index, LVITEM item) {
  item.mask = LVIF_STATE;
  for (item.item = index < 0 ? 0 : index; item.item < (index < 0 ? Count() : index + 1); ++item.item)
    if (!Set(item)) return 0;
  return 1;
}

// ---- Rows and columns

const std::string& ListViewControl::Text(int row, int column) const {
  // The result is a reference, so the empty text must outlive the call. A row holds texts only up
  // to the last column that was set, and later columns read as empty.
  static const std::string none;
  auto& texts = rows_[row].texts;
  return column < int(texts.size()) ? texts[column] : none;
}

// The focus isn't stored in the row but follows from focus_, so at most one row has it.
UINT ListViewControl::State(int row) const {
  return (rows_[row].selected ? LVIS_SELECTED : 0u) | (row == focus_ ? LVIS_FOCUSED : 0u);
}

// The position is clamped, so a large number appends. The text goes to column 0, whatever column
// the item names.
LRESULT ListViewControl::Insert(const LVITEM& item) {
  int row = std::clamp(item.item, 0, Count());
  rows_.insert(rows_.begin() + row, Row{{item.text}, item.param});
  // The focus and the anchor stay with their rows: with the focus on 2, an insertion at 1 makes it
  // 3.
  if (focus_ >= row) ++focus_;
  // Count already includes the new row, so the anchor of a list that was empty stays at 0.
  if (anchor_ >= row && Count() > 1) ++anchor_;
  if (item.mask & LVIF_STATE)
    Set({.mask = LVIF_STATE, .item = row, .state = item.state, .state_mask = item.state_mask});
  Redraw();
  return row;
}

// Changes only the parts named in the mask. A change of focus and a change of selection are told
// separately, so one call can send two notices for the row.
bool ListViewControl::Set(const LVITEM& item) {
  if (!Valid(item.item) || item.column < 0) return false;
  Row& row = rows_[item.item];
  if (item.mask & LVIF_TEXT) {
    // Skipped columns become empty texts: setting column 3 of a row with one text leaves it with
    // four.
    if (item.column >= int(row.texts.size())) row.texts.resize(size_t(item.column) + 1);
    row.texts[item.column] = item.text;
  }
  if (item.mask & LVIF_PARAM) row.param = item.param;
  if (item.mask & LVIF_STATE) {
    // Must be read before focus_ changes, since State depends on it.
    UINT old_state = State(item.item);
    if (item.state_mask & LVIS_FOCUSED)
      focus_ = item.state & LVIS_FOCUSED ? item.item : focus_ == item.item ? -1 : focus_;
    if (old_state != State(item.item)) Tell(item.item, old_state);
    // The parent may have deleted rows while handling the notice. For the same reason the
    // reference row isn't used from here on.
    if ((item.state_mask & LVIS_SELECTED) && Valid(item.item)) {
      bool on = item.state & LVIS_SELECTED;
      if (on && Has(LVS_SINGLESEL))
        SelectOnly(item.item);
      else
        Select(item.item, on);
    }
  }
  Redraw();
  return true;
}

// Fills in text, param and state without looking at the mask. The row must be valid.
void ListViewControl::Get(LVITEM& item) const {
  item.text = Text(item.item, item.column);
  item.param = rows_[item.item].param;
  item.state = State(item.item);
}

bool ListViewControl::Delete(int row) {
  if (!Valid(row)) return false;
  NMLISTVIEW notice;
  notice.item = row;
  // Read before the row is erased; the notice goes out last, when the indexes already fit the
  // shorter list.
  notice.param = rows_[row].param;
  rows_.erase(rows_.begin() + row);
  // Count is already the new one. If the focused last row 4 of five goes, focus_ equals 4 and
  // becomes 3; if the only row goes, it becomes -1. After the deletion of a focused row further
  // up, the next row inherits the focus.
  if (focus_ > row || focus_ == Count()) --focus_;
  if (anchor_ > row) --anchor_;
  Redraw();
  NotifyWith(notice, LVN_DELETEITEM);
  return true;
}

// Inserting or deleting a column also shifts the texts of each row, or they would end up under the
// wrong headings. Rows whose texts end before the column need no change.
LRESULT ListViewControl::Columns(UINT message, WPARAM wparam, LPARAM lparam) {
  int index = int(wparam);
  if (message == LVM_INSERTCOLUMN) {
    auto& column = *reinterpret_cast<const LVCOLUMN*>(lparam);
    index = std::clamp(index, 0, int(columns_.size()));
    columns_.insert(columns_.begin() + index, {column.text, column.width, column.format});
    for (Row& row : rows_)
      if (index < int(row.texts.size())) row.texts.emplace(row.texts.begin() + index);
    Redraw();
    return index;
  }
  if (index < 0 || index >= int(columns_.size())) return 0;
  if (message == LVM_GETCOLUMNWIDTH) return columns_[index].width;
  if (message == LVM_DELETECOLUMN) {
    columns_.erase(columns_.begin() + index);
    for (Row& row : rows_)
      if (index < int(row.texts.size())) row.texts.erase(row.texts.begin() + index);
  } else {
    int width = int(lparam);
    // A negative width asks for a fitting one, and LVSCW_AUTOSIZE_USEHEADER counts the heading as
    // well.
    columns_[index].width = width < 0 ? FittingWidth(index, width == LVSCW_AUTOSIZE_USEHEADER) : width;
  }
  Redraw();
  return 1;
}

// The margins cover the 6 pixels that painting leaves free on each side. A heading 50 wide and a
// widest text of 60 give max(64, 72) = 72. Every row is measured.
int ListViewControl::FittingWidth(int column, bool with_heading) {
  int width = with_heading ? Sizes().TextWidth(columns_[column].text) + 14 : 16;
  for (int row = 0; row < Count(); ++row) width = std::max(width, Sizes().TextWidth(Text(row, column)) + 12);
  return width;
}

// ---- Places

int ListViewControl::HeadHeight() { return Has(LVS_NOCOLUMNHEADER) ? 0 : Sizes().line + 6; }

// Counts whole rows. With a line height of 14, a client area 200 high holds (200 - 20) / 16 = 11.
// At least 1 is returned, which ShowRow needs for a valid clamp range.
int ListViewControl::PageRows() { return std::max(1, (Height(Client()) - HeadHeight()) / RowHeight()); }

// In client coordinates, so negative for columns scrolled off to the left. The number of columns
// is a valid argument and gives the right edge of the last one.
int ListViewControl::ColumnLeft(int column) const {
  int left = -left_;
  for (int i = 0; i < column; ++i) left += columns_[i].width;
  return left;
}

// With on_border given, the 4 pixels on both sides of a right edge belong to the column left of
// it: for widths 100 and 50, x = 103 is the border of column 0. The flag is only ever set to true,
// so the caller must start it at false.
int ListViewControl::ColumnAt(int x, bool* on_border) {
  int reach = 4;
  for (int i = 0; i < int(columns_.size()); ++i) {
    int right = ColumnLeft(i + 1);
    if (on_border && std::abs(x - right) <= reach) {
      *on_border = true;
      return i;
    }
    if (x >= ColumnLeft(i) && x < right - (on_border ? reach : 0)) return i;
  }
  return -1;
}

int ListViewControl::RowAt(POINT point) {
  int y = point.y - HeadHeight(), row = top_ + y / RowHeight();
  // The sign of y needs its own check: division rounds toward zero, so a point just above the rows
  // would otherwise hit row top_.
  return y >= 0 && Valid(row) ? row : -1;
}

bool ListViewControl::IsOnColumnBorder(POINT point) {
  bool on_border = false;
  if (point.y < HeadHeight()) ColumnAt(point.x, &on_border);
  return on_border;
}

// The right end is that of the last column, so the highlight and focus frame stop there and not at
// the window's edge.
RECT ListViewControl::RowRect(int row) {
  int top = HeadHeight() + (row - top_) * RowHeight();
  return {-left_, top, ColumnLeft(int(columns_.size())), top + RowHeight()};
}

void ListViewControl::Arrange() {
  // Adding left_ cancels the scrolling in ColumnLeft and leaves the total width.
  int widest = ColumnLeft(int(columns_.size())) + left_;
  for (int pass = 0; pass < 2; ++pass) {  // one bar takes room from the other
    SetBar(SB_VERT, Count(), PageRows(), top_);
    SetBar(SB_HORZ, widest, Width(Client()), left_);
  }
  // Brings the position back into range if the view has grown or the content has shrunk.
  ScrollTo(top_, left_);
}

// Scroll bars, keys and ShowRow all move the view through here. With 20 rows and 11 to a page, top
// ends at 9 at most.
void ListViewControl::ScrollTo(int top, int left) {
  int widest = ColumnLeft(int(columns_.size())) + left_;
  top = std::clamp(top, 0, std::max(0, Count() - PageRows()));
  left = std::clamp(left, 0, std::max(0, widest - Width(Client())));
  if (top == top_ && left == left_) return;
  top_ = top;
  left_ = left;
  SetScrollPos(window_, SB_VERT, top);
  SetScrollPos(window_, SB_HORZ, left);
  Redraw();
}

// Scrolls no further than needed: with 11 rows to a page and top_ at 0, row 15 moves top_ to 5,
// while row 8 moves nothing.
void ListViewControl::ShowRow(int row) { ScrollTo(std::clamp(top_, row - PageRows() + 1, row), left_); }

// ---- Selection

void ListViewControl::Tell(int row, UINT old_state) {
  // The caller changes the row first and passes its state from before; the new state is read here.
  NMLISTVIEW notice;
  notice.item = row;
  notice.old_state = old_state;
  notice.new_state = State(row);
  notice.param = rows_[row].param;
  NotifyWith(notice, LVN_ITEMCHANGED);
}

// A row that already has the wanted state sends no notice, so callers can run over the whole list
// and the parent hears only of real changes.
void ListViewControl::Select(int row, bool on) {
  if (!Valid(row) || rows_[row].selected == on) return;
  UINT old_state = State(row);
  rows_[row].selected = on;
  Redraw();
  Tell(row, old_state);
}

// The other rows are cleared before the new one is set. With -1 the selection just becomes empty,
// since Select ignores invalid rows.
void ListViewControl::SelectOnly(int row) {
  for (int i = 0; i < Count(); ++i)
    if (i != row) Select(i, false);
  Select(row, true);
}

// A plain move selects just the row and puts the anchor there. Extending selects from the anchor
// to the row and leaves the anchor: from anchor 2, row 5 gives 2 to 5, and row 1 then gives 1 to
// 2. With focus_only the selection stays, except in a single-selection list, where it follows the
// focus.
void ListViewControl::MoveTo(int row, bool extend, bool focus_only) {
  if (!Valid(row)) return;
  focus_ = row;
  if (Has(LVS_SINGLESEL) || (!extend && !focus_only)) {
    anchor_ = row;
    SelectOnly(row);
  } else if (extend) {
    int from = std::min(anchor_, row), to = std::max(anchor_, row);
    for (int i = 0; i < Count(); ++i) Select(i, i >= from && i <= to);
  }
  ShowRow(row);
  Redraw();
}

// ---- Keys and mouse

bool ListViewControl::Key(int key) {
  bool shift = IsKeyDown(VK_SHIFT), control = IsKeyDown(VK_CONTROL);
  switch (key) {
    case VK_LEFT:
    case VK_RIGHT:
      ScrollTo(top_, left_ + (key == VK_LEFT ? -1 : 1) * 2 * Sizes().average);
      return true;
    case VK_SPACE:
      // While the user is typing a search, a space belongs to its text and must not change the
      // selection.
      if (!Valid(focus_) || type_ahead_.Typing(GetMessageTime())) return false;
      if (control && !Has(LVS_SINGLESEL))
        Select(focus_, !rows_[focus_].selected);
      else
        MoveTo(focus_, shift, false);
      return true;
    case 'A':
      if (!control || Has(LVS_SINGLESEL)) return false;
      for (int i = 0; i < Count(); ++i) Select(i, true);
      return true;
    case VK_RETURN: {
      NMHDR header;
      NotifyWith(header, NM_RETURN);
      return true;
    }
  }
  const std::optional<int> row = RowForKey(key, focus_, {top_, PageRows(), Count()});
  if (!row) return false;
  // RowForKey's result is held to the list here. In an empty list the upper limit would be -1, so
  // nothing moves, but the key still counts as handled.
  if (Count() > 0) MoveTo(std::clamp(*row, 0, Count() - 1), shift, control);
  return true;
}

void ListViewControl::Press(UINT message, POINT point) {
  if (!Focused()) SetFocus(window_);
  int row = RowAt(point);
  bool shift = IsKeyDown(VK_SHIFT), control = IsKeyDown(VK_CONTROL);
  if (row < 0) {
    // A plain click beside the rows clears the selection; with Shift or Ctrl it stays.
    if (!shift && !control) SelectOnly(-1);
  } else if (message == WM_RBUTTONDOWN && rows_[row].selected) {
    MoveTo(row, false, true);  // the menu is for the whole selection
  } else {
    // Ctrl alone moves only the focus, so that the lines below can toggle this row and keep the
    // others.
    MoveTo(row, shift, control && !shift);
    if (control && !shift && !Has(LVS_SINGLESEL) && Valid(row)) {
      // A later Shift click extends from the toggled row.
      anchor_ = row;
      Select(row, !rows_[row].selected);
    }
  }
  NMLISTVIEW notice;
  notice.item = row;
  NotifyWith(notice, message == WM_LBUTTONDOWN ? NM_CLICK : message == WM_RBUTTONDOWN ? NM_RCLICK : NM_DBLCLK);
}

void ListViewControl::PressHead(UINT message, POINT point) {
  if (message == WM_RBUTTONDOWN) return;
  bool on_border = false;
  int column = ColumnAt(point.x, &on_border);
  if (column < 0) return;
  if (on_border && message == WM_LBUTTONDBLCLK) {
    columns_[column].width = FittingWidth(column, true);
    return Redraw();
  }
  // Keeps the moves and the release coming here even when the mouse leaves the window.
  SetCapture(window_);
  if (on_border) {
    sizing_ = column;
    // The distance from the grabbed point is kept, so the border doesn't jump. Grabbing a column
    // of width 100 at x = 202 stores 102, and moving to 232 gives 130.
    sizing_from_ = point.x - columns_[column].width;
  } else if (!Has(LVS_NOSORTHEADER)) {
    pressed_head_ = column;
  }
  Redraw();
}

// ---- Painting

void ListViewControl::PaintHead(HDC dc) {
  RECT head{0, 0, Width(Client()), HeadHeight()};
  SetTextColor(dc, GetSysColor(Enabled() ? COLOR_BTNTEXT : COLOR_GRAYTEXT));
  // The extra pass fills the space right of the last column.
  for (int i = 0; i <= int(columns_.size()); ++i) {
    bool rest = i == int(columns_.size());
    // The 2 extra pixels push the right edge of this cell's bevel out of view.
    RECT cell{ColumnLeft(i), 0, rest ? std::max(head.right, ColumnLeft(i)) + 2 : ColumnLeft(i + 1), head.bottom};
    if (IsRectEmpty(cell)) continue;
    FillSolidRect(dc, cell, GetSysColor(COLOR_BTNFACE));
    if (!rest && i == pressed_head_)
      DrawFrame(dc, cell, GetSysColor(COLOR_BTNSHADOW));
    else
      DrawBevel(dc, cell, Bevel::kRaised);
    if (rest) break;
    RECT text = InflateRect(cell, -6, 0);
    if (i == pressed_head_) text = OffsetRect(text, 1, 1);
    DrawText(dc, columns_[i].text, &text, TextFormat(columns_[i].format));
  }
}

void ListViewControl::Paint(HDC dc) {
  RECT client = Client();
  FillSolidRect(dc, client, GetSysColor(Enabled() ? COLOR_WINDOW : COLOR_BTNFACE));
  // The 1 adds the row that is cut off at the bottom, which PageRows leaves out.
  int last = std::min(Count(), top_ + (Height(client) - HeadHeight()) / RowHeight() + 1);
  for (int i = top_; i < last; ++i) {
    RECT row = RowRect(i);
    // A selected row keeps a paler background while the focus is elsewhere; a disabled list shows
    // no selection.
    bool lit = rows_[i].selected && Enabled();
    if (lit) FillSolidRect(dc, row, GetSysColor(Focused() ? COLOR_HIGHLIGHT : COLOR_BTNFACE));
    int color = !Enabled() ? COLOR_GRAYTEXT : lit && Focused() ? COLOR_HIGHLIGHTTEXT : COLOR_WINDOWTEXT;
    SetTextColor(dc, GetSysColor(color));
    for (int column = 0; column < int(columns_.size()); ++column) {
      RECT cell{ColumnLeft(column) + 6, row.top, ColumnLeft(column + 1) - 6, row.bottom};
      if (!IsRectEmpty(cell)) DrawText(dc, Text(i, column), &cell, TextFormat(columns_[column].format));
    }
    if (i == focus_ && Focused()) DrawFocusRect(dc, row);
  }
  if (HeadHeight() > 0) PaintHead(dc);
}
