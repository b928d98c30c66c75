/*
 * Checks how chat text is broken and marked up, and how a help page is found by the game it names,
 * for which the archive must have a page for SAMPLE.
 */
#include "games/lobby/base/chat_list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>

#include "games/lobby/base/game_help.h"
#include "games/news/fast_file.h"

namespace games {
namespace {

using testing::ElementsAre;

TEST(ChatText, IsBrokenAtBlanksAndCannotForgeMarkUp) {
  const std::string wide(60, 'W'), half(18, 'W');
  const std::vector<std::string> pieces = WrapChatText(wide + " b");
  ASSERT_GT(pieces.size(), 2u) << "the end of a link could not be read";
  // No blank is lost, because the rest of the long word and " b" share the last piece.
  EXPECT_EQ(std::accumulate(pieces.begin(), pieces.end(), std::string()), wide + " b");
  EXPECT_THAT(WrapChatText(half + " a " + half + " b"), ElementsAre(half + " a", half + " b"));
  EXPECT_THAT(WrapChatText(":) 8) :) 8)"), ElementsAre("{I7} {I1} :) 8)"));
  // Typed braces come out doubled, and only the picture's own mark has single ones.
  EXPECT_THAT(WrapChatText("{c1}X{:)"), ElementsAre("{{c1}X{{{I7}"));
}

TEST(GameHelp, FindsThePageThatNamesTheGame) {
  EXPECT_EQ(GameOfPage("<b>Name on the Tessaril Service:</b>   CHESS 2 <br>more"), "CHESS 2");
  EXPECT_EQ(GameOfPage("Name on the Tessaril Service: CUT OFF"), "");
  EXPECT_NE(FindGameHelpPage("SAMPLE", kPagesArchive), "");
  EXPECT_EQ(FindGameHelpPage("Sample", kPagesArchive), "");
}

}  // namespace
}  // namespace games
