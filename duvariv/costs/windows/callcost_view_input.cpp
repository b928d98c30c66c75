// Selecting calls with the mouse and the keys.
#include <algorithm>

#include "duvariv/costs/windows/callcost_view.h"

namespace duvariv {
namespace {

// In milliseconds. The timer keeps a drag going while the mouse rests outside the window and sends
// no moves.
constexpr unsigned kDragTimer = 1, kDragPeriod = 50;
constexpr unsigned kHotTimer = 2, kHotPeriod = 200;  // notices that the mouse has left

}  // namespace

// Callers may pass a row beyond either end, as the page keys do, since it is clamped here. With no
// rows nothing happens, which also covers End, where the row would be -1.
void CallcostView::MoveFocus(int row, Selecting selecting) {
  if (rows().empty()) return;
  row = std::clamp(row, 0, GetRowCount() - 1);
  // The lines around the focused row are part of its drawing, so both the row that loses the focus
  // and the one that gets it must be painted again.
  layout_->InvalidateRows(std::exchange(focus_row_, row), 1);
  layout_->InvalidateRows(row, 1);
  if (selecting != Selecting::kRange) anchor_row_ = row;
  if (selecting == Selecting::kToggle) {
    rows()[row]->selected = !rows()[row]->selected;
  } else {
    // The focus has already moved, and except for a range so has the anchor. For kAlone both ends
    // are therefore the same row; with the anchor at 5, a range to row 2 covers 2 to 5.
    const auto [first, last] = std::minmax(anchor_row_, focus_row_);
    const CallRows& all = rows();
    // Goes through all rows because earlier selections may lie anywhere, but repaints just those
    // whose state changes.
    for (int i = 0; i < std::ssize(all); ++i)
      if (const bool is_in = first <= i && i <= last; std::exchange(all[i]->selected, is_in) != is_in)
        layout_->InvalidateRows(i, 1);
  }
  layout_->EnsureRowVisible(row);
  RefreshRows();
  ShowTotals();
}

// ---- The mouse

void CallcostView::OnDocLButtonDown(UINT flags, POINT point) {
  SetFocus();
  const int row = RowFromY(point.y);
  if (row >= GetRowCount()) return;
  const Selecting selecting = flags & MK_SHIFT     ? Selecting::kRange
                              : flags & MK_CONTROL ? Selecting::kToggle
                                                   : Selecting::kAlone;
  MoveFocus(row, selecting);
  // Ctrl starts no drag: DragTo selects a range, which would clear the other rows picked one by
  // one.
  if (selecting == Selecting::kToggle) return;
  SetCapture();
  SetTimer(kDragTimer, kDragPeriod);
}

void CallcostView::OnDocMouseMove(UINT, POINT point) {
  if (GetCapture() != m_hWnd) return SetHotRow(mouse_options.single_click ? RowFromY(point.y) : kNoRow);
  // Outside the window the timer does the dragging, so the speed of scrolling does not depend on
  // how much the mouse is moved.
  if (const RECT seen = GetClientRectDoc(); seen.top <= point.y && point.y < seen.bottom) DragTo(point.y);
}

void CallcostView::OnDocLButtonUp(UINT, POINT) {
  // Giving up the capture is what ends the drag. The drag timer sees it at its next tick and stops
  // itself.
  if (GetCapture() == m_hWnd) ReleaseCapture();
}

void CallcostView::OnDocRButtonDown(UINT, POINT point) {
  SetFocus();
  // A row that is already selected keeps the whole selection, so that a command from the context
  // menu can apply to all of it.
  if (const int row = RowFromY(point.y); row < GetRowCount() && !rows()[row]->selected)
    MoveFocus(row, Selecting::kAlone);
}

void CallcostView::DragTo(int y) {
  if (RowFromY(y) != focus_row_) MoveFocus(RowFromY(y), Selecting::kRange);
}

void CallcostView::SetHotRow(int row) {
  // The empty space below the last row counts as no row.
  if (row >= GetRowCount()) row = kNoRow;
  if (std::exchange(hot_row_, row) == row) return;
  Invalidate(false);
  if (row == kNoRow)
    KillTimer(kHotTimer);
  else
    SetTimer(kHotTimer, kHotPeriod);
}

void CallcostView::OnTimer(UINT timer) {
  const POINT mouse = ClientToDoc(ScreenToClient(GetCursorPos()));
  const RECT seen = GetClientRectDoc();
  if (timer == kHotTimer) {
    if (!PtInRect(seen, mouse)) SetHotRow(kNoRow);
  } else if (timer != kDragTimer) {
    ListView::OnTimer(timer);
  } else if (GetCapture() != m_hWnd) {
    KillTimer(kDragTimer);
  } else if (mouse.y < seen.top) {
    // Half a row past the edge falls in the next hidden row, and MoveFocus scrolls it into view.
    // With rows 20 high and a row starting at the top edge, 10 above that edge is the row before
    // it.
    DragTo(seen.top - GetRowHeight() / 2);
  } else if (mouse.y >= seen.bottom) {
    DragTo(seen.bottom + GetRowHeight() / 2);
  }
}

// ---- The keys

void CallcostView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
  const bool has_control = GetKeyState(VK_CONTROL) < 0;
  const Selecting selecting = GetKeyState(VK_SHIFT) < 0 ? Selecting::kRange : Selecting::kAlone;
  // At least one row, so that the page keys still move in a very low window. A page 400 high with
  // rows of 16 gives 25 rows, and Ctrl with an arrow then moves 12.
  const int page = std::max<int>(layout_->page().cy / GetRowHeight(), 1);
  const int step = has_control ? std::max(page / 2, 1) : 1;
  const int sideways = has_control ? layout_->page().cx : layout_->char_width();
  switch (key) {
    case VK_HOME:
      return MoveFocus(0, selecting);
    case VK_END:
      return MoveFocus(GetRowCount() - 1, selecting);
    case VK_PRIOR:
      return MoveFocus(focus_row_ - page, selecting);
    case VK_NEXT:
      return MoveFocus(focus_row_ + page, selecting);
    case VK_UP:
      return MoveFocus(focus_row_ - step, selecting);
    case VK_DOWN:
      return MoveFocus(focus_row_ + step, selecting);
    case VK_LEFT:
    case VK_RIGHT:
      ScrollBy({key == VK_LEFT ? -sideways : sideways, 0});
      return;
  }
  ListView::OnKeyDown(key, repeat, flags);
}

}  // namespace duvariv
