// A tray's list as the source and as the target of a drag.
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/tray_drag.h"
#include "mailapp/windows/trays/tray_moves.h"
#include "mailapp/windows/trays/tray_row.h"
#include "mailapp/windows/writers/open_writer.h"

namespace mailapp {
namespace {

using items::MessageItem;

DragEnd EndOf(const DocTray& tray, TrayKind kind) {
  // A tray without a tag list counts as one with no tags, so PlanDrop() needs no special case for
  // it.
  return {ClassOf(kind), tray.TagList() ? *tray.TagList() : std::vector<std::uint32_t>()};
}

LRESULT AnswerQuery(const TrayDragData& drag, const MailTrayView& view) {
  const MessageItem* single = drag.SingleItem();
  const DragEnd from = EndOf(drag.tray(), drag.tray_kind()), to = EndOf(view.tray(), view.kind());
  // Zero refuses the drop. Only a drag of one message is tested for visibility here; a larger
  // selection is accepted as it is.
  if (drag.items().empty() || (single && !single->IsVisibleToUser())) return 0;
  // Both the tray and the class must match to refuse. From the in tray to the pending list of the
  // same box is therefore still a move.
  if (&drag.tray() == &view.tray() && from.tray_class == to.tray_class) return 0;
  // The out tray takes one message at a time and starts a new one from it, as Drop() does through
  // Repost().
  if (to.tray_class == TrayClass::kOutTray) return single ? kCopyPreferred | kStartsMessage : 0;

  // Mail that leaves a tray is filed unless Ctrl asks only for the tags; filed mail keeps its tags unless Shift is
  // down.
  const bool prefers_copy = from.tray_class == TrayClass::kFiled;
  // Both effects are planned in advance, so only what would change something is offered. From tags
  // {1, 2} to the waste basket the plan for a copy is empty, and only the move is answered.
  const bool copies = bool(PlanDrop(from, to, DragEffect::kCopy)), moves = bool(PlanDrop(from, to, DragEffect::kMove));
  const LRESULT copy_answer = prefers_copy ? kCopyPreferred : kCopyAllowed;
  return (copies ? copy_answer : 0) | (moves ? LRESULT{kMovePreferred} : 0);
}

// The user's own mail, unless it is an article, is opened for editing again. Everything else is
// forwarded as a quotation. The source tray does this, not the tray that was dropped on.
void Repost(DocTray& source, const MessageItem& item) {
  if (item.Is(MessageItem::kOutgoing) && !IsArticle(item))
    source.ReEdit(item);
  else
    Forward(source, item, Forwarding::kQuoted);
}

void Drop(const TrayDragData& drag, MailTrayView& view, DragEffect effect) {
  if (view.tray_class() == TrayClass::kOutTray) {
    // Several messages are ignored here, in line with the refusal in AnswerQuery().
    if (drag.SingleItem()) Repost(drag.tray(), *drag.SingleItem());
    return;
  }
  const DragEnd from = EndOf(drag.tray(), drag.tray_kind()), to = EndOf(view.tray(), view.kind());
  const DropPlan plan = PlanDrop(from, to, effect);
  // The plan, not the key that was held, decides whether anything moves: a copy from an untagged
  // filed list to the in tray has `moves` set, while a move between two tag lists has not.
  MoveRequest request{.from = {drag.tray_kind(), drag.tray().box_id()},
                      .to = {view.kind(), view.BoxId()},
                      .owner = view,
                      .moves = plan.moves};
  if (plan.adds_tags) request.add_tags = to.tags;
  if (plan.removes_tags) request.remove_tags = from.tags;
  MoveItems(drag.Messages(), request);
}

}  // namespace

void MailTrayView::BeginDrag(int row, const RECT& start) {
  if (!IsRowSelected(row)) return;
  // The items are fetched when the drag data calls for them, not when the drag begins.
  // SelectedItems() returns copies, so moving them out leaves the model's rows intact.
  const auto fetch = [this] {
    ItemPtrs items;
    for (MessageItem& item : SelectedItems()) items.push_back(std::make_shared<MessageItem>(std::move(item)));
    return items;
  };
  ItemDrag::Start(std::make_shared<TrayDragData>(tray(), kind(), fetch), m_hWnd, start);
}

LRESULT MailTrayView::OnDragDrop(WPARAM kind, LPARAM lparam) {
  DragData* drag = DragData::FromMessage(lparam);
  if (!drag) return 0;
  if (const std::optional<std::string> path = drag->GetSingleFile()) tray().NewMessage(*path);
  // Drags of any other kind end here, since what follows needs the source tray and its messages.
  const auto* messages = dynamic_cast<const TrayDragData*>(drag);
  if (!messages) return 0;
  switch (drag->operation()) {
    // A query changes nothing and only reports the possible effects. The drop itself comes later
    // with the copy or move operation and is planned anew.
    case DragOperation::kQuery:
      return AnswerQuery(*messages, *this);
    case DragOperation::kCopy:
    case DragOperation::kMove:
      Drop(*messages, *this, drag->operation() == DragOperation::kCopy ? DragEffect::kCopy : DragEffect::kMove);
      return 0;
    default:
      return ItemListView::OnDragDrop(kind, lparam);
  }
}

}  // namespace mailapp
