/*
 * Extends the standard list box with adding that skips equal entries, a selected block that can be
 * moved, and rows drawn in columns with an optional glyph. Editing works mostly through
 * GetSelection, which answers alike for single and multiple lists. Exchange and SetGlyphs measure
 * the font and the glyph into item_height_, text_left_ and glyph_box_, and the drawing of a row
 * relies on these. An entry's data can carry a glyph number in its low word, next to a value of
 * the caller. The update handlers for moving enable their buttons under the conditions that MoveUp
 * and MoveDown check.
 */
#include "uikit/lists/xlist_box.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/strings.h"
#include "uikit/draw/draw_image.h"
#include "uikit/draw/glyphs.h"
#include "uikit/lists/row_drawing.h"
#include "uikit/lists/strings.h"

namespace uikit {

const MessageMap& XListBox::Messages() {
  static const MessageMap map{CListBox::Messages(),
                              {
                                  On(wm::kHoverQuery, &XListBox::OnHoverQuery),
                                  On(wm::kClickQuery, &XListBox::OnClickQuery),
                              }};
  return map;
}

void XListBox::Exchange(CDataExchange* exchange) {
  const bool first = !m_hWnd;
  DDX_Control(exchange, id(), *this);
  if (!first) return;
  // The style can be read only once the window is attached. The grey look is limited to lists with
  // extended selection.
  grey_ = options_.grey_look && (GetStyle() & LBS_EXTENDEDSEL);
  MeasureFont();
}

bool XListBox::OnChildNotify(UINT message, WPARAM wparam, LPARAM lparam, LRESULT* result) {
  if (message == WM_DRAWITEM) {
    DrawItem(*reinterpret_cast<const DRAWITEMSTRUCT*>(lparam));
    return true;
  }
  if (message == WM_CTLCOLORLISTBOX && grey_) {
    const auto dc = reinterpret_cast<HDC>(wparam);
    SetBkColor(dc, GetSysColor(COLOR_BTNFACE));
    // Text in the face colour would vanish on the grey background.
    if (GetTextColor(dc) == GetSysColor(COLOR_BTNFACE)) SetTextColor(dc, GetSysColor(COLOR_BTNTEXT));
    *result = LRESULT(GetSysColorBrush(COLOR_BTNFACE));
    return true;
  }
  return CListBox::OnChildNotify(message, wparam, lparam, result);
}

// ---- Entries

bool XListBox::AddUnique(const std::string& text, LPARAM data) {
  // The search ignores case, hence the second comparison of the text. It also wraps around at the
  // end: with equal entries at 2 and 5 it finds 2, 5 and then 2 again, which isn't above 5 and
  // ends the loop, as -1 does when nothing is found.
  for (int last = -1, found; (found = FindStringExact(last, text)) > last; last = found)
    if (GetText(found) == text && GetItemData(found) == data) return true;
  const int index = AddString(text);
  return index >= 0 && SendMessage(LB_SETITEMDATA, WPARAM(index), data) != LB_ERR;
}

bool XListBox::CopyFrom(const XListBox& source) {
  // Without this, emptying the list would empty the source too.
  if (&source == this) return true;
  ResetContent();
  // Entries equal in both text and data become one here, so a source that has such a pair ends in
  // a lower count and the result false.
  for (int i = 0; i < source.GetCount(); i++)
    if (!AddUnique(source.GetText(i), source.GetItemData(i))) return false;
  return GetCount() == source.GetCount();
}

void XListBox::ClearSelection() {
  // LB_SETSEL with -1 reaches all entries, but works only in lists with multiple selection; the
  // others need SetCurSel.
  if (options_.multiple)
    SendMessage(LB_SETSEL, false, -1);
  else
    SetCurSel(-1);
}

bool XListBox::AddAndSelect(HWND alert_owner, const std::string& text, LPARAM data, bool* failed) {
  *failed = false;
  const int index = InsertString(-1, text);
  // A full list is reported here and leaves *failed false, so AddAndSelectInDialog returns false
  // but keeps its dialog open.
  if (index == LB_ERRSPACE) {
    AlertWarnId(alert_owner, text::kErrorTitle, AlertRequest(text::kListBoxFull));
    return false;
  }
  *failed = index < 0 || SendMessage(LB_SETITEMDATA, WPARAM(index), data) == LB_ERR;
  if (*failed) return false;
  if (!options_.multiple) {
    *failed = SetCurSel(index) == LB_ERR;
  } else {
    // LB_SETSEL adds to the selection, so the old one has to go first.
    ClearSelection();
    *failed = SendMessage(LB_SETSEL, true, index) == LB_ERR;
    SetTopIndex(index);
  }
  return !*failed;
}

bool XListBox::AddAndSelectInDialog(HWND dialog, const std::string& text, LPARAM data) {
  bool failed;
  const bool added = AddAndSelect(dialog, text, data, &failed);
  if (failed) {
    AlertWarnId(dialog, text::kErrorTitle, AlertRequest(text::kFatalListBoxError));
    EndDialog(dialog, IDCANCEL);
  }
  return added;
}

std::vector<int> XListBox::GetSelection() const {
  if (!options_.multiple) {
    const int current = GetCurSel();
    return current < 0 ? std::vector<int>() : std::vector{current};
  }
  // LB_GETSELCOUNT may answer with LB_ERR, which is negative and would turn into a huge size.
  std::vector<int> selection(size_t(std::max<LRESULT>(SendMessage(LB_GETSELCOUNT), 0)));
  if (!selection.empty()) SendMessage(LB_GETSELITEMS, selection.size(), LPARAM(selection.data()));
  return selection;
}

std::optional<LPARAM> XListBox::TakeCurrent() {
  const int current = GetCurSel();
  if (current < 0) return std::nullopt;
  const LPARAM data = GetItemData(current);
  DeleteString(current);
  return data;
}

bool XListBox::DeleteSelected() {
  if (!options_.multiple) return TakeCurrent().has_value();
  if (SendMessage(LB_GETSELCOUNT) == LB_ERR) return false;
  bool deleted = true;
  const std::vector<int> selection = GetSelection();
  // Goes from the back because a deletion shifts the entries behind it: with 2 and 5 selected,
  // deleting 2 first would move the other one to 4.
  for (size_t i = selection.size(); i-- > 0;) deleted = DeleteString(selection[i]) != LB_ERR && deleted;
  return deleted;
}

bool XListBox::ReplaceAt(int index, const std::string& text, LPARAM data) {
  // Deleting takes the entry's data and selection with it, so both are set again below.
  // InsertString keeps to the index even in a list that sorts.
  if (DeleteString(index) == LB_ERR || InsertString(index, text) != index) return false;
  if (SendMessage(LB_SETITEMDATA, WPARAM(index), data) == LB_ERR) return false;
  return options_.multiple ? SendMessage(LB_SETSEL, true, index) != LB_ERR : SetCurSel(index) != LB_ERR;
}

std::optional<XListBox::Block> XListBox::GetSelectedBlock() const {
  const std::vector<int> selection = GetSelection();
  // Without gaps the span equals the count: 3, 4 and 5 give 5 - 3 + 1 = 3, while 3 and 5 give 3
  // for two entries.
  if (selection.empty() || selection.back() - selection.front() + 1 != int(selection.size())) return std::nullopt;
  return Block{selection.front(), selection.back()};
}

// The entry next to the block goes to its other side, which moves the block and keeps its selection.
void XListBox::MoveUp() {
  const std::optional<Block> block = GetSelectedBlock();
  if (!block || block->first == 0) return;
  const int top = GetTopIndex();
  const std::string text = GetText(block->first - 1);
  const LPARAM data = GetItemData(block->first - 1);
  DeleteString(block->first - 1);
  // The deletion has moved the block up by one, so its old last index is now the place right below
  // it. With a block of 3 to 5, entry 2 goes to 5 and the block stands at 2 to 4.
  InsertString(block->last, text);
  SetItemData(block->last, data);
  // Scrolls up by one only if the block began at the top row, where its first entry would
  // otherwise leave the view.
  SetTopIndex(top - (block->first == top));
}

void XListBox::MoveDown() {
  const std::optional<Block> block = GetSelectedBlock();
  if (!block || block->last + 1 >= GetCount()) return;
  const int top = GetTopIndex();
  // With 100 pixels, rows of 20 and top 2 the last visible row is 2 + 5 - 1 = 6. The lower limit
  // of 1 keeps a failed height query from dividing by zero or a negative number.
  const int last_visible = top + Height(GetClientRect()) / std::max(int(SendMessage(LB_GETITEMHEIGHT)), 1) - 1;
  const std::string text = GetText(block->last + 1);
  const LPARAM data = GetItemData(block->last + 1);
  DeleteString(block->last + 1);
  // The entry below goes in front of the block and pushes it down: with a block of 3 to 5, entry 6
  // goes to 3 and the block stands at 4 to 6.
  InsertString(block->first, text);
  SetItemData(block->first, data);
  // Follows the block by one row if it ended at the last visible one.
  SetTopIndex(top + (block->last == last_visible));
}

void XListBox::ShowString(const std::string& text) {
  const int found = int(SendMessage(LB_FINDSTRING, WPARAM(-1), LPARAM(text.c_str())));
  if (found < 0) return;
  const int rows = std::max(Height(GetClientRect()) / std::max(int(SendMessage(LB_GETITEMHEIGHT)), 1), 1);
  // Scrolls no further than needed. With 5 rows and the entry at 12, a top of 0 becomes 8, a top
  // of 20 becomes 12, and 10 stays. At least one row is assumed above, as clamp needs its lower
  // bound not to exceed the upper.
  SetTopIndex(std::clamp(GetTopIndex(), found - rows + 1, found));
  ClearSelection();
}

// ---- Looks

void XListBox::MeasureFont() {
  const CClientDC dc(m_hWnd);
  SelectObject(dc, GetFont());
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  constexpr int kPadding = 2;  // The edge of a selection stays clear of the letters.
  item_height_ = metrics.tmHeight + kPadding;
  text_left_ = metrics.tmAveCharWidth / 2;
  SendMessage(LB_SETITEMHEIGHT, 0, item_height_);
}

void XListBox::SetGlyphs(unsigned id) {
  // Has to come first: the box is centred in item_height_, and the text_left_ set here remains if
  // the glyph isn't found.
  MeasureFont();
  const Glyph* glyph = FindGlyph(id);
  glyphs_on_ = glyph;
  if (!glyph) return;
  // Half a glyph's width stays free on either side. A glyph 12 wide puts the text at 24 and the
  // box from 6 to 18.
  text_left_ = 2 * glyph->width;
  glyph_box_.left = (text_left_ - glyph->width) / 2;
  glyph_box_.right = glyph_box_.left + glyph->width;
  glyph_box_.top = std::max((item_height_ - glyph->height) / 2, 1);
  glyph_box_.bottom = item_height_ - glyph_box_.top;
}

bool XListBox::SetItemGlyph(int index, unsigned id) {
  if (index < 0 || index >= GetCount()) return false;
  const LPARAM data = GetItemData(index);
  // Only the low word changes, so the value above it survives: 0x000C0263 with glyph 0x262 becomes
  // 0x000C0262.
  return SendMessage(LB_SETITEMDATA, WPARAM(index), (data & ~LPARAM{0xFFFF}) | LPARAM(id & 0xFFFF)) != LB_ERR;
}

void XListBox::HitTestRow(POINT point) {
  const int height = std::max(item_height_, 1), row = point.y / height;
  // With rows of 18 pixels and top 5, a point at y = 40 lies in visible row 2, which is entry 7.
  // Below the last entry the index matches no row, so DrawRow shows none as hot.
  hot_index_ = row + GetTopIndex();
  hot_rect_ = {0, row * height, Width(GetClientRect()), (row + 1) * height - 1};
}

void XListBox::DrawRow(const DRAWITEMSTRUCT& item, bool normal) {
  if (item.itemID < 0 || !RectVisible(item.hDC, item.rcItem)) return;
  // Selection outranks the disabled look, and that outranks the hot one, so a row under the mouse
  // is lit only if it is otherwise normal.
  RowState state = RowState::kNormal;
  if (item.itemState & ODS_SELECTED)
    state = RowState::kSelected;
  else if (!normal || (item.itemState & ODS_DISABLED))
    state = RowState::kDisabled;
  else if (mouse_options.single_click && hot_ && hot_index_ == item.itemID)
    state = RowState::kHot;
  const RowColors colors = GetRowColors(state, grey_ || (item.itemState & ODS_DISABLED));
  FillSolidRect(item.hDC, item.rcItem, colors.back);
  if (glyphs_on_) {
    const RECT place = OffsetRect(glyph_box_, item.rcItem.left, item.rcItem.top);
    DrawImage(GetItemGlyph(LPARAM(item.itemData))).DrawInRect(item.hDC, place, kAlignLeft | kAlignTop);
  }
  DrawRowColumns(item.hDC, item.rcItem, text_left_, GetText(item.itemID), tab_stops_, colors);
  // In a single list the highlight already marks the focused row. With multiple selection the
  // focus can stand on any row, selected or not, and needs its frame.
  const bool shows_focus = options_.multiple || !(item.itemState & ODS_SELECTED);
  if ((item.itemState & ODS_FOCUS) && shows_focus) DrawFocusRect(item.hDC, item.rcItem);
}

// ---- For the buttons beside the list

void XListBox::OnUpdateMoveUp(CCmdUI& ui) {
  const std::optional<Block> block = GetSelectedBlock();
  ui.Enable(block && block->first > 0);
}

void XListBox::OnUpdateMoveDown(CCmdUI& ui) {
  const std::optional<Block> block = GetSelectedBlock();
  ui.Enable(block && block->last + 1 < GetCount());
}

void XListBox::OnUpdateSingleSelection(CCmdUI& ui) {
  const std::optional<Block> block = GetSelectedBlock();
  // The first and last entry of the block are the same when just one is selected; an entry without
  // text doesn't count.
  ui.Enable(block && block->first == block->last && HasText(block->first));
}

void XListBox::OnUpdateSelection(CCmdUI& ui) {
  const std::vector<int> selection = GetSelection();
  // In a multiple list one selected entry with text is enough, while a single list asks only for a
  // selection.
  ui.Enable(options_.multiple ? std::ranges::any_of(selection, [this](int row) { return HasText(row); })
                              : !selection.empty());
}

}  // namespace uikit
