// Tells every window of the program that mail has changed. The messages are sent, so their pointers last for the call.
//
//   kItemsChanged         wParam: TrayChange bits   lParam: const ChangedBoxes*
//   kItemChanged          wParam: TrayChange bits   lParam: const items::MessageItem*, as it was last read
//   kTagChanged                                     lParam: the tag's id
//   kTrayContentsChanged                            lParam: the DocTray* whose order or direction changed
//
// The documents of the trays hear first, so their counts, icons and titles are right when their views are told.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "mailapp/windows/boxes/tray_kind.h"

namespace items {
class MessageItem;
class OfflineMailBase;
}  // namespace items

namespace mailapp {

struct ChangedBoxes {
  std::vector<std::uint32_t> ids;  // 0 stands for every box

  bool Has(std::uint32_t box) const {
    return std::ranges::any_of(ids, [box](std::uint32_t id) { return id == 0 || id == box; });
  }
};

// With an item, only that one has changed. With kOutTrayChanged the online program is told, too.
void NotifyItemsChanged(const ChangedBoxes& boxes, unsigned bits, const items::MessageItem* item = nullptr);
void NotifyAllTrays();
void NotifyTagChanged(std::uint32_t tag);

// At start-up: what the base itself changes in items and tags is told to the windows from now on.
void ConnectTrayNotices(items::OfflineMailBase& mail);

}  // namespace mailapp
