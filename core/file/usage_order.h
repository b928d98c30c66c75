// The items of an array in the order of their last use. They derive from UsageLinks and are named by their indexes.
#pragma once

#include <cstdint>

namespace core {

struct UsageLinks {
  std::int32_t newer = -1, older = -1;
};

template <class Items>
class UsageOrder {
 public:
  explicit UsageOrder(Items& items) : items_(items) {}

  std::int32_t oldest() const { return oldest_; }  // -1 for none
  void Add(std::int32_t index) {                   // as the newest
    UsageLinks& item = items_[index];
    item = {-1, newest_};
    (newest_ >= 0 ? items_[newest_].newer : oldest_) = index;
    newest_ = index;
  }
  void Remove(std::int32_t index) {
    const UsageLinks& item = items_[index];
    (item.newer >= 0 ? items_[item.newer].older : newest_) = item.older;
    (item.older >= 0 ? items_[item.older].newer : oldest_) = item.newer;
  }
  void Touch(std::int32_t index) {
    if (newest_ == index) return;
    Remove(index);
    Add(index);
  }

 private:
  Items& items_;
  std::int32_t newest_ = -1, oldest_ = -1;
};

}  // namespace core
