// The items that a command of a list works on: copy, export, decode or print.
//
// They are fetched as the command goes on, since a selected newsgroup may have very many. They stay valid whatever
// happens to the list meanwhile.
#pragma once

#include <functional>
#include <memory>
#include <vector>

namespace items {
class StoredItem;
}

namespace mailapp {

using ItemPtr = std::shared_ptr<items::StoredItem>;
using ItemPtrs = std::vector<ItemPtr>;

// Returns one item after the other, then null.
using ItemWalk = std::function<ItemPtr()>;
ItemWalk WalkOver(ItemPtrs items);

// While one lives, changes in the files aren't offered to the user.
class ListOperation {
 public:
  ListOperation() { running_++; }
  ListOperation(const ListOperation&) = delete;
  ~ListOperation() { running_--; }
  static bool IsRunning() { return running_ > 0; }

 private:
  static inline int running_ = 0;
};

class OperationList {
 public:
  explicit OperationList(ItemPtrs items) : items_(std::move(items)) {}
  OperationList(ItemWalk walk, std::size_t limit);  // fetches so many at once

  const ItemPtrs& fetched() const { return items_; }
  bool IsComplete() const { return !walk_; }

  ItemPtr NextOperationItem();  // null after the last
  void Rewind() { next_ = 0; }

 private:
  bool Fetch();

  ListOperation running_;
  ItemPtrs items_;
  ItemWalk walk_;
  std::size_t next_ = 0;
};

}  // namespace mailapp
