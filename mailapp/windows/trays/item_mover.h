// The work of a move in the mail base, without any window. Many items share one transaction; the user is never asked
// while that is open.
#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <vector>

#include "items/offline_mail_base.h"
#include "mailapp/windows/trays/tray_moves.h"

namespace mailapp {

class ItemMover {
 public:
  ItemMover(items::OfflineMailBase& mail, const MoveRequest& request) : mail_(mail), request_(request) {}

  // Returns what became of each. It stops behind the first refusal that the user hasn't accepted before.
  std::vector<MoveOutcome> Move(std::span<const items::MessageItem> items, const std::set<MoveOutcome>& accepted);

  // What the windows have to be told.
  unsigned changed_bits() const { return bits_; }
  const std::vector<std::uint32_t>& changed_boxes() const { return boxes_; }

 private:
  MoveOutcome MoveTogether(std::span<const items::MessageItem> items, const std::set<MoveOutcome>& accepted);
  // What the list's copy of the item tells already. Many private messages among the chosen ones cost nothing so.
  MoveOutcome Foresee(const items::MessageItem& item) const;
  bool ChangesTags() const;
  bool IsInPlace(const items::MessageItem& item) const;
  MoveOutcome MoveOne(const items::MessageItem& item);
  MoveOutcome ChangePlace(const items::MessageItem& item);
  MoveOutcome ChangeTags(const items::MessageItem& item);

  items::OfflineMailBase& mail_;
  const MoveRequest& request_;
  unsigned bits_ = 0;
  std::vector<std::uint32_t> boxes_;
};

}  // namespace mailapp
