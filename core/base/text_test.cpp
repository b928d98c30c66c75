#include "core/base/text.h"

#include <gtest/gtest.h>

namespace core {
namespace {

TEST(Text, CollapsesBlanks) {
  for (const auto& [mode, expected] : {
           std::pair{Blanks::kTrim, "a\t\tb"},
           std::pair{Blanks::kSingle, "a b"},
           std::pair{Blanks::kRemove, "ab"},
       }) {
    std::string text = "  a\t\tb ";
    CollapseBlanks(text, mode);
    EXPECT_EQ(text, expected);
  }
  std::string blank = " \t ";
  CollapseBlanks(blank, Blanks::kSingle);
  EXPECT_EQ(blank, "");
}

TEST(Text, CutsTokens) {
  std::string text = "key=val=2";
  EXPECT_EQ(CutToken(text, '='), "key");
  EXPECT_EQ(text, "val=2");
  EXPECT_EQ(CutToken(text, ';'), "val=2");
  EXPECT_EQ(text, "");
}

TEST(Text, StripsAcceleratorMarks) {
  EXPECT_EQ(StripAmpersands("&File && Print"), "File & Print");
  EXPECT_EQ(StripAmpersands("End&"), "End");
}

TEST(Text, ParsesNumbersAsSettingsHoldThem) {
  for (const auto& [text, number] : {
           std::pair{" 42 apples", 42u},
           std::pair{"0x1F", 31u},
           std::pair{"010", 8u},
           std::pair{"-1", 0xFFFFFFFFu},
           std::pair{"99999999999", 0xFFFFFFFFu},
           std::pair{"none", 0u},
       })
    EXPECT_EQ(ParseNumber(text, 0), number) << text;
  EXPECT_EQ(ParseNumber("010"), 10u);
  EXPECT_EQ(ParseWholeNumber("12"), 12u);
  for (const char* text : {"", "12a", " 12", "-1", "4294967296"}) EXPECT_EQ(ParseWholeNumber(text), std::nullopt);
}

TEST(Text, OrdersWithoutRegardToCase) {
  EXPECT_TRUE(EqualsNoCase("InBox", "inbox"));
  EXPECT_FALSE(EqualsNoCase("\xC4rger", "\xE4rger"));  // only A to Z fold
  EXPECT_LT(CompareNoCase("abc", "ABD"), 0);
  EXPECT_LT(CompareNoCase("ab", "ABC"), 0);
  EXPECT_GT(CompareNoCase("\xE4", "z"), 0);
}

}  // namespace
}  // namespace core
