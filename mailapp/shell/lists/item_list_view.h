// The list under every mail tray, news stand and newsgroup window: a current row, selection by mouse and keys, and the
// commands that all lists have (copy, export, decode, print, search, font).
//
// It knows rows by their number and their key. A derived view says what they show and what opening one does. Only the
// list that had the focus last shows selected rows (item_selection.h).
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "mailapp/shell/lists/item_display.h"
#include "mailapp/shell/lists/operation_list.h"
#include "uikit/kit_query.h"
#include "uikit/views/list_view.h"

namespace mailapp {

class DocStand;
class ItemPrinter;
class RowPainter;
struct ListRowColors;

enum class ListCommand { kPrint, kCopy, kExport, kDecode, kSearch };
unsigned CaptionOf(ListCommand command);  // the number of a text, such as "Copying"

enum class SearchScope { kAll, kSelected, kFromHere };

class ItemListView : public uikit::ListView {
 public:
  ItemListView();
  ~ItemListView() override;

  DocStand& place() const;  // its document

  // ---- Rows

  int GetRowCount() override { return row_count_; }
  int row_count() const { return row_count_; }
  int current_row() const { return current_row_; }
  const ItemDisplay& current_key() const { return current_key_; }  // none without rows
  int FirstVisibleRow() const { return RowFromY(GetScrollPosition().y); }
  int RowsPerPage() const;      // whole ones, at least 1
  RECT RowRect(int row) const;  // in the client area

  virtual ItemDisplay RowDisplay(int row) const = 0;  // of a row that exists
  virtual std::optional<int> RowOfDisplay(const ItemDisplay& key) const = 0;

  void RepaintRow(int row);
  bool FindRow(const ItemDisplay& key);  // repaints its row; false if it has none
  // While the window is an icon, the row comes into view when that opens.
  void ScrollToRow(int row);

  // ---- Selection. All of these answer false, or nothing, for a view that doesn't own it.

  bool OwnsSelection() const;
  bool HasSelection() const;
  bool SelectionIsSingle() const;    // just the current row
  bool SelectionIsMultiple() const;  // several rows, or one that isn't current
  bool IsSelected(const ItemDisplay& key) const;
  bool IsRowSelected(int row) const;
  std::vector<ItemDisplay> SelectedKeys() const;
  bool AnySelectedKey(const std::function<bool(const ItemDisplay&)>& test) const;

  // The row becomes current, comes into view, and is the only selected one. A key that is given is kept as the current
  // one: that of an article within a collapsed thread.
  void SelectOnly(int row, const ItemDisplay& key = {});
  void SelectClick(UINT keys, int row);  // as a click with these MK_ keys does
  void DeselectAll();
  void TakeSelection();  // as when it gets the focus

  // ---- What the commands ask

  // The selected items in the order of the command; null when the command is not to run. It ends any search.
  std::unique_ptr<OperationList> CollectItems(ListCommand command);
  // All parts of a posting in several parts, in their order; none if the item isn't one.
  virtual ItemPtrs CollectParts(const ItemPtr& item) = 0;
  virtual std::uint32_t BoxId() const { return 0; }  // of the mail box that it shows

  // The items that a new search looks at; an empty function when it is not to run.
  virtual ItemWalk StartSearch(SearchScope scope) = 0;
  virtual bool IsUnread(const items::StoredItem& item) const = 0;
  // Shows an item that a search has found, and returns the reader's view if there is one.
  virtual CView* OpenFound(const ItemPtr& item, bool with_header) = 0;

  // The reader of a match is closing. Once it is gone, the search dialog comes again.
  void OfferSearchAgain(std::function<void()> when_cancelled);

  void OnInitialUpdate() override;
  void OnActivateView(bool activate, CView* activated, CView* deactivated) override;
  bool OnPreparePrinting(CPrintInfo* info) override;
  void OnPrint(HDC dc, CPrintInfo* info) override;
  void OnBeginPrinting(HDC, CPrintInfo*) override {}
  void OnEndPrinting(HDC dc, CPrintInfo* info) override;
  const MessageMap& Messages() override;

 protected:
  // ---- What a derived view supplies

