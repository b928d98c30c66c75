/*
 * Exercises the message, text and pair functions of BaseFile through a small subclass that
 * supplies its indexes, version and text encoding. The fixture creates a spool and then a base
 * that works with it, in a folder of their own. Its helpers put a block into the spool and the
 * block's key into the base, or look whether an index is empty. The tests add, find and release
 * entries and check both sides: what the base still finds and what the spool was told.
 */
#include "store/records/base_file.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "store/records/testing/test_spool.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

class PlainBase : public BaseFile {
 public:
  // Each table names two of the indexes declared below, so texts and pairs don't mix their keys.
  static constexpr TextTable kTexts{5, 6, 32}, kPairs{7, 8, 28};

  bool Create(const std::string& path, PairedSpool& spool) { return CreateBase(path, "Test Base", 9, 0, 1, spool); }
  bool Open(const std::string& path, PairedSpool& spool) { return OpenBase(path, 9, 0, 1, spool); }
  // A test lowers this before opening, to play an older program.
  std::uint16_t version = 20;

 private:
  void DeclareIndexes() override {
    DeclareIndex(2, 12);
    for (unsigned index = 3; index < 9; ++index) DeclareIndex(index, 8);
  }
  std::uint16_t FileVersion() const override { return version; }
  std::size_t ChangeSerialOffset() const override { return 60; }
  // XOR with the same byte undoes itself, so decoding can call this too: 'a' is 0x61, becomes 0x34
  // and then 0x61 again.
  void EncodeText(std::span<char> text) const override {
    for (char& c : text) c ^= 0x55;
  }
  void DecodeText(std::span<char> text) const override { EncodeText(text); }
};

class BaseFileTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(spool.Create(folder.Path("spool")));
    ASSERT_TRUE(base.Create(folder.Path("base"), spool));
  }
  // The returned record number is what tells blocks apart, since they all hold the same text.
  std::uint32_t AddText(std::uint32_t message, TextKind kind, std::uint16_t block) {
    std::uint32_t record = spool.AddRecordData(std::string("text")).value_or(0);
    EXPECT_TRUE(base.AddTextEntry(TextKey(message, kind, block, record)));
    return record;
  }
  bool IsFree(unsigned index) {
    IndexKey key;
    return key.First(base, index) == Found::kNone;
  }

  // Members are destroyed from last to first: the base goes before the spool that it uses, and the
  // folder after both.
  ScriptedPrompts prompts;
  TestFolder folder;
  TestSpool spool;
  PlainBase base;
};

TEST_F(BaseFileTest, KnowsAMessageByTheLettersThatCount) {
  auto added = base.AddMessage("<Ab.1@Example.COM>", 5, 1, TimeValue(1000));
  ASSERT_TRUE(added);
  EXPECT_EQ(base.FindByMessageId("<Ab.1@example.com>")->number, added->number);
  EXPECT_EQ(base.FindByMessageId("Ab.1@example.com")->flags, 5);
  // The case of the local part counts, so this is another Message-ID. Number 0 means that none was
  // found.
  EXPECT_EQ(base.FindByMessageId("<ab.1@example.com>")->number, 0u);
  EXPECT_EQ(base.GetMessageIdText(added->number)->text, "<Ab.1@Example.COM>");
  // An unknown number gives an empty text, not a failure.
  EXPECT_EQ(base.GetMessageIdText(99)->text, "");
}

TEST_F(BaseFileTest, TellsLongMessageIdsApart) {
  // Without brackets each ID has 1 + 250 + 5 = 256 characters, one more than a record keeps. The
  // cut takes the last one, so the first letter still tells them apart.
  std::string start(250, 'x');
  auto one = base.AddMessage("<a" + start + "@b.cd>", 0, 1, TimeValue(1));
  auto two = base.AddMessage("<b" + start + "@b.cd>", 0, 1, TimeValue(1));
  EXPECT_NE(one->number, two->number);
  EXPECT_EQ(base.FindByMessageId("<a" + start + "@b.cd>")->number, one->number);
}

TEST_F(BaseFileTest, KeepsAMessageWhileItIsHeldOrMentioned) {
  // A mention alone gives the message a number but no time. AddMessage then fills in the same
  // record.
  auto mentioned = base.AddReference("<1@example.com>");
  EXPECT_FALSE(mentioned->time.IsSet());
  auto held = base.AddMessage("<1@example.com>", 7, 2, TimeValue(1000));
  EXPECT_EQ(held->number, mentioned->number);
  EXPECT_EQ(base.AddReference("<1@example.com>")->time, TimeValue(1000));
  AddText(held->number, TextKind::kWhole, 0);
  AddText(held->number, TextKind::kWhole, 1);
  AddText(held->number, TextKind::kStoredCopy, 0);
  // A neighbour's block, which must outlast the release of this message.
  std::uint32_t other = AddText(held->number + 1, TextKind::kStoredCopy, 0);

  // With true, one of the two copies from AddMessage is given up, so the text has to stay until
  // the second call.
  ASSERT_TRUE(base.ReleaseMessage(true, held->number));
  EXPECT_EQ(spool.uncounted, 0);
  ASSERT_TRUE(base.ReleaseMessage(true, held->number));
  EXPECT_EQ(spool.uncounted, 1);
  EXPECT_EQ(base.FindByMessageId("<1@example.com>")->flags, 0);
  TextKey key;
  EXPECT_EQ(base.FindMessageText(held->number, true, key), Found::kNone);
  // The neighbour has nothing but a stored copy, which isn't found unless it is asked for.
  EXPECT_EQ(base.FindMessageText(held->number + 1, false, key), Found::kNone);
  ASSERT_EQ(base.FindMessageText(held->number + 1, true, key), Found::kFound);
  EXPECT_EQ(key.record(), other);

  // With false, a mention is given up. There were two AddReference calls and no copy is left, so
  // the second release removes the record and its index keys.
  ASSERT_TRUE(base.ReleaseMessage(false, held->number));
  ASSERT_TRUE(base.ReleaseMessage(false, held->number));
  EXPECT_EQ(base.FindByMessageId("<1@example.com>")->number, 0u);
  EXPECT_TRUE(IsFree(3) && IsFree(4));
}

