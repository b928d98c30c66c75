// Messages that are dragged out of a tray, and what a drop does with them.
#pragma once

#include <cstdint>
#include <vector>

#include "items/message_item.h"
#include "mailapp/shell/lists/item_drag.h"
#include "mailapp/windows/boxes/tray_kind.h"

namespace mailapp {

class DocTray;

class TrayDragData : public ItemDrag {
 public:
  TrayDragData(DocTray& tray, TrayKind kind, Fetch fetch)
      : ItemDrag(DragKind::kMessages, std::move(fetch)), tray_(tray), tray_kind_(kind) {}

  DocTray& tray() const { return tray_; }  // The drag ends when its view goes.
  TrayKind tray_kind() const { return tray_kind_; }
  const items::MessageItem* SingleItem() const;  // null unless exactly one is dragged
  std::vector<items::MessageItem> Messages() const;

 private:
  DocTray& tray_;
  const TrayKind tray_kind_;
};

// One end of a drag from tray to tray.
struct DragEnd {
  TrayClass tray_class;
  std::vector<std::uint32_t> tags;  // of a tag list
};

// What a drop does: the message goes to the target, it gets the target's tags, it loses those of the source.
struct DropPlan {
  bool moves = false, adds_tags = false, removes_tags = false;
  explicit operator bool() const { return moves || adds_tags || removes_tags; }
  bool operator==(const DropPlan&) const = default;
};
// What a drop does, unless it is on the out tray: that opens a writer.
DropPlan PlanDrop(const DragEnd& from, const DragEnd& to, DragEffect effect);

// For the desk's "LarkmoorDragDrop": a single message that is dropped there opens a writer.
LRESULT AnswerDeskDrop(DragData& drag);

}  // namespace mailapp
