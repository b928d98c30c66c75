// The out tray: what waits to be sent, or to be delivered in this household.
#include <set>

#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

namespace {

// Works through the out tray: delivers what is for this household, and files or throws away what
// needs no more sending. ProcessOutTray lists the keys, looks at each item without a transaction,
// and then handles it in one of its own through DeliverOutTrayItem or UpdateOutTrayItem.
// UpdateOutgoing changes a single envelope or its hold. Once every recipient is finished, both
// ways lead to FinishOutTrayItem.
constexpr std::int64_t kClockTolerance = 60;  // The system may correct its clock in small steps.

// An envelope without recipients counts as finished, as all_finished begins with true.
struct Progress {
  bool changed = false, all_finished = true;
};

// What was delivered in this household needs no sending.
Progress FinishRecipients(Envelope& envelope) {
  Progress progress;
  for (Envelope::Recipient& recipient : envelope.recipients) {
    std::uint16_t& status = recipient.status;
    if (status & (Envelope::kDeliveredHere | Envelope::kTakenByLists) && !(status & Envelope::kDone)) {
      status |= Envelope::kDone;
      progress.changed = true;
    }
    // A failed recipient is finished too, but not while a report about it is due. Either way the
    // item stays until the report bit is cleared.
    if (!(status & (Envelope::kDone | Envelope::kFailed)) || status & Envelope::kReportDue)
      progress.all_finished = false;
  }
  return progress;
}

}  // namespace

// Looks at who was served here and not at kDone. So the marks that FinishRecipients sets don't
// change the answer between adding the out tray key and deleting it, and the number that waits
// stays right.
bool MailBase::NeedsSending(const ItemRecord& item) {
  if (item.Is(ItemRecord::kSendLater)) return true;
  constexpr std::uint16_t kNotSent = Envelope::kDeliveredHere | Envelope::kTakenByLists;
  return item.Is(ItemRecord::kOutgoing) &&
         std::ranges::any_of(Envelope(item.envelope()).recipients,
                             [](const Envelope::Recipient& recipient) { return !(recipient.status & kNotSent); });
}

// In SMTP "<>" is the empty return path, which delivery reports use.
bool MailBase::HasNullSender(const ItemRecord& item) { return Envelope(item.envelope()).sender == "<>"; }

void MailBase::NoteSendAttempt(ItemRecord& item) {
  std::uint32_t seconds = CurrentTime().Seconds() - item.sent().value().Seconds();
  // Steps of two seconds let one byte reach 510: 100 seconds become 50, and anything from 510 on
  // becomes 255. A sending time in the future wraps round to a huge number and gives 255 too.
  item.back_off() = static_cast<std::uint8_t>(seconds > 511 ? 255 : seconds / 2);
}

std::uint32_t MailBase::SecondsUntilDue(const ItemRecord& item, std::uint32_t first_wait) {
  TimeValue sent = item.sent();
  if (!sent.IsSet()) return 0;
  // With a first wait of 120 and a back-off of 50, the item is due 220 seconds after its sending
  // time. At 150 seconds 70 are left. If the clock then goes back an hour, 3670 would be left,
  // which is more than 180, so the item is due at once.
  const std::int64_t left = (sent + (first_wait + 2 * item.back_off())).Difference(CurrentTime());
  // More than the whole wait is left when the clock was set back. That must not hold mail up.
  return left > 0 && left <= first_wait + kClockTolerance ? static_cast<std::uint32_t>(left) : 0;
}

