/*
 * Checks the store in memory, without a file: what Parse accepts, what the getters make of it, and
 * what Format writes. Format's exact text is often the expected value, because it shows order,
 * spelling and omitted sections at once. The store's notion of a change rests on the same text.
 */
#include "core/file/profile_store.h"

#include <gmock/gmock.h>

namespace core {
namespace {

using testing::ElementsAre;

TEST(ProfileStore, ReadsLooseTextAndWritesItStrictly) {
  ProfileStore store;
  // The first line has no section and is dropped. "[]" has no name, so Path still belongs to USER
  // 7. "[Empty]" has no lines and isn't written, and nothing behind 0x1A is read.
  store.Parse(
      "before = any section\r\n"
      "[user  7] rest\r\n"
      "  First   name = Fred  Smith \r\n"
      "\r\n"
      "alone\r\n"
      "[]\n"
      "Path=a=b\r\n"
      "[Empty]\r\n"
      "[Other\r\n"
      "Name=x\r\n"
      "\x1ALost=YES\r\n");
  EXPECT_EQ(store.GetString("User", "7", "first NAME"), "Fred  Smith");
  EXPECT_EQ(store.GetString("User", "", "first name"), "");
  EXPECT_EQ(store.Format(),
            "[USER 7]\r\n"
            "First name=Fred  Smith\r\n"
            "alone=\r\n"
            "Path=a=b\r\n"
            "\r\n"
            "[OTHER]\r\n"
            "Name=x\r\n");
}

TEST(ProfileStore, ReadsTypedValues) {
  ProfileStore store;
  store.Parse("[A]\nyes=yes\ny=Y\nhex=0x1F\nbig=70000\nempty=\n");
  EXPECT_TRUE(store.GetBool("A", "", "yes", false));
  // Only YES is true. Y is neither empty nor YES, so the default of true doesn't apply.
  EXPECT_FALSE(store.GetBool("A", "", "y", true));
  EXPECT_TRUE(store.GetBool("A", "", "empty", true));
  EXPECT_EQ(store.GetNumber("A", "", "hex", 1), 31u);
  // Too large for 16 bits.
  EXPECT_EQ(store.GetNumber("A", "", "big", 1), 70000u);
  EXPECT_EQ(store.GetNumber("A", "", "none", 1), 1u);
}

TEST(ProfileStore, KeepsOnlyWhatDiffersFromItsDefault) {
  ProfileStore store;
  // A value equal to its default takes the way of DeleteKey, which adds no section.
  store.SetNumberOrDefault("A", "", "n", 5, 5);
  EXPECT_FALSE(store.FindSection("A", ""));
  store.SetBoolOrDefault("A", "", "b", false, true);
  store.SetStringOrDefault("A", "", "s", "x", "y");
  EXPECT_THAT(store.GetLines("A", ""), ElementsAre("b=NO", "s=x"));
  store.SetStringOrDefault("A", "", "s", "y", "y");
  store.SetBoolOrDefault("A", "", "b", true, true);
  EXPECT_THAT(store.GetLines("A", ""), ElementsAre());
}

TEST(ProfileStore, OrdersLines) {
  ProfileStore store;
  store.Parse("[A]\nk=1\nm=1\nk=2\nz=1\n");
  // K finds the lines of k, and the value goes behind k=2, not to the end.
  store.AddValue("A", "", "K", "3");
  EXPECT_THAT(store.GetValues("A", "", "k"), ElementsAre("1", "2", "3"));
  // Replaces all three values by one, at the end of the section.
  store.SetString("A", "", "k", "4");
  store.SetString("A", "", "new", "5");
  EXPECT_THAT(store.GetLines("A", ""), ElementsAre("m=1", "z=1", "k=4", "new=5"));
}

// What is set reads back the same after the file was written and read.
TEST(ProfileStore, LetsNoValueBreakTheFile) {
  ProfileStore store;
  // Stored as they are, these would close the header early, open a section C and cut off the rest
  // of the file at 0x1A.
  store.SetString("A", "x]\ny", "[B]\r\nkey", " 1\n[C]\r\nc=2\x1A");
  store.SetString("A", "x]\ny", "a=b", std::string("p\0q", 3));
  ProfileStore read;
  read.Parse(store.Format());
  // Both must answer alike, to the uncleaned names too, since lookups clean them in the same way.
  for (const ProfileStore* s : {&store, &read}) {
    EXPECT_EQ(s->GetString("A", "x]\ny", "[B]\r\nkey"), "1 [C]  c=2");
    EXPECT_EQ(s->GetString("A", "x]\ny", "a=b"), "p q");
    EXPECT_FALSE(s->FindSection("C", ""));
  }
  EXPECT_EQ(read.Format(), store.Format());
}

TEST(ProfileStore, KnowsWhetherItChanged) {
  ProfileStore store;
  store.Parse("[A 1]\nName=x\n[A 2]\nName=y\n");
  store.MarkSaved();
  // The same value under another spelling leaves the line alone, so the store stays unchanged.
  store.SetString("a", "1", "NAME", "x");
  store.RenameSection("A", "1", "1");
  EXPECT_FALSE(store.IsDirty());
  store.MoveSectionToEnd("A", "1");
  EXPECT_TRUE(store.IsDirty());
  EXPECT_THAT(store.SubKeys("a"), ElementsAre("2", "1"));
  store.RenameSection("A", "2", "3");
  // Section 1 stays in the list without lines, so just section 3 is written.
  store.ClearSection("A", "1");
  EXPECT_EQ(store.Format(), "[A 3]\r\nName=y\r\n");
  store.ClearSection("A");
  EXPECT_EQ(store.Format(), "");
}

}  // namespace
}  // namespace core
