// What mouse and keys do in an item list.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/shell/lists/item_selection.h"
#include "platform/frame/frame_wnd.h"

namespace mailapp {
namespace {

constexpr int kDragDistance = 3;
constexpr UINT kSelectKeys = MK_SHIFT | MK_CONTROL;

UINT KeysDown() {
  return (GetKeyState(VK_SHIFT) < 0 ? MK_SHIFT : 0u) | (GetKeyState(VK_CONTROL) < 0 ? MK_CONTROL : 0u);
}

}  // namespace

// ---- Selecting

void ItemListView::SelectClick(UINT keys, int row) {
  if (row < 0 || row >= row_count_) return;
  // Loading can give the row another number, so this comes before any row number is used below.
  if ((keys & kSelectKeys) == MK_SHIFT) row = LoadFromAnchor(row);

  // Only the rows that look different afterwards are drawn again.
  const int first = FirstVisibleRow(), former = current_row_;
  std::vector<bool> was_selected;
  for (int i = 0; i < RowsPerPage() + 2; i++) was_selected.push_back(IsRowSelected(first + i));

  ItemSelection& selection = GetItemSelection();
  if (!OwnsSelection()) {
    SetCurrentRow(row);
  } else if (keys & MK_CONTROL) {
    // Control is tested before Shift, so both together toggle. SetCurrentRow comes first because
    // it sets the key that is toggled.
    SetCurrentRow(row);
    selection.Contains(current_key_) ? selection.Remove(current_key_) : selection.Add(current_key_);
  } else if (keys & MK_SHIFT) {
    SelectRange(row);
  } else {
    SetCurrentRow(row);
    selection.Clear();
    selection.Add(current_key_);
  }

  for (int i = 0; i < int(was_selected.size()); i++)
    if (was_selected[i] != IsRowSelected(first + i)) RepaintRow(first + i);
  if (former != row) {
    RepaintRow(former);
    RepaintRow(row);
  }
  // Until the mouse is 3 pixels away from here, hovering selects nothing, so a mouse that lies
  // still does not undo a move made with the keys.
  resting_point_ = GetCursorPos();
  OnSelectionChanged();
}

// If the anchor is selected, the range runs from it to `row` in either direction. SetCurrentRow
// moves the anchor too, so it is saved before and put back after. With anchor 2, row 4 selects 2
// to 4, and row 1 after that selects 1 and 2.
void ItemListView::SelectRange(int row) {
  ItemSelection& selection = GetItemSelection();
  const int anchor = anchor_row_;
  const bool has_anchor = IsRowSelected(anchor);
  selection.Clear();
  SetCurrentRow(row);
  if (!has_anchor) return;
  anchor_row_ = anchor;
  anchor_key_ = RowDisplay(anchor);
  for (int i = std::min(anchor, row); i <= std::max(anchor, row); i++) selection.Add(RowDisplay(i));
}

void ItemListView::SelectOnly(int row, const ItemDisplay& key) {
  if (row < 0 || row >= row_count_) return;
  row = LoadAround(row);
  SelectClick(0, row);
  if (key) current_key_ = key;
  ScrollToRow(row);
}

// ---- Keys

std::optional<int> ItemListView::RowForKey(UINT key, bool control) const {
  // Control makes an arrow key move half a page, but at least one row: 4 rows where 9 fit. The
  // result can lie outside the list; OnKeyDown clamps it.
  const int page = RowsPerPage(), step = control ? std::max(page / 2, 1) : 1;
  switch (key) {
    case VK_UP:
      return current_row_ - step;
    case VK_DOWN:
      return current_row_ + step;
    case VK_PRIOR:
      return current_row_ - page;
    case VK_NEXT:
      return current_row_ + page;
    case VK_HOME:
      return 0;
    case VK_END:
      return row_count_ - 1;
    default:
      return std::nullopt;
  }
}

void ItemListView::OnKeyDown(UINT key, UINT repeat, UINT flags) {
  if (DragData* drag = GetCurrentDrag()) return drag->OnKey(key);
  // Without rows, the upper bound of the clamp below would be -1, less than the lower one.
  if (!row_count_) return ListView::OnKeyDown(key, repeat, flags);
  if (key == VK_RETURN) return OpenCurrent();

  const UINT keys = KeysDown();
  const bool control = keys & MK_CONTROL;
  if (key == VK_LEFT || key == VK_RIGHT) {
    const int step = control ? layout_->visible().cx - layout_->char_width() : layout_->char_width();
    ScrollBy({key == VK_LEFT ? -step : step, 0});
    return;
  }
  // Asks only whether the key moves the current row. The target is worked out again below, since
  // loading can change both current_row_ and row_count_.
  if (!RowForKey(key, control)) return ListView::OnKeyDown(key, repeat, flags);
  LoadAround(current_row_);
  const int row = LoadAround(std::clamp(*RowForKey(key, control), 0, row_count_ - 1));
  // Only Shift is passed on, as Control has already chosen the step. In 10 rows, a page of 5 down
  // from row 8 gives 13, clamped to 9; the next press stays at 9 and leaves the selection alone.
  if (row != current_row_) SelectClick(keys & MK_SHIFT, row);
  ScrollToRow(current_row_);
}

void ItemListView::OnKeyUp(UINT key, UINT repeat, UINT flags) {
  if (DragData* drag = GetCurrentDrag()) return drag->OnKey(key);
  ListView::OnKeyUp(key, repeat, flags);
}

// ---- Buttons

RECT ItemListView::DragStartRect(POINT at) const {
  const POINT middle = DocToClient(at);
  return IntersectRect(InflateRect({middle.x, middle.y, middle.x, middle.y}, kDragDistance, kDragDistance),
                       GetClientRect());
}

// A press within a selection may be the start of a drag of all of it, so it changes nothing yet.
void ItemListView::OnDocLButtonDown(UINT keys, POINT at) {
  const std::optional<int> row = RowAt(at);
  if (!row) return;
  // SelectClick selects nothing in a list that does not own the selection, so ownership is taken
  // first.
  TakeSelection();
  const bool deferred = IsRowSelected(*row) && ((keys & MK_CONTROL) || (!(keys & MK_SHIFT) && SelectionIsMultiple()));
  const Press press{keys & kSelectKeys, at.x, RowDisplay(*row), deferred};
  const RECT start = DragStartRect(at);
  if (!deferred) SelectClick(keys, *row);
  EndCurrentDrag();
  // OnButtonUp empties press_ when a drag ends, so the new press is stored only once the old drag
  // is over.
  press_ = press;
  BeginDrag(RowOfDisplay(press.key).value_or(current_row_), start);
}

// Both members are emptied first, so one press cannot act twice. A drag that left its start, or a
// row that is gone, changes nothing. A deferred press makes its selection now: with rows 0 to 2
// selected, a plain click on 1 leaves only 1.
void ItemListView::OnButtonUp(bool was_click) {
  const std::optional<Press> press = std::exchange(press_, std::nullopt);
  const bool opens = std::exchange(hot_click_, false) && uikit::mouse_options.single_click;
  const std::optional<int> row = press && was_click ? RowOfDisplay(press->key) : std::nullopt;
  if (!row) return;
  if (opens && !press->keys) {
    SelectClick(0, *row);
    ClickAt(*row, press->x);
  } else if (press->deferred) {
    SelectClick(press->keys, *row);
  }
}

LRESULT ItemListView::OnDragDrop(WPARAM, LPARAM lparam) {
  const DragData* drag = DragData::FromMessage(lparam);
  if (drag && drag->operation() == DragOperation::kEnd) OnButtonUp(!drag->HasLeftStart());
  return 0;
}

void ItemListView::OnDocLButtonDblClk(UINT keys, POINT at) {
  const std::optional<int> row = RowAt(at);
  if (!row || uikit::mouse_options.single_click) return;
  // The second press of a quick pair counts as a press of its own, so Control toggles the row
  // twice.
  if (keys & kSelectKeys) return OnDocLButtonDown(keys, at);
  ClickAt(*row, at.x);
}

void ItemListView::OnDocRButtonDown(UINT keys, POINT at) {
  const std::optional<int> row = RowAt(at);
  if (!row) return;
  TakeSelection();
  if (!IsRowSelected(*row)) SelectClick(keys, *row);
}

// ---- Where one click opens, resting selects

void ItemListView::SetHotRow(std::optional<int> row) {
  if (row == hot_row_) return;
  if (hot_row_) RepaintRow(*hot_row_);
  hot_row_ = row;
  if (hot_row_) RepaintRow(*hot_row_);
}

LRESULT ItemListView::OnHoverQuery(uikit::KitQuery& query) {
  const POINT mouse = GetCursorPos();
  // Two pixels each way still count as rest, three in one direction as a move. Without a resting
  // point the mouse counts as moved.
  const bool has_moved = !resting_point_ || std::abs(mouse.x - resting_point_->x) >= kDragDistance ||
                         std::abs(mouse.y - resting_point_->y) >= kDragDistance;
  const std::optional<int> row = query.over ? RowAt(ClientToDoc(query.point)) : std::nullopt;
  SetHotRow(row);
  if (!row) return uikit::kTakesPart;
  query.area = RowRect(*row);
  if (!query.select || !has_moved) return uikit::kTakesPart;

  // SelectClick selects only in the list that owns the selection, which is the one that had the
  // focus last, so the view is activated first.
  if (GetFocus() != m_hWnd) GetParentFrame()->SetActiveView(this);
  if (const UINT keys = KeysDown(); keys || !IsRowSelected(*row)) {
    SelectClick(keys, *row);
  } else {
    RepaintRow(current_row_);
    SetCurrentRow(*row);
    RepaintRow(current_row_);
  }
  return uikit::kTakesPart;
}

LRESULT ItemListView::OnHoverSelect(uikit::KitQuery&) {
  // Lets the next release open the item in OnButtonUp. Without a resting point, the next hover can
  // select before the mouse has moved.
  hot_click_ = true;
  resting_point_.reset();
  return uikit::kTakesPart;
}

}  // namespace mailapp
