// A small household's mail for tests: a base, its spool, and messages put into them the way deliveries do.
#pragma once

#include <gtest/gtest.h>

#include "core/base/scripted_prompts.h"
#include "core/records/file_transaction.h"
#include "store/mail/mail_base.h"
#include "store/records/test_spool.h"
#include "testkit/test_folder.h"

namespace store {

class TestCipher : public RecordCipher {
 public:
  void Encipher(std::span<char> bytes) const override {
    for (char& c : bytes) c = static_cast<char>(c ^ 0x55);
  }
  void Decipher(std::span<char> bytes) const override { Encipher(bytes); }
};

struct NewMessage {
  std::uint16_t second_flags = 0;
  ItemState state = ItemState::kFiled;
  std::uint16_t flags = 0;
  std::uint16_t seat = 0;
  std::uint32_t box = 0;
  std::vector<std::uint32_t> boxes, tags;
  std::uint8_t access = 0;
  TimeValue sent{1000};
  TimeValue arrival{2000};
  int set = 0;  // a number of the test's own; below 0 for one that goes by subject
  std::uint16_t fragment = 0;
  std::uint16_t recipient = 1;
  std::uint32_t sender = 0;  // likewise
  std::string envelope;
  int texts = 1;
  std::uint16_t copies = 1;
};

struct TestItem {
  std::uint32_t message = 0;
  std::uint16_t recipient = 1;
};

inline std::string SetName(int set) {
  return set < 0 ? "<\"set " + std::to_string(-set) + "\">" : "<set-" + std::to_string(set) + "@example.com>";
}

// 0 when something failed.
inline std::uint32_t StoreMessage(MailBase& base, TestSpool& spool, const std::string& id, const NewMessage& with) {
  FileTransaction transaction({&base, &spool});
  auto message = base.AddMessage(id, 0, with.copies, with.sent);
  auto reference = base.AddReference(id, with.copies);
  auto set = with.set ? base.AddReference(SetName(with.set), with.copies) : BaseFile::KnownMessage();
  auto sender = base.InternSender({"", std::to_string(with.sender) + "@example.com"}, with.copies);
  auto address = base.InternSender({"", "to@example.com"}, with.copies);
  auto subject = base.InternSubject("Subject " + id, with.copies);
  if (!transaction || !message || !reference || !set || !sender || !address || !subject) return 0;
  if (!base.AddRelationKey(reference->number, message->number)) return 0;
  if (with.set && !base.AddRelationKey(set->number, message->number)) return 0;
  for (int i = 0; i < with.texts; ++i) {
    auto block = spool.AddRecordData(id);
    if (!block || !base.AddTextEntry(TextKey(message->number, TextKind(2 + i), 0, *block))) return 0;
  }
  for (std::uint16_t copy = 0; copy < with.copies; ++copy) {
    std::string bytes(ItemRecord::kFixedLength, '\0');
    ItemLists lists;
    lists.envelope = with.envelope;
    lists.tags = with.tags;
    lists.boxes = with.boxes;
    lists.PutInto(bytes);
    ItemRecord item(bytes);
    item.message() = message->number;
    item.id_reference() = reference->number;
    item.sender() = *sender;
    item.address() = *address;
    item.subject() = *subject;
    item.arrival() = with.arrival;
    item.sent() = with.sent;
    item.second_flags() = with.second_flags;
    item.text_kind() = TextKind::kWhole;
    item.recipient() = static_cast<std::uint16_t>(with.recipient + copy);
    item.flags() = with.flags;
    item.seat() = with.seat;
    item.box() = with.box;
    item.state() = with.state;
    item.access() = with.access;
    item.set() = set->number;
    item.fragment() = with.fragment;
    if (!base.AddItem(bytes)) return 0;
  }
  return transaction.Commit() ? message->number : 0;
}

class MailFixture : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(spool.Create(folder.Path("MSPOOL")));
    ASSERT_TRUE(base.Create(folder.Path("MAILBASE"), IndexedFile::kCommit, spool));
  }

  std::uint32_t Box(std::uint16_t seat) {
    auto box = base.CreateBox("Box " + std::to_string(++boxes_), seat);
    EXPECT_TRUE(box && box->created);
    return box ? box->id : 0;
  }
  std::string Counts(std::uint32_t id) {
    MailBox box;
    EXPECT_EQ(base.FindBox(id, box), Found::kFound);
    return std::to_string(box.items) + " " + std::to_string(box.unread) + " " + std::to_string(box.pending);
  }
  TestItem AddMessage(const NewMessage& with) {
    std::uint32_t message = StoreMessage(base, spool, "<m" + std::to_string(++messages_) + "@example.com>", with);
    EXPECT_NE(message, 0u);
    return {message, with.recipient};
  }
  std::string IdOf(TestItem item) { return base.GetMessageIdText(item.message)->text; }
  std::uint32_t SetOf(int set) { return base.FindByMessageId(SetName(set))->number; }
  StoredRecord Load(TestItem item) {
    StoredRecord record;
    EXPECT_EQ(base.FindItem(item.message, item.recipient, record), Found::kFound);
    record.bytes.resize(std::max(record.bytes.size(), ItemRecord::kFixedLength));
    return record;
  }
  MailBase::MoveResult MoveTo(TestItem item, ItemState to, std::uint16_t seat, std::uint32_t old_box = 0,
                              std::uint32_t new_box = 0) {
    StoredRecord record = Load(item);
    if (!old_box) old_box = ItemRecord(record.bytes).box();
    return base.MoveItem(item.message, item.recipient, {ItemRecord(record.bytes).state(), to, seat, old_box, new_box});
  }
  void ExpectSound() { EXPECT_EQ(base.Check(), std::vector<std::string>()); }
  void ExpectNoTraces() {
    for (unsigned index : {2, 3, 4, 5, 6, 7, 8, 12, 13, 14, 15, 16, 17, 18, 19, 24, 25, 27, 28, 29, 30, 31}) {
      std::string key(16, '\0');
      key.resize(index == 2 ? 12 : index == 12 ? 10 : TrayLength(index));
      EXPECT_EQ(base.FirstKey(index, key), Found::kNone) << "index " << index;
    }
  }

  ScriptedPrompts prompts;
  TestFolder folder;
  TestCipher cipher;
  TestSpool spool;
  MailBase base{cipher};

 private:
  static std::size_t TrayLength(unsigned index) {
    for (Tray tray :
         {Tray::kAll, Tray::kInTray, Tray::kPending, Tray::kOutTray, Tray::kWasteBasket, Tray::kTag, Tray::kMailList})
      for (TrayOrder order : {TrayOrder::kArrival, TrayOrder::kSent})
        if (TrayKey::IndexOf(tray, order) == index) return TrayKey::LengthOf(tray);
    return 8;
  }

  int boxes_ = 0, messages_ = 0;
};

}  // namespace store