TEST_F(BaseFileTest, ReadsATextBlockByBlock) {
  auto add = [&](TextKind kind, std::uint16_t block) { return AddText(4, kind, block); };
  std::uint32_t header = add(TextKind::kHeader, 0), rest = add(TextKind::kHeader, 1), body = add(TextKind::kBody, 0);
  std::uint32_t copy = add(TextKind::kStoredCopy, 0);
  AddText(5, TextKind::kHeader, 0);

  auto read = [&](bool prefer_stored) {
    std::vector<std::uint32_t> records;
    TextKey key;
    // The key serves as the cursor. The walk has to end at message 5, whose header was added
    // above.
    for (Found found = base.FindMessageText(4, prefer_stored, key); found == Found::kFound;
         found = base.NextMessageText(key))
      records.push_back(key.record());
    return records;
  };
  EXPECT_EQ(read(false), (std::vector{header, rest, body}));
  EXPECT_EQ(read(true), std::vector{copy});
}

TEST_F(BaseFileTest, HoldsEachTextOnceAndCountsItsUsers) {
  // The literal is split because the hex escape would otherwise take the following b as another
  // digit.
  auto id = base.InternText(PlainBase::kTexts,
                            "Re: \xDC"
                            "bersicht");
  // 0xDC and 0xFC are the two cases of one letter in Latin-1, so this finds the first text and
  // adds a second user.
  EXPECT_EQ(base.InternText(PlainBase::kTexts,
                            "RE: \xFC"
                            "BERSICHT"),
            id);
  std::string text;
  ASSERT_TRUE(base.GetText(PlainBase::kTexts, *id, text));
  EXPECT_EQ(text,
            "Re: \xDC"
            "bersicht");
  ASSERT_TRUE(base.ReleaseText(PlainBase::kTexts, *id));
  EXPECT_EQ(base.FindText(PlainBase::kTexts,
                          "re: \xFC"
                          "bersicht"),
            id);
  ASSERT_TRUE(base.ReleaseText(PlainBase::kTexts, *id));
  EXPECT_TRUE(IsFree(5) && IsFree(6));
  // Releasing a text that is already gone counts as success.
  EXPECT_TRUE(base.ReleaseText(PlainBase::kTexts, *id));

  // With true as the fourth value, the case of the letters counts.
  constexpr PlainBase::TextTable kExact{5, 6, 32, true};
  EXPECT_NE(base.InternText(kExact, "Hello"), base.InternText(kExact, "HELLO"));

  std::string longest(300, 'a');
  ASSERT_TRUE(base.GetText(PlainBase::kTexts, *base.InternText(PlainBase::kTexts, longest), text));
  EXPECT_EQ(text, longest.substr(0, 255));
}

TEST_F(BaseFileTest, KeepsPairsApartByNameAndAddress) {
  auto id = base.InternPair(PlainBase::kPairs, {"Ann", "ann@Example.com"});
  EXPECT_EQ(base.InternPair(PlainBase::kPairs, {"Ann", "ann@example.COM"}), id);
  // The case of the name counts here, unlike that of interned texts; in the address it is ignored
  // for the domain alone.
  EXPECT_NE(base.InternPair(PlainBase::kPairs, {"ann", "ann@example.com"}), id);
  EXPECT_NE(base.InternPair(PlainBase::kPairs, {"Ann", "Ann@example.com"}), id);
  TextPair pair;
  ASSERT_TRUE(base.GetPair(PlainBase::kPairs, *id, pair));
  EXPECT_EQ(pair, (TextPair{"Ann", "ann@Example.com"}));
}

// The indexes of stored files hold these numbers.
TEST(NameHash, NeverChanges) {
  std::string all;
  // An int can reach 256 and end the loop, which an 8-bit char can't.
  for (int c = 1; c < 256; ++c) all += char(c);
  EXPECT_EQ(NameHash(all), 1820856930u);
  EXPECT_EQ(AddressHash("Ann@Example.COM"), 1122708720u);
}

TEST_F(BaseFileTest, RefusesACompanionOfAnotherBase) {
  std::uint32_t counter = base.GetChangeCounter();
  EXPECT_FALSE(base.CheckCompanion(spool, base.GetCreationTime(), counter + 2));
  EXPECT_EQ(prompts.shown.back().lines.back(), "The index file is an old copy");
  EXPECT_FALSE(base.CheckCompanion(spool, TimeValue(1), counter));
  EXPECT_EQ(prompts.shown.back().lines.back(), "Does not match the index file's creation date");
  EXPECT_TRUE(base.CheckCompanion(spool, base.GetCreationTime(), counter + 0x7FFFFFF));  // has begun anew
}

TEST_F(BaseFileTest, RefusesAFileOfANewerProgram) {
  ASSERT_TRUE(base.Close());
  PlainBase older;
  // The file was written as version 20, so a program that knows 19 must refuse it and leave it
  // usable for the other.
  older.version = 19;
  EXPECT_FALSE(older.Open(folder.Path("base"), spool));
  EXPECT_FALSE(older.IsOpen());
  EXPECT_TRUE(base.Open(folder.Path("base"), spool));
}

}  // namespace
}  // namespace store
