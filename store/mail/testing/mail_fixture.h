// A small household's mail for tests: a base and its spool.
#pragma once

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "store/mail/testing/test_messages.h"
#include "testkit/test_folder.h"

namespace store {

// Each test gets a new folder with an empty spool and base. The helpers report their own failures
// and hand back plain values, so that a test can chain them.
class MailFixture : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(spool.Create(folder.Path("MSPOOL")));
    ASSERT_TRUE(base.Create(folder.Path("MAILBASE"), 0, spool));
  }

  std::uint32_t Box(std::uint16_t seat) {
    auto box = base.CreateBox("Box " + std::to_string(++boxes_), seat);
    EXPECT_TRUE(box && box->created);
    return box ? box->id : 0;
  }
  // Items, unread and pending as one text, such as "3 1 0", so that one comparison covers all
  // three.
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
    // A failed expectation doesn't end the test, so the record is padded to its fixed length and
    // its fields can be read even when nothing was found.
    record.bytes.resize(std::max(record.bytes.size(), ItemRecord::kFixedLength));
    return record;
  }
  // The state to move from is read from the stored item. An old_box of 0 stands for the item's own
  // box, so for an item in several boxes, whose own box is 0, the test must name the one meant.
  MailBase::MoveResult MoveTo(TestItem item, ItemState to, std::uint16_t seat, std::uint32_t old_box = 0,
                              std::uint32_t new_box = 0) {
    StoredRecord record = Load(item);
    if (!old_box) old_box = ItemRecord(record.bytes).box();
    return base.MoveItem(item.message, item.recipient, {ItemRecord(record.bytes).state(), to, seat, old_box, new_box});
  }
  void ExpectSound() { EXPECT_EQ(base.Check(), std::vector<std::string>()); }
  // Passes only if all the listed indexes are empty. Each search starts from a key of zeros.
  void ExpectNoTraces() {
    for (unsigned index : {2, 3, 4, 5, 6, 7, 8, 12, 13, 14, 15, 16, 17, 18, 19, 24, 25, 27, 28, 29, 30, 31}) {
      std::string key(16, '\0');
      // The key must have the length of its index: 12 bytes for index 2, 10 for index 12, and
      // otherwise what TrayLength says.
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
  // Looks for the tray that uses this index in either order. Index 15 belongs to kAll and gives
  // 11; index 3 belongs to no tray and gives 8.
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
