// The articles of the newsgroup that a stand has open, in threads, and the commands that act on them.
//
// A row's key is the number of its article. The current key may be that of an article within a collapsed thread.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "mailapp/windows/news/articles/item_list.h"
#include "mailapp/windows/news/stand/news_list_view.h"

namespace mailapp {

class FrameKid;

class GroupView : public NewsListView {
 public:
  static GroupView* CreateIn(FrameKid& frame, NewsStand& stand);  // hidden; null when that failed

  ItemList* list() const { return list_.get(); }
  void ShowList(std::shared_ptr<ItemList> list);  // from its first row; null for none
  void OnRowsChanged();
  // Loads a list that is out of date. False when that would disturb the user now.
  bool RefreshAfterChange();
  bool has_changed() const { return changed_; }  // since the threads were put in order

  ItemNode* CurrentArticle() const;  // with a single selection
  // What a command acts on, in the order of the list: the selected articles, and all of a selected collapsed thread.
  std::vector<ItemNode*> ChosenItems() const;
  bool AnyChosen(const std::function<bool(const ItemNode&)>& test) const;

  ItemDisplay RowDisplay(int row) const override;
  std::optional<int> RowOfDisplay(const ItemDisplay& key) const override;
  ItemWalk StartSearch(SearchScope scope) override;

  LRESULT DoContextMenu(HWND window, POINT screen) override;
  const MessageMap& Messages() override;

 private:
  // group_view.cpp
  ItemNode* ItemAtRow(int row) const { return list_ ? list_->ItemAtRow(row) : nullptr; }
  ItemWalk WalkSelection(ListCommand command) override;
  void OpenCurrent() override;
  void ClickAt(int row, int x) override;
  void OpenItem(ItemNode& item);
  void SetCollapsed(ThreadNode& thread, bool collapsed);
  void BeginDrag(int row, const RECT& start) override;
  void OnDestroy();
  void OnSetFocus(HWND before);
  LRESULT OnQueryClose(WPARAM, LPARAM);

  // group_view_paint.cpp
  void PaintRow(RowPainter& painter, int row) override;
  unsigned EmptyTextId() override;
  std::optional<int> TextLeft(int row) const override;

  // group_view_commands.cpp
  const MessageMap& Commands();
  void OnUpdateCurrent(CCmdUI& ui);
  void OnUpdateChosen(CCmdUI& ui);
  void OnUpdateMarkAllRead(CCmdUI& ui);
  void OnBreakOrRejoin(UINT command);
  void OnCollapseOrExpand(UINT command);
  void OnCollapseOrExpandAll(UINT command);
  void OnRefresh();
  void OnOpen();
  void OnMark(UINT command);
  void OnClassify(UINT command);
  void OnMarkAllRead();
  void OnKill();
  void OnKeep(UINT command);
  void OnRequest();
  void OnCancelRequest();
  void OnStep(UINT command);
  void OnAnswer(UINT command);
  void OnCancelOrForward(UINT command);

  std::shared_ptr<ItemList> list_;
  bool changed_ = false;
  bool declined_ = false;  // The user doesn't want to see changes until the next Refresh.
};

}  // namespace mailapp
