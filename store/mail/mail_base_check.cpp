// Whether everything in the base fits together: what the items say, the lists they are on, and the counts.
#include <set>

#include "core/base/format.h"
#include "store/mail/mail_base.h"

namespace store {

using namespace mail_index;

namespace {

using Uses = std::map<std::uint32_t, std::uint32_t>;

// What the items lead to expect.
struct Expected {
  std::map<unsigned, std::set<std::string>> keys;  // by index
  Uses holders, mentions, texts[2];
  std::map<std::uint32_t, std::array<std::uint32_t, 3>> boxes;  // items, unread, pending
  std::array<std::uint32_t, 2> to_send{};

  void AddKeys(Tray tray, std::uint32_t owner, const ItemRecord& item) {
    for (TrayOrder order : {TrayOrder::kArrival, TrayOrder::kSent}) {
      TrayKey key = TrayKey::OfItem(tray, owner, item, order);
      keys[TrayKey::IndexOf(tray, order)].emplace(key.bytes().data(), key.bytes().size());
    }
  }
  void AddBox(Tray tray, std::uint32_t box, const ItemRecord& item) {
    if (box == 0) return;
    AddKeys(tray, box, item);
    if (tray == Tray::kPending) return void(++boxes[box][2]);
    ++boxes[box][0];
    if (!item.Is(ItemRecord::kRead)) ++boxes[box][1];
  }
  void AddItem(const ItemRecord& item);
};

void Expected::AddItem(const ItemRecord& item) {
  ++holders[item.message()];
  for (std::uint32_t reference : {item.id_reference().value(), item.reply_reference().value(), item.set().value()})
    if (reference) ++mentions[reference];
  if (item.subject()) ++texts[0][item.subject()];
  for (std::uint32_t pair : {item.sender().value(), item.address().value()})
    if (pair) ++texts[1][pair];
  for (const Envelope::Recipient& recipient : Envelope(item.envelope()).recipients)
    if (recipient.address) ++texts[1][recipient.address];
  for (std::uint32_t related : {item.id_reference().value(), item.set().value()}) {
    IndexKey key(related, item.message());
    if (related) keys[kRelations].emplace(key.bytes().data(), key.bytes().size());
  }

  ItemState state = item.state();
  if (state == ItemState::kWasteBasket) return AddKeys(Tray::kWasteBasket, item.seat(), item);
  AddKeys(Tray::kAll, 0, item);
  for (std::uint32_t tag : item.tags()) AddKeys(Tray::kTag, tag, item);
  for (std::uint32_t list : item.mail_lists()) AddKeys(Tray::kMailList, list, item);
  if (state == ItemState::kInTray || state == ItemState::kPending) {
    std::vector<std::uint32_t> in{item.box()};
    if (item.Is(ItemRecord::kSeveralBoxes)) in = item.boxes();
    for (std::uint32_t box : in) AddBox(*TrayKey::OfState(static_cast<std::uint8_t>(state)), box, item);
  } else if (state == ItemState::kOutTray) {
    TrayKey key(Tray::kOutTray, item.seat());
    key.SetItem(item.message(), item.recipient());
    keys[TrayKey::IndexOf(Tray::kOutTray, TrayOrder::kArrival)].emplace(key.bytes().data(), key.bytes().size());
    if (MailBase::NeedsSending(item)) ++to_send[item.Is(ItemRecord::kSendLater)];
  }
}

}  // namespace

std::vector<std::string> MailBase::Check() {
  std::vector<std::string> problems;
  FileReadLock lock(*this);
  if (!lock) return {"no lock"};
  auto report = [&](const char* what, unsigned index, std::uint32_t id) {
    problems.push_back(FormatStr("%1!s! in index %2!lu!: %3!lu!", what, index, id));
  };
  // Each record that the index leads to, with its key.
  auto visit = [&](unsigned index, std::size_t length, auto&& action) {
    std::string key(length, '\0');
    StoredRecord record;
    Found found = FirstKey(index, key);
    for (; found == Found::kFound; found = NextKey(index, key)) {
      std::uint32_t number = LoadLittle<std::uint32_t>(key.data());
      if (LoadRecord(number, record))
        action(record, key);
      else
        report("unreadable record", index, number);
    }
    if (found == Found::kFailed) report("unreadable key", index, 0);
  };

  Expected expected;
  visit(kItems, 10, [&](const StoredRecord& record, const std::string& key) {
    ItemRecord item(record.bytes);
    if (item.recipient() != LoadLittle<std::uint16_t>(&key[4]) || item.message() != LoadLittle<std::uint32_t>(&key[6]))
      report("wrong item", kItems, record.number);
    expected.AddItem(item);
  });

  for (unsigned index : {13, 14, 15, 16, 17, 18, 19, 24, 25, 27, 28, 29, 30, 31}) {
    std::set<std::string>& wanted = expected.keys[index];
    std::string key(IndexDescriptorOf(index).key_length(), '\0');
    Found found = FirstKey(index, key);
    for (; found == Found::kFound; found = NextKey(index, key))
      if (!wanted.erase(key)) report("key without an item", index, LoadLittle<std::uint32_t>(&key[2]));
    if (!wanted.empty() || found == Found::kFailed) report("missing keys", index, std::uint32_t(wanted.size()));
  }

  visit(kBoxIds, 8, [&](const StoredRecord& record, const std::string&) {
    MailBoxRecord box(record.bytes);
    std::array<std::uint32_t, 3> counts{box.items(), box.unread(), box.pending()};
    if (counts != expected.boxes[box.id()]) report("wrong counts", kBoxIds, box.id());
    expected.boxes.erase(box.id());
  });
  for (const auto& [box, counts] : expected.boxes) report("items in a missing mail box", kBoxIds, box);

  constexpr unsigned kByMessageId = 3, kByNumber = 4;
  visit(kByNumber, 8, [&](const StoredRecord& record, const std::string&) {
    MessageRecord message(record.bytes);
    std::uint32_t number = message.number();
    if (message.holders() != expected.holders[number] || message.mentions() != expected.mentions[number])
      report("wrong references", kByNumber, number);
    StoredRecord same;
    if (FindRecord({kByMessageId, AddressHash(message.id())}, same,
                   [&](const StoredRecord& other) { return other.number == record.number; }) != Found::kFound)
      report("missing message", kByMessageId, number);
    TextKey text;
    if (message.holders() && FindMessageText(number, true, text) != Found::kFound)
      report("message without its text", kTextIndex, number);
    expected.holders.erase(number);
    expected.mentions.erase(number);
  });
  for (const Uses* uses : {&expected.holders, &expected.mentions})
    for (auto [number, count] : *uses) report("missing message", kByNumber, number);

  for (unsigned table : {0, 1}) {
    unsigned by_id = table ? 8 : 6;
    visit(by_id, 8, [&](const StoredRecord& record, const std::string& key) {
      std::uint32_t id = LoadLittle<std::uint32_t>(&key[4]);
      if (LoadLittle<std::uint32_t>(record.bytes.data()) != expected.texts[table][id]) report("wrong uses", by_id, id);
      expected.texts[table].erase(id);
    });
    for (auto [id, count] : expected.texts[table]) report("missing text", by_id, id);
  }
  // What is found under several keys has one of each.
  auto count = [&](unsigned index) {
    std::string key(IndexDescriptorOf(index).key_length(), '\0');
    std::uint32_t keys = 0;
    for (Found found = FirstKey(index, key); found == Found::kFound; found = NextKey(index, key)) ++keys;
    return keys;
  };
  for (auto [one, other] : std::initializer_list<std::pair<unsigned, unsigned>>{{3, 4},
                                                                                {5, 6},
                                                                                {7, 8},
                                                                                {kTagNames, kTagIds},
                                                                                {kTagOrder, kTagIds},
                                                                                {kBoxNames, kBoxIds},
                                                                                {kBoxOwners, kBoxIds}})
    if (count(one) != count(other)) report("missing keys", one, count(one));

  for (unsigned later : {0, 1})
    if (own_header().counter(52 + 4 * later) != expected.to_send[later]) report("wrong number to send", 18, later);
  return problems;
}

}  // namespace store
