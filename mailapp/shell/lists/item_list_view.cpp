/*
 * Keeps the current row, the anchor and the selection of a list in step with its changing rows,
 * and hands the commands to their helpers. A row's number holds only until the rows change; its
 * key lets SetRowCount find it again. The selected keys are in one ItemSelection that the views
 * share, owned by the view that last called TakeSelection, so questions about the selection also
 * test the owner. Scrolling needs layout_, which OnInitialUpdate creates, and several methods do
 * nothing before that.
 */
#include "mailapp/shell/lists/item_list_view.h"

#include <algorithm>
#include <utility>

#include "core/app/window_messages.h"
#include "core/base/busy_cursor.h"
#include "mailapp/commands.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/lists/item_files.h"
#include "mailapp/shell/lists/item_printer.h"
#include "mailapp/shell/lists/item_search.h"
#include "mailapp/shell/lists/item_selection.h"
#include "mailapp/shell/lists/item_text.h"
#include "mailapp/shell/lists/strings.h"
#include "mailapp/shell/settings/doc_stand.h"

namespace mailapp {

const MessageMap& ItemListView::Messages() {
  // Clearing the maximized state is handled like a restored frame, as either can be the moment for
  // a scroll that was put off.
  static const MessageMap map{ListView::Messages(),
                              {
                                  On(WM_DESTROY, &ItemListView::OnDestroy),
                                  On(WM_ERASEBKGND, &ItemListView::OnEraseBkgnd),
                                  On(WM_KEYDOWN, &ItemListView::OnKeyDown),
                                  On(WM_KEYUP, &ItemListView::OnKeyUp),
                                  On(WM_SETFOCUS, &ItemListView::OnSetFocus),
                                  On(WM_KILLFOCUS, &ItemListView::OnKillFocus),
                                  On(wm::kQueryClose, &ItemListView::OnQueryClose),
                                  On(wm::kFrameRestored, &ItemListView::OnFrameRestored),
                                  On(wm::kMaximizedCleared, &ItemListView::OnFrameRestored),
                                  On(wm::kIdentityChanged, &ItemListView::OnIdentityChanged),
                                  On(wm::kSearchAgain, &ItemListView::OnSearchAgain),
                                  OnRegistered(DragDropMessage(), &ItemListView::OnDragDrop),
                                  OnCommand(ID_EDIT_COPY, &ItemListView::OnCopy),
                                  OnUpdate(ID_EDIT_COPY, &ItemListView::OnUpdateCopy),
                                  OnCommand(ID_FILE_PRINT, &ItemListView::OnFilePrint),
                                  OnUpdate(ID_FILE_PRINT, &ItemListView::OnUpdateShown),
                                  OnCommand(command::kExport, &ItemListView::OnExport),
                                  OnUpdate(command::kExport, &ItemListView::OnUpdateShown),
                                  OnCommand(command::kDecode, &ItemListView::OnDecode),
                                  OnUpdate(command::kDecode, &ItemListView::OnUpdateShown),
                                  OnCommand(command::kChooseFont, &ItemListView::OnChooseFont),
                              }};
  return map;
}

ItemListView::ItemListView() = default;
ItemListView::~ItemListView() = default;

DocStand& ItemListView::place() const { return *static_cast<DocStand*>(GetDocument()); }
bool ItemListView::IsFrameMinimized() const { return place().IsFrameMinimized(); }

void ItemListView::OnInitialUpdate() {
  if (layout_) return;
  // The font is set while there is no layout, when OnViewFontChanged returns at once; the layout
  // is then built with the right font.
  SetViewFont(place().identity().stand_font);
  layout_ = std::make_unique<uikit::RowScrollLayout>(*this, true);
  layout_->Attach();
}

void ItemListView::OnDestroy() {
  if (const DragData* drag = GetCurrentDrag(); drag && drag->source() == m_hWnd) {
    // The press is forgotten first, so that nothing called while the drag ends finds it still
    // pending.
    press_.reset();
    EndCurrentDrag();
  }
  ReleaseSearch(place());
  // The shared selection outlives this view and must not keep a pointer to it.
  if (OwnsSelection()) GetItemSelection().SetOwner(nullptr);
  ListView::OnDestroy();
}

LRESULT ItemListView::OnQueryClose(WPARAM, LPARAM) {
  ReleaseSearch(place());
  return true;
}

// ---- Rows

int ItemListView::RowHeightFor(int line_height) const { return std::max(line_height, MinimumRowHeight()); }
// A client area 50 high with rows of 20 has 2 whole rows; one only 10 high would have 0, which is
// raised to 1 so that paging still moves.
int ItemListView::RowsPerPage() const { return std::max(Height(GetClientRect()) / GetRowHeight(), 1); }

RECT ItemListView::RowRect(int row) const {
  // The result depends on the scroll position: row 5 with a height of 20 begins at 100 in the
  // document, and at 40 here when the view is scrolled down by 60.
  const int top = DocToClient(POINT{0, row * GetRowHeight()}).y;
  return {0, top, GetClientRect().right, top + GetRowHeight()};
}

std::optional<int> ItemListView::RowAt(POINT at) const {
  return at.y >= 0 && RowFromY(at.y) < row_count_ ? std::optional(RowFromY(at.y)) : std::nullopt;
}

std::optional<int> ItemListView::RowAtScreen(POINT screen) const {
  return screen == POINT{-1, -1} ? std::nullopt : RowAt(ClientToDoc(ScreenToClient(screen)));
}

void ItemListView::RepaintRow(int row) {
  const RECT area = RowRect(row);
  InvalidateRect(&area, false);
}

bool ItemListView::FindRow(const ItemDisplay& key) {
  const std::optional<int> row = RowOfDisplay(key);
  if (row) RepaintRow(*row);
  return row.has_value();
}

void ItemListView::ApplyRowCount() {
  if (!layout_) return;
  layout_->SetRowCountKeep(row_count_, true);
  layout_->Apply(uikit::ScrollLayout::kSizes);
  layout_->SaveScrollPosition();
}

void ItemListView::SetRowCount(int count, std::optional<int> fallback_row) {
  row_count_ = count;
  // This is a bare number without a key, so it can't be found again among the changed rows.
  hot_row_.reset();
  // If the current item moved from row 7 to row 4, row 4 becomes current. The key itself is left
  // alone, since it may be that of an article within a collapsed thread and differ from the row's
  // own. An anchor that is gone moves to the current row.
  if (const std::optional<int> row = current_key_ ? RowOfDisplay(current_key_) : std::nullopt) {
    current_row_ = *row;
    anchor_row_ = (anchor_key_ ? RowOfDisplay(anchor_key_) : std::nullopt).value_or(*row);
  } else {
    // With 5 rows left, row 9 becomes row 4. Without rows the result is 0, and SetCurrentRow then
    // stores an empty key.
    SetCurrentRow(std::clamp(fallback_row.value_or(current_row_), 0, std::max(count - 1, 0)));
  }

  if (OwnsSelection()) {
    ItemSelection& selection = GetItemSelection();
    for (const ItemDisplay& key : selection.Keys()) {
      const std::optional<int> row = RowOfDisplay(key);
      // A key may lead to a row that only stands for it, as a collapsed thread does. That row has
      // another key, so the selection drops this one as well.
      if (!row || RowDisplay(*row) != key) selection.Remove(key);
    }
    if (!selection.count() && count) selection.Add(RowDisplay(current_row_));
    OnSelectionChanged();
  }
  ApplyRowCount();
  Invalidate(false);
}

void ItemListView::ClearRows() {
  // The keys go first, or SetRowCount would look for the old rows. DeselectAll also tells the
  // derived view, which SetRowCount does only for the owner of the selection.
  anchor_key_ = current_key_ = {};
  current_row_ = 0;
  DeselectAll();
  SetRowCount(0);
}

void ItemListView::Renumber(const Numbers& numbers) {
  // The old number is still right for the screen at this point, so the repaint must come before
  // the new numbers are taken over.
  if (hot_row_) RepaintRow(*std::exchange(hot_row_, std::nullopt));
  row_count_ = numbers.count;
  current_row_ = numbers.current;
  anchor_row_ = numbers.anchor;
  // The scroll position changes together with the extent. When 10 rows of 20 pixels are loaded
  // above the visible ones, scroll_y has to be 200 larger for the picture to stand still.
  SetVerticalExtent(numbers.scroll_y, row_count_ * GetRowHeight());
  ApplyRowCount();
}

void ItemListView::SetCurrentRow(int row) {
  anchor_row_ = current_row_ = row;
  // RowDisplay may only be asked for a row that exists, so an empty list gets an empty key.
  anchor_key_ = current_key_ = row < row_count_ ? RowDisplay(row) : ItemDisplay();
}

// ---- Scrolling

void ItemListView::ScrollToRow(int row) {
  // For a minimized frame only the flag is set. OnFrameRestored later calls this again with the
  // current row, and that call clears the flag if the frame is open by then.
  scroll_put_off_ = IsFrameMinimized();
  if (!layout_ || scroll_put_off_) return;
  const std::optional<int> left = row < row_count_ ? TextLeft(row) : std::nullopt;
  const int x = left ? ScrollTargetForText(*left) : GetScrollPosition().x;
  ScrollToPoint({x, layout_->TargetForRow(row).y});
}

// It stays where it is for as long as some of the text is in view.
int ItemListView::ScrollTargetForText(int left) {
  constexpr int kLeastShown = 40, kShown = 300;
  const int x = GetScrollPosition().x, width = layout_->visible().cx;
  // With a width of 500 and x at 0, text at 400 stays put, since 40 pixels of it fit. Text at 600
  // doesn't, and the target is 600 + 300 - 500 = 400. In a view only 200 wide that would be 700,
  // which is limited to 600 to keep the beginning of the text in view.
  if (left + kLeastShown <= x + width && left + kShown > x) return x;
  // The layout has to know of the greater width before the caller scrolls there.
  if (layout_->NoteWidth(left + kShown)) layout_->Apply(layout_->GetApplyFlags());
  return std::clamp(left + kShown - width, 0, left);
}

void ItemListView::OnFrameRestored() {
  if (scroll_put_off_) ScrollToRow(current_row_);
}

void ItemListView::OnActivateView(bool activate, CView* activated, CView* deactivated) {
  if (activate) OnFrameRestored();
  ListView::OnActivateView(activate, activated, deactivated);
}

void ItemListView::OnScrolled() {
  if (layout_) layout_->SaveScrollPosition();
}

void ItemListView::OnViewSized(UINT kind, SIZE size) {
  // A minimized window's size says nothing about the list, so the layout keeps the last real one.
  if (layout_ && kind != SIZE_MINIMIZED) layout_->SetViewSize(size);
}

// ---- Selection

bool ItemListView::OwnsSelection() const { return GetItemSelection().owner() == this; }
bool ItemListView::HasSelection() const { return OwnsSelection() && GetItemSelection().count() > 0; }
bool ItemListView::SelectionIsMultiple() const { return HasSelection() && !SelectionIsSingle(); }
bool ItemListView::IsSelected(const ItemDisplay& key) const {
  return OwnsSelection() && GetItemSelection().Contains(key);
}
bool ItemListView::IsRowSelected(int row) const {
  // The row is checked before RowDisplay is called, which takes only existing rows.
  return row < row_count_ && HasSelection() && IsSelected(RowDisplay(row));
}
// The count is that of the shared selection, whoever owns it; IsRowSelected adds the test that it
// is this view.
bool ItemListView::SelectionIsSingle() const { return GetItemSelection().count() == 1 && IsRowSelected(current_row_); }

std::vector<ItemDisplay> ItemListView::SelectedKeys() const {
  return OwnsSelection() ? GetItemSelection().Keys() : std::vector<ItemDisplay>();
}

bool ItemListView::AnySelectedKey(const std::function<bool(const ItemDisplay&)>& test) const {
  return OwnsSelection() && GetItemSelection().Any(test);
}

void ItemListView::DeselectAll() {
  if (!HasSelection()) return;
  GetItemSelection().Clear();
  Invalidate(false);
  OnSelectionChanged();
}

void ItemListView::TakeSelection() {
  ItemSelection& selection = GetItemSelection();
  if (selection.owner() == this) return;
  // The former owner must deselect while it still owns the selection, because DeselectAll does
  // nothing in any other view. That also repaints its rows.
  if (selection.owner()) selection.owner()->DeselectAll();
  selection.SetOwner(this);
  if (row_count_) selection.Add(RowDisplay(current_row_));
  RepaintRow(current_row_);
  OnSelectionChanged();
}

void ItemListView::OnSetFocus(HWND before) {
  ListView::OnSetFocus(before);
  TakeSelection();
}

void ItemListView::OnKillFocus(HWND after) {
  resting_point_.reset();
  ListView::OnKillFocus(after);
}

bool HasMultipleSelection(const CDocument& document) {
  const ItemListView* owner = GetItemSelection().owner();
  return owner && owner->GetDocument() == &document && owner->SelectionIsMultiple();
}

// ---- Font

void ItemListView::OnViewFontChanged() {
  if (!layout_) return;
  // Read before the row height changes. Row 10 at the top is at 160 with rows of 16, and must be
  // at 200 with rows of 20.
  const int top_row = FirstVisibleRow();
  layout_->Remeasure();
  ApplyRowCount();
  ScrollToPoint({GetScrollPosition().x, top_row * GetRowHeight()});
  // Loading may renumber the rows, so the scroll uses the number that LoadAround returns, not the
  // old one.
  ScrollToRow(LoadAround(current_row_));
}

void ItemListView::OnIdentityChanged() {
  SetViewFont(place().identity().stand_font);
  Invalidate(false);
}

void ItemListView::OnChooseFont() {
  if (!ChangeFont(place().GetTitle(), [this](const LOGFONT& font) { place().identity().stand_font = font; })) return;
  const core::BusyCursor busy;
  place().SaveIdentity();
  ReloadAllIdentities();
}

// ---- Commands

unsigned CaptionOf(ListCommand command) {
  // The order must match ListCommand, whose value is the index: kExport is 2 and gets kExporting.
  // A new command needs its caption at the same place.
  constexpr unsigned kCaptions[] = {text::kPrinting, text::kCopying, text::kExporting, text::kDecoding,
                                    text::kSearching};
  return kCaptions[int(command)];
}

std::unique_ptr<OperationList> ItemListView::CollectItems(ListCommand command) {
  SetSearchOwner(nullptr);
  return CollectSelection(command);
}

void ItemListView::OfferSearchAgain(std::function<void()> when_cancelled) {
  when_search_cancelled_ = std::move(when_cancelled);
  // Posted rather than sent, so the reader that is closing can finish before OnSearchAgain runs.
  PostMessage(wm::kSearchAgain);
}

void ItemListView::OnSearchAgain() {
  // Taking the function out of the member makes a second message do nothing, and keeps it callable
  // if the view is destroyed meanwhile.
  const std::function<void()> when_cancelled = std::exchange(when_search_cancelled_, nullptr);
  const HWND window = m_hWnd;
  // The search may end with this window destroyed, so its handle was copied beforehand and no
  // member is used after SearchItems.
  if (when_cancelled && IsSearchOwner(&place()) && !SearchItems(*this) && IsWindow(window)) when_cancelled();
}

void ItemListView::OnUpdateShown(CCmdUI& ui) { place().EnableIfShown(ui); }
void ItemListView::OnCopy() { CopySelected(*this); }
void ItemListView::OnExport() { ExportSelected(*this); }
void ItemListView::OnDecode() { DecodeSelected(*this); }

bool ItemListView::OnPreparePrinting(CPrintInfo* info) {
  std::unique_ptr<OperationList> items = CollectItems(ListCommand::kPrint);
  // Each of these can stop the printing, so the printer is made only after all have agreed.
  if (!items || !ConfirmPrinting(*items, m_hWnd) || !PreparePrinting(info)) return false;
  printer_ = std::make_unique<ItemPrinter>(std::move(items), PrintWith(place()));
  return true;
}

bool ItemListView::PreparePage(HDC dc, CPrintInfo* info) {
  info->m_bContinuePrinting = AfxAbortProc() && printer_->HasPage(dc, info->m_nCurPage);
  // When there is no further page, NextCopy decides. If another copy is due, printing is kept on
  // and the result is false; if not, m_bContinuePrinting stays off and the print ends.
  if (info->m_bContinuePrinting || !NextCopy(info)) return true;
  info->m_bContinuePrinting = true;
  return false;
}

void ItemListView::OnPrint(HDC dc, CPrintInfo* info) {
  printer_->PrintPage(dc, info->m_nCurPage);
  NextCopyPage(info);
}

// The printer, with the items it holds, lives from a successful OnPreparePrinting until here;
// PreparePage and OnPrint use it without a test and must run in between.
void ItemListView::OnEndPrinting(HDC, CPrintInfo*) { printer_.reset(); }

}  // namespace mailapp
