/*
 * Hands out items one by one and keeps those fetched, so that a pass after Rewind() repeats them
 * before drawing more from the walk.
 */
#include "mailapp/shell/lists/operation_list.h"

namespace mailapp {

ItemWalk WalkOver(ItemPtrs items) {
  return [items = std::move(items), next = std::size_t{0}]() mutable {
    return next < items.size() ? items[next++] : nullptr;
  };
}

OperationList::OperationList(ItemWalk walk, std::size_t limit) : walk_(std::move(walk)) {
  while (items_.size() < limit && Fetch()) continue;
}

bool OperationList::Fetch() {
  ItemPtr item = walk_ ? walk_() : nullptr;
  if (!item) {
    // Dropping the walk makes IsComplete() true. Five items fetched with a limit of 5 aren't
    // complete yet: only a sixth fetch finds the end.
    walk_ = nullptr;
    return false;
  }
  items_.push_back(std::move(item));
  return true;
}

ItemPtr OperationList::NextOperationItem() { return next_ < items_.size() || Fetch() ? items_[next_++] : nullptr; }

}  // namespace mailapp
