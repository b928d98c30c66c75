// Items: one for each copy of a message, and the lists that they are on.
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

// Keeps the item records of the mail base, together with the index keys and counters that put each
// item on its lists. An ItemRecord is a view that writes through to the bytes of a StoredRecord,
// while ItemLists takes the lists out and PutInto puts them back. Keys and counts are worked out
// from the item's present fields, so the old ones must go before such a field changes, and the new
// ones come after. Operations that change items commit their FileTransaction even if they found
// nothing; helpers such as ClaimRecord, ReplaceTags and SetBoxKeys rely on their caller to hold
// one.
constexpr std::size_t kLongestItem = 16384;
// kToSend and kToSendLater hold numbers of items and go up and down. The other two are advanced by
// NextSerial, so a reader compares them with the values that it saw before.
constexpr std::size_t kOutTrayAdditions = 44, kOutTrayChanges = 48, kToSend = 52, kToSendLater = 56;

// The recipient takes bytes 0 and 1, the message bytes 2 to 5. Message 0x01020304 for recipient 5
// gives 05 00 04 03 02 01. In a whole index key the four bytes of the record number come first,
// which is why VisitItems finds the message at offset 6.
RecordKey ItemKey(std::uint32_t message, std::uint16_t recipient) {
  std::string value(6, '\0');
  StoreLittle(&value[0], recipient);
  StoreLittle(&value[2], message);
  return {kItems, value};
}

// The key comes out of the record's own bytes. No method here changes the message or recipient of
// a stored item, so the key that AddItem writes is also the one that DeleteItem takes away.
RecordKeys KeysOf(const StoredRecord& record) {
  ItemRecord item(record.bytes);
  return {ItemKey(item.message(), item.recipient())};
}

// The end of an operation that may have found nothing.
Found Ended(FileTransaction& change, Found found) {
  // Finding nothing is a regular end and is committed too. A commit that fails turns either result
  // into kFailed.
  return found != Found::kFailed && change.Commit() ? found : Found::kFailed;
}

}  // namespace

// ---- Finding them

Found MailBase::FindItem(std::uint32_t message, std::uint16_t recipient, StoredRecord& item) {
  return FindRecord(ItemKey(message, recipient), item);
}

// A visitor that returns false ends the visit early, and the result is still true; false means
// that reading failed. In VisitAllItems it is the other way round: there a visitor's false makes
// the whole call fail.
bool MailBase::VisitItems(std::uint32_t message, const std::function<bool(StoredRecord&)>& visit) {
  FileReadLock lock(*this);
  if (!lock) return false;
  StoredRecord item;
  // Recipient 0 and record number 0 make the lowest key that this message can have, so the search
  // begins ahead of all its copies.
  std::string key = ItemKey(message, 0).Bytes(0);
  Found found = SeekKey(kItems, key);
  // The keys of one message lie next to each other, so the first key with another message ends the
  // loop. Running out of keys gives kNone, which counts as success below.
  for (; found == Found::kFound && LoadLittle<std::uint32_t>(&key[6]) == message; found = NextKey(kItems, key)) {
    if (!LoadRecord(LoadLittle<std::uint32_t>(key.data()), item)) return false;
    if (!visit(item)) return true;
  }
  return found != Found::kFailed;
}

bool MailBase::VisitAllItems(const std::function<bool(const ItemRecord&)>& visit) {
  FileReadLock lock(*this);
  if (!lock) return false;
  StoredRecord record;
  // The buffer must have the full key length, since the record number is read from its first four
  // bytes.
  std::string key(KeyLength(kItems), '\0');
  Found found = FirstKey(kItems, key);
  for (; found == Found::kFound; found = NextKey(kItems, key))
    if (!LoadRecord(LoadLittle<std::uint32_t>(key.data()), record) || !visit(ItemRecord(record.bytes))) return false;
  // True means that the visitor saw every item: the loop ended because there were no more keys,
  // not because of an error.
  return found == Found::kNone;
}

// Saves the record with its item key and nothing else. Whoever changes a field that list keys or
// box counts depend on must bring those up to date as well.
bool MailBase::SaveItem(StoredRecord& item) { return SaveRecord(item, KeysOf(item)); }

// ---- Lists

