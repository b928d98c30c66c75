// The lists of articles that are open, one for each group. Used on the windows' thread only.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>

#include "store/news/news_group.h"
#include "store/records/installation.h"

namespace items {
class ScoreRules;
}

namespace mailapp {

class ItemList;

class NewsLists {
 public:
  NewsLists(const store::Installation& installation, const items::ScoreRules& scores)
      : installation_(installation), scores_(scores) {}
  NewsLists(const NewsLists&) = delete;

  const store::Installation& installation() const { return installation_; }
  const items::ScoreRules& scores() const { return scores_; }

  // A new list isn't loaded yet. It closes when nobody holds it.
  std::shared_ptr<ItemList> OpenList(const store::NewsGroup& group);
  std::shared_ptr<ItemList> FindById(std::uint32_t group) const;
  void ForEach(const std::function<void(ItemList&)>& visit) const;

  // Puts the user's marks on disk and tells the windows.
  bool Announce();
  bool SaveMarks();
  void NotifyListChanged(ItemList& list) const {
    if (on_rows_changed) on_rows_changed(list);
  }

  std::function<void()> on_marks_changed;          // in any list
  std::function<void(ItemList&)> on_rows_changed;  // It has other rows, or they stand in another order.

 private:
  const store::Installation& installation_;
  const items::ScoreRules& scores_;
  std::map<std::uint32_t, std::weak_ptr<ItemList>> lists_;
};

}  // namespace mailapp
