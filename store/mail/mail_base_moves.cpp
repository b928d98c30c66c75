// How items move between the trays.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

namespace {

using MoveResult = MailBase::MoveResult;

// Moves an item from one tray to another, for MoveItem and for the out tray's own steps.
// MoveRecord first checks that the item is where the Move says and may go where it is sent, and a
// refusal leaves the record unchanged. Then it takes the item off its old lists, changes its
// fields and puts it on the new ones. MoveRecord needs a transaction of its caller, which must not
// commit after kFailed.
bool IsInBox(ItemState state) { return state == ItemState::kInTray || state == ItemState::kPending; }

// Returns kMoved if the item is where the move begins.
MoveResult CheckPlace(const ItemRecord& item, const MailBase::Move& move) {
  const ItemState from = move.from;
  if (item.state() != from) return from == ItemState::kFiled ? MoveResult::kNotFiled : MoveResult::kElsewhere;
  // The seat isn't compared for an item that waits in the out tray for delivery here, unless it is
  // outgoing as well.
  const bool has_seat =
      from == ItemState::kWasteBasket || (from == ItemState::kOutTray && item.Is(ItemRecord::kOutgoing));
  if ((IsInBox(from) && item.box() != move.old_box) || (has_seat && item.seat() != move.seat))
    return MoveResult::kElsewhere;
  // Held items can't leave the out tray. FinishOutTrayItem therefore clears kHeld before it moves
  // one.
  return from == ItemState::kOutTray && item.Is(ItemRecord::kHeld) ? MoveResult::kHeld : MoveResult::kMoved;
}

// Returns kMoved if the item may go there from where it is.
MoveResult CheckTarget(const ItemRecord& item, ItemState to) {
  using enum ItemState;
  const ItemState from = item.state();
  const bool is_outgoing = item.Is(ItemRecord::kOutgoing), awaits_delivery = item.Is(ItemRecord::kAwaitsDelivery);
  const auto allow_if = [](bool is_allowed) { return is_allowed ? MoveResult::kMoved : MoveResult::kNotAllowed; };
  switch (to) {
    case kInTray:
    case kPending:
      // From the out tray only a delivery leads into a box, and only into the in tray.
      if (from == kOutTray) return allow_if(to == kInTray && awaits_delivery);
      // Moves within and between the in tray and the pending tray are free, even from one box to
      // another in the same state.
      return IsInBox(from) || !is_outgoing ? MoveResult::kMoved : MoveResult::kOutgoing;
    case kOutTray:
      return allow_if((from == kFiled || from == kWasteBasket) && (is_outgoing || awaits_delivery));
    default:
      return allow_if(from != to);
  }
}

}  // namespace

MailBase::MoveResult MailBase::MoveItem(std::uint32_t message, std::uint16_t recipient, const Move& move) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return MoveResult::kFailed;
  MoveResult result = found == Found::kFound ? MoveRecord(record, move) : MoveResult::kGone;
  // A refusal is committed as well, since nothing was changed by then.
  return result != MoveResult::kFailed && !change.Commit() ? MoveResult::kFailed : result;
}

MailBase::MoveResult MailBase::MoveRecord(StoredRecord& record, const Move& move) {
  using enum ItemState;
  ItemRecord item(record.bytes);
  const ItemState from = move.from, to = move.to;
  MoveResult result = CheckPlace(item, move);
  if (result == MoveResult::kMoved) result = CheckTarget(item, to);
  if (result != MoveResult::kMoved) return result;

  // Must come before any field changes, because the old keys and counts are found through the old
  // state, box, seat and flags.
  bool done = SetTrayKeys(false, item);
  if (to == kWasteBasket) done = done && SetAllListKeys(false, item);
  if (from == kWasteBasket) done = done && SetAllListKeys(true, item);

  if (from == kFiled && to == kOutTray) NoteSendAttempt(item);
  // What still waits for its delivery keeps the boxes that it is for.
  const bool waits_on = item.Is(ItemRecord::kAwaitsDelivery) && (to == kOutTray || to == kWasteBasket);
  if (!waits_on) {
    // A shared item that is delivered goes to all its boxes: box 0, with kSeveralBoxes left on.
    // Any other move here ends the sharing and sets the one new box.
    const bool to_all_boxes = from == kOutTray && to == kInTray && item.Is(ItemRecord::kSeveralBoxes);
    item.flags() &= std::uint16_t(~(ItemRecord::kAwaitsDelivery | (to_all_boxes ? 0 : ItemRecord::kSeveralBoxes)));
    item.box() = to_all_boxes ? 0 : move.new_box;
  }
  // An item that goes back to the out tray to wait keeps its seat. In the waste basket it gets the
  // seat of the move, whose basket it is.
  if (!waits_on || to == kWasteBasket) item.seat() = move.seat;
  item.state() = to;

  return done && SetTrayKeys(true, item) && SaveItem(record) ? MoveResult::kMoved : MoveResult::kFailed;
}

}  // namespace store