bool MailBase::SetListKeys(bool add, Tray tray, std::uint32_t owner, const ItemRecord& item) {
  for (TrayOrder order : {TrayOrder::kArrival, TrayOrder::kSent}) {
    TrayKey key = TrayKey::OfItem(tray, owner, item, order);
    unsigned index = TrayKey::IndexOf(tray, order);
    if (!(add ? AddKey(index, key.bytes()) : DeleteKey(index, key.bytes()))) return false;
  }
  return true;
}

bool MailBase::SetTagKeys(bool add, const ItemRecord& item) {
  return std::ranges::all_of(item.tags(), [&](std::uint32_t tag) { return SetListKeys(add, Tray::kTag, tag, item); });
}

// The lists that don't depend on the tray: tags, mail lists, and the list of everything with owner
// 0. Items in a waste basket aren't on them, a rule that AddItem, MoveRecord and ReplaceTags each
// keep.
bool MailBase::SetAllListKeys(bool add, const ItemRecord& item) {
  return SetTagKeys(add, item) &&
         std::ranges::all_of(item.mail_lists(),
                             [&](std::uint32_t list) { return SetListKeys(add, Tray::kMailList, list, item); }) &&
         SetListKeys(add, Tray::kAll, 0, item);
}

// Box 0 stands for no box and succeeds without doing anything. Otherwise the keys and the counts
// of the box change together: adding to the pending tray passes 0 and 1 to AdjustBoxCounts,
// removing from the in tray passes -1 and 0. The read state is a parameter of its own because
// ClaimRecord must undo the count that was made under the old flag.
bool MailBase::SetBoxKeys(bool add, Tray tray, std::uint32_t box, const ItemRecord& item, bool read) {
  if (box == 0) return true;
  int step = add ? 1 : -1;
  bool pending = tray == Tray::kPending;
  return SetListKeys(add, tray, box, item) && AdjustBoxCounts(box, read, pending ? 0 : step, pending ? step : 0);
}

// In its mail box, or in all of them.
bool MailBase::SetAllBoxKeys(bool add, Tray tray, const ItemRecord& item) {
  std::vector<std::uint32_t> boxes{item.box()};
  if (item.Is(ItemRecord::kSeveralBoxes)) boxes = item.boxes();
  return std::ranges::all_of(
      boxes, [&](std::uint32_t box) { return SetBoxKeys(add, tray, box, item, item.Is(ItemRecord::kRead)); });
}

// On the list of the tray that it is in.
bool MailBase::SetTrayKeys(bool add, const ItemRecord& item) {
  // The state picks the list, and box, seat and read flag pick the place and the counts in it. So
  // a move calls this with false before it touches any of them, and with true once all are set. A
  // filed item is on no tray's list.
  switch (item.state()) {
    case ItemState::kInTray:
      return SetAllBoxKeys(add, Tray::kInTray, item);
    case ItemState::kPending:
      return SetAllBoxKeys(add, Tray::kPending, item);
    case ItemState::kOutTray:
      return SetOutTrayKey(add, item);
    case ItemState::kWasteBasket:
      return SetListKeys(add, Tray::kWasteBasket, item.seat(), item);
    default:
      return true;
  }
}

// The out tray has a key in arrival order only, with the seat as its owner. The key is set for
// every item there, but just those that need sending are counted.
bool MailBase::SetOutTrayKey(bool add, const ItemRecord& item) {
  TrayKey key(Tray::kOutTray, item.seat());
  key.SetItem(item.message(), item.recipient());
  unsigned index = TrayKey::IndexOf(Tray::kOutTray, TrayOrder::kArrival);
  // An outgoing item whose recipients were all served here gives 0, so its key comes and goes
  // without moving the number that waits.
  int step = !NeedsSending(item) ? 0 : add ? 1 : -1;
  return (add ? AddKey(index, key.bytes()) : DeleteKey(index, key.bytes())) &&
         AdjustCounts(item.Is(ItemRecord::kSendLater), step);
}

// Programs see by these counters that the out tray has changed, and whether there is something to send.
bool MailBase::AdjustCounts(bool send_later, int step) {
  FileTransaction change({this});
  if (!change) return false;
  StoreHeader header = own_header();
  auto waiting = header.counter(send_later ? kToSendLater : kToSend);
  // A step of 0 counts as a change, not as an addition. UpdateOutgoing uses that to announce a new
  // envelope or hold, and which of the two numbers it names then makes no difference.
  NextSerial(step > 0 ? kOutTrayAdditions : kOutTrayChanges);
  if (step > 0) ++waiting;
  // Stays at 0 instead of wrapping round to a huge number.
  if (step < 0 && waiting > 0) --waiting;
  return change.Commit();
}

