/*
 * Checks that lists and envelopes come back from a record as they were put in, and that item
 * records, envelopes and rule pages with wrong lengths never yield more than their bytes can hold.
 */
#include "store/records/item_record.h"

#include <gtest/gtest.h>

#include "store/records/rule_page.h"

namespace store {
namespace {

Envelope SomeEnvelope() {
  Envelope envelope;
  envelope.sender = "<ann@example.com>";
  // One recipient without further bytes and one with 4, so entries of 13 and 17 bytes follow each
  // other. With the head and the sender that makes 4 + 17 + 13 + 17 = 51.
  envelope.recipients = {{7, Envelope::kDone, 3, 1000, ""}, {8, 0, 0, 0, "more"}};
  return envelope;
}

TEST(ItemRecord, HoldsListsOfAnyLength) {
  ItemLists lists;
  lists.envelope = SomeEnvelope().ToBytes();
  lists.tags = {1, 2, 3};
  lists.boxes = {4};
  std::string bytes(ItemRecord::kFixedLength, '\0');
  // Set before PutInto to show that the fixed fields survive it.
  ItemRecord(bytes).box() = 9;
  lists.PutInto(bytes);
  EXPECT_EQ(bytes.size(), ItemRecord::kFixedLength + lists.length());
  ItemRecord item(bytes);
  EXPECT_EQ(item.box(), 9u);
  EXPECT_EQ(item.tags(), lists.tags);
  EXPECT_TRUE(item.mail_lists().empty());
  EXPECT_EQ(item.boxes(), lists.boxes);
  Envelope read(item.envelope());
  ASSERT_EQ(read.recipients.size(), 2u);
  EXPECT_EQ(read.recipients[0].last_attempt, 1000u);
  EXPECT_EQ(read.recipients[1].rest, "more");
  EXPECT_EQ(read.ToBytes(), lists.envelope);
}

// A record that a fault has cut short or changed anywhere is read without harm.
TEST(ItemRecord, BelievesNoLength) {
  std::string item(ItemRecord::kFixedLength, '\xFF');
  std::string envelope = SomeEnvelope().ToBytes();
  std::vector<RuleText> rules{{1, 2, 3, "first"}, {1, 2, 3, "second"}};
  std::string page = PackRules(rules)[0].entries;
  // Each of the three goes through every reader below, also those that it wasn't written for.
  for (std::string* whole : {&item, &envelope, &page}) {
    for (std::size_t length = 0; length <= whole->size(); ++length) {
      for (std::size_t changed = 0; changed < length; ++changed) {
        std::string bytes(whole->begin(), whole->begin() + std::ptrdiff_t(length));
        bytes[changed] = '\xFF';
        // Spare capacity could hide a read past the end from a memory checker.
        bytes.shrink_to_fit();
        ItemLists lists{ItemRecord(bytes)};
        EXPECT_LE(lists.length(), bytes.size());
        EXPECT_LE(Envelope(bytes).recipients.size(), bytes.size());
        // Holds if each unpacked rule uses up at least 8 bytes.
        EXPECT_LE(UnpackRules(0xFFFF, bytes).size(), bytes.size() / 8);
      }
    }
  }
}

}  // namespace
}  // namespace store
