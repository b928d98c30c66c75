/*
 * Checks that pieces cut in the middle of words and line ends join up again, and that numbers and
 * notices stay right once old lines are dropped.
 */
#include "duvariv/shell/text/line_store.h"

#include <gtest/gtest.h>

namespace duvariv {
namespace {

TEST(LineStore, JoinsPiecesAndGivesBackAnyRange) {
  LineStore lines;
  for (const char* piece : {"one\r", "\ntw", "o\t\x07!\fthree"}) lines.PutText(piece);
  EXPECT_EQ(lines.GetText(), "one\r\ntwo     !\fthree");
  EXPECT_EQ(lines.GetText({0, 2}, {1, 2}), "e\r\ntw");
  EXPECT_EQ(lines.GetText({2, 1}, {2, 3}), "hr");
}

TEST(LineStore, LinesKeepTheirNumbersWhenOldOnesGo) {
  LineStore lines;
  int notices = 0;
  lines.SetChangeNotice([&] { ++notices; });
  // With the empty line being written, this makes 20,006 lines where 20,001 are kept, so numbers 0
  // to 4 go.
  for (std::size_t i = 0; i < LineStore::kMostLines + 5; ++i) lines.PutText(std::to_string(i) + "\n");
  EXPECT_EQ(lines.extent().first, 5);
  EXPECT_EQ(lines.GetLine(4), "");
  EXPECT_EQ(lines.GetText({3, 1}, {6, 1}), "5\r\n6");
  EXPECT_EQ(notices, 1);
  EXPECT_TRUE(lines.TakeChange());
  lines.PutText(std::string(3 * LineStore::kLongestLine, 'x'));
  EXPECT_EQ(notices, 2);
  EXPECT_EQ(lines.extent().widest, LineStore::kLongestLine);
}

}  // namespace
}  // namespace duvariv
