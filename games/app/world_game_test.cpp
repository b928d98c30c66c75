// From the notice board into the sample world game and back, through both real launchers.
#include <gmock/gmock.h>

#include "games/app/testing/running_client.h"
#include "testkit/real_programs.h"

namespace games::testing_support {
namespace {

class WorldGame : public RunningClient {
 protected:
  WorldGame() : RunningClient("WorldGame=WORLD") {}
  ~WorldGame() override { setenv("QT_QPA_PLATFORM", "offscreen", 1); }

  TestFolder folder;
  testkit::VirtualScreen screen;
};

TEST_F(WorldGame, StartsFromItsRowAndTheBoardReturnsWithoutAMessage) {
  ASSERT_TRUE(screen.Start(folder));
  StartInLobby("RED");
  ClickRow(kIdNoticeBoard, CNoticeBoardDlg::kProposalList, 0);
  ASSERT_TRUE(Eventually([] { return tsGetCommsOwner() != 0; })) << testing::PrintToString(boxes.Take());
  ASSERT_TRUE(screen.Keys("^QuorWgl", {"shift+Tab", "space"}));
  Await(kIdNoticeBoard);
  EXPECT_THAT(boxes.Take(), testing::IsEmpty());
}

}  // namespace
}  // namespace games::testing_support
