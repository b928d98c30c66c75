/*
 * Checks what reading and writing do beyond copying: a proposal's time moves to the 24-hour clock,
 * long texts are cut, a callback number loses its spaces, and members that the record doesn't
 * carry go back to their defaults.
 */
#include <gtest/gtest.h>

#include "games/client/objects/player_details.h"
#include "games/client/objects/proposal.h"
#include "games/client/objects/user.h"

namespace games {
namespace {

TEST(ServerObjects, AProposalsTimeIsReadOnTheClockOf24Hours) {
  for (const auto& [sent, read] : {
           std::pair{"07:30pm 12/05", "19:30 12/05"},
           {"07.30am 12/05", "07:30 12/05"},
           {"12:15pm", "12:15"},
           {"12:15am", "00:15"},
           {"TODAY", "TODAY"},
           {"7", "7"},
       }) {
    CTSProposal proposal;
    ASSERT_TRUE(proposal.Assign(ProposalRecord{.time = sent}));
    EXPECT_EQ(proposal.time, read);
  }
}

TEST(ServerObjects, WritingCutsTextsAndReadingForgetsWhatTheRecordLacks) {
  CTSPlayerDetails player;
  player.password = "MORE THAN EIGHT";
  player.callback_number = "0123 456 789";
  ASSERT_TRUE(player.Assign(player.GetObject()));
  EXPECT_EQ(player.password + "/" + player.callback_number, "MORE THA/0123456789");

  CTSUser user;
  user.ignore = true;
  // The record is a player's, so Assign refuses it before the reset; ignore is still true when the
  // next line reads a user's record.
  EXPECT_FALSE(user.Assign(player.GetObject()));
  ASSERT_TRUE(user.Assign(UserRecord{.nickname = "RED", .presence = 'I', .status = 'A'}));
  EXPECT_FALSE(user.ignore);
  EXPECT_EQ(user.GetOnline(CTSUser::Form::kWord) + "/" + user.GetStatus(nullptr), "Locker room/Accepted");
}

}  // namespace
}  // namespace games