std::optional<MailBase::OutTrayCounters> MailBase::GetOutTrayCounters() {
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  StoreHeader header = own_header();
  return OutTrayCounters{header.counter(kOutTrayChanges), header.counter(kOutTrayAdditions)};
}

// Lists the keys of one owner, or of all owners for the out tray.
std::optional<std::vector<TrayKey>> MailBase::ListTray(Tray tray, std::uint32_t owner) {
  // An empty list means an empty tray, and nullopt a failure. The lock ends with the call, so
  // unless the caller holds one of its own, an item may have moved or gone before its key is used.
  std::vector<TrayKey> keys;
  FileReadLock lock(*this);
  TrayKey key(tray, owner);
  // The search starts at the given owner. For the out tray callers pass 0, which puts every seat's
  // items into the result.
  Found found = lock ? key.Seek(*this, TrayOrder::kArrival) : Found::kFailed;
  for (; found == Found::kFound && (tray == Tray::kOutTray || key.owner() == owner);
       found = key.Next(*this, TrayOrder::kArrival))
    keys.push_back(key);
  return found == Found::kFailed ? std::nullopt : std::optional(std::move(keys));
}

Found MailBase::FindItemWithTag(std::uint32_t id) {
  TrayKey key(Tray::kTag, id);
  Found found = key.Seek(*this, TrayOrder::kArrival);
  // The search may stop at the key of another tag when this one has no items. Since items in a
  // waste basket have no tag keys, a tag that is left only there gives kNone.
  return found == Found::kFound && key.owner() != id ? Found::kNone : found;
}

// ---- Adding and deleting

bool MailBase::AddItem(std::string bytes) {
  ItemLists lists{ItemRecord(bytes)};
  // Each list is emptied and filled again through AddIds, the helper that also merges ids later
  // on. The exchange may empty the target first, as AddIds gets it by reference.
  for (auto* ids : {&lists.tags, &lists.mail_lists, &lists.boxes}) AddIds(*ids, std::exchange(*ids, {}));
  lists.PutInto(bytes);
  // Checked after PutInto, because the lists can change the length. 16384 bytes are still
  // accepted.
  if (bytes.size() > kLongestItem) return false;

  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  record.bytes = std::move(bytes);
  if (!AppendRecord(record, KeysOf(record))) return false;
  // The view is made from the record, since the bytes were moved out of the parameter.
  ItemRecord item(record.bytes);
  const bool is_listed = item.state() == ItemState::kWasteBasket || SetAllListKeys(true, item);
  return is_listed && SetTrayKeys(true, item) && change.Commit();
}

// Whether the server would bring it again, or would make it again from its sections.
Found MailBase::FindOnServer(const ItemRecord& item) {
  if (item.MayBeOnServer() && item.whole() == 0) {
    // Another copy keeps the message known.
    bool is_only_copy = true;
    // The assignment is both the answer and the signal to go on. With copies for recipients 1 and
    // 2, deleting 2 meets copy 1, stops there and gives kNone, so that the server doesn't hold up
    // the deletion.
    const bool is_read = VisitItems(item.message(), [&](const StoredRecord& copy) {
      return is_only_copy = ItemRecord(copy.bytes).recipient() == item.recipient();
    });
    if (!is_read) return Found::kFailed;
    return is_only_copy ? Found::kFound : Found::kNone;
  }
  // Where a newer message has this copy's text, only this one says so.
  if (item.MayBeOnServer()) return Found::kFound;
  // Without a server copy of its own, a section matters only if it was joined into a whole letter
  // and belongs to no seat. Then the state of the whole decides.
  const bool is_joined_section = item.whole() != 0 && item.set() != 0;
  if (item.seat() != 0 || !is_joined_section) return Found::kNone;
  // The mailbox of these sections may only be elsewhere for a while. They would make their letter a second time.
  const std::optional<ServerCopy> whole = CheckServerCopy(item.whole());
  if (!whole) return Found::kFailed;
  return whole->is_wanted ? Found::kFound : Found::kNone;
}

