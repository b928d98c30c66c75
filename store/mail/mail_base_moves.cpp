// How items move between the trays.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

MailBase::MoveResult MailBase::MoveItem(std::uint32_t message, std::uint16_t recipient, const Move& move) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return MoveResult::kFailed;
  MoveResult result = found == Found::kFound ? MoveRecord(record, move) : MoveResult::kGone;
  return result != MoveResult::kFailed && !change.Commit() ? MoveResult::kFailed : result;
}

MailBase::MoveResult MailBase::MoveRecord(StoredRecord& record, const Move& move) {
  using enum ItemState;
  auto is_box = [](ItemState state) { return state == kInTray || state == kPending; };
  ItemRecord item(record.bytes);
  const ItemState from = move.from, to = move.to;
  const bool outgoing = item.Is(ItemRecord::kOutgoing), awaits_delivery = item.Is(ItemRecord::kAwaitsDelivery);

  if (item.state() != from) return from == kFiled ? MoveResult::kNotFiled : MoveResult::kElsewhere;
  if (is_box(from) && item.box() != move.old_box) return MoveResult::kElsewhere;
  if ((from == kWasteBasket || (from == kOutTray && outgoing)) && item.seat() != move.seat)
    return MoveResult::kElsewhere;
  if (from == kOutTray && item.Is(ItemRecord::kHeld)) return MoveResult::kHeld;
  if ((from == kFiled || from == kWasteBasket) && is_box(to) && outgoing) return MoveResult::kOutgoing;
  if ((from == to && !is_box(from)) || (from == kOutTray && (to == kPending || (to == kInTray && !awaits_delivery))) ||
      (to == kOutTray && (is_box(from) || !(outgoing || awaits_delivery))))
    return MoveResult::kNotAllowed;

  bool done = true;
  if (is_box(from)) done = SetAllBoxKeys(false, *TrayKey::OfState(std::uint8_t(from)), item);
  if (from == kOutTray) done = SetOutTrayKey(false, item);
  if (from == kWasteBasket) done = SetListKeys(false, Tray::kWasteBasket, item.seat(), item);
  if (to == kWasteBasket) done = done && SetAllListKeys(false, item);
  if (from == kWasteBasket) done = done && SetAllListKeys(true, item);

  if (from == kFiled && to == kOutTray) NoteSendAttempt(item);
  // What still waits for its delivery keeps the boxes that it is for.
  const bool waits_on = awaits_delivery && (to == kOutTray || to == kWasteBasket);
  if (!waits_on) {
    const bool to_all_boxes = from == kOutTray && to == kInTray && item.Is(ItemRecord::kSeveralBoxes);
    item.flags() &= std::uint16_t(~(ItemRecord::kAwaitsDelivery | (to_all_boxes ? 0 : ItemRecord::kSeveralBoxes)));
    item.box() = to_all_boxes ? 0 : move.new_box;
  }
  if (!waits_on || to == kWasteBasket) item.seat() = move.seat;
  item.state() = to;

  if (is_box(to)) done = done && SetAllBoxKeys(true, *TrayKey::OfState(std::uint8_t(to)), item);
  if (to == kOutTray) done = done && SetOutTrayKey(true, item);
  if (to == kWasteBasket) done = done && SetListKeys(true, Tray::kWasteBasket, item.seat(), item);
  return done && SaveItem(record) ? MoveResult::kMoved : MoveResult::kFailed;
}

}  // namespace store
