// Two users may have the same list in a dialog at once, and the second OK must not undo the first.
#pragma once

#include <algorithm>
#include <functional>
#include <vector>

namespace mailapp {

// Returns the user's list with what others have added to and removed from the stored one since the dialog read it.
template <class Item, class Same = std::equal_to<>>
std::vector<Item> MergeChanges(std::vector<Item> own, const std::vector<Item>& read, const std::vector<Item>& stored,
                               const Same& same = {}) {
  const auto find = [&](auto& list, const Item& item) {
    return std::ranges::find_if(list, [&](const Item& other) { return same(other, item); });
  };
  std::erase_if(own,
                [&](const Item& item) { return find(read, item) != read.end() && find(stored, item) == stored.end(); });
  // What is new keeps its place behind the item that it follows.
  auto place = own.begin();
  for (const Item& item : stored) {
    if (const auto known = find(own, item); known != own.end())
      place = known + 1;
    else if (find(read, item) == read.end())
      place = own.insert(place, item) + 1;
  }
  return own;
}

}  // namespace mailapp
