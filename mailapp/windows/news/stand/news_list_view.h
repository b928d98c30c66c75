// What the two lists of a news stand have in common: their commands work on articles, also on those in collapsed
// threads and in selected groups, and a file starts a new article.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "mailapp/shell/lists/item_list_view.h"

namespace mailapp {

class ItemList;
class ItemNode;
class NewsStand;

// Loads the list unless it is up to date, and tells of requested articles. False, after a warning, when that failed.
enum class Resort { kNo, kYes };
bool RefreshGroupList(ItemList& list, Resort resort);

// Those of the items that the command can use, as they are when it reaches them.
ItemWalk WalkArticles(ItemList& list, const std::vector<ItemNode*>& items, ListCommand command);
// From that item to the end of the list. Null stands for the whole list.
std::vector<ItemNode*> ItemsFrom(ItemList& list, ItemNode* first);

class NewsListView : public ItemListView {
 public:
  NewsStand& stand() const;

  ItemPtrs CollectParts(const ItemPtr& item) override;
  bool IsUnread(const items::StoredItem& item) const override;
  CView* OpenFound(const ItemPtr& item, bool with_header) override;
  const MessageMap& Messages() override;

 protected:
  virtual ItemWalk WalkSelection(ListCommand command) = 0;  // an empty function when the user declined

  int MinimumRowHeight() const override { return 18; }

 private:
  std::unique_ptr<OperationList> CollectSelection(ListCommand command) override;
  void OnChar(UINT character, UINT repeat, UINT flags);
  void OnInsertFile();
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);
};

}  // namespace mailapp
