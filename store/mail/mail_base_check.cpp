// Whether everything in the base fits together: what the items say, the lists they are on, and the counts.
#include <set>

#include "core/base/format.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

using Uses = std::map<std::uint32_t, std::uint32_t>;

// The indexes that mail_base.h lists and that have no name there.
constexpr unsigned kByMessageId = 3, kByNumber = 4, kSubjectTexts = 5, kSubjectIds = 6, kSenderTexts = 7;
// The indexes whose keys follow from the items alone: the trays and other lists, and the relations.
constexpr unsigned kListIndexes[] = {13, 14, 15, 16, 17, 18, 19, 24, 25, 27, 28, 29, 30, 31};
// Indexes that lead to the same records, and so have the same number of keys.
constexpr std::pair<unsigned, unsigned> kIndexPairs[] = {
    {kByMessageId, kByNumber}, {kSubjectTexts, kSubjectIds}, {kSenderTexts, kSenderIds}, {kTagNames, kTagIds},
    {kTagOrder, kTagIds},      {kBoxNames, kBoxIds},         {kBoxOwners, kBoxIds}};
// The header counts the messages to be sent now, then those to be sent later.
constexpr std::size_t kToSendAt = 52;

// The zeros matter: a box that no item names is compared with a default BoxCounts, so its stored
// counts must all be 0.
struct BoxCounts {
  std::uint32_t items = 0, unread = 0, pending = 0;
  bool operator==(const BoxCounts&) const = default;
};

// What the rest of the base must contain, given its items.
struct Expected {
  std::map<unsigned, std::set<std::string>> keys;  // by index
  Uses holders, mentions, subjects, senders;
  std::map<std::uint32_t, BoxCounts> boxes;
  std::array<std::uint32_t, 2> to_send{};

  // An item has two keys on such a list, one for each order, in separate indexes.
  void AddKeys(Tray tray, std::uint32_t owner, const ItemRecord& item) {
    for (TrayOrder order : {TrayOrder::kArrival, TrayOrder::kSent}) {
      TrayKey key = TrayKey::OfItem(tray, owner, item, order);
      // Copied with its length, since the numbers in a key may contain zero bytes.
      keys[TrayKey::IndexOf(tray, order)].emplace(key.bytes().data(), key.bytes().size());
    }
  }
  // An item that is pending adds to that count alone, not to items or unread. Box 0 means no box.
  void AddBox(Tray tray, std::uint32_t box, const ItemRecord& item) {
    if (box == 0) return;
    AddKeys(tray, box, item);
    if (tray == Tray::kPending) return void(++boxes[box].pending);
    ++boxes[box].items;
    if (!item.Is(ItemRecord::kRead)) ++boxes[box].unread;
  }
  void AddItem(const ItemRecord& item);
};

// Adds what one item requires elsewhere: uses of messages and texts, list keys and box counts. A
// number that appears in two fields counts twice: an item with 9 as both id reference and set
// gives message 9 two mentions.
void Expected::AddItem(const ItemRecord& item) {
  ++holders[item.message()];
  for (std::uint32_t reference : {item.id_reference().value(), item.reply_reference().value(), item.set().value()})
    if (reference) ++mentions[reference];
  if (item.subject()) ++subjects[item.subject()];
  for (std::uint32_t pair : {item.sender().value(), item.address().value()})
    if (pair) ++senders[pair];
  for (const Envelope::Recipient& recipient : Envelope(item.envelope()).recipients)
    if (recipient.address) ++senders[recipient.address];
  // The reply reference makes no relation. If both numbers are the same, the set of keys holds the
  // key once, though the mentions counted above are two.
  for (std::uint32_t related : {item.id_reference().value(), item.set().value()}) {
    IndexKey key(related, item.message());
    if (related) keys[kRelations].emplace(key.bytes().data(), key.bytes().size());
  }

  ItemState state = item.state();
  // An item in the waste basket is on no other tray, tag or mail list, but its uses of messages
  // and texts have been counted above.
  if (state == ItemState::kWasteBasket) return AddKeys(Tray::kWasteBasket, item.seat(), item);
  AddKeys(Tray::kAll, 0, item);
  for (std::uint32_t tag : item.tags()) AddKeys(Tray::kTag, tag, item);
  for (std::uint32_t list : item.mail_lists()) AddKeys(Tray::kMailList, list, item);
  if (state == ItemState::kInTray || state == ItemState::kPending) {
    std::vector<std::uint32_t> in{item.box()};
    // With this flag, the list of boxes takes the place of the single box.
    if (item.Is(ItemRecord::kSeveralBoxes)) in = item.boxes();
    for (std::uint32_t box : in) AddBox(*TrayKey::OfState(static_cast<std::uint8_t>(state)), box, item);
  } else if (state == ItemState::kOutTray) {
    // The out tray has one key for each item, not one for each order, so AddKeys isn't used here.
    TrayKey key(Tray::kOutTray, item.seat());
    key.SetItem(item.message(), item.recipient());
    keys[TrayKey::IndexOf(Tray::kOutTray, TrayOrder::kArrival)].emplace(key.bytes().data(), key.bytes().size());
    // The flag serves as the index: false adds to the messages to be sent now, true to those to be
    // sent later.
    if (MailBase::NeedsSending(item)) ++to_send[item.Is(ItemRecord::kSendLater)];
  }
}