// The counterpart of AddReferencesOf.
bool MailBase::ReleaseReferencesOf(const ItemRecord& item) {
  // Both members are overwritten by each deletion, also by the nested one that DeleteWaitingCopy
  // may start.
  released_id_ = item.id_reference();
  released_set_ = item.set();
  // The message itself is released with true, those that the item merely refers to with false. A
  // reference of 0 is skipped, and after the first failure nothing more is released.
  bool done = ReleaseMessage(true, item.message());
  for (std::uint32_t reference : {item.id_reference().value(), item.reply_reference().value(), item.set().value()})
    done = done && (reference == 0 || ReleaseMessage(false, reference));
  done = done && ReleaseSender(item.sender()) && ReleaseSender(item.address()) && ReleaseSubject(item.subject());
  for (const Envelope::Recipient& sent_to : Envelope(item.envelope()).recipients)
    done = done && ReleaseSender(sent_to.address);
  return done;
}

// A copy that waits in nobody's basket may have been there only because of the one that was deleted.
bool MailBase::DeleteWaitingCopy(std::uint32_t message, std::optional<Replaced>& replaced) {
  // 0 means that no such copy was found.
  std::uint16_t waiting = 0;
  const bool is_read = VisitItems(message, [&](const StoredRecord& copy) {
    const ItemRecord item(copy.bytes);
    const bool is_nobodys = item.state() == ItemState::kWasteBasket && item.seat() == 0;
    if (is_nobodys && item.whole() != 0) waiting = item.recipient();
    return false;
  });
  // Deleted without force, so the copy can still be kept for the server's sake. That, like a copy
  // that has gone, is no failure here.
  return is_read && (waiting == 0 || DeleteItem(message, waiting, false, replaced) != DeleteResult::kFailed);
}

MailBase::DeleteResult MailBase::DeleteItem(std::uint32_t message, std::uint16_t recipient, bool force) {
  std::optional<Replaced> replaced;
  return DeleteItem(message, recipient, force, replaced);
}

MailBase::DeleteResult MailBase::DeleteItem(std::uint32_t message, std::uint16_t recipient, bool force,
                                            std::optional<Replaced>& replaced) {
  // The spool's file takes part, so that records and stored text change together or not at all.
  FileTransaction change({this, &spool()->file()});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return DeleteResult::kFailed;
  ItemRecord item(record.bytes);
  // An item that has left the waste basket is treated as gone and stays untouched.
  if (found == Found::kNone || item.state() != ItemState::kWasteBasket)
    return change.Commit() ? DeleteResult::kGone : DeleteResult::kFailed;
  // Force passes over the server's claim, but not over PassOnText: an item with a whole still goes
  // through it, and is kept if that returns kFound.
  Found needed = force ? Found::kNone : FindOnServer(item);
  if (needed == Found::kNone && item.whole() != 0) needed = PassOnText(item, replaced);
  if (needed == Found::kFailed) return DeleteResult::kFailed;
  if (needed == Found::kFound) return change.Commit() ? DeleteResult::kMirrored : DeleteResult::kFailed;

  // The references and the tray key are worked out from the item, so they go before its record
  // does. Tag and mail list keys were taken away when it entered the waste basket. The waiting
  // copy comes last, when the visit no longer meets this item.
  const bool done = ReleaseReferencesOf(item) && SetTrayKeys(false, item) && DeleteRecord(record, KeysOf(record)) &&
                    DeleteWaitingCopy(message, replaced);
  return done && change.Commit() ? DeleteResult::kDeleted : DeleteResult::kFailed;
}

// ---- Changing them

bool MailBase::ReplaceTags(StoredRecord& record, std::vector<std::uint32_t> tags) {
  // In a waste basket only the record changes. MoveRecord makes the keys from the new tags when
  // the item comes out again.
  bool listed = ItemRecord(record.bytes).state() != ItemState::kWasteBasket;
  ItemLists lists{ItemRecord(record.bytes)};
  // The old keys can only be built while the record still has the old tags.
  if (listed && !SetTagKeys(false, ItemRecord(record.bytes))) return false;
  lists.tags.clear();
  AddIds(lists.tags, tags);
  lists.PutInto(record.bytes);
  // The record is saved in any case. ClaimRecord and ReleaseClaim rely on this to store the fields
  // that they changed before.
  return (!listed || SetTagKeys(true, ItemRecord(record.bytes))) && SaveItem(record);
}

Found MailBase::ReplaceItemTags(std::uint32_t message, std::uint16_t recipient,
                                const std::vector<std::uint32_t>& tags) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFound && !ReplaceTags(record, tags)) return Found::kFailed;
  return Ended(change, found);
}

