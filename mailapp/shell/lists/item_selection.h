// The selected rows of the one list that owns the selection: the list that had the focus last.
//
// It holds keys, not items, so it stays valid when a list reads its rows again.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "mailapp/shell/lists/item_display.h"

namespace mailapp {

class ItemListView;

class ItemSelection {
 public:
  ItemListView* owner() const { return owner_; }
  void SetOwner(ItemListView* owner);  // Also clears the selection.

  void Add(const ItemDisplay& key) { members_.try_emplace(key, added_++); }
  void Remove(const ItemDisplay& key) { members_.erase(key); }
  void Clear() { members_ = {}; }

  bool Contains(const ItemDisplay& key) const { return members_.contains(key); }
  std::size_t count() const { return members_.size(); }
  bool Any(const std::function<bool(const ItemDisplay&)>& test) const {
    return std::ranges::any_of(members_, [&](const auto& member) { return test(member.first); });
  }
  std::vector<ItemDisplay> Keys() const;  // in the order in which they were selected

 private:
  ItemListView* owner_ = nullptr;
  std::unordered_map<ItemDisplay, std::uint64_t, ItemDisplay::Hash> members_;
  std::uint64_t added_ = 0;
};

ItemSelection& GetItemSelection();

}  // namespace mailapp
