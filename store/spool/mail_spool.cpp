/*
 * Stores mail messages: their texts go into the spool, their items into the mail base, within one
 * transaction over both. AddMessage first has IndexMail make the bytes that all copies share, then
 * MakeItems one record for each copy; WriteMessageTexts packs these records into the block header
 * and writes the texts, and last the items are added to the base. So the copies are recorded in
 * both files, and CompleteMessage and NoteWaitingCopies carry later changes in the items over to
 * the spool. Blocks are enciphered except for their headers, which stay readable without it.
 */
#include "store/spool/mail_spool.h"

#include <map>

#include "core/file/engine_errors.h"
#include "core/kit/kit.h"
#include "core/kit/message_id.h"
#include "core/records/file_transaction.h"
#include "message/header/part_counter.h"
#include "store/spool/fragments.h"
#include "store/spool/mail_block.h"

namespace store {

namespace {

constexpr std::uint16_t kLockOrder = 4;

// Both lengths come from the block itself and are cut to its size, so wrong values in a damaged
// block can't lead outside it.
std::span<char> PackedBytes(std::span<char> block) {
  SpoolBlock view(block);
  std::size_t start = std::min<std::size_t>(view.header_length(), block.size());
  return block.subspan(start, std::min<std::size_t>(view.packed_length(), block.size() - start));
}

std::int8_t HalfHours(int zone) { return static_cast<std::int8_t>(ZoneOffsetToHalfHours(zone)); }

// What a fragment says of its place.
struct Fragment {
  std::string set;  // the text that all of them name, like a Message-ID; "" for a message that is whole
  std::uint16_t place = 0;
};

// A message/partial id comes first, and the subject is looked at only without one. A partial
// fragment that has no place is treated as whole, while a counted subject keeps its set even if
// its place is 0.
Fragment FragmentOf(const MessageHeader& header, bool counted_by_subject) {
  if (!header.partial_id.empty()) {
    std::uint16_t place = PartialPlace(header);
    return place ? Fragment{header.partial_id, place} : Fragment();
  }
  std::optional<PartCounter> counter = counted_by_subject ? ParsePartCounter(header.subject) : std::nullopt;
  if (!counter) return {};
  return {"<\"" + counter->key + "\">", FragmentPlace(counter->number, counter->total)};
}

// The arrival must be set before the sent time, which falls back on it when the message has no
// date. The date of a resent message is the one of its resending.
void SetTimes(ItemRecord& item, const MessageHeader& header) {
  bool is_received = header.received_time.IsSet();
  item.arrival() = is_received ? header.received_time : CurrentTime();
  item.arrival_zone() = HalfHours(is_received ? header.received_zone : LocalZoneOffset());
  const Correspondence& sent = header.resent.date.IsSet() ? header.resent : header;
  item.sent() = sent.date.IsSet() ? sent.date : item.arrival().value();
  item.sent_zone() = sent.date.IsSet() ? HalfHours(sent.date_zone) : item.arrival_zone().value();
}

// One outgoing copy makes the whole filing count as sent, even if other copies stay here.
bool IsCountedBySubject(const MailFiling& filing) {
  using Counting = MailFiling::Counting;
  bool is_sent =
      std::ranges::any_of(filing.copies, [](const MailCopy& copy) { return copy.flags & ItemRecord::kOutgoing; });
  return filing.counted_by_subject == Counting::kAlways ||
         (filing.counted_by_subject == Counting::kUnlessSent && !is_sent);
}

// The recipients' addresses have no numbers yet.
Envelope EnvelopeOf(const MailFiling& filing) {
  Envelope envelope;
  envelope.sender = filing.envelope_sender;
  for (const MailFiling::Recipient& recipient : filing.recipients) envelope.recipients.push_back(recipient.entry);
  return envelope;
}

ItemLists ListsOf(const MailCopy& copy) {
  ItemLists lists;
  lists.tags = copy.tags;
  lists.mail_lists = copy.mail_lists;
  lists.boxes = copy.boxes;
  return lists;
}

}  // namespace

bool MailSpool::Create(std::string_view path, MailBase& base) {
  return CreateSpool(path, "Larkmoor Mail Spool File", kCommit, kLockOrder, base);
}

bool MailSpool::Open(std::string_view path, std::uint16_t flags, MailBase& base, bool* not_found) {
  return OpenSpool(path, flags, kLockOrder, base, not_found);
}

std::uint32_t MailSpool::MessageOf(std::string_view block) const {
  return ItemRecord(MailBlock(block).common_item()).message();
}

void MailSpool::SealBlock(std::span<char> block) const {
  // The start value is kept in the header, outside the enciphered bytes, where UnsealBlock finds
  // it again.
  MailBlock(block).cipher_start() = KitEncipherBlock(PackedBytes(block));
}
void MailSpool::UnsealBlock(std::span<char> block) const {
  KitDecipherBlock(PackedBytes(block), MailBlock(block).cipher_start());
}

bool MailSpool::DoCopiesFit(const MailFiling& filing) {
  // Adds up the header that WriteMessageTexts will build: the common bytes once, then each copy's
  // own fields and lists, and the envelope for the outgoing one.
  std::size_t length = MailBlock::kFixedLength;
  for (const MailCopy& copy : filing.copies) {
    length += ItemRecord::kFixedLength - ItemRecord::kHeadLength + ListsOf(copy).length();
    if (copy.flags & ItemRecord::kOutgoing) length += EnvelopeOf(filing).ToBytes().size();
  }
  return length <= SpoolBlock::kLongestHeader;
}

std::optional<MailSpool::Added> MailSpool::AddMessage(const MailFiling& filing) {
  // With no copies there is nothing to store. This is a success with an empty result, unlike
  // nullopt.
  if (filing.copies.empty()) return Added();
  FileTransaction transaction({&base(), this});
  // A rebuilt file is a little longer than the old one. Without room for that, a damaged base would be the end.
  constexpr std::uint32_t kRoomForRebuild = 64 << 20;
  // Messages from a salvaged base bring their old number and skip the check for room.
  const bool is_restored = filing.old_numbers.message != 0;
  if (transaction && !is_restored && !HasRoomFor(kRoomForRebuild)) {
    ReportWin32Error(core::kFileTooLong);
    return std::nullopt;
  }
  std::optional<std::string> common = transaction ? IndexMail(filing) : std::nullopt;
  if (!common) return std::nullopt;
  std::optional<std::vector<std::string>> items = MakeItems(*common, filing);
  // The texts must be written before the loop below, which moves the records out of `items`.
  if (!items || !WriteMessageTexts(*items, filing.text)) return std::nullopt;
  for (std::string& item : *items)
    if (!base().AddItem(std::move(item))) return std::nullopt;
  if (!transaction.Commit()) return std::nullopt;
  ItemRecord item(*common);
  bool is_kept =
      std::ranges::any_of(filing.copies, [](const MailCopy& copy) { return !(copy.flags & ItemRecord::kOutgoing); });
  // The set is reported only if some copy stays here. For a message that is merely sent, it is 0.
  return Added{item.message(), is_kept ? item.set().value() : 0};
}

// Makes the fields that all items of the message share. What they refer to is counted once for each of them.
std::optional<std::string> MailSpool::IndexMail(const MailFiling& filing) {
  MailBase& mail = base();
  const MessageHeader& header = *filing.header;
  const int copies = static_cast<int>(filing.copies.size());
  std::string bytes(ItemRecord::kFixedLength, '\0');
  ItemRecord item(bytes);

  // Two messages can't have one record: their texts would mix.
  const MailFiling::OldNumbers& old = filing.old_numbers;
  std::string id = header.PrimaryId();
  std::optional<MailBase::KnownMessage> message = mail.FindByMessageId(id);
  if (!message) return std::nullopt;
  // For example, a salvaged message had number 7, but its id is now known under number 9. It then
  // gets a new id. So does a message whose id belongs to a record with flags, as stored ones have
  // through kStored; a record without flags can still take this message.
  const bool is_of_another = old.message && message->number && message->number != old.message;
  if (id.empty() || message->flags != 0 || is_of_another) id = NewMessageId(0, "message.id.missing");
  const auto flags =
      static_cast<std::uint16_t>(header.flags | ItemRecord::kStored | (filing.is_whole ? ItemRecord::kHasText : 0));
  if (!(message = mail.AddMessage(id, flags, copies, header.date, old.message))) return std::nullopt;
  item.message() = message->number;

  // An empty name gives 0, which means no reference, while nullopt is a failure. Callers must tell
  // the two apart.
  auto refer = [&](const std::string& name, std::uint32_t old_number) -> std::optional<std::uint32_t> {
    if (name.empty()) return 0;
    std::optional<MailBase::KnownMessage> reference = mail.AddReference(name, copies, old_number);
    return reference ? std::optional(reference->number) : std::nullopt;
  };
  // A message of which only the beginning was fetched gets neither set nor place, so it isn't
  // entered as a fragment.
  Fragment fragment = filing.is_whole ? FragmentOf(header, IsCountedBySubject(filing)) : Fragment();
  std::optional<std::uint32_t> own_id = refer(header.message_id, old.own_id),
                               answered = refer(header.in_reply_to, old.answered), set = refer(fragment.set, old.set);
  if (!own_id || !answered || !set) return std::nullopt;
  if (*own_id && !mail.AddRelationKey(*own_id, message->number)) return std::nullopt;
  // The set may have the same record as the message's own id. The key was added above in that case
  // and isn't added twice.
  if (*set && *set != *own_id && !mail.AddRelationKey(*set, message->number)) return std::nullopt;
  item.id_reference() = *own_id;
  item.reply_reference() = *answered;
  item.set() = *set;
  item.fragment() = fragment.place;

  // Without an author, the sender stays 0, as the bytes were filled at the start.
  if (const NamedAddress& author = header.Author(); author != NamedAddress()) {
    std::optional<std::uint32_t> sender = mail.InternSender({author.name, author.address}, copies);
    if (!sender) return std::nullopt;
    item.sender() = *sender;
  }
  if (!header.subject.empty()) {
    std::optional<std::uint32_t> subject = mail.InternSubject(header.subject, copies);
    if (!subject) return std::nullopt;
    item.subject() = *subject;
  }

  SetTimes(item, header);
  item.second_flags() = flags;
  item.signature_lines() = filing.signature_lines;
  // The items name the stored copy if there is one, even when WriteMessageTexts also writes a
  // first text beside it.
  item.text_kind() = filing.text.stored_copy ? TextKind::kStoredCopy : TextKind::kWhole;
  return bytes;
}

std::optional<std::vector<std::string>> MailSpool::MakeItems(const std::string& common, const MailFiling& filing) {
  auto intern = [this](const TextPair& address) -> std::optional<std::uint32_t> {
    // An empty address gets id 0 and no record in the base.
    return address == TextPair() ? 0 : base().InternSender(address);
  };
  std::vector<std::string> items;
  for (const MailCopy& copy : filing.copies) {
    std::optional<std::uint32_t> address = intern(copy.address);
    if (!address) return std::nullopt;
    std::string bytes = common;
    ItemRecord item(bytes);
    // Copies without a number are counted from 1 in the order of the filing. NoteWaitingCopies
    // later uses these numbers to match the spool's copies to the items.
    item.recipient() = copy.number ? copy.number : static_cast<std::uint16_t>(items.size() + 1);
    item.flags() = copy.flags;
    item.seat() = copy.seat;
    item.box() = copy.box;
    item.state() = copy.state;
    item.address() = *address;
    item.box_value() = copy.box_value;
    item.owner() = copy.owner;
    item.access() = copy.access;
    item.whole() = copy.whole;

    ItemLists lists = ListsOf(copy);
    // Only the outgoing copy carries the envelope. Its recipients get their ids here, before it is
    // turned into bytes.
    if (copy.flags & ItemRecord::kOutgoing) {
      Envelope envelope = EnvelopeOf(filing);
      for (std::size_t i = 0; i < filing.recipients.size(); ++i) {
        std::optional<std::uint32_t> id = intern(filing.recipients[i].address);
        if (!id) return std::nullopt;
        envelope.recipients[i].address = *id;
      }
      lists.envelope = envelope.ToBytes();
    }
    if (lists.length() > SpoolBlock::kLongestHeader) return std::nullopt;
    lists.PutInto(bytes);
    items.push_back(std::move(bytes));
  }
  return items;
}

bool MailSpool::WriteMessageTexts(const std::vector<std::string>& items, const MessageText& text) {
  // Builds the layout that CopiesIn reads: the block's 18 bytes, the common bytes of the first
  // item, then the remaining bytes of each item. All items must therefore agree in their first
  // kHeadLength bytes.
  std::string header(MailBlock::kItems, '\0');
  header += items.front().substr(0, ItemRecord::kHeadLength);
  for (const std::string& item : items) header += item.substr(ItemRecord::kHeadLength);
  MailBlock(header).copies() = static_cast<std::uint16_t>(items.size());
  // A view into `header`, so that setting the text kind below changes the bytes about to be
  // written. It is made after the last append, which could have moved them.
  ItemRecord common(header.data() + MailBlock::kItems, ItemRecord::kHeadLength);

  FileTransaction transaction({&base(), this});
  if (!transaction || !CountMessage()) return false;
  // A message with neither a first text nor a stored copy still gets a block, so at least one text
  // is written for each message.
  if (text.HasFirstText() || !text.stored_copy) {
    common.text_kind() = TextKind::kWhole;
    if (!WriteText(common.message(), TextKind::kWhole, header, text)) return false;
  }
  if (text.stored_copy) {
    common.text_kind() = TextKind::kStoredCopy;
    if (!WriteText(common.message(), TextKind::kStoredCopy, header, {.body = text.stored_copy})) return false;
  }
  return transaction.Commit();
}

bool MailSpool::CompleteMessage(std::uint32_t message, const MessageText& text) {
  MailBase& mail = base();
  FileTransaction transaction({&mail, this});
  StoredRecord known;
  if (!transaction || mail.FindMessageNumber(message, known) != Found::kFound) return false;
  MessageRecord(known.bytes).flags() |= ItemRecord::kHasText;

  std::vector<std::string> items;
  // The flag has to be set in the message's record and in its items alike. The items are collected
  // after the change, so that the new block headers have it too, and after a failed save no more
  // are saved.
  bool saved = mail.SaveRecord(known, {});
  const bool visited = mail.VisitItems(message, [&](StoredRecord& record) {
    ItemRecord(record.bytes).second_flags() |= ItemRecord::kHasText;
    items.push_back(record.bytes);
    return saved = saved && mail.SaveItem(record);
  });
  // The order matters: old texts are deleted before new ones are written under the same number,
  // and WriteMessageTexts needs at least one item because it takes the common bytes from the
  // first.
  return visited && saved && !items.empty() && mail.DeleteMessageTexts(message) && WriteMessageTexts(items, text) &&
         transaction.Commit();
}

bool MailSpool::NoteWaitingCopies(std::uint32_t message) {
  FileTransaction transaction({&base(), this});
  // Current states from the base, by recipient number, for the copies that still await delivery.
  // Others aren't listed, and their state in the spool is left alone.
  std::map<std::uint16_t, ItemState> states;
  const bool is_read = transaction && base().VisitItems(message, [&](StoredRecord& record) {
    const ItemRecord item(record.bytes);
    if (item.Is(ItemRecord::kAwaitsDelivery)) states[item.recipient()] = item.state();
    return true;
  });
  // The seat stays: once the copy is delivered, it says whose mail box that is.
  const auto note = [&](std::span<char> header) {
    // The views point into `header`, so the assignment changes the block in place. If CopiesIn
    // finds the header damaged, it returns no views and nothing is changed.
    for (const std::span<char> copy : CopiesIn(header)) {
      ItemRecord item(copy);
      if (const auto state = states.find(item.recipient()); state != states.end()) item.state() = state->second;
    }
  };
  return is_read && ChangeHeader(message, note) && transaction.Commit();
}

}  // namespace store
