/*
 * Flattens a linked tree of articles into one list, and does the counting, the layout of rows and
 * the marking on that list. The constructor fixes the tree order and each tree_index, which Rows()
 * needs to find the date of a parent. Marks go out either item by item through ForAll, or in
 * batches through StoreForAll for what the news base stores. The operations chain such passes with
 * &&, so a failed one skips the rest, and nothing here takes back what earlier ones did.
 */
#include "mailapp/windows/news/articles/thread_node.h"

#include <algorithm>

#include "mailapp/windows/news/articles/item_list.h"

namespace mailapp {

ThreadNode::ThreadNode(ItemNode& head) {
  // A stack in place of recursion. Children go on it in reverse, so the first one comes off first:
  // with b and d under a, and c under b, the order is a, b, c, d.
  for (std::vector<ItemNode*> waiting{&head}; !waiting.empty();) {
    ItemNode* item = waiting.back();
    waiting.pop_back();
    item->thread = this;
    item->tree_index = int(items_.size());
    items_.push_back(item);
    Count(*item, 1);
    waiting.insert(waiting.end(), item->children.rbegin(), item->children.rend());
  }
}

// A step of 1 adds the item to the totals of the thread and its list, -1 takes it out. Both read
// its present marks, so it must be taken out with the marks it was counted with, or the totals
// drift.
void ThreadNode::Count(const ItemNode& item, int step) {
  if (!item.CountsAsUnread()) return;
  const int interesting = item.Is(ItemNode::kInteresting) ? step : 0;
  unread_ += step;
  unread_interesting_ += interesting;
  item.list().unread_ += step;
  item.list().unread_interesting_ += interesting;
}

bool ThreadNode::HasAnyBody() const { return std::ranges::any_of(items_, &ItemNode::HasText); }

int ThreadNode::Category() const {
  const ItemNode& first = head();
  return first.Is(ItemNode::kInteresting) ? 3 : first.Is(ItemNode::kWatched) ? 2 : !first.Is(ItemNode::kUninteresting);
}

// ---- Rows

// A reply that claims to be older than its parent follows it at once.
const std::vector<ItemNode*>& ThreadNode::Rows() {
  // There is at least the head, so empty means not laid out yet.
  if (!rows_.empty()) return rows_;
  std::vector<core::TimeValue> dates;
  int lane = 0;
  for (ItemNode* item : items_) {
    // The later of its own date and its parent's adjusted one, which is known already because
    // parents come first. A reply sent at 9:00 to an article of 10:00 counts as 10:00.
    dates.push_back(item->parent ? std::max(item->sent, dates[item->parent->tree_index]) : item->sent);
    item->lane = lane;
    lanes_.resize(lane + 1);
    lanes_[lane].push_back(item);
    // A first child stays in its parent's lane; an item without replies ends the lane, and the
    // next in tree order opens another.
    if (item->children.empty()) lane++;
  }
  rows_ = items_;
  // Stable, so a reply with the same date as its parent stays behind it.
  std::ranges::stable_sort(rows_, {}, [&](const ItemNode* item) { return dates[item->tree_index]; });
  for (int row = 0; ItemNode * item : rows_) item->row = row++;
  return rows_;
}

int ThreadNode::LaneCount() {
  // The lanes are filled only when the rows are laid out.
  Rows();
  return int(lanes_.size());
}

const ItemNode* ThreadNode::LineTarget(int lane, int row) {
  if (lane < 0 || lane >= LaneCount()) return nullptr;
  // A lane runs from parent to child, so its rows ascend and can be searched. In the header's
  // picture, lane 1 at row 1 finds d in row 2, whose parent a is above: the line leads to d. At
  // row 0 it finds d too, but a isn't above that row, so there is no line.
  const auto next = std::ranges::lower_bound(lanes_[lane], row, {}, &ItemNode::row);
  return next != lanes_[lane].end() && (*next)->parent && (*next)->parent->row < row ? *next : nullptr;
}

// ---- Marks

bool ThreadNode::ForAll(const std::function<bool(ItemNode&)>& change) {
  return std::ranges::all_of(items_, [&](ItemNode* item) { return change(*item); });
}

// For changes of the news base.
bool ThreadNode::StoreForAll(const std::function<bool(ItemNode&)>& change) {
  std::span<ItemNode* const> left(items_);
  while (!left.empty()) {
    const std::size_t together = std::min(kItemsTogether, left.size());
    if (!head().list().ChangeTogether(left.first(together), change)) return false;
    left = left.subspan(together);
  }
  return true;
}

bool ThreadNode::MarkRead(bool read) {
  return ForAll([=](ItemNode& item) { return item.SetRead(read, false); });
}

bool ThreadNode::SetClassification(std::uint16_t area, bool watched) {
  return ForAll([=](ItemNode& item) {
    item.state = std::uint16_t((item.state & ~ItemNode::kWatched) | (watched ? ItemNode::kWatched : 0));
    return item.SetGroupMarks(ItemNode::kAreaMarks, area);
  });
}

// Requests are dropped before a thread becomes uninteresting; if that fails, its class stays as it
// was.
bool ThreadNode::Classify(std::uint16_t area) {
  return (area != ItemNode::kUninteresting || CancelRequests()) && SetClassification(area, false);
}

bool ThreadNode::SetThreadMarks(std::uint16_t mark) {
  // Loading comes here for each thread, and mustn't wait for other programs.
  const auto has_mark = [mark](const ItemNode* item) { return (item->marks & ItemNode::kThreadMarks) == mark; };
  return std::ranges::all_of(items_, has_mark) ||
         StoreForAll([mark](ItemNode& item) { return item.SetThreadMark(mark); });
}

bool ThreadNode::ClearThreadMarks(ItemNode::Mark mark) {
  // Items without this mark are passed over and count as done, so the other thread mark stays
  // where it is.
  return StoreForAll([=](ItemNode& item) { return !item.Is(mark) || item.SetThreadMark(0); });
}

bool ThreadNode::CancelRequests() {
  return StoreForAll(&ItemNode::CancelRequest) && ClearThreadMarks(ItemNode::kThreadRequested);
}

bool ThreadNode::RequestWithoutMark() { return StoreForAll(&ItemNode::Request) && Classify(ItemNode::kInteresting); }
bool ThreadNode::RequestAll() { return SetThreadMarks(ItemNode::kThreadRequested) && RequestWithoutMark(); }
bool ThreadNode::Unkill() { return ClearThreadMarks(ItemNode::kThreadKilled) && RequestWithoutMark(); }

bool ThreadNode::Kill() {
  // Classify also cancels requests, but that clears only kThreadRequested, so the killed mark just
  // set remains.
  return StoreForAll(&ItemNode::KillBody) && SetThreadMarks(ItemNode::kThreadKilled) &&
         Classify(ItemNode::kUninteresting);
}

// Collects the marks of all items and gives the result to each. The user's own article without a
// class makes the thread interesting, and in a browsed group requests it as well.
bool ThreadNode::ClassifyThread() {
  std::uint16_t marks = 0;
  bool watched = false;
  for (ItemNode* item : items_) {
    if (item->Is(ItemNode::kOwn) && !item->Is(ItemNode::kAreaMarks)) {
      marks |= ItemNode::kInteresting;
      if (item->list().IsBrowsed() && !(item->Request() && item->SetThreadMark(ItemNode::kThreadRequested)))
        return false;
    }
    marks |= item->marks;
    watched |= item->Is(ItemNode::kWatched);
  }
  // The first wins if any item has it: one interesting article among uninteresting ones makes the
  // whole thread interesting. 0 means that neither was found.
  const auto first_of = [marks](std::uint16_t first, std::uint16_t second) {
    return std::uint16_t(marks & first ? first : marks & second);
  };
  const std::uint16_t area = first_of(ItemNode::kInteresting, ItemNode::kUninteresting);
  const std::uint16_t mark = first_of(ItemNode::kThreadRequested, ItemNode::kThreadKilled);
  // Watched survives only when no area was found. SetClassification is called directly, as
  // Classify would cancel requests for an uninteresting thread.
  return (!(area || watched) || SetClassification(area, watched && !area)) && (!mark || SetThreadMarks(mark));
}

}  // namespace mailapp