// An item of another seat, or none at all, adds nothing and still counts as success.
bool MailBase::CollectItemTags(std::uint16_t seat, std::uint32_t message, std::uint16_t recipient,
                               std::vector<std::uint32_t>& tags) {
  StoredRecord record;
  Found found = FindItem(message, recipient, record);
  if (found == Found::kFound && ItemRecord(record.bytes).seat() == seat) AddIds(tags, ItemRecord(record.bytes).tags());
  return found != Found::kFailed;
}

Found MailBase::SetItemDelivery(std::uint32_t message, std::uint16_t recipient, std::uint16_t owner,
                                std::uint8_t access) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFound) {
    ItemRecord item(record.bytes);
    item.owner() = owner;
    item.access() = access;
    if (!SaveItem(record)) return Found::kFailed;
  }
  return Ended(change, found);
}

// Returns the access of a message that was written here, which replies to it inherit.
std::optional<std::uint8_t> MailBase::GetItemOption(std::uint32_t message) {
  StoredRecord record;
  // The lookup is for recipient 1 alone. A missing or incoming item gives 0, and nullopt is kept
  // for failures.
  Found found = FindItem(message, 1, record);
  if (found == Found::kFailed) return std::nullopt;
  ItemRecord item(record.bytes);
  return found == Found::kFound && item.Is(ItemRecord::kOutgoing) ? item.access().value() : std::uint8_t{0};
}

std::optional<MailBase::FlagChange> MailBase::SetItemFlags(std::uint16_t new_bits, std::uint16_t mask,
                                                           std::uint32_t message, std::uint16_t recipient,
                                                           std::uint16_t seat, std::uint32_t box) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return std::nullopt;
  // A missing item gives an empty FlagChange, not nullopt.
  if (found == Found::kNone) return change.Commit() ? std::optional(FlagChange()) : std::nullopt;

  ItemRecord item(record.bytes);
  std::uint16_t before = item.flags();
  // Bits outside the mask stay as they were. With 0x0005 before, new bits 0x0002 and mask 0x0003,
  // the result is 0x0006.
  std::uint16_t after = static_cast<std::uint16_t>((new_bits & mask) | (before & ~mask));
  bool in_tray = item.state() == ItemState::kInTray;
  // Kept aside because a released claim sets the item's box to 0.
  std::uint32_t counted_box = item.box();
  item.flags() = after;

  // At this point the unread counts still reflect the item's old flags.
  FlagChange result;
  found = Found::kNone;
  std::vector<std::uint32_t> counting = item.Is(ItemRecord::kSeveralBoxes) ? item.boxes() : std::vector{counted_box};
  if (in_tray && (box || counted_box) && !item.boxes().empty()) {
    // Setting a flag in a box claims the item for that box, and a call without new bits gives the
    // claim up.
    if (new_bits && item.Is(ItemRecord::kSeveralBoxes)) {
      found = ClaimRecord(seat, box, before & ItemRecord::kRead, record, result.other_boxes);
      // The claim has already taken the item out of the other boxes' counts, so just this one is
      // left to correct.
      if (found == Found::kFound) counting = {box};
    } else if (!new_bits && !item.Is(ItemRecord::kSeveralBoxes)) {
      found = ReleaseClaim(counted_box, record, result.other_boxes);
    }
  }
  // A claim or a release has saved the record by way of ReplaceTags, new flags included. Only
  // kNone leaves the saving to this line.
  if (found == Found::kFailed || (found == Found::kNone && after != before && !SaveItem(record))) return std::nullopt;
  // Read afresh, since claim and release change kSeveralBoxes too and may have rebuilt the bytes.
  result.flags = ItemRecord(record.bytes).flags();

  if ((before ^ after) & ItemRecord::kRead && in_tray) {
    auto count = [read = (after & ItemRecord::kRead) != 0](MailBoxRecord& counts) {
      if (!read) ++counts.unread();
      if (read && counts.unread() > 0) --counts.unread();
    };
    for (std::uint32_t id : counting)
      if (!ChangeBoxCounts(id, count)) return std::nullopt;
  }
  return change.Commit() ? std::optional(std::move(result)) : std::nullopt;
}

// ---- Items in several boxes: whoever deals with one has it alone

Found MailBase::ClaimItem(std::uint32_t message, std::uint16_t recipient, std::uint16_t seat, std::uint32_t box,
                          std::vector<std::uint32_t>& other_boxes) {
  FileTransaction change({this});
  StoredRecord record;
  Found found = change ? FindItem(message, recipient, record) : Found::kFailed;
  if (found == Found::kFound)
    found = ClaimRecord(seat, box, ItemRecord(record.bytes).Is(ItemRecord::kRead), record, other_boxes);
  return Ended(change, found);
}

