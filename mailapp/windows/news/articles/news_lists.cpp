/*
 * Hands out one shared list for each group number but keeps only weak pointers, so an entry whose
 * list has gone stays in the map until OpenList puts a new one in its place.
 */
#include "mailapp/windows/news/articles/news_lists.h"

#include "mailapp/windows/news/articles/item_list.h"
#include "store/news/user_news_file.h"

namespace mailapp {

std::shared_ptr<ItemList> NewsLists::OpenList(const store::NewsGroup& group) {
  std::shared_ptr<ItemList> list = FindById(group.number);
  if (!list) lists_[group.number] = list = std::make_shared<ItemList>(*this, group);
  return list;
}

std::shared_ptr<ItemList> NewsLists::FindById(std::uint32_t group) const {
  const auto entry = lists_.find(group);
  return entry == lists_.end() ? nullptr : entry->second.lock();
}

void NewsLists::ForEach(const std::function<void(ItemList&)>& visit) const {
  for (const auto& entry : lists_)
    if (const std::shared_ptr<ItemList> list = entry.second.lock()) visit(*list);
}

// Commit runs only after a successful Flush, so a failed flush commits nothing.
bool NewsLists::SaveMarks() { return installation_.user_news->Flush() && installation_.user_news->Commit(); }

bool NewsLists::Announce() {
  const bool saved = SaveMarks();
  if (on_marks_changed) on_marks_changed();
  return saved;
}

}  // namespace mailapp
