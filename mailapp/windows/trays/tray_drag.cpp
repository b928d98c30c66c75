/*
 * Decides what a drop of messages does and unpacks the dragged items. PlanDrop works from the two
 * ends and the effect alone and changes nothing, so it can be asked while the drag still goes on.
 * AnswerDeskDrop takes a single message and opens a writer through the tray it came from.
 */
#include "mailapp/windows/trays/tray_drag.h"

#include <algorithm>

#include "mailapp/shell/app/app_off.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {

using items::MessageItem;

const MessageItem* TrayDragData::SingleItem() const {
  return items().size() == 1 ? static_cast<const MessageItem*>(items().front().get()) : nullptr;
}

std::vector<MessageItem> TrayDragData::Messages() const {
  std::vector<MessageItem> messages;
  for (const ItemPtr& item : items()) messages.push_back(static_cast<const MessageItem&>(*item));
  return messages;
}

DropPlan PlanDrop(const DragEnd& from, const DragEnd& to, DragEffect effect) {
  const bool is_move = effect == DragEffect::kMove;
  const bool from_filed = from.tray_class == TrayClass::kFiled, to_filed = to.tray_class == TrayClass::kFiled;
  const bool has_target_tags = !to.tags.empty(), has_source_tags = !from.tags.empty();

  if (from.tray_class == TrayClass::kOutTray && IsBoxPane(to.tray_class)) return {};
  // A waste basket at either end allows only moves, so a copy does nothing, tags included.
  if (from.tray_class == TrayClass::kWasteBasket || to.tray_class == TrayClass::kWasteBasket)
    return {.moves = is_move, .adds_tags = is_move && has_target_tags};
  // Tags are added on a copy as well: the message stays in its tray and appears under the tag.
  if (!from_filed) return {.moves = is_move, .adds_tags = has_target_tags};
  if (is_move && !has_source_tags) return {};
  // Filed messages go to another tray even with a copy; the effect decides only whether they lose
  // the source's tags.
  if (!to_filed) return {.moves = true, .removes_tags = is_move};
  // Order doesn't count: from tags {3, 7} to {7, 3} nothing happens. From {3} to {7}, a move adds
  // 7 and removes 3, and a copy only adds 7.
  if (std::ranges::is_permutation(from.tags, to.tags)) return {};
  return {.adds_tags = has_target_tags, .removes_tags = is_move};
}

LRESULT AnswerDeskDrop(DragData& drag) {
  const auto* messages = dynamic_cast<const TrayDragData*>(&drag);
  const MessageItem* item = messages ? messages->SingleItem() : nullptr;
  if (!item || !item->IsVisibleToUser()) return 0;
  // A query gets its answer before anything opens, as the drag isn't over yet.
  if (drag.operation() == DragOperation::kQuery) return kCopyPreferred | kStartsMessage;
  if (drag.operation() != DragOperation::kCopy) return 0;

  if (!item->Is(MessageItem::kOutgoing))
    CopyMessage(messages->tray(), *item);
  else
    messages->tray().ReEdit(*item);
  return 0;
}

}  // namespace mailapp