Found MailBase::ClaimRecord(std::uint16_t seat, std::uint32_t box, bool was_read, StoredRecord& record,
                            std::vector<std::uint32_t>& other_boxes) {
  ItemRecord item(record.bytes);
  std::vector<std::uint32_t> boxes = item.boxes();
  // There is nothing to claim unless the item is in the in tray, still shared, and meant for this
  // very box. kNone leaves the record as it was.
  if (box == 0 || item.state() != ItemState::kInTray || !item.Is(ItemRecord::kSeveralBoxes) ||
      std::ranges::find(boxes, box) == boxes.end())
    return Found::kNone;
  // The other boxes lose their keys and counts, while the claimed box keeps its own. The list of
  // boxes stays in the record, so that ReleaseClaim can put the item back.
  for (std::uint32_t other : boxes) {
    if (other == 0 || other == box) continue;
    other_boxes.push_back(other);
    if (!SetBoxKeys(false, Tray::kInTray, other, item, was_read)) return Found::kFailed;
  }
  item.box() = box;
  item.seat() = seat;
  item.flags() &= static_cast<std::uint16_t>(~ItemRecord::kSeveralBoxes);

  std::optional<std::uint8_t> access = 0;
  // A copy for another recipient takes the access from the copy of recipient 1, if that one is
  // outgoing. Otherwise it stays 0, and nullopt means that the lookup failed.
  if (!item.Is(ItemRecord::kOutgoing) && item.recipient() != 1) access = GetItemOption(item.message());
  Delivery delivery;
  MailBox settings;
  Found found = FindBox(box, settings);
  if (!access || found == Found::kFailed || !GetDeliveryOptions(*access, item.reply_reference(), box, delivery) ||
      !CollectDeliveryTags(seat, item.reply_reference(), box, delivery.tags))
    return Found::kFailed;
  // If the box has gone, the item keeps its owner and access, but the collected tags are still
  // applied.
  if (found == Found::kFound) {
    item.owner() = delivery.owner;
    item.access() = delivery.access;
  }
  AddIds(delivery.tags, item.tags());  // Somebody may have put it under a tag before.
  return ReplaceTags(record, delivery.tags) ? Found::kFound : Found::kFailed;
}

// Boxes may have been deleted since the claim. An item that has no other one left stays where it is.
Found MailBase::ReleaseClaim(std::uint32_t box, StoredRecord& record, std::vector<std::uint32_t>& other_boxes) {
  ItemLists lists{ItemRecord(record.bytes)};
  // An item that was not shared with this box has no claim to give up.
  if (!ContainsId(lists.boxes, box)) return Found::kNone;
  for (std::uint32_t& other : lists.boxes) {
    MailBox known;
    const Found found = other ? FindBox(other, known) : Found::kNone;
    if (found == Found::kFailed) return found;
    // Boxes that have gone are marked with 0 and erased together after the loop, so the list
    // doesn't shrink while it is walked.
    if (found == Found::kNone) other = 0;
  }
  std::erase(lists.boxes, 0u);
  lists.PutInto(record.bytes);
  // With boxes 3, 7 and 9, of which 7 has gone, 3 and 9 remain and the item is shared again. If 9
  // has gone too, it stays with 3.
  if (lists.boxes.size() < 2) return Found::kNone;

  ItemRecord item(record.bytes);
  for (std::uint32_t other : lists.boxes) {
    if (other == box) continue;
    other_boxes.push_back(other);
    // Counted under the item's present flag: SetItemFlags has stored the new one already and
    // corrects only the box of the claim.
    if (!SetBoxKeys(true, Tray::kInTray, other, item, item.Is(ItemRecord::kRead))) return Found::kFailed;
  }
  // From here on the claim's marks are undone: box, owner, access and tags, and the seat if it
  // came from the claim. The next claim works them out anew.
  item.box() = 0;
  if (item.Is(ItemRecord::kSeatFromClaim)) item.seat() = 0;
  item.flags() |= ItemRecord::kSeveralBoxes;
  item.owner() = 0;
  item.access() = 0;
  return ReplaceTags(record, {}) ? Found::kFound : Found::kFailed;
}

}  // namespace store
