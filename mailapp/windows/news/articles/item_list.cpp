/*
 * Keeps the articles of a group in threads, walks them in tree order and translates between items
 * and rows. items_ owns the nodes by article number, while the threads only point to them;
 * BuildThreads links them anew and drops the nodes that no thread uses. Renumber then gives each
 * thread its index, on which moving and row lookup depend. first_rows_ is a cache filled on
 * demand, so whatever changes the order or the collapsed state must clear it and notify the lists.
 */
#include "mailapp/windows/news/articles/item_list.h"

#include <algorithm>
#include <tuple>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "mailapp/windows/news/articles/news_lists.h"
#include "mailapp/windows/news/articles/strings.h"
#include "platform/base/resources.h"
#include "store/news/news_base.h"

namespace mailapp {

ItemList::ItemList(NewsLists& lists, store::NewsGroup group) : lists_(lists), group_(std::move(group)) {}

std::uint8_t ItemList::server() const { return lists_.installation().news->ServerOf(group_); }

void ItemList::ReadGroup() {
  // Read into a spare copy, so a group that can't be found leaves the old settings in place.
  store::NewsGroup group;
  if (lists_.installation().news->FindGroup(id(), group) == store::Found::kFound) group_ = std::move(group);
}

// ---- Articles

ItemNode* ItemList::FindItem(std::uint32_t number) {
  const auto item = items_.find(number);
  return item == items_.end() ? nullptr : &item->second;
}

// The returned pointer shares ownership of the pair, and so keeps the list alive with the copy.
// The pair destroys the copy before it lets go of the list. The links are cleared because a later
// rebuild could leave them dangling.
std::shared_ptr<ItemNode> ItemList::Hold(const ItemNode& item) {
  const auto held = std::make_shared<std::pair<std::shared_ptr<ItemList>, ItemNode>>(shared_from_this(), item);
  ItemNode& copy = held->second;
  copy.thread = nullptr;
  copy.parent = nullptr;
  copy.children = {};
  return {held, &copy};
}

ItemNode* ItemList::NextItem(const ItemNode* item) const {
  if (item && item != item->thread->items().back()) return item->thread->items()[item->tree_index + 1];
  const std::size_t next = item ? item->thread->index_ + 1 : 0;
  return next < threads_.size() ? &threads_[next]->head() : nullptr;
}

ItemNode* ItemList::PrevItem(const ItemNode* item) const {
  // An item without a parent is the head of its thread, so the step back leads to the last item of
  // the thread before.
  if (item && item->parent) return item->thread->items()[item->tree_index - 1];
  const std::size_t behind = item ? item->thread->index_ : threads_.size();
  return behind ? threads_[behind - 1]->items().back() : nullptr;
}

ItemNode* ItemList::NextArticle(const ItemNode* item) const {
  ItemNode* next = NextItem(item);
  while (next && !next->Is(ItemNode::kPresent)) next = NextItem(next);
  return next;
}

ItemNode* ItemList::PrevArticle(const ItemNode* item) const {
  ItemNode* previous = PrevItem(item);
  while (previous && !previous->Is(ItemNode::kPresent)) previous = PrevItem(previous);
  return previous;
}

// Doesn't go round: unread articles before `from` are not found.
ItemNode* ItemList::FirstUnread(ItemNode* from) const {
  if (!unread_) return nullptr;
  ItemNode* item = from ? from : NextItem(nullptr);
  while (item && !item->CountsAsUnread()) item = NextItem(item);
  return item;
}

// ---- Rows

const std::vector<int>& ItemList::FirstRows() {
  // Holds one entry more than there are threads, so back() is valid even for an empty list, where
  // it is 0.
  if (first_rows_.empty()) {
    first_rows_.push_back(0);
    for (const auto& thread : threads_) first_rows_.push_back(first_rows_.back() + thread->RowCount());
  }
  return first_rows_;
}

ItemNode* ItemList::ItemAtRow(int row) {
  // CountRows also fills first_rows_, which is used directly below.
  if (row < 0 || row >= CountRows()) return nullptr;
  // With threads of 3, 1 and 2 rows, first_rows_ is {0, 3, 4, 6}. Row 5 finds the 6, steps back to
  // the 4 and so gets the third thread, at offset 1.
  const auto first = std::ranges::upper_bound(first_rows_, row) - 1;
  ThreadNode& thread = *threads_[first - first_rows_.begin()];
  return thread.IsCollapsed() ? &thread.head() : thread.Rows()[row - *first];
}

int ItemList::RowOf(const ItemNode& item) {
  ThreadNode& thread = *item.thread;
  if (!thread.IsCollapsed()) thread.Rows();
  return FirstRows()[thread.index_] + (thread.IsCollapsed() ? 0 : item.row);
}

void ItemList::SetCollapsed(ThreadNode& thread, bool collapsed) {
  thread.collapsed_ = collapsed;
  first_rows_.clear();
  lists_.NotifyListChanged(*this);
}

void ItemList::SetAllCollapsed(bool collapsed) {
  for (const auto& thread : threads_) thread->collapsed_ = collapsed;
  first_rows_.clear();
  lists_.NotifyListChanged(*this);
}

// ---- Order

void ItemList::Renumber() {
  for (int index = 0; const auto& thread : threads_) thread->index_ = index++;
  first_rows_.clear();
  lists_.NotifyListChanged(*this);
}

void ItemList::Resort() {
  SortThreads(threads_);
  Renumber();
}

bool ItemList::BreakThread(ItemNode& item) {
  // A mark that can't be stored ends the chain here, and the threads stay as they were.
  return item.SetGroupMarks(ItemNode::kBroken, ItemNode::kBroken) && BuildThreads() && lists_.Announce();
}

bool ItemList::RejoinThread(ItemNode& item) {
  return item.SetGroupMarks(ItemNode::kBroken, 0) && BuildThreads() && lists_.Announce();
}

void ItemList::Rethread() { BuildThreads(); }

// A thread takes the place of the foremost one that any of its items was in.
bool ItemList::BuildThreads() {
  // Compared in the order of its fields: by thread first, then by place in the tree. If an item at
  // place 3 is broken off thread 2, the parts sort as (2, 0) and (2, 3) and so stay neighbours.
  struct Former {
    int thread, tree_index;
    bool collapsed;
    auto operator<=>(const Former&) const = default;
  };
  std::unordered_map<const ItemNode*, Former> former;
  std::vector<ItemNode*> articles;
  for (auto& [number, item] : items_) {
    if (item.thread) former.emplace(&item, Former{item.thread->index_, item.tree_index, item.thread->collapsed_});
    item.thread = nullptr;
    item.parent = nullptr;
    item.children.clear();
    item.tree_index = 0;
    item.state &= ~ItemNode::kBySubject;
    if (item.Is(ItemNode::kPresent)) articles.push_back(&item);
  }
  // The map has no order of its own; sorting by number makes the result independent of it.
  std::ranges::sort(articles, {}, &ItemNode::message);

  bool stored = true;
  // Finds the node of a number or adds one, for which the user's marks are then read. Adding to
  // the map doesn't move its nodes, so the pointers in articles stay valid.
  const std::vector<ItemNode*> heads = LinkArticles(articles, [&](std::uint32_t number) -> ItemNode& {
    const auto [item, is_new] = items_.try_emplace(number, *this, number);
    if (is_new) stored = ReadUserState(item->second) && CheckRequest(item->second) && stored;
    return item->second;
  });

  unread_ = unread_interesting_ = 0;
  std::vector<std::pair<Former, std::unique_ptr<ThreadNode>>> kept;
  Threads added;
  for (ItemNode* head : heads) {
    auto thread = std::make_unique<ThreadNode>(*head);
    stored = thread->ClassifyThread() && stored;
    std::optional<Former> place;
    for (const ItemNode* item : thread->items())
      if (const auto was = former.find(item); was != former.end() && (!place || was->second < *place))
        place = was->second;
    // A thread with no former place starts collapsed.
    thread->collapsed_ = !place || place->collapsed;
    if (place)
      kept.emplace_back(*place, std::move(thread));
    else
      added.push_back(std::move(thread));
  }
  // Comes after the search for places, since former is keyed by the addresses of these nodes.
  std::erase_if(items_, [](const auto& entry) { return !entry.second.thread; });

  std::ranges::sort(kept, {}, [](const auto& entry) { return entry.first; });
  threads_.clear();
  for (auto& entry : kept) threads_.push_back(std::move(entry.second));
  // If no old thread is left there is no order to preserve, so the new ones are simply sorted.
  if (threads_.empty()) {
    threads_ = std::move(added);
    SortThreads(threads_);
  } else {
    InsertThreads(threads_, std::move(added));
  }
  Renumber();
  return stored;
}

// ---- Marks

bool ItemList::MarkAllRead() {
  constexpr std::size_t kRowsBetweenLooks = 500;
  bool stored = true;
  {
    // The block closes the progress display before the windows are told.
    const std::unique_ptr<core::Progress> progress =
        core::GetPrompts().ShowProgress(LoadString(text::kMarkingAllRead), "");
    std::size_t done = 0, next_look = 0;
    for (std::size_t i = 0; stored && unread_ > 0 && i < threads_.size(); i++) {
      if (threads_[i]->unread()) stored = threads_[i]->MarkRead(true);
      done += threads_[i]->items().size();
      // Looks after the first thread, then once at least 500 more items are done. After a first
      // thread of 3 items, the next look is due at 503.
      if (done < next_look) continue;
      next_look = done + kRowsBetweenLooks;
      progress->SetText(core::FormatRes(text::kMarkingProgress, done, items_.size(), unread_));
      if (progress->IsCancelled()) break;
    }
  }
  // Announce runs even after a failure, as earlier threads may be marked already. Cancelling is
  // not a failure.
  return lists_.Announce() && stored;
}

}  // namespace mailapp