std::optional<std::uint32_t> MailBase::ProcessOutTray(bool force, const Reassemble& reassemble,
                                                      std::uint32_t first_wait) {
  std::optional<std::vector<TrayKey>> keys = ListTray(Tray::kOutTray, 0);
  if (!keys) return std::nullopt;
  // The shortest wait among items that aren't due yet; 0 means that none is waiting.
  std::uint32_t next = 0;
  bool nobodys_waste = false;
  std::set<std::uint32_t> sets;
  const auto process = [&](const TrayKey& key) {
    StoredRecord record;
    Found found = FindItem(key.message(), key.recipient(), record);
    if (found == Found::kFailed) return false;
    ItemRecord item(record.bytes);
    if (found == Found::kNone || item.Is(ItemRecord::kSendLater)) return true;
    if (std::uint32_t left = force ? 0 : SecondsUntilDue(item, first_wait)) {
      next = next ? std::min(next, left) : left;
      return true;
    }
    // This first look spares a transaction for items that still have to be sent and have nothing
    // new to record.
    if (!item.Is(ItemRecord::kAwaitsDelivery)) {
      Envelope envelope(item.envelope());
      Progress progress = FinishRecipients(envelope);
      if (!progress.changed && !progress.all_finished) return true;
    }
    // Each item gets its own transaction, so that other programs needn't wait for all of them. It may have moved
    // meanwhile.
    FileTransaction change({this, &spool()->file()});
    found = change ? FindItem(key.message(), key.recipient(), record) : Found::kFailed;
    if (found == Found::kFailed) return false;
    item = ItemRecord(record.bytes);
    if (found == Found::kNone || item.state() != ItemState::kOutTray || item.Is(ItemRecord::kSendLater))
      return change.Commit();
    bool delivers = item.Is(ItemRecord::kAwaitsDelivery);
    // Read before the delivery, which changes the record.
    const std::uint32_t set = delivers ? item.set() : 0;
    std::optional<std::uint16_t> wasted;
    if (!(delivers ? DeliverOutTrayItem(record) : UpdateOutTrayItem(record, wasted)) || !change.Commit()) return false;
    if (wasted == 0) nobodys_waste = true;
    // Comes after the commit, so whoever is told finds the item in the basket. An empty optional
    // is neither equal to 0 nor greater, so filed items cause no notice.
    if (wasted > 0 && waste_notice_) waste_notice_();
    if (set) sets.insert(set);
    return true;
  };
  // Stops at the first failure. The sets delivered up to then are still joined, as their
  // transactions have been committed.
  const bool is_done = std::ranges::all_of(*keys, process);
  // Sections are joined only once each of their recipients here has them all.
  for (const std::uint32_t set : sets) reassemble(set);
  if (!is_done) return std::nullopt;
  // Left until all items are done, so that nobody's basket is emptied once and not for each item.
  if (nobodys_waste && !EmptyWasteBasket(0, {})) return std::nullopt;
  return next;
}

std::optional<std::vector<StoredRecord>> MailBase::ReadOutTray() {
  FileReadLock lock(*this);
  std::optional<std::vector<TrayKey>> keys = lock ? ListTray(Tray::kOutTray, 0) : std::nullopt;
  if (!keys) return std::nullopt;
  std::vector<StoredRecord> items;
  for (const TrayKey& key : *keys) {
    StoredRecord record;
    const Found found = FindItem(key.message(), key.recipient(), record);
    if (found == Found::kFailed) return std::nullopt;
    if (found == Found::kFound) items.push_back(std::move(record));
  }
  return items;
}

Found MailBase::UpdateOutgoing(std::uint32_t message, std::uint16_t recipient, Hold hold,
                               const std::function<void(Envelope&)>& change) {
  FileTransaction transaction({this, &spool()->file()});
  StoredRecord record;
  const Found found = transaction ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return found;
  // An item that has left the out tray is reported as kNone, and its envelope isn't touched.
  if (found == Found::kNone || ItemRecord(record.bytes).state() != ItemState::kOutTray)
    return transaction.Commit() ? Found::kNone : Found::kFailed;

  ItemLists lists{ItemRecord(record.bytes)};
  Envelope envelope(lists.envelope);
  if (change) change(envelope);
  // Runs before ToBytes, so that its marks are stored as well. Without a change function only the
  // hold is set or cleared, and the item can't be finished by that.
  const bool is_finished = change && FinishRecipients(envelope).all_finished;
  lists.envelope = envelope.ToBytes();
  lists.PutInto(record.bytes);
  ItemRecord item(record.bytes);
  item.flags() &= static_cast<std::uint16_t>(~ItemRecord::kHeld);
  if (hold == Hold::kHold) item.flags() |= ItemRecord::kHeld;

  std::optional<std::uint16_t> wasted;
  bool done = is_finished ? FinishOutTrayItem(record, wasted) : AdjustCounts(true, 0) && SaveItem(record);
  // Nobody would empty that basket here, so the item is deleted at once, with force.
  if (done && wasted == 0) done = DeleteItem(message, recipient, true) != DeleteResult::kFailed;  // nobody's basket
  return done && transaction.Commit() ? Found::kFound : Found::kFailed;
}

