// Mail boxes: names, settings and counts.
#include "core/records/file_transaction.h"
#include "platform/base/resources.h"
#include "store/mail/mail_base.h"
#include "store/mail/strings.h"
#include "store/records/id_list.h"

namespace store {

using namespace mail_index;

namespace {

MailBox BoxOf(const StoredRecord& record) { return MailBoxRecord(record.bytes).ToBox(); }

// The keys follow from the name, id and owner that the bytes hold now. To delete a record, call
// this before changing its name.
RecordKeys KeysOf(const StoredRecord& record) {
  MailBoxRecord box(record.bytes);
  return {{kBoxNames, NameHash(box.name())}, {kBoxIds, box.id().value()}, {kBoxOwners, box.owner().value()}};
}

// Replaces all that follows the fixed part: first the name, cut to kLongestText bytes, then the
// tags. The other fixed fields of an existing record stay as they are. In an empty one, resize
// fills them with zeros, so flags and counts start at 0.
void SetNameAndTags(std::string& bytes, std::string name, const std::vector<std::uint32_t>& tags) {
  name.resize(std::min(name.size(), kLongestText));
  bytes.resize(MailBoxRecord::kFixedLength);
  // This writes into `bytes` itself, so the lengths must be set before the appending below, which
  // may move the buffer.
  MailBoxRecord box(bytes);
  box.name_length() = static_cast<std::uint8_t>(name.size());
  box.tag_count() = static_cast<std::uint16_t>(tags.size());
  bytes += name;
  AppendIds(bytes, tags);
}

// A count never goes below 0.
template <typename Count>
void Adjust(Count count, int step) {
  // With a count of 2, a step of -3 gives 0, as 2 < 3. A step of -1 adds 4294967295, and the
  // unsigned sum wraps round to 1.
  count = step < 0 && count < static_cast<std::uint32_t>(-step) ? 0 : count + static_cast<std::uint32_t>(step);
}

// 0 leaves the choice to the other value, and 1 wins over 2: (0, 2) gives 2, while (2, 1) and (1,
// 2) both give 1. In other cases the first value stays.
std::uint8_t CombineAccess(std::uint8_t first, std::uint8_t second) {
  return first == 0 || (first == 2 && second == 1) ? second : first;
}

}  // namespace

MailBox MailBoxRecord::ToBox() const {
  MailBox box;
  box.id = id();
  box.owner = owner();
  box.is_default = flags() & kDefault;
  box.name = name();
  box.settings.ignore_addresses = flags() & kIgnoreAddresses;
  box.settings.item_owner = item_owner();
  box.settings.item_access = item_access();
  box.settings.tags = ReadIds<std::uint32_t>(tags());
  box.value = value();
  box.items = items();
  box.unread = unread();
  box.pending = pending();
  box.arrivals = arrivals();
  box.count_changes = count_changes();
  return box;
}

// `box` is changed only on kFound. CollectDeliveryTags relies on this: for a missing box it adds
// the tags of an empty MailBox.
Found MailBase::FindBox(std::uint32_t id, MailBox& box) {
  StoredRecord record;
  Found found = FindRecord({kBoxIds, id}, record);
  if (found == Found::kFound) box = BoxOf(record);
  return found;
}

std::optional<std::uint32_t> MailBase::FindBoxByName(std::uint16_t owner, std::string_view name) {
  return FindOwned<MailBoxRecord>(kBoxNames, owner, name);
}

// An owner without boxes gets an empty list; nullopt means that reading failed.
std::optional<std::vector<MailBox>> MailBase::GetSeatBoxes(std::uint16_t owner) {
  std::vector<MailBox> boxes;
  bool done = VisitRecords({kBoxOwners, owner}, [&](const StoredRecord& record) {
    boxes.push_back(BoxOf(record));
    return true;
  });
  return done ? std::optional(std::move(boxes)) : std::nullopt;
}

Found MailBase::FindDefaultBox(std::uint16_t owner, MailBox& box) {
  const std::optional<std::vector<MailBox>> boxes = GetSeatBoxes(owner);
  if (!boxes) return Found::kFailed;
  const auto found = std::ranges::find_if(*boxes, &MailBox::is_default);
  if (found == boxes->end()) return Found::kNone;
  box = *found;
  return Found::kFound;
}

// The new box belongs to `owner`, and so do the items filed into it, until UpdateBox sets another
// item owner.
std::optional<std::uint32_t> MailBase::AddBox(std::string_view name, std::uint16_t owner, bool is_default) {
  FileTransaction change({this});
  if (!change) return std::nullopt;
  std::uint32_t id = NextSerial(kLastBox);
  StoredRecord record;
  SetNameAndTags(record.bytes, std::string(name), {});
  MailBoxRecord box(record.bytes);
  box.id() = id;
  box.owner() = box.item_owner() = owner;
  box.item_access() = kPrivateAccess;
  if (is_default) box.flags() = MailBoxRecord::kDefault;
  bool added = AppendRecord(record, KeysOf(record)) && BumpChangeSerial() && change.Commit();
  return added ? std::optional(id) : std::nullopt;
}

// Puts a box back under the id it had, where AddBox would take a new one. The counts of items,
// unread and pending are not taken from `box` and start at 0.
bool MailBase::RestoreBox(const MailBox& box) {
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  SetNameAndTags(record.bytes, box.name, box.settings.tags);
  MailBoxRecord stored(record.bytes);
  stored.id() = box.id;
  stored.owner() = box.owner;
  stored.value() = box.value;
  stored.item_owner() = box.settings.item_owner;
  stored.item_access() = box.settings.item_access;
  if (box.is_default) stored.flags() |= MailBoxRecord::kDefault;
  if (box.settings.ignore_addresses) stored.flags() |= MailBoxRecord::kIgnoreAddresses;
  auto last = own_header().counter(kLastBox);
  // Raises the counter that AddBox takes its ids from, so that this id isn't given out again. With
  // a counter of 5, restoring box 9 makes it 9, while restoring box 3 leaves it at 5.
  last = std::max(last.value(), box.id);
  return AppendRecord(record, KeysOf(record)) && BumpChangeSerial() && change.Commit();
}

std::optional<MailBase::MadeEntry> MailBase::CreateBox(std::string_view name, std::uint16_t owner) {
  FileTransaction change({this});
  if (!change) return std::nullopt;
  std::optional<std::uint32_t> id = FindBoxByName(owner, name);
  // There are three outcomes: nullopt for a failure, 0 for no such box, and otherwise the id of
  // the box. A new box is added only for 0.
  bool exists = id && *id;
  if (id && !exists) id = AddBox(name, owner, false);
  if (!id || !change.Commit()) return std::nullopt;
  return MadeEntry{*id, !exists};
}

// A missing box and unchanged settings both count as success, and neither starts a transaction
// here.
bool MailBase::UpdateBox(std::uint32_t id, const BoxSettings& settings) {
  MailBox former;
  Found found = FindBox(id, former);
  if (found != Found::kFound || former.settings == settings) return found != Found::kFailed;
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  // The record is read again, now within the transaction, because the base may have changed since
  // the comparison above.
  found = FindRecord({kBoxIds, id}, record);
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  // BoxOf copies the name out before the bytes are cut, so the name survives while the tags are
  // replaced.
  SetNameAndTags(record.bytes, BoxOf(record).name, settings.tags);
  MailBoxRecord box(record.bytes);
  // Cleared first, since the next line can only set it. The other flags, such as kDefault, are
  // kept.
  box.flags() &= static_cast<std::uint16_t>(~MailBoxRecord::kIgnoreAddresses);
  if (settings.ignore_addresses) box.flags() |= MailBoxRecord::kIgnoreAddresses;
  box.item_owner() = settings.item_owner;
  box.item_access() = settings.item_access;
  return SaveRecord(record, KeysOf(record)) && BumpChangeSerial() && change.Commit();
}

bool MailBase::RenameBox(std::uint32_t id, std::string_view name) {
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  Found found = FindRecord({kBoxIds, id}, record);
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  // The index of names uses a hash of the name, so the record leaves under its old keys and is
  // appended under new ones. This has to come before SetNameAndTags, after which KeysOf would give
  // the new name's key. The id and the counts lie in the fixed part and are kept.
  if (!DeleteRecord(record, KeysOf(record))) return false;
  SetNameAndTags(record.bytes, std::string(name), BoxOf(record).settings.tags);
  return AppendRecord(record, KeysOf(record)) && BumpChangeSerial() && change.Commit();
}

// A message for several users only knows their boxes. What its writer has taken back waits in a waste basket.
bool MailBase::RedirectWaitingMail(const MailBox& deleted) {
  MailBox other;
  const Found found = FindDefaultBox(deleted.owner, other);
  // Without another default box there is nowhere to redirect to, and the items stay as they are.
  // That isn't a failure.
  if (found != Found::kFound || other.id == deleted.id) return found != Found::kFailed;
  for (const Tray tray : {Tray::kOutTray, Tray::kWasteBasket}) {
    TrayKey key(tray);
    Found next = key.Seek(*this, TrayOrder::kArrival);
    for (; next == Found::kFound; next = key.Next(*this, TrayOrder::kArrival)) {
      StoredRecord record;
      if (FindItem(key.message(), key.recipient(), record) != Found::kFound) return false;
      ItemLists lists{ItemRecord(record.bytes)};
      // The erase is part of the test: past this line the deleted box is already off the list.
      // Items that don't wait for delivery, or don't name the box, are not saved again.
      if (!ItemRecord(record.bytes).Is(ItemRecord::kAwaitsDelivery) || std::erase(lists.boxes, deleted.id) == 0)
        continue;
      const std::optional<std::vector<std::uint16_t>> owners = OwnersOf(lists.boxes);
      if (!owners) return false;
      // The default box steps in only if none of the owner's boxes is left. Say box 3 of seat 2 is
      // deleted, and its default is box 1. From {3, 7}, {7} remains if seat 2 owns box 7 too;
      // otherwise the list becomes {7, 1}.
      if (!ContainsId(*owners, deleted.owner)) lists.boxes.push_back(other.id);
      lists.PutInto(record.bytes);
      if (!SaveItem(record)) return false;
    }
    if (next == Found::kFailed) return false;
  }
  return true;
}

bool MailBase::DeleteBox(std::uint32_t id) {
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  Found found = FindRecord({kBoxIds, id}, record);
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  const MailBox box = BoxOf(record);
  // A box that still holds something is kept, yet the result is true. A caller that must know has
  // to look first, as DeleteSeatBoxes does.
  if (!box.IsEmpty()) return change.Commit();
  return RedirectWaitingMail(box) && DeleteRecord(record, KeysOf(record)) && DeleteRules(id, id) &&
         BumpChangeSerial() && change.Commit();
}

// It is all or nothing: a single box that isn't empty keeps all the boxes of the seat.
MailBase::BoxRemoval MailBase::DeleteSeatBoxes(std::uint16_t seat) {
  FileTransaction change({this});
  std::optional<std::vector<MailBox>> boxes;
  // If the transaction didn't start, `boxes` stays empty, so the next test covers both failures.
  if (change) boxes = GetSeatBoxes(seat);
  if (!boxes) return BoxRemoval::kFailed;
  bool all_empty = std::ranges::all_of(*boxes, &MailBox::IsEmpty);
  for (const MailBox& box : *boxes)
    if (all_empty && !DeleteBox(box.id)) return BoxRemoval::kFailed;
  if (!change.Commit()) return BoxRemoval::kFailed;
  return all_empty ? BoxRemoval::kDeleted : BoxRemoval::kNotEmpty;
}

// Leaves each seat from 1 to `seat_count` with one default box. The result is indexed by seat and
// holds the id of a box made here, or 0 where the seat had one. If only seat 2 of 3 had none, it
// is {0, 0, id, 0}.
std::optional<std::vector<std::uint32_t>> MailBase::EnsureSeatBoxes(std::uint16_t seat_count) {
  FileTransaction change({this});
  if (!change) return std::nullopt;
  std::vector<std::uint32_t> created(seat_count + 1u);
  for (std::uint16_t seat = 1; seat <= seat_count; ++seat) {
    bool has_default = false, has_box = false, saved = true;
    StoredRecord first;
    bool visited = VisitRecords({kBoxOwners, seat}, [&](StoredRecord& record) {
      // std::exchange gives the former value, so only the first box is copied. It becomes the
      // default if no box has the flag.
      if (!std::exchange(has_box, true)) first = record;
      MailBoxRecord box(record.bytes);
      // The first default box passes here unchanged. Any further one goes on to lose its flag.
      if (!(box.flags() & MailBoxRecord::kDefault) || !std::exchange(has_default, true)) return true;
      box.flags() &= static_cast<std::uint16_t>(~MailBoxRecord::kDefault);
      return saved = SaveRecord(record, {});
    });
    if (!visited || !saved) return std::nullopt;
    if (has_default) continue;
    if (has_box) {
      MailBoxRecord(first.bytes).flags() |= MailBoxRecord::kDefault;
      // No index key contains the flags, so no keys are passed.
      if (!SaveRecord(first, {}) || !BumpChangeSerial()) return std::nullopt;
      continue;
    }
    std::optional<std::uint32_t> id = AddBox(LoadString(text::kDefaultBoxName), seat, true);
    if (!id) return std::nullopt;
    created[seat] = *id;
  }
  return change.Commit() ? std::optional(std::move(created)) : std::nullopt;
}

// Id 0 stands for no box, and like a missing box it counts as success without a call of `adjust`.
// For a box that is found, count_changes goes up with each call, even if the counts stay the same.
bool MailBase::ChangeBoxCounts(std::uint32_t id, const std::function<void(MailBoxRecord&)>& adjust) {
  FileTransaction change({this});
  if (!change) return false;
  StoredRecord record;
  Found found = id ? FindRecord({kBoxIds, id}, record) : Found::kNone;
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  MailBoxRecord box(record.bytes);
  adjust(box);
  ++box.count_changes();
  return SaveRecord(record, {}) && change.Commit();
}

// `items` and `pending` are steps and may be negative. Filing one unread item (false, 1, 0) raises
// items and unread by 1; taking it out again (false, -1, 0) lowers both. For a read item, unread
// stays as it is.
bool MailBase::AdjustBoxCounts(std::uint32_t id, bool read, int items, int pending) {
  return ChangeBoxCounts(id, [&](MailBoxRecord& box) {
    Adjust(box.items(), items);
    if (!read) Adjust(box.unread(), items);
    Adjust(box.pending(), pending);
    // Goes up by 1 per call, whatever the size of the step, and doesn't go down when items leave.
    if (items > 0 && !(box.flags() & MailBoxRecord::kUncountedArrivals)) ++box.arrivals();
  });
}

// ---- What items get from the box that they are filed into

bool MailBase::CollectDeliveryTags(std::uint16_t seat, std::uint32_t related, std::uint32_t box_id,
                                   std::vector<std::uint32_t>& tags) {
  // nullopt means a failure, and 0 that there is no related message to take tags from.
  std::optional<std::uint32_t> answered = FindRelated(related);
  if (!answered || (*answered && !CollectItemTags(seat, *answered, 1, tags))) return false;
  MailBox box;
  Found found = FindBox(box_id, box);
  AddIds(tags, box.settings.tags);
  return found != Found::kFailed;
}

bool MailBase::GetDeliveryOptions(std::uint8_t access, std::uint32_t related, std::uint32_t box_id,
                                  Delivery& delivery) {
  std::optional<std::uint32_t> answered = FindRelated(related);
  if (!answered) return false;
  // 0 has no say in CombineAccess, so without an answered message the box and the caller decide.
  std::optional<std::uint8_t> of_answered = *answered ? GetItemOption(*answered) : 0;
  MailBox box;
  Found found = FindBox(box_id, box);
  if (!of_answered || found == Found::kFailed) return false;
  delivery.access = *of_answered;
  if (found == Found::kFound) {
    delivery.owner = OwnerOfMailIn(box);
    delivery.access = CombineAccess(delivery.access, box.settings.item_access);
  }
  // The caller's value comes last. With 2 from the answered message, 1 from the box and 0 from the
  // caller, the result goes from 2 to 1 and stays 1.
  delivery.access = CombineAccess(delivery.access, access);
  return true;
}

std::optional<MailBase::Delivery> MailBase::PrepareDelivery(std::uint8_t access, std::uint16_t seat,
                                                            std::string_view in_reply_to, std::uint32_t box) {
  // Held over all the lookups, so that the tags and the options come from the same state of the
  // base.
  FileReadLock lock(*this);
  if (!lock) return std::nullopt;
  std::optional<KnownMessage> related = in_reply_to.empty() ? KnownMessage() : FindByMessageId(in_reply_to);
  Delivery delivery;
  bool done = related && CollectDeliveryTags(seat, related->number, box, delivery.tags) &&
              GetDeliveryOptions(access, related->number, box, delivery);
  return done ? std::optional(std::move(delivery)) : std::nullopt;
}

}  // namespace store
