/*
 * Gives the selected keys back in the order of their rising numbers, since the hash map that holds
 * them has no order; a key that is added twice keeps its first number.
 */
#include "mailapp/shell/lists/item_selection.h"

#include <algorithm>

namespace mailapp {

void ItemSelection::SetOwner(ItemListView* owner) {
  owner_ = owner;
  Clear();
}

std::vector<ItemDisplay> ItemSelection::Keys() const {
  std::vector<std::pair<ItemDisplay, std::uint64_t>> members(members_.begin(), members_.end());
  std::ranges::sort(members, {}, [](const auto& member) { return member.second; });
  std::vector<ItemDisplay> keys;
  keys.reserve(members.size());
  for (const auto& member : members) keys.push_back(member.first);
  return keys;
}

ItemSelection& GetItemSelection() {
  static ItemSelection selection;
  return selection;
}

}  // namespace mailapp