bool MailBase::UpdateOutTrayItem(StoredRecord& record, std::optional<std::uint16_t>& wasted) {
  ItemLists lists{ItemRecord(record.bytes)};
  Envelope envelope(lists.envelope);
  Progress progress = FinishRecipients(envelope);
  lists.envelope = envelope.ToBytes();
  lists.PutInto(record.bytes);
  if (progress.all_finished) return FinishOutTrayItem(record, wasted);
  // Nothing is saved or announced if no recipient's status changed.
  return !progress.changed || (AdjustCounts(true, 0) && SaveItem(record));
}

bool MailBase::FinishOutTrayItem(StoredRecord& record, std::optional<std::uint16_t>& wasted) {
  ItemRecord item(record.bytes);
  item.flags() &= std::uint16_t(~ItemRecord::kHeld);
  // Items of nobody and those with an empty return path go to the waste basket, and the seat in
  // wasted tells the caller whose. All others are filed, and wasted stays empty.
  if (item.seat() == 0 || HasNullSender(item)) {
    wasted = item.seat();
    return MoveRecord(record, {ItemState::kOutTray, ItemState::kWasteBasket, *wasted}) == MoveResult::kMoved;
  }
  // The key goes while the state is still kOutTray. Unlike MoveRecord, this leaves the box and the
  // flags for boxes as they are.
  if (!SetOutTrayKey(false, item)) return false;
  item.state() = ItemState::kFiled;
  return SaveItem(record) && DeleteStoredCopy(ItemRecord(record.bytes).message());
}

// The copy that was made for sending goes; the message keeps its text.
bool MailBase::DeleteStoredCopy(std::uint32_t message) {
  TextKey key;
  Found found = FindMessageText(message, false, key);
  // If the message has no text, the copy is left alone, and that is no failure.
  if (found != Found::kFound) return found == Found::kNone;
  for (found = FindMessageText(message, true, key);
       found == Found::kFound && key.message() == message && key.kind() == TextKind::kStoredCopy;
       found = key.Next(*this, kTextIndex))
    if (spool()->DeleteBlock(key) == Found::kFailed || !key.Delete(*this, kTextIndex)) return false;
  return found != Found::kFailed;
}

// Boxes may have been deleted while the item waited for them. Without any, it goes into its user's default box.
bool MailBase::DeliverOutTrayItem(StoredRecord& record) {
  ItemLists lists{ItemRecord(record.bytes)};
  ItemRecord item(record.bytes);
  bool several = item.Is(ItemRecord::kSeveralBoxes);
  std::vector<std::uint32_t> wanted = several ? lists.boxes : std::vector<std::uint32_t>{item.box()};
  Move move{ItemState::kOutTray, ItemState::kFiled, item.seat()};
  std::vector<std::uint32_t> boxes;
  for (std::uint32_t id : wanted) {
    MailBox box;
    Found found = id ? FindBox(id, box) : Found::kNone;
    if (found == Found::kFailed) return false;
    if (found == Found::kNone) continue;
    if (boxes.empty() && !(several && item.Is(ItemRecord::kSeatFromClaim))) move.seat = box.owner;
    boxes.push_back(id);
  }
  if (boxes.empty()) {
    MailBox box;
    const Found found = item.seat() ? FindDefaultBox(item.seat(), box) : Found::kNone;
    if (found == Found::kFailed) return false;
    if (found == Found::kFound) boxes = {box.id};
    if (found == Found::kNone && item.owner() == 0) {
      // It was for several users, and got no owner from a box. It must not be everybody's for that.
      item.owner() = kNewsOwner;
      item.access() = kPrivateAccess;
    }
  }
  if (!boxes.empty()) {
    move.to = ItemState::kInTray;
    if (!several) move.new_box = boxes.front();
  }
  if (several && boxes != lists.boxes) {
    if (boxes.empty()) item.flags() &= std::uint16_t(~ItemRecord::kSeveralBoxes);
    lists.boxes = boxes;
    lists.PutInto(record.bytes);
  }
  return MoveRecord(record, move) == MoveResult::kMoved;
}

}  // namespace store
