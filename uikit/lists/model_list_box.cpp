/*
 * Shows a stretch of a model's rows in a list box whose own entries are empty strings. A position
 * is found by text or by the focused row, FillWindow loads about three pages around it and notes
 * in rows_ which row belongs to which entry, and drawing and mouse positions look rows up there.
 * rows_ points into the model's blocks, so generation_ tells when it must be listed again from the
 * model's cursor, the row of entry 0. Focus, anchor and selection are copies of key and name and
 * don't depend on loaded blocks.
 */
#include "uikit/lists/model_list_box.h"

#include <algorithm>

#include "core/base/busy_cursor.h"
#include "uikit/lists/row_drawing.h"

namespace uikit {
namespace {

constexpr unsigned kReloadMilliseconds = 100;
constexpr int kFewRows = 8000;

// While this lives, the model's files stay open and its rows stay loaded.
struct Use {
  // The hold is taken before BeginUse and released after the destructor's body, so a Clear that
  // was put off runs after EndUse. Holds are counted: an inner one, as in FillWindow, doesn't
  // release the rows early.
  Use(ListModel& used, HWND parent) : model(used), hold(used) { model.BeginUse(parent); }
  ~Use() { model.EndUse(); }
  ListModel& model;
  const ListModel::Hold hold;
};

}  // namespace

void ModelListBox::AttachList(Fill fill) {
  options_.multiple = !options_.grey_look && (GetStyle() & (LBS_MULTIPLESEL | LBS_EXTENDEDSEL));
  MeasureFont();
  ResetContent();
  // With a client height of 205 and rows of 20 this gives 10. The inner max avoids a division by
  // zero, the outer one keeps at least one row for the page arithmetic in FillWindow.
  visible_rows_ = std::max(Height(GetClientRect()) / std::max(item_height_, 1), 1);
  search_text_.clear();
  // No row is cut off at the lower edge.
  const RECT window = GetWindowRect();
  // Window height less client height is the border: 209 - 205 + 10 * 20 = 204.
  SetWindowPos(0, 0, 0, Width(window), Height(window) - Height(GetClientRect()) + visible_rows_ * item_height_,
               SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  if (fill == Fill::kNow && model_) PositionAtText({}, 0);
}

void ModelListBox::SetModel(StringModel* model) {
  // The former model is still used here, so it must not be destroyed before another one or null is
  // set.
  if (model_ && model_ != model) model_->ResetCursor();
  model_ = model;
  selected_.clear();
  anchor_.reset();
  Empty();
  if (model_) PositionAtText({}, 0);
}

// ---- Filling

bool ModelListBox::ReloadLater() {
  // Clearing a held model would be deferred, and the box would be filled with the old rows again.
  // The callers check model_ for null first.
  if (!model_->IsHeld()) return false;
  SetTimer(kReloadTimer, kReloadMilliseconds);
  return true;
}

void ModelListBox::RefillAt(std::string_view text, bool clear_model) {
  if (!model_ || ReloadLater()) return;
  // This has to come before Clear, as it looks the focus up among the rows that are loaded now.
  const int line = FocusLine();
  if (clear_model) model_->Clear();
  PositionAtText(text, line);
}

void ModelListBox::Reload() {
  if (!model_ || ReloadLater()) return;
  const int line = FocusLine();
  model_->Clear();
  PositionAtFocus(line);
}

// The control's entries and rows_ go together, since an entry's index is also its index in rows_.
void ModelListBox::Empty() {
  ResetContent();
  rows_.clear();
  Invalidate();
}

void ModelListBox::SelectNothing() {
  selected_.clear();
  // With an anchor left, the range from it to the focus would still count as selected.
  anchor_.reset();
  Invalidate();
}

void ModelListBox::PositionAtText(std::string_view text, int rows_above) {
  const Use use(*model_, GetParent());
  RowPlace place{model_->FindText(text)};
  if (!place) {
    focus_.reset();
    selected_.clear();
    anchor_.reset();
    return Empty();
  }
  // A negative position means that the text sorts behind all rows of this block; SelectAndShow
  // resolves that. An empty text keeps offset 0, the start of the list.
  if (!text.empty()) place.offset = model_->InsertPosition(*place.node, text);
  SelectAndShow(place, rows_above);
}

// The selection stays as it is.
void ModelListBox::PositionAtFocus(int rows_above) {
  if (!focus_) return PositionAtText({}, 0);
  const Use use(*model_, GetParent());
  const RowPlace place = FocusPlace();
  if (!place) return Empty();
  // PlaceOf gives a substitute for a row that is gone. Focus and selection then move to it;
  // otherwise both stay untouched.
  if (!IsSameRow(MarkOf(place), *focus_)) Select(place, kPlain);  // the row is gone
  FillWindow(place, rows_above);
}

void ModelListBox::SelectAndShow(RowPlace place, int rows_above) {
  if (place.offset < 0) {
    RowArray* next = model_->Next(place.node);
    // The first row of the next block, or the last row of the list when there is no next block.
    place = next ? RowPlace{next} : RowPlace{place.node, place.node->count() - 1};
  }
  Select(place, kPlain);
  FillWindow(place, rows_above);
}

void ModelListBox::ListRows(RowPlace first, int count) {
  rows_.clear();
  // Goes along loaded blocks without reading, so the caller must have loaded the stretch. Blocks
  // after the first are taken from offset 0.
  for (; first && int(rows_.size()) < count; first = {first.node->next()})
    for (; first.offset < first.node->count() && int(rows_.size()) < count; first.offset++) rows_.push_back(first);
  generation_ = model_->generation();
}

// Loads the rows around the place and shows it that far below the upper edge, or nearer when the list ends there.
void ModelListBox::FillWindow(RowPlace place, int rows_above) {
  const core::BusyCursor busy;
  // Move may read blocks, and the places here point into others that must not be dropped
  // meanwhile.
  const ListModel::Hold hold(*model_);
  const int page = visible_rows_;
  rows_above = std::clamp(rows_above, 0, page - 1);
  RowPlace first = place;
  // With a page of 20 and 5 rows above, this goes up 25 rows. A result above 0 means that the list
  // began sooner.
  const bool at_start = model_->Move(first, -(page + rows_above)) > 0;
  RowPlace last = first;
  const int missing = model_->Move(last, 3 * page - 1);
  // The list ends within the three pages but has more rows above: take its last 60 instead, by
  // going back 59 from the last row. If both ends were met, the list is shorter than that and is
  // shown whole.
  if (missing && !at_start) {
    first = last;
    model_->Move(first, 1 - 3 * page);
  }
  window_mode_ = model_->row_count() >= kFewRows || !model_->IsFullyLoaded();
  if (!window_mode_) first = {model_->head()};
  // The cursor must be the row of entry 0, because RowAtIndex lists the rows from there. For a
  // list shown whole the listing is skipped when nothing has changed, which spares going through
  // thousands of rows.
  const bool moved = model_->SetCursor(first);
  if (window_mode_ || moved || generation_ != model_->generation() || int(rows_.size()) != model_->row_count())
    ListRows(first, window_mode_ ? 3 * page : model_->row_count());

  SetRedraw(false);
  int count = GetCount();
  // The entries are all alike, so the existing ones are kept and the number is adjusted at the
  // end.
  for (; count < int(rows_.size()); count++) InsertString(-1, {});
  for (; count > int(rows_.size()); count--) DeleteString(count - 1);
  SetRedraw(true);
  const int index = int(std::ranges::find(rows_, place) - rows_.begin());
  // The upper limit leaves a full page below the top: of 60 entries with a page of 20, index 55
  // with 5 rows above would give 50 and becomes 40.
  SetTopIndex(std::clamp(index - rows_above, 0, std::max(int(rows_.size()) - page, 0)));
  Invalidate(false);
}

// ---- Rows

ModelListBox::RowMark ModelListBox::MarkOf(RowPlace place) const {
  return {place.node->key(place.offset), model_->RowName(*place.node, place.offset)};
}

int ModelListBox::Order(const RowMark& a, const RowMark& b) const {
  // Negative when a comes first. The name decides between rows whose keys compare as equal.
  if (const int order = model_->CompareRecords(a.key, b.key)) return order;
  return model_->CompareText(a.name, b.name);
}

// The row, or what stands in its place now.
RowPlace ModelListBox::PlaceOf(const RowMark& mark) {
  RowArray* node = model_->Find(mark.key, false);
  if (!node) return {};
  // Several rows of a block can be alike in key, so the whole mark is compared.
  for (int i = 0; i < node->count(); i++)
    if (IsSameRow(MarkOf({node, i}), mark)) return {node, i};
  const int offset = model_->InsertPosition(*node, mark.name);
  return {node, offset < 0 ? node->count() - 1 : offset};
}

RowPlace ModelListBox::RowAtIndex(int index) {
  // The rows around may have been dropped or read again. What the box shows is found without reading.
  if (model_ && generation_ != model_->generation()) ListRows(model_->cursor(), int(rows_.size()));
  return index >= 0 && index < int(rows_.size()) ? rows_[size_t(index)] : RowPlace{};
}

RowPlace ModelListBox::RowUnder(POINT point) {
  // Division rounds towards zero, so a point just above the box would otherwise hit the top row.
  // With top index 40 and rows of 20, y = 65 gives entry 43.
  return point.y < 0 ? RowPlace{} : RowAtIndex(GetTopIndex() + point.y / std::max(item_height_, 1));
}

int ModelListBox::IndexOf(const RowMark& row) {
  // This call also lists the rows anew if the model has changed, so that the pointers used below
  // are valid.
  if (!RowAtIndex(0)) return -1;
  const auto found = std::ranges::find_if(
      rows_, [&](RowPlace place) { return place.node->key(place.offset) == row.key && IsSameRow(MarkOf(place), row); });
  return found == rows_.end() ? -1 : int(found - rows_.begin());
}

int ModelListBox::FocusLine() {
  const int line = focus_ ? IndexOf(*focus_) - GetTopIndex() : 0;
  return line >= 0 && line < visible_rows_ ? line : 0;
}

// ---- Selection

bool ModelListBox::IsSelected(const RowMark& row) const {
  // An open range is judged by comparing with its two ends, whichever comes first, so nothing
  // between them needs to be loaded.
  if (anchor_ && focus_) {
    const bool down = Order(*anchor_, *focus_) <= 0;
    return IsSameRow(row, *anchor_) || IsSameRow(row, *focus_) ||
           (Order(down ? *anchor_ : *focus_, row) < 0 && Order(row, down ? *focus_ : *anchor_) < 0);
  }
  const auto place = FindSelected(row);
  return place != selected_.end() && IsSameRow(*place, row);
}

// Among the selected rows, or where it would stand.
std::vector<ModelListBox::RowMark>::const_iterator ModelListBox::FindSelected(const RowMark& row) const {
  const auto before = [this](const RowMark& a, const RowMark& b) { return Order(a, b) < 0; };
  const auto [first, last] = std::equal_range(selected_.begin(), selected_.end(), row, before);
  // selected_ is sorted by Order. If no row is the same, the end of the equal ones is returned,
  // where an insertion keeps the order.
  return std::find_if(first, last, [&](const RowMark& other) { return IsSameRow(row, other); });
}

// The rows of an open range become selected ones of their own.
void ModelListBox::CloseRange() {
  if (!anchor_ || !focus_) return;
  const Use use(*model_, GetParent());
  const core::BusyCursor busy;
  const bool down = Order(*anchor_, *focus_) <= 0;
  // Copies, because the anchor is reset before the walk.
  const RowMark first = down ? *anchor_ : *focus_, last = down ? *focus_ : *anchor_;
  anchor_.reset();
  selected_.clear();
  for (RowPlace place = PlaceOf(first); place;) {
    RowMark row = MarkOf(place);
    // Ends the walk when the last row no longer exists and would not be met.
    if (Order(row, last) > 0) break;
    const bool end = IsSameRow(row, last);
    selected_.push_back(std::move(row));
    // Move returns more than 0 at the end of the list.
    if (end || model_->Move(place, 1)) break;
  }
}

const std::vector<ModelListBox::RowMark>& ModelListBox::GetSelectedRows() {
  CloseRange();
  return selected_;
}

void ModelListBox::Select(RowPlace place, How how) {
  RowMark row = MarkOf(place);
  if (how == kExtend && focus_) {
    // The anchor stays while the range is extended: from row 5 to 8 and then to 3 selects 5 to 8,
    // then 3 to 5. Back on row 5 the range becomes a single selected row.
    if (!anchor_) anchor_ = focus_;
    selected_.clear();
    focus_ = row;
    if (IsSameRow(*anchor_, row)) {
      anchor_.reset();
      selected_.push_back(std::move(row));
    }
  } else if (how == kToggle) {
    // Must run before the focus changes, as the focus is one end of the open range. It may also
    // read or drop blocks, so from here on the mark is used and not the place.
    CloseRange();
    focus_ = row;
    const auto known = FindSelected(row);
    if (known != selected_.end() && IsSameRow(*known, row))
      selected_.erase(known);
    else
      selected_.insert(known, std::move(row));
  } else {
    anchor_.reset();
    focus_ = row;
    selected_.assign(1, std::move(row));
  }
  Invalidate(false);
}

void ModelListBox::NotifySelChange() {
  ForgetTyping();
  // A derived class hears of the change before the parent window does.
  OnSelectionChanged();
  if (GetStyle() & LBS_NOTIFY)
    ::SendMessage(GetParent(), WM_COMMAND, WPARAM(MAKELPARAM(GetDlgCtrlID(), LBN_SELCHANGE)), LPARAM(m_hWnd));
}

// ---- Drawing

void ModelListBox::DrawItem(const DRAWITEMSTRUCT& item) {
  // Windows passes an item of -1 for an empty list box; RowAtIndex answers that with no row.
  const RowPlace place = RowAtIndex(item.itemID);
  if (!place) return;
  const RowMark row = MarkOf(place);
  RowState state = RowState::kNormal;
  // Selected goes before disabled, and disabled before hot.
  if (IsSelected(row))
    state = RowState::kSelected;
  else if (item.itemState & ODS_DISABLED)
    state = RowState::kDisabled;
  else if (mouse_options.single_click && hot_ && hot_index_ == item.itemID)
    state = RowState::kHot;
  const RowColors colors = GetRowColors(state, item.itemState & ODS_DISABLED);
  const RECT& area = item.rcItem;
  FillSolidRect(item.hDC, area, colors.back);
  DrawRowColumns(item.hDC, area, 0, model_->RowText(*place.node, place.offset), tab_stops(), colors);
  if (!focus_ || !IsSameRow(row, *focus_)) return;
  const COLORREF line = GetSysColor(COLOR_WINDOWTEXT);
  // Drawn last, or the row's background would cover the focus lines.
  FillSolidRect(item.hDC, {area.left, area.top, area.right, area.top + 1}, line);
  FillSolidRect(item.hDC, {area.left, area.bottom - 1, area.right, area.bottom}, line);
}

}  // namespace uikit
