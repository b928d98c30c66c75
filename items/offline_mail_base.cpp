/*
 * Turns records of the mail base into items for the lists, and carries out what a user does with
 * them: moving, claiming, marking, tagging and keeping texts of his own. Reads go through
 * LoadItem, which hands the record to Fill; what Fill works out for the signed-on user then
 * decides in MoveItem whether a change is allowed. Changes run inside a transaction, and leaving
 * one without a commit undoes its steps, so an early return is how a half-done change is taken
 * back. Results keep a failure of the files apart from an ordinary refusal or a missing entry.
 * Methods that call each other open transactions within the caller's.
 */
#include "items/offline_mail_base.h"

#include <algorithm>
#include <set>
#include <tuple>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/text/address.h"
#include "items/store_outgoing.h"
#include "items/store_transaction.h"
#include "items/strings.h"
#include "platform/base/resources.h"
#include "store/admin/seat_tables.h"
#include "store/admin/site_settings.h"
#include "store/records/address_book.h"
#include "store/spool/item_copy.h"

namespace items {

namespace {

constexpr std::size_t kLastMessage = 24;  // counter in the base's header

// A key of the index of kept texts: message number, seat, and unused bytes.
class KeptTextKey : public StoredKey<16> {
 public:
  explicit KeptTextKey(std::uint32_t message = 0, std::uint16_t seat = 0) {
    Set(0, message);
    Set(4, seat);
  }
  std::uint32_t message() const { return Get<std::uint32_t>(0); }
  std::uint16_t seat() const { return Get<std::uint16_t>(4); }
};

// Counts the keys of a tray that `counts` accepts, from the key on, as long as `goes_on` holds.
std::optional<unsigned> CountKeys(MailBase& base, TrayKey key, const std::function<bool(const TrayKey&)>& goes_on,
                                  const std::function<bool(const TrayKey&)>& counts) {
  // The lock is held for the whole walk, so that no change by others can shift the keys between
  // two steps.
  FileReadLock lock(base);
  if (!lock) return std::nullopt;
  unsigned count = 0;
  Found found = key.Seek(base, TrayOrder::kArrival);
  for (; found == Found::kFound && goes_on(key); found = key.Next(base, TrayOrder::kArrival)) count += counts(key);
  // Running off the end of the index is a normal end, as is a key that goes_on refuses. A read
  // error gives no count at all rather than one that is too low.
  return found == Found::kFailed ? std::nullopt : std::optional(count);
}

}  // namespace

// ---- Items

Found OfflineMailBase::LoadItem(std::uint32_t message, std::uint16_t recipient, MessageItem& item, std::string& bytes) {
  StoredRecord record;
  Found found = base().FindItem(message, recipient, record);
  if (found != Found::kFound) return found;
  // A record shorter than the fixed part can't be read field by field, so it counts as a failure
  // and not as missing. The item is left untouched unless the record passes this and the next
  // test.
  if (record.bytes.size() < ItemRecord::kFixedLength) return Found::kFailed;
  if (ItemRecord(record.bytes).Is(ItemRecord::kAwaitsDelivery)) return Found::kNone;
  Fill(ItemRecord(record.bytes), item);
  // The record's bytes go to the caller, who may need the envelope, which the item doesn't hold.
  // They are moved out after Fill, which still reads from them.
  bytes = std::move(record.bytes);
  return found;
}

Found OfflineMailBase::ReadItem(std::uint32_t message, std::uint16_t recipient, MessageItem& item) {
  std::string bytes;
  return LoadItem(message, recipient, item, bytes);
}

void OfflineMailBase::Fill(const ItemRecord& record, MessageItem& item) {
  constexpr std::uint16_t kStoredAlike = 0x0043;  // bits of the second flags that items show as they are
  constexpr std::uint16_t kOfTheLists = 0x0C34;   // set by the lists
  constexpr std::uint16_t kOwnState = MessageItem::kIsFragment | MessageItem::kNullSender | MessageItem::kOutgoing |
                                      MessageItem::kSeveralBoxes | MessageItem::kSeatFromClaim |
                                      MessageItem::kShownByTag;
  item.message = record.message();
  item.recipient = record.recipient();
  item.subject_id = record.subject();
  item.sender_id = record.sender();
  item.recipient_id = record.address();
  item.sent = record.sent();
  item.sent_zone = record.sent_zone();
  item.arrival = record.arrival();
  item.arrival_zone = record.arrival_zone();
  item.seat = record.seat();
  item.box = record.box();
  item.access_seat = record.owner();
  item.access_kind = record.access();
  item.tags = record.tags();
  // The row belongs to the out tray list and not to the record, so it starts empty here.
  // RefreshItem and LoadItemsForKey put it in after this call.
  item.out_row = {};

  auto when = [](bool set, int bits) { return static_cast<std::uint16_t>(set ? bits : 0); };
  // Bits set by the lists survive a refill; the others are taken anew from the record. With old
  // flags 0x0410 and second flags 0x0081, the first two terms give 0x0410 and 0x0001, together
  // 0x0411, before the receipt and mirror bits are added.
  item.flags = static_cast<std::uint16_t>(
      (item.flags & kOfTheLists) | (record.second_flags() & kStoredAlike) |
      (record.flags() & (MessageItem::kHeld | MessageItem::kReceiptSent | MessageItem::kReceiptDeclined)) |
      when(record.second_flags() & MessageHeader::kWantsNotification, MessageItem::kReceiptWanted) |
      when(record.Is(ItemRecord::kMirrored), MessageItem::kMirrored));
  // This has to follow the assignment to flags, which drops kTrayBits. A state that belongs to no
  // tray makes it a filed item.
  item.SetTray(TrayKey::OfState(static_cast<std::uint8_t>(record.state().value())).value_or(Tray::kFiled));
  item.marks = static_cast<std::uint16_t>(when(record.Is(ItemRecord::kRead), MessageItem::kRead) |
                                          when(record.Is(ItemRecord::kMarkedNew), MessageItem::kNew));

  const bool in_several = record.Is(ItemRecord::kSeveralBoxes), from_claim = record.Is(ItemRecord::kSeatFromClaim);
  // Mail for several users has no seat until one of them claims it, which each of them must be able to do.
  const auto is_own_box = [&](std::uint32_t id) {
    MailBox box;
    return base().FindBox(id, box) == Found::kFound && box.owner == seat();
  };
  const auto is_shown_tag = [&](std::uint32_t tag) { return ContainsId(shown_tags, tag); };
  // The box lookups read the base, so they come last: an item in a single box skips them, and so
  // does one under a shown tag. The tags tested are those copied into the item above.
  const bool is_shown =
      in_several && from_claim &&
      (std::ranges::any_of(item.tags, is_shown_tag) || std::ranges::any_of(record.boxes(), is_own_box));
  // The bits in kOwnState are cleared first, so that a refilled item doesn't keep an old answer,
  // such as kSeveralBoxes after a claim. Other state bits stay as they were.
  item.state = static_cast<std::uint16_t>(
      (item.state & ~kOwnState) | when(record.set() != 0, MessageItem::kIsFragment) |
      when(MailBase::HasNullSender(record), MessageItem::kNullSender) |
      when(record.Is(ItemRecord::kOutgoing), MessageItem::kOutgoing) | when(in_several, MessageItem::kSeveralBoxes) |
      when(from_claim, MessageItem::kSeatFromClaim) | when(is_shown, MessageItem::kShownByTag));
}

Found OfflineMailBase::RefreshItem(MessageItem& item) {
  // Loading clears out_row, so the row number has to be saved before it.
  const std::uint16_t row = item.out_row.number;
  std::string bytes;
  Found found = LoadItem(item.message, item.recipient, item, bytes);
  if (found != Found::kFound || row == 0) return found;
  const Envelope envelope(ItemRecord(bytes).envelope());
  // Rows count from 1 and the envelope from 0: row 3 is recipients[2]. If the envelope has just
  // two recipients by now, that row no longer exists.
  if (row > envelope.recipients.size()) return Found::kNone;
  const Envelope::Recipient& recipient = envelope.recipients[row - 1];
  item.recipient_id = recipient.address;
  item.out_row = {.number = row, .status = recipient.status};
  return found;
}

std::optional<std::vector<MessageItem>> OfflineMailBase::LoadItemsForKey(const TrayKey& key) {
  std::vector<MessageItem> rows;
  MessageItem item(*this);
  std::string bytes;
  const Found found = LoadItem(key.message(), key.recipient(), item, bytes);
  if (found == Found::kFailed) return std::nullopt;
  // A missing item gives an empty list, so that a caller can drop its rows; no list at all means
  // that reading failed.
  if (found == Found::kNone) return rows;
  rows.push_back(item);
  if (key.tray() != Tray::kOutTray) return rows;

  const Envelope envelope(ItemRecord(bytes).envelope());
  // The message's own row joins the status bits of its recipients. With statuses 1 and 4 it shows
  // 5 and a count of 2, followed by rows 1 and 2 with their own status. A single recipient gets no
  // row of its own, and the count stays 0.
  for (const Envelope::Recipient& recipient : envelope.recipients) rows.front().out_row.status |= recipient.status;
  if (envelope.recipients.size() < 2) return rows;
  rows.front().out_row.count = static_cast<std::uint16_t>(envelope.recipients.size());
  for (const Envelope::Recipient& recipient : envelope.recipients) {
    item.recipient_id = recipient.address;
    // The message's own row is in the list already, so its size is the number of the next
    // recipient, starting from 1.
    item.out_row = {.number = static_cast<std::uint16_t>(rows.size()), .status = recipient.status};
    rows.push_back(item);
  }
  return rows;
}

std::optional<OfflineMailBase::Recipients> OfflineMailBase::GetRecipients(std::uint32_t message,
                                                                          std::uint16_t recipient) {
  StoredRecord record;
  const Found found = base().FindItem(message, recipient, record);
  if (found == Found::kFailed) return std::nullopt;
  Recipients recipients;
  if (found == Found::kNone) return recipients;
  const Envelope envelope(ItemRecord(record.bytes).envelope());
  for (const Envelope::Recipient& entry : envelope.recipients) {
    recipients.push_back({{}, entry.address, entry.status});
    // One unreadable address fails the whole call, because a shortened list would look complete.
    if (!base().ReadNamePair(entry.address, recipients.back().address)) return std::nullopt;
  }
  return recipients;
}

std::optional<OfflineMailBase::Recipients> OfflineMailBase::GetRecipientsOfAll(
    const std::vector<std::uint32_t>& sections, std::uint16_t recipient) {
  Recipients recipients;
  std::set<std::uint32_t> incomplete;
  for (std::uint32_t section : sections) {
    std::optional<Recipients> own = GetRecipients(section, recipient);
    if (!own) return std::nullopt;
    // A recipient counts as done when no section is still open for him. If address 5 is done in
    // the first section but not in the second, it lands in incomplete and loses kDone below. The
    // loop must run before the list is moved away.
    for (const Recipient& entry : *own)
      if (!(entry.status & Envelope::kDone)) incomplete.insert(entry.id);
    if (recipients.empty()) recipients = std::move(*own);
  }
  for (Recipient& entry : recipients)
    if (incomplete.contains(entry.id)) entry.status &= static_cast<std::uint16_t>(~Envelope::kDone);
  return recipients;
}

OfflineMailBase::MoveResult OfflineMailBase::CheckItemPlace(const Place& place) {
  StoredRecord record;
  const Found found = base().FindItem(place.message, place.recipient, record);
  if (found != Found::kFound) return found == Found::kNone ? MoveResult::kGone : MoveResult::kFailed;
  const ItemRecord item(record.bytes);
  // Nothing is moved here: kMoved says that the item lies where the caller last saw it. An item in
  // several boxes has no single place to compare, so it is turned away before the tray is looked
  // at.
  if (item.Is(ItemRecord::kSeveralBoxes)) return MoveResult::kNotAllowed;
  if (item.Is(ItemRecord::kHeld)) return MoveResult::kHeld;
  const bool is_there = item.state() == TrayKey::StateOf(place.tray);
  switch (place.tray) {
    // The in tray and the pending tray go by box, the out tray and the waste basket by seat. For
    // other trays the state alone decides.
    case Tray::kInTray:
    case Tray::kPending:
      return is_there && item.box() == place.box ? MoveResult::kMoved : MoveResult::kElsewhere;
    case Tray::kOutTray:
    case Tray::kWasteBasket:
      return is_there && item.seat() == place.seat ? MoveResult::kMoved : MoveResult::kElsewhere;
    default:
      return is_there ? MoveResult::kMoved : MoveResult::kNotFiled;
  }
}

// ---- Moves

bool OfflineMailBase::SharesMailOf(std::uint16_t owner) const {
  // The owner of newsgroups is no seat, so a right of the user stands in for the question whether
  // the seat is visible.
  return owner == kNewsOwner ? user_.Has(kAdministrateRouteing) : installation_.seats->IsSeatVisible(owner, user_);
}

bool OfflineMailBase::ItemAccessAllows(std::uint16_t owner, std::uint8_t access,
                                       const std::vector<std::uint32_t>& tags) {
  // A kind other than private or restricted is open to everybody. Owner 0 lets nobody in by
  // itself: a private item without an owner is refused, and a restricted one depends on a usable
  // tag.
  if (access != MessageItem::kPrivate && access != MessageItem::kRestricted) return true;
  if (owner != 0 && SharesMailOf(owner)) return true;
  return access == MessageItem::kRestricted && !tags.empty() && tags_.AnyUsable(tags);
}

std::uint16_t OfflineMailBase::UsableOwner(std::uint16_t owner) const {
  // Owner 0, a seat without a description and one whose mail the user doesn't share are replaced
  // by the user's own seat.
  const bool is_usable = owner != 0 && !installation_.seats->DescribeSeat(owner).empty() && SharesMailOf(owner);
  return is_usable ? owner : seat();
}

std::string OfflineMailBase::FindForeignName(std::string_view address) const {
  const SeatTables& seats = *installation_.seats;
  const AddressParts parts = SplitAddress(address);
  std::string name(parts.local_part);
  std::erase_if(name, [](char character) { return character == '"' || character == '\\'; });  // They mean nothing.
  // An empty result means that the name isn't somebody else's: the domain isn't local, nobody has
  // the name, or the user may use it himself. Quotes are gone by now, so "ann"@home.local is
  // looked up as ann.
  const bool is_foreign = installation_.site->IsLocalDomain(parts.domain) && seats.FindEmailName(name) &&
                          !seats.MayUseEmailName(name, user_);
  return is_foreign ? name : std::string();
}

OfflineMailBase::MoveResult OfflineMailBase::MoveItem(const Place& place, const Target& target,
                                                      std::vector<std::uint32_t>* other_boxes) {
  const bool is_withdrawn = place.tray == Tray::kOutTray;
  // Taking a message out of the out tray may also remove it from newsgroups, through LeaveLists,
  // so that case starts with the wider transaction that LeaveLists uses as well.
  FileTransaction change = is_withdrawn ? BeginStoring(installation_) : FileTransaction({&base()});
  StoredRecord record;
  const Found found = change ? base().FindItem(place.message, place.recipient, record) : Found::kFailed;
  if (found == Found::kFailed) return MoveResult::kFailed;
  // A refusal still commits, so that it ends the transaction in order. If even that fails, the
  // caller hears of the failure and not of the reason.
  auto refuse = [&](MoveResult why) { return change.Commit() ? why : MoveResult::kFailed; };
  if (found == Found::kNone) return refuse(MoveResult::kGone);
  const ItemRecord item(record.bytes);
  MessageItem known(*this);
  Fill(item, known);
  // What lies elsewhere by now is refused below, with a better reason.
  const bool is_there = item.state() == TrayKey::StateOf(place.tray);
  if (!known.MayAccess() || (is_there && !known.MayChange())) return refuse(MoveResult::kNotAllowed);

  std::vector<std::uint32_t> others;
  std::uint16_t recipient = place.recipient;
  if (item.Is(ItemRecord::kSeveralBoxes) && target.tray == Tray::kWasteBasket) {
    // What this user doesn't want stays with the others.
    const std::optional<std::uint16_t> own = base().SplitItem(place.message, place.recipient, seat(), place.box);
    if (!own) return MoveResult::kFailed;
    if (*own == 0) return refuse(MoveResult::kNotAllowed);
    // The split gave this user a copy under its own number. From here on that copy is moved, and
    // the one for the others keeps the old number.
    recipient = *own;
  } else if (item.Is(ItemRecord::kSeveralBoxes)) {
    // An item reached through a tag may come without a box; the target's box is then the one to
    // claim. With place.box 0 and target.box 12, it is claimed for 12.
    const std::uint32_t box = place.box ? place.box : target.box;
    const Found claimed = base().ClaimItem(place.message, place.recipient, seat(), box, others);
    if (claimed != Found::kFound) return claimed == Found::kNone ? MoveResult::kNotAllowed : MoveResult::kFailed;
  }
  // The waiting copies go first, but in the same transaction: if the message itself can't be moved
  // afterwards, they return to where they were.
  if (item.Is(ItemRecord::kOutgoing) && !MoveWaitingCopies(place, target.tray)) return MoveResult::kFailed;
  const MoveResult moved = base().MoveItem(place.message, recipient,
                                           {.from = TrayKey::StateOf(place.tray),
                                            .to = TrayKey::StateOf(target.tray),
                                            .seat = place.seat,
                                            .old_box = place.box,
                                            .new_box = target.box});
  // Returning without a commit also undoes the steps before the move.
  if (moved != MoveResult::kMoved) return moved;
  // KeepAccess judges the item in its new place, so it has to run after the move. The commit comes
  // last, and other_boxes is filled after it, so a caller never hears of boxes whose change was
  // undone.
  if (!KeepAccess(place.message, recipient) || (is_withdrawn && !LeaveLists(place.message, place.recipient)) ||
      !change.Commit())
    return MoveResult::kFailed;
  if (other_boxes) AddIds(*other_boxes, others);
  return moved;
}

// In his own trays a user can read and change everything. What he takes out of them must not be lost to him because it
// belongs to a workgroup that he has left.
bool OfflineMailBase::KeepAccess(std::uint32_t message, std::uint16_t recipient) {
  MessageItem item(*this);
  const Found found = ReadItem(message, recipient, item);
  const bool is_lost = !item.MayAccess() || (IsWorkgroup(item.access_seat) && !item.MayChange());
  // For an item that wasn't found, is_lost says nothing and isn't used: a missing one passes and a
  // read error fails.
  if (found != Found::kFound || !is_lost) return found != Found::kFailed;
  return base().SetItemDelivery(message, recipient, seat(), item.access_kind) == Found::kFound;
}

bool OfflineMailBase::LeaveLists(std::uint32_t message, std::uint16_t recipient) {
  FileTransaction change = BeginStoring(installation_);
  const auto recipients = change ? GetRecipients(message, recipient) : std::nullopt;
  if (!recipients) return false;
  const auto is_done = [](const Recipient& entry) { return entry.status & Envelope::kDone; };
  // Once one recipient has the message, it has been sent, so it stays in its newsgroups even if
  // others are still waiting.
  if (std::ranges::any_of(*recipients, is_done)) return change.Commit();
  const std::optional<BaseFile::MessageIdText> id = base().GetMessageIdText(message);
  const auto groups = id ? UnfileFromGroups(installation_, id->text) : std::nullopt;
  if (!groups || !change.Commit()) return false;
  if (!groups->empty() && on_groups_changed) on_groups_changed(*groups);
  return true;
}

// Recipients in this household get their copies when the message leaves the out tray. Until then these go where it
// goes; those of a message that isn't to be sent are waste.
bool OfflineMailBase::MoveWaitingCopies(const Place& place, Tray target) {
  const ItemState to = target == Tray::kOutTray ? ItemState::kOutTray : ItemState::kWasteBasket;
  struct Copy {
    std::uint16_t number, seat;
    ItemState state;
  };
  // The copies are listed first and moved afterwards, because a move changes the records that the
  // visit is walking through.
  std::vector<Copy> copies;
  const bool is_read = base().VisitItems(place.message, [&](StoredRecord& record) {
    const ItemRecord item(record.bytes);
    if (item.Is(ItemRecord::kAwaitsDelivery) && item.state() != to)
      copies.push_back({item.recipient(), item.seat(), item.state()});
    return true;
  });
  const auto moves = [&](const Copy& copy) {
    // Copies that become waste go to the seat that the message is moved from. On the way back to
    // the out tray they keep the seat they have.
    const std::uint16_t seat = to == ItemState::kWasteBasket ? place.seat : copy.seat;
    return base().MoveItem(place.message, copy.number, {.from = copy.state, .to = to, .seat = seat}) !=
           MoveResult::kFailed;
  };
  const auto concerns_waste = [&](const Copy& copy) {
    return to == ItemState::kWasteBasket || copy.state == ItemState::kWasteBasket;
  };
  // The spool is told when waste is involved on either side: copies thrown away, or fetched back
  // from the basket. The moves stop at the first failure, and then it isn't told.
  return is_read && std::ranges::all_of(copies, moves) &&
         (std::ranges::none_of(copies, concerns_waste) || installation_.mail_spool->NoteWaitingCopies(place.message));
}

OfflineMailBase::MoveResult OfflineMailBase::MoveItems(const std::vector<Place>& places, const Target& target,
                                                       std::vector<std::uint32_t>* other_boxes) {
  // Each move has its own transaction. If the second of three is refused, the first stays moved,
  // the third isn't tried, and the reason for the second is returned.
  for (const Place& place : places)
    if (MoveResult moved = MoveItem(place, target, other_boxes); moved != MoveResult::kMoved) return moved;
  return MoveResult::kMoved;
}

// ---- Changes

bool OfflineMailBase::SetItemMark(std::uint32_t message, std::uint16_t recipient, std::uint16_t bits) {
  constexpr std::uint16_t kMask = MessageItem::kReceiptSent | MessageItem::kReceiptDeclined;
  FileTransaction change({&base()});
  StoredRecord record;
  if (!change || base().FindItem(message, recipient, record) != Found::kFound) return false;
  ItemRecord item(record.bytes);
  // The two receipt bits are replaced together and other bits of the argument are ignored. Flags
  // 0x0081 with bits 0x0100 become 0x0101; bits 0 clears both. The item writes into record.bytes,
  // which SaveItem then stores.
  item.flags() = static_cast<std::uint16_t>((item.flags() & ~kMask) | (bits & kMask));
  return base().SaveItem(record) && change.Commit();
}

std::optional<std::uint32_t> OfflineMailBase::RedeliverItem(std::uint32_t message, std::uint16_t recipient,
                                                            const std::vector<std::string>& header_lines,
                                                            ChunkList& body, bool mark_read) {
  FileTransaction change({&base(), installation_.mail_spool});
  StoredRecord record;
  if (!change || base().FindItem(message, recipient, record) != Found::kFound) return std::nullopt;
  const ItemRecord item(record.bytes);
  // Number 0 stands for no address: the pair stays empty, and that isn't a failure.
  auto address = [&](std::uint32_t id, TextPair& pair) { return id == 0 || base().ReadNamePair(id, pair); };

  MessageHeader header;
  header.ParseHeaders(header_lines);
  MailFiling filing{.header = &header,
                    .text = {.header = header_lines, .has_empty_line = true, .body = &body},
                    .counted_by_subject = MailFiling::Counting::kNever};
  MailCopy copy = store::ToMailCopy(item);
  // This can set the mark but not take it away: without mark_read the new copy keeps the state of
  // the old one.
  if (mark_read) copy.flags |= ItemRecord::kRead;
  if (!address(item.address(), copy.address)) return std::nullopt;
  filing.copies.push_back(std::move(copy));
  const Envelope envelope(item.envelope());
  filing.envelope_sender = envelope.sender;
  for (const Envelope::Recipient& entry : envelope.recipients) {
    filing.recipients.push_back({{}, entry});
    if (!address(entry.address, filing.recipients.back().address)) return std::nullopt;
  }
  // The result is a new message with the given text and the old copy's data and envelope. The old
  // message isn't removed here.
  std::optional<MailSpool::Added> added = installation_.mail_spool->AddMessage(filing);
  return added && change.Commit() ? std::optional(added->message) : std::nullopt;
}

Found OfflineMailBase::FindStoredCopy(std::uint32_t message) {
  return installation_.mail_spool->FindStoredCopy(message);
}

// ---- Counts

bool OfflineMailBase::PollBoxCounts(std::uint32_t box, bool refresh, std::uint32_t& known_counter,
                                    std::optional<BoxCounts>& counts) {
  constexpr DWORD kInterval = 10, kPatience = 120;
  counts.reset();
  std::optional<MailBase::Update> update =
      base().CheckForUpdate(refresh ? 0 : kInterval, refresh ? 0 : kPatience, known_counter);
  // True with empty counts means that nothing has changed; false means a failure. With refresh
  // both waiting values are 0 instead of 10 and 120.
  if (!update || !update->changed) return update.has_value();
  BoxCounts read;
  std::optional<MailBase::OutTrayCounters> out_tray = base().GetOutTrayCounters();
  const bool done = out_tray && base().FindBox(box, read.box) != Found::kFailed;
  // An update that reports a change leaves a read open, so EndRead is called before looking at
  // whether the reads worked. A box that doesn't exist isn't an error here.
  if (!base().EndRead() || !done) return false;
  read.out_tray_changes = out_tray->changes;
  read.out_tray_additions = out_tray->additions;
  counts = std::move(read);
  return true;
}

// Its keys are in the order of the messages.
std::optional<unsigned> OfflineMailBase::CountOutTray(std::uint16_t owner) {
  // The keys of one owner don't lie together, so the whole tray is walked. Counting just recipient
  // 1 keeps a message with several copies from being counted more than once.
  return CountKeys(
      base(), TrayKey(Tray::kOutTray), [](const TrayKey&) { return true; },
      [&](const TrayKey& key) { return key.recipient() == 1 && key.owner() == owner; });
}

std::optional<unsigned> OfflineMailBase::CountWasteBasket(std::uint16_t owner) {
  const TrayKey start(Tray::kWasteBasket, owner);
  // These keys are grouped by owner, so the walk can start at his first one and stop at the first
  // of somebody else.
  return CountKeys(
      base(), start, [&](const TrayKey& key) { return key.SameOwner(start); }, [](const TrayKey&) { return true; });
}

// ---- Tags

OfflineMailBase::TagChange OfflineMailBase::UpdateTag(Tag tag) {
  if (tag.owner != kNewsOwner) std::erase(tag.access, seat());
  FileTransaction change({&base()});
  std::optional<std::uint32_t> named = change ? base().FindTagByName(tag.name, tag.owner) : std::nullopt;
  if (!named) return TagChange::kFailed;
  auto refuse = [&](TagChange why) { return change.Commit() ? why : TagChange::kFailed; };
  // Finding the tag itself under this name is fine, as when just its access changes. Another
  // number means that the owner already has a tag of that name.
  if (*named != 0 && *named != tag.id) return refuse(TagChange::kNameTaken);
  Tag old;
  const Found found = base().FindTagById(tag.id, old);
  if (found == Found::kNone) return refuse(TagChange::kGone);
  if (found == Found::kFailed || !base().ReplaceTag(tag) || !change.Commit()) return TagChange::kFailed;
  // The tags in memory follow after the commit, so they don't get ahead of the base when storing
  // fails.
  tags_.Set(tag, true);
  return TagChange::kChanged;
}

OfflineMailBase::TagLine OfflineMailBase::FormatTags(const std::vector<std::uint32_t>& ids, bool is_article) {
  TagLine line;
  std::vector<std::tuple<std::string, std::string>> entries;
  for (std::uint32_t id : ids) {
    std::optional<TagEntry> tag = tags_.FindById(id);
    if (tag && tag->IsUsable())
      entries.emplace_back(tag->OwnerLabel(true), tag->name);
    else if (tag)
      line.has_hidden = true;
  }
  std::ranges::sort(entries);
  if (is_article) entries.emplace(entries.begin(), LoadString(text::kNewsOwner), LoadString(text::kNewsgroupTags));

  const std::string* last_label = nullptr;
  for (const auto& [label, name] : entries) {
    // Sorting has put equal labels side by side, so a label is written once. Work without a label
    // and bills and travel of Ben give "work; Ben: bills, travel".
    const bool is_same = last_label && *last_label == label;
    if (last_label) line.text += is_same ? ", " : "; ";
    if (!is_same && !label.empty()) line.text += label + ": ";
    line.text += name;
    last_label = &label;
  }
  return line;
}

// ---- Kept texts

Found OfflineMailBase::FindSeatText(std::uint32_t number) {
  const KeptTextKey own(number, seat());
  KeptTextKey key = own;
  const Found found = key.Seek(base(), mail_index::kKeptTexts);
  // Seek stops at the first key that isn't before the wanted one, so it may land on another text
  // or another user's. Without the comparison that would pass for a hit.
  return found == Found::kFound && key != own ? Found::kNone : found;
}

std::optional<std::uint32_t> OfflineMailBase::StoreSeatText(std::uint32_t replaced, const ChunkList& text) {
  FileTransaction change({&base(), installation_.mail_spool});
  const Found found = change ? FindSeatText(replaced) : Found::kFailed;
  if (found == Found::kFailed || (found == Found::kFound && !DropSeatText(replaced))) return std::nullopt;
  // A text that is gone by now is stored under a new number, so callers have to go on with the
  // number returned. Dropping the old text is part of this transaction, and it comes back if a
  // later step fails.
  const std::uint32_t number = found == Found::kFound ? replaced : base().NextSerial(kLastMessage);
  // The spool wants a record with the text, so a blank one is made that carries just the number
  // and the seat.
  std::string bytes(ItemRecord::kFixedLength, '\0');
  ItemRecord item(bytes);
  item.message() = number;
  item.seat() = seat();
  const bool done = KeptTextKey(number, seat()).Add(base(), mail_index::kKeptTexts) &&
                    installation_.mail_spool->WriteMessageTexts({bytes}, {.body = &text}) && change.Commit();
  return done ? std::optional(number) : std::nullopt;
}

std::optional<std::uint32_t> OfflineMailBase::NextSeatText(std::uint32_t after) {
  KeptTextKey key(after + 1, seat());
  const Found found = key.Seek(base(), mail_index::kKeptTexts);
  if (found == Found::kFailed) return std::nullopt;
  // Zero marks the end, so a caller starts with 0 and passes on each result until 0 comes back.
  // With texts 5 and 9 as the only ones, the calls give 5, 9 and 0.
  return found == Found::kFound && key.seat() == seat() ? key.message() : 0;
}

Found OfflineMailBase::GetSeatText(std::uint32_t number, ChunkList& text) {
  if (const Found found = FindSeatText(number); found != Found::kFound) return found;
  std::optional<StoredText> stored = installation_.mail_spool->ReadMessage(number);
  // The index has the key, so a missing text is a failure here and not kNone.
  if (!stored || !stored->found) return Found::kFailed;
  text = std::move(stored->lines);
  return Found::kFound;
}

bool OfflineMailBase::DropSeatText(std::uint32_t number) {
  FileTransaction change({&base(), installation_.mail_spool});
  const Found found = change ? FindSeatText(number) : Found::kFailed;
  // A text that doesn't exist counts as dropped, so dropping it twice succeeds.
  if (found != Found::kFound) return found == Found::kNone && change.Commit();
  return KeptTextKey(number, seat()).Delete(base(), mail_index::kKeptTexts) && base().DeleteMessageTexts(number) &&
         change.Commit();
}

// ---- Waste baskets

std::optional<MailBase::Emptied> OfflineMailBase::EmptyWasteBasket(std::uint16_t owner,
                                                                   std::optional<std::set<std::uint32_t>> only) {
  std::unique_ptr<Progress> progress = GetPrompts().ShowProgress(LoadString(text::kEmptyingWasteBasket), "");
  // The callback reports the number deleted so far and returns whether the user has cancelled. It
  // refers to the progress window, which lives until the call has returned.
  return base().EmptyWasteBasket(owner, {.only = std::move(only), .progress = [&](unsigned deleted) {
                                           progress->SetText(FormatRes(text::kDeletedMessages, deleted));
                                           return progress->IsCancelled();
                                         }});
}

}  // namespace items