  virtual std::unique_ptr<OperationList> CollectSelection(ListCommand command) = 0;
  virtual void PaintRow(RowPainter& painter, int row) = 0;
  virtual unsigned EmptyTextId() = 0;  // what a list without rows says; 0 for nothing
  virtual int MinimumRowHeight() const = 0;
  // Where a row's text begins. It may be far to the right, and comes into view with the row.
  virtual std::optional<int> TextLeft(int) const { return std::nullopt; }
  virtual void OpenCurrent() = 0;            // Enter
  virtual void ClickAt(int row, int x) = 0;  // a double click, or a single one in that mode
  // After a press, which is a click unless the mouse leaves the rectangle. A drag that is no DragData ends with
  // OnButtonUp.
  virtual void BeginDrag(int row, const RECT& start) = 0;
  virtual void OnSelectionChanged() {}

  // A list that has only some of its rows in memory loads those near the row, or all between the anchor and the row.
  // That may renumber them; both return the row's new number.
  virtual int LoadAround(int row) { return row; }
  virtual int LoadFromAnchor(int row) { return row; }

  // ---- What it calls

  // After the rows have changed. The current row is found again by its key, or else is `fallback_row`, or keeps its
  // number. Selected rows that are gone leave the selection; if none is left, the current row is selected.
  void SetRowCount(int count, std::optional<int> fallback_row = {});
  void ClearRows();  // Leaves the list without rows, at its top.

  // The same rows have other numbers now, because more were loaded. Nothing moves on the screen.
  struct Numbers {
    int count = 0, current = 0, anchor = 0;
    int scroll_y = 0;
  };
  void Renumber(const Numbers& numbers);
  int anchor_row() const { return anchor_row_; }
  void SetCurrentRow(int row);  // Also moves the anchor. The selection stays.

  std::optional<int> RowAt(POINT at) const;            // in the document
  std::optional<int> RowAtScreen(POINT screen) const;  // none for the menu key
  void OnButtonUp(bool was_click);
  bool IsFrameMinimized() const;

  int RowHeightFor(int line_height) const override;
  void OnViewFontChanged() override;
  void OnViewSized(UINT kind, SIZE size) override;
  void OnScrolled() override;
  void OnDocLButtonDown(UINT keys, POINT at) override;
  void OnDestroy();
  void OnSetFocus(HWND before);
  void OnKillFocus(HWND after);
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);
  LRESULT OnQueryClose(WPARAM, LPARAM);
  void OnFrameRestored();
  void OnUpdateShown(CCmdUI& ui);

 private:
  // item_list_view.cpp
  void ApplyRowCount();
  int ScrollTargetForText(int left);
  void OnIdentityChanged();
  void OnChooseFont();
  void OnSearchAgain();
  void OnCopy();
  void OnExport();
  void OnDecode();
  void OnUpdateCopy(CCmdUI& ui) { ui.Enable(HasSelection()); }
  bool PreparePage(HDC dc, CPrintInfo* info) override;

  // item_list_view_input.cpp
  void SelectRange(int row);
  RECT DragStartRect(POINT at) const;
  std::optional<int> RowForKey(UINT key, bool control) const;
  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void OnKeyUp(UINT key, UINT repeat, UINT flags);
  void OnDocLButtonDblClk(UINT keys, POINT at) override;
  void OnDocRButtonDown(UINT keys, POINT at) override;
  LRESULT OnHoverQuery(uikit::KitQuery& query) override;
  LRESULT OnHoverSelect(uikit::KitQuery& query) override;
  void SetHotRow(std::optional<int> row);

  // item_list_view_paint.cpp
  ListRowColors ColorsOf(int row);
  void DrawContent(uikit::PaintContext& context) override;
  void DrawRow(uikit::PaintContext& context, int row, int margin) override;
  bool OnEraseBkgnd(HDC) { return true; }

  int row_count_ = 0, current_row_ = 0, anchor_row_ = 0;
  ItemDisplay current_key_, anchor_key_;
  bool scroll_put_off_ = false;
  int text_edge_ = 0;

  struct Press {
    UINT keys = 0;
    int x = 0;
    ItemDisplay key;
    bool deferred = false;  // It changes the selection only if it turns out to be a click.
  };
  std::optional<Press> press_;
  bool hot_click_ = false;
  std::optional<int> hot_row_;
  std::optional<POINT> resting_point_;  // Here the mouse doesn't take a selection back that keys have made.

  std::function<void()> when_search_cancelled_;
  std::unique_ptr<ItemPrinter> printer_;
};

// Whether a list of the document shows a selection that reading its rows again could disturb.
bool HasMultipleSelection(const CDocument& document);

}  // namespace mailapp
