/*
 * Plays duels without a window or a line, handing the frames across directly, and checks the
 * results and the frames that must be refused.
 */
#include "games/sample/duel.h"

#include <gtest/gtest.h>

namespace games::sample {
namespace {

TEST(Duel, BothSidesReachTheSameResult) {
  struct Case {
    int rounds;
    std::string_view first, second, first_result, second_result;
  };
  // The third game is decided after three throws, so its fourth hands must be ignored. The last
  // one stops at two wins where five rounds need three.
  for (const Case& game :
       {Case{3, "00", "22", "won 2-0", "lost 0-2"}, Case{3, "0121", "1110", "won 2-1", "lost 1-2"},
        Case{3, "1120", "1201", "lost 0-2", "won 2-0"}, Case{5, "11222", "00001", "won 3-2", "lost 2-3"},
        Case{5, "11", "00", "left 2-0", "left 0-2"}}) {
    Duel first(game.rounds), second(game.rounds);
    for (std::size_t i = 0; i < game.first.size(); ++i) {
      first.Choose(Hand(game.first[i] - '0'));
      second.Receive(first.Frame());
      second.Choose(Hand(game.second[i] - '0'));
      first.Receive(second.Frame());
    }
    EXPECT_EQ(first.Result(), game.first_result);
    EXPECT_EQ(second.Result(), game.second_result);
  }
}

TEST(Duel, AnOpponentCanNeitherChangeAHandNorRunAhead) {
  Duel duel(3);
  ASSERT_TRUE(duel.Choose(Hand::kPaper));
  EXPECT_FALSE(duel.Choose(Hand::kStone)) << "one hand for each throw";
  EXPECT_TRUE(duel.Receive("M0"));
  // In turn: a repeat, a changed hand, a hand taken back, two throws ahead, a digit past 2 and a
  // wrong mark.
  for (const char* frame : {"M0", "M2", "M", "M000", "M03", "X00"}) EXPECT_FALSE(duel.Receive(frame)) << frame;
  EXPECT_TRUE(duel.Receive(""));
  EXPECT_EQ(duel.Result(), "opponent left 1-0");
}

}  // namespace
}  // namespace games::sample
