// The list of a mail tray: a row for each message, with glyphs and five columns. A mail box has two of them.
//
// It owns its rows (TrayListModel) and its column bar, and asks its document, a DocTray, what to list. Its first update
// gives the frame its position key. It follows the notices of tray_notices.h; while its window is an icon, it only
// notes that it is out of date.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "items/message_item.h"
#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/windows/boxes/tray_kind.h"

namespace mailapp {

class BoxColHeader;
class DocTray;
class TrayListModel;

class MailTrayView : public ItemListView {
 public:
  MailTrayView();
  ~MailTrayView() override;

  static MailTrayView* ActiveOf(const DocTray& tray);  // null without a frame

  DocTray& tray() const;
  TrayKind kind() const;
  TrayClass tray_class() const { return ClassOf(kind()); }
  TrayListModel& model() const { return *model_; }

  // Copies, which stay valid when the rows are read again.
  std::optional<items::MessageItem> CurrentItem() const;  // with a single selection
  std::vector<items::MessageItem> SelectedItems() const;  // in the order in which they were selected
  bool AnySelected(const std::function<bool(const items::MessageItem&)>& test) const;

  // Makes its row the only selected one and shows it. False when the list doesn't have it.
  bool SelectItem(const items::MessageItem& item);
  // Reads the rows again and keeps the user's place.
  void Refresh();
  void OnDateFormatChanged();

  // Whether the user may not open the item from here.
  bool OpenBlocked(const items::MessageItem& item) const;

  ItemDisplay RowDisplay(int row) const override;
  std::optional<int> RowOfDisplay(const ItemDisplay& key) const override;
  ItemPtrs CollectParts(const ItemPtr& item) override;
  std::uint32_t BoxId() const override;
  ItemWalk StartSearch(SearchScope scope) override;
  bool IsUnread(const items::StoredItem& item) const override { return !item.IsRead(); }
  CView* OpenFound(const ItemPtr& item, bool with_header) override;

  uikit::ColumnBar* GetHeaderBar() override;
  void OnInitialUpdate() override;
  void OnActivateView(bool activate, CView* activated, CView* deactivated) override;
  void OnDocumentChanged(CView*, LPARAM, void*) override { OnDateFormatChanged(); }  // by UpdateAllViews
  LRESULT DoContextMenu(HWND window, POINT screen) override;
  const MessageMap& Messages() override;

 private:
  // mail_tray_view.cpp
  BoxColHeader* Columns() const;
  void CreateColumns();
  void OnDestroy();
  void OnChar(UINT character, UINT repeat, UINT flags);
  LRESULT OnItemsChanged(WPARAM bits, LPARAM boxes);
  LRESULT OnItemChanged(WPARAM bits, LPARAM item);
  LRESULT OnEntriesChanged(WPARAM, LPARAM entries);
  LRESULT OnTrayContentsChanged(WPARAM, LPARAM tray);
  void OnShown();

  // mail_tray_view_rows.cpp
  int RowsToPreload() const { return 2 * (RowsPerPage() + 1); }
  void Reload();
  int Load(int row, const std::function<void(const ItemDisplay&)>& load);
  int LoadAround(int row) override;
  int LoadFromAnchor(int row) override;
  void OnViewSized(UINT kind, SIZE size) override;
  void OnVScroll(UINT code, UINT position, HWND bar);
  void MapThumb(double position);
  int AdjustBarPos(int position, int maximum, bool level) override;

  // mail_tray_view_paint.cpp
  void PaintRow(RowPainter& painter, int row) override;
  void PaintDate(RowPainter& painter, const items::MessageItem& item, bool is_sent, int left, int right);
  unsigned EmptyTextId() override;
  int MinimumRowHeight() const override { return 16; }
  void OnViewFontChanged() override;
  void FitPaneToRows();
  void MeasureDateColumns();

  // mail_tray_view_commands.cpp
  void OpenCurrent() override;
  void ClickAt(int row, int x) override;
  void OpenRow(int row, bool in_glyphs);
  std::string BlockedReason(const items::MessageItem& item) const;
  void ShowDetails(int row);
  std::optional<items::MessageItem> ItemToOpen();
  void OnInspect();
  void OnReEdit();
  void OnProperties() { ShowDetails(current_row()); }
  void OnUpdateSingle(CCmdUI& ui) { ui.Enable(SelectionIsSingle()); }
  bool CanMark(const items::MessageItem& item, bool read) const;
  void OnMark(UINT command);
  void OnUpdateMark(CCmdUI& ui);
  std::unique_ptr<OperationList> CollectSelection(ListCommand command) override;
  std::optional<ItemPtrs> CollectForOperation(ListCommand command);

  // mail_tray_view_drag.cpp
  void BeginDrag(int row, const RECT& start) override;
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);

  std::unique_ptr<TrayListModel> model_;
  std::unique_ptr<BoxColHeader> columns_;  // The pending pane of a mail box has none of its own.
  std::vector<int> sent_stops_, arrival_stops_;
  int preloaded_ = 0;
  bool filled_ = false, outdated_ = true;
};

}  // namespace mailapp