// ReadItems works out from the items what the base should hold. The other checks compare that with
// what is stored and erase what they have met, so whatever is left over is missing from the base.
class Checker {
 public:
  explicit Checker(MailBase& base) : base_(base) {}

  // `to_send` holds the counters of the base's header. The caller holds the reader lock.
  std::vector<std::string> Run(const std::array<std::uint32_t, 2>& to_send) {
    // Has to come first, as the checks below compare with what it collects.
    ReadItems();
    for (unsigned index : kListIndexes) CheckList(index);
    CheckBoxes();
    CheckMessages();
    CheckTexts(kSubjectIds, expected_.subjects);
    CheckTexts(kSenderIds, expected_.senders);
    // Only the numbers of keys are compared, which is enough to notice that one index of a pair
    // lacks a record.
    for (auto [one, other] : kIndexPairs)
      if (CountKeys(one) != CountKeys(other)) Report("missing keys", one, CountKeys(one));
    for (unsigned later : {0, 1})
      if (to_send[later] != expected_.to_send[later])
        Report("wrong number to send", TrayKey::IndexOf(Tray::kOutTray, TrayOrder::kArrival), later);
    return problems_;
  }

 private:
  void Report(const char* what, unsigned index, std::uint32_t id) {
    problems_.push_back(FormatStr("%1!s! in index %2!lu!: %3!lu!", what, index, id));
  }

  // Returns false if a key can't be read.
  bool VisitKeys(unsigned index, const std::function<void(const std::string& key)>& visit) {
    std::string key(base_.KeyLength(index), '\0');
    Found found = base_.FirstKey(index, key);
    for (; found == Found::kFound; found = base_.NextKey(index, key)) visit(key);
    return found != Found::kFailed;
  }

  // A key begins with the number of its record. A record that can't be loaded is reported and the
  // visit goes on with the next key. `record` is reused, so `visit` must copy what it wants to
  // keep.
  void VisitRecords(unsigned index, const std::function<void(const StoredRecord&, const std::string& key)>& visit) {
    StoredRecord record;
    const bool is_read = VisitKeys(index, [&](const std::string& key) {
      const auto number = LoadLittle<std::uint32_t>(key.data());
      if (base_.LoadRecord(number, record))
        visit(record, key);
      else
        Report("unreadable record", index, number);
    });
    if (!is_read) Report("unreadable key", index, 0);
  }

  std::uint32_t CountKeys(unsigned index) {
    std::uint32_t keys = 0;
    VisitKeys(index, [&](const std::string&) { ++keys; });
    return keys;
  }

  void ReadItems() {
    constexpr std::size_t kRecipientAt = 4, kMessageAt = 6;
    VisitRecords(kItems, [&](const StoredRecord& record, const std::string& key) {
      ItemRecord item(record.bytes);
      // The record's number takes up bytes 0 to 3 of the key, the recipient 4 and 5, and the
      // message 6 to 9. The last two must repeat what the item itself says.
      if (item.recipient() != LoadLittle<std::uint16_t>(&key[kRecipientAt]) ||
          item.message() != LoadLittle<std::uint32_t>(&key[kMessageAt]))
        Report("wrong item", kItems, record.number);
      expected_.AddItem(item);
    });
  }

