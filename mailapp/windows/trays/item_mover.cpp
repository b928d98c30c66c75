/*
 * Moves items and changes their tags, many in one transaction where that works and otherwise in
 * smaller and smaller groups. Foresee() judges an item by the list's copy, then MoveOne() changes
 * its place and, if that went well, its tags. Meanwhile bits_ and boxes_ gather what the windows
 * must be told. They grow over all calls of Move() and aren't taken back when a transaction is
 * undone, so they may name more than has changed.
 */
#include "mailapp/windows/trays/item_mover.h"

#include <algorithm>

#include "core/records/file_transaction.h"

namespace mailapp {
namespace {

using items::MessageItem;
using MoveResult = store::MailBase::MoveResult;

// Going to the class and back gives all kinds of one class the same kind, so that places can be
// compared by their members. The box counts for box panes and is 0 elsewhere.
TrayPlace Normalized(const TrayPlace& place) {
  return {KindOf(ClassOf(place.kind)), IsBoxPane(ClassOf(place.kind)) ? place.box : 0};
}

items::OfflineMailBase::Place PlaceOf(const MessageItem& item, const TrayPlace& place) {
  return {item.message, item.recipient, place.kind, item.mail().seat(), place.box};
}

}  // namespace

// Where the item says itself that it lies in a box or in the out tray of this seat, that is taken,
// whatever list showed it. An item of another seat or with several boxes can't tell, so the list
// decides.
TrayPlace ResolveSource(const MessageItem& item, const TrayPlace& shown_in) {
  const bool is_own = !item.Is(MessageItem::kSeveralBoxes) && item.seat == item.mail().seat();
  if (is_own && IsBoxPane(ClassOf(item.tray())) && item.box) return {item.tray(), item.box};
  if (is_own && item.tray() == TrayKind::kOutTray) return {TrayKind::kOutTray};
  return Normalized(shown_in);
}

// A refusal undoes its whole transaction, so each half is then tried by itself. After a failure the items are taken one
// by one instead, because the user sees a message for every attempt that fails.
std::vector<MoveOutcome> ItemMover::Move(std::span<const MessageItem> items, const std::set<MoveOutcome>& accepted) {
  // For a single item kFailed is no failure here, it just leads to the step of 1 below.
  const MoveOutcome together = items.size() > 1 ? MoveTogether(items, accepted) : MoveOutcome::kFailed;
  if (together == MoveOutcome::kMoved) {
    std::vector<MoveOutcome> outcomes;
    // Still right after the move, because Foresee() reads the list's copies: an item skipped as
    // accepted gets its refusal again, the others get kMoved.
    for (const MessageItem& item : items) outcomes.push_back(Foresee(item));
    return outcomes;
  }
  // Nine refused items are tried as 5 and 4, the 5 as 3 and 2 if need be, down to single ones.
  // Rounding up keeps the step above 0.
  const std::size_t step = together == MoveOutcome::kFailed ? 1 : (items.size() + 1) / 2;
  std::vector<MoveOutcome> outcomes;
  while (outcomes.size() < items.size()) {
    const auto next = items.subspan(outcomes.size(), std::min(step, items.size() - outcomes.size()));
    const std::vector<MoveOutcome> some = next.size() == 1 ? std::vector{MoveOne(next.front())} : Move(next, accepted);
    outcomes.insert(outcomes.end(), some.begin(), some.end());
    // The result is then shorter than the items, and its length tells the caller where to go on. A
    // nested call that stopped early ends with such a refusal too, so it stops this loop as well.
    if (outcomes.back() != MoveOutcome::kMoved && !accepted.contains(outcomes.back())) break;
  }
  return outcomes;
}

// Returns the first refusal, if any, that the user hasn't accepted or that the item itself didn't tell.
MoveOutcome ItemMover::MoveTogether(std::span<const MessageItem> items, const std::set<MoveOutcome>& accepted) {
  core::FileTransaction transaction({&mail_.base()});
  if (!transaction) return MoveOutcome::kFailed;
  for (const MessageItem& item : items) {
    // These are passed over before anything is written, so they don't spoil the transaction for
    // the rest.
    if (accepted.contains(Foresee(item))) continue;
    if (const MoveOutcome outcome = MoveOne(item); outcome != MoveOutcome::kMoved) return outcome;
  }
  return transaction.Commit() ? MoveOutcome::kMoved : MoveOutcome::kFailed;
}

// The order of the tests decides which reason is given: an item that may not change, with both a
// move and tags requested, gives kTagsNotAllowed. One that is in place already needs no right to
// be moved.
MoveOutcome ItemMover::Foresee(const MessageItem& item) const {
  if (item.out_row.number) return MoveOutcome::kPartOfMessage;
  if (ChangesTags() && !(item.MayChange() && item.IsVisibleToUser())) return MoveOutcome::kTagsNotAllowed;
  return request_.moves && !IsInPlace(item) && !item.MayChange() ? MoveOutcome::kNotAllowed : MoveOutcome::kMoved;
}

bool ItemMover::ChangesTags() const { return !request_.add_tags.empty() || !request_.remove_tags.empty(); }

bool ItemMover::IsInPlace(const MessageItem& item) const {
  const TrayPlace from = ResolveSource(item, request_.from), to = Normalized(request_.to);
  return from.kind == to.kind && from.box == to.box;
}

MoveOutcome ItemMover::MoveOne(const MessageItem& item) {
  if (const MoveOutcome outcome = Foresee(item); outcome != MoveOutcome::kMoved) return outcome;
  const MoveOutcome moved = request_.moves ? ChangePlace(item) : MoveOutcome::kMoved;
  return moved == MoveOutcome::kMoved && ChangesTags() ? ChangeTags(item) : moved;
}

MoveOutcome ItemMover::ChangePlace(const MessageItem& item) {
  // Nothing is written or noted for the windows, but it counts as moved, so that the tags still
  // get their turn.
  if (IsInPlace(item)) return MoveOutcome::kMoved;
  const TrayPlace from = ResolveSource(item, request_.from), to = Normalized(request_.to);
  const MoveResult result = mail_.MoveItem(PlaceOf(item, from), {to.kind, to.box}, &boxes_);
  // A list that showed it in the wrong place is out of date, too.
  bits_ |= TrayChangeBits(from.kind) | kFiledChanged;
  // The target's lists change just when the item has arrived there, while the source is noted
  // after a refusal too.
  if (result == MoveResult::kMoved) bits_ |= TrayChangeBits(to.kind) | kMessageLeft;
  for (const std::uint32_t box : {from.box, to.box})
    if (box) store::AddIds(boxes_, {box});
  return OutcomeOf(result);
}

MoveOutcome ItemMover::ChangeTags(const MessageItem& item) {
  // The list's copy may be old, and ChangePlace() may have moved the item a moment ago. Read
  // afresh, it also names the tray and box where it lies now.
  MessageItem fresh = item;
  const store::Found found = mail_.RefreshItem(fresh);
  if (found == store::Found::kNone) return MoveOutcome::kNotFound;
  if (found == store::Found::kFailed || !fresh.SetTags(request_.add_tags, request_.remove_tags, false))
    return MoveOutcome::kFailed;
  // Every list that shows the message, and its reader, has a copy of its tags.
  bits_ |= kTagListsChanged | kFiledChanged | TrayChangeBits(fresh.tray());
  store::AddIds(boxes_, {fresh.box});
  return MoveOutcome::kMoved;
}

// To the user an item that is gone and one that lies elsewhere are both not found. kFailed leaves
// the switch and shares the last return.
MoveOutcome OutcomeOf(MoveResult result) {
  switch (result) {
    case MoveResult::kMoved:
      return MoveOutcome::kMoved;
    case MoveResult::kGone:
    case MoveResult::kElsewhere:
      return MoveOutcome::kNotFound;
    case MoveResult::kNotFiled:
      return MoveOutcome::kInTrayOfAnother;
    case MoveResult::kOutgoing:
      return MoveOutcome::kOutgoing;
    case MoveResult::kHeld:
      return MoveOutcome::kInTransit;
    case MoveResult::kNotAllowed:
      return MoveOutcome::kNotAllowed;
    case MoveResult::kFailed:
      break;
  }
  return MoveOutcome::kFailed;
}

}  // namespace mailapp