  // Works in both directions. If the items call for keys A and B and the index has B and C, C is
  // reported as a key without an item, B is erased, and A remains as one missing key.
  void CheckList(unsigned index) {
    constexpr std::size_t kMessageAt = 2;
    std::set<std::string>& wanted = expected_.keys[index];
    const bool is_read = VisitKeys(index, [&](const std::string& key) {
      if (!wanted.erase(key)) Report("key without an item", index, LoadLittle<std::uint32_t>(&key[kMessageAt]));
    });
    // An index that can't be read to its end is reported too, even when no wanted key is left.
    if (!wanted.empty() || !is_read) Report("missing keys", index, std::uint32_t(wanted.size()));
  }

  void CheckBoxes() {
    VisitRecords(kBoxIds, [&](const StoredRecord& record, const std::string&) {
      MailBoxRecord box(record.bytes);
      const BoxCounts counts{box.items(), box.unread(), box.pending()};
      // For a box without items, the lookup adds zero counts, and the next line takes the entry
      // out again.
      if (counts != expected_.boxes[box.id()]) Report("wrong counts", kBoxIds, box.id());
      expected_.boxes.erase(box.id());
    });
    // These boxes are named by items but have no record of their own.
    for (const auto& [box, counts] : expected_.boxes) Report("items in a missing mail box", kBoxIds, box);
  }

  void CheckMessages() {
    VisitRecords(kByNumber, [&](const StoredRecord& record, const std::string&) {
      MessageRecord message(record.bytes);
      const std::uint32_t number = message.number();
      // A message that no item refers to is expected to have 0 for both.
      if (message.holders() != expected_.holders[number] || message.mentions() != expected_.mentions[number])
        Report("wrong references", kByNumber, number);
      StoredRecord same;
      const auto is_same = [&](const StoredRecord& other) { return other.number == record.number; };
      // Different ids can share a hash, so the record number decides whether this very message is
      // found.
      if (base_.FindRecord({kByMessageId, AddressHash(message.id())}, same, is_same) != Found::kFound)
        Report("missing message", kByMessageId, number);
      TextKey text;
      // A message that is only mentioned, with no holders, needs no text.
      if (message.holders() && base_.FindMessageText(number, true, text) != Found::kFound)
        Report("message without its text", kTextIndex, number);
      expected_.holders.erase(number);
      expected_.mentions.erase(number);
    });
    // Numbers that items use but no message record has. One that is both held and mentioned is
    // reported twice.
    for (const Uses* uses : {&expected_.holders, &expected_.mentions})
      for (auto [number, count] : *uses) Report("missing message", kByNumber, number);
  }

  // Serves both subjects and senders, whose records begin with their number of uses. In the key,
  // the id follows the four bytes of the record number.
  void CheckTexts(unsigned by_id, Uses& uses) {
    constexpr std::size_t kIdAt = 4;
    VisitRecords(by_id, [&](const StoredRecord& record, const std::string& key) {
      const auto id = LoadLittle<std::uint32_t>(&key[kIdAt]);
      if (LoadLittle<std::uint32_t>(record.bytes.data()) != uses[id]) Report("wrong uses", by_id, id);
      uses.erase(id);
    });
    for (auto [id, count] : uses) Report("missing text", by_id, id);
  }

  MailBase& base_;
  Expected expected_;
  std::vector<std::string> problems_;
};

}  // namespace

// An empty result means that no problem was found. The lock is held for the whole run, because a
// change between reading the items and comparing the lists would look like an error.
std::vector<std::string> MailBase::Check() {
  FileReadLock lock(*this);
  if (!lock) return {"no lock"};
  // The two counters lie side by side in the header, at 52 and 56.
  return Checker(*this).Run({own_header().counter(kToSendAt), own_header().counter(kToSendAt + sizeof(std::uint32_t))});
}

}  // namespace store
