/*
 * Drives the games page and its dialogs as a player would, by pressing buttons and selecting rows,
 * and checks the rows, the message boxes and the stored settings. The later tests run the file
 * picker and the program search by themselves, on real files in a test folder. Message boxes are
 * answered from boxes.answers and collected until Take(), so a test that compares the whole of
 * Take() also proves that no other box came up.
 */
#include <fstream>

#include "games/setup/games/add_game_dlg.h"
#include "games/setup/games/game_find.h"
#include "games/setup/games/game_info_dlg.h"
#include "games/setup/games/games_progress.h"
#include "games/setup/testing/hub_test.h"
#include "platform/base/host_text.h"
#include "testkit/test_folder.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Page = CGamesSetupDlg;
using Info = CGameInfoDlg;

struct Games : HubTest {
  // Without WORLD the tests can count on SAMPLE being row 0.
  Games() { app.settings.games.RemoveGame("WORLD"); }

  void OpenGame(int row) { Select(page(), Page::kGamesList, row, skin::kClicked); }
  void End(unsigned button) {
    Press(dialog(), button);
    AwaitHub();
  }
  // Makes the missing folders too, and gives the file the owner's right to execute, as a program
  // has. Returning the path as a std::string relies on narrow native paths, as on POSIX.
  std::string MakeFile(const std::string& name) {
    const std::filesystem::path path = folder.Path(name);
    std::filesystem::create_directories(path.parent_path());
    std::ofstream(path).put('x');
    std::filesystem::permissions(path, std::filesystem::perms::owner_all);
    return path;
  }

  TestFolder folder;
};

TEST_F(Games, RemovingAndAddingReachTheServer) {
  LogIn("RED");
  app.settings.options |= kOptionMarkRegisteredGames;
  app.settings.games.SortInsert({.code = "WAR", .default_path = "war", .rating = 18});
  app.settings.channels[0].games.push_back("WAR");
  OpenHub(CSetupDlg::kGamesButton);
  // Compared again at the end: registering must leave the count of outstanding calls as it found
  // it.
  const int holds = app.state.outstanding_calls;
  OpenGame(0);
  End(Info::kRemoveButton);
  EXPECT_THAT(Rows(page(), Page::kGamesList), IsEmpty());

  Press(page(), Page::kAddButton);
  EXPECT_THAT(Rows(dialog(), CAddGameDlg::kGamesList), ElementsAre("SAMPLE", "WAR{c2}18"));
  End(CAddGameDlg::kAddButton);
  Press(page(), Page::kAddButton);
  End(CAddGameDlg::kAddButton);
  // Both games are listed because both are selected, but the star is missing from WAR, which the
  // server refused.
  EXPECT_THAT(Rows(page(), Page::kGamesList), ElementsAre("{c1}*SAMPLE{c2}sample_game", "{c1}WAR{c2}war"));
  EXPECT_THAT(boxes.Take(), ElementsAre("The game WAR is not supported on this server."));
  EXPECT_EQ(app.state.outstanding_calls, holds);
}

TEST_F(Games, AGameAboveTheAgeLimitIsAddedOnlyOnRequest) {
  app.settings.parental.password = "X";
  // A reference into the settings, so the checks below see what the dialog has written there.
  const CTSGame& war = app.settings.games.SortInsert({.code = "WAR", .default_path = "war", .rating = 18});
  OpenHub(CSetupDlg::kGamesButton);
  Press(page(), Page::kAddButton);
  // The first press is answered with a refusal and must leave the game unselected; the second one
  // adds it.
  boxes.answers = {{false}};
  Press(dialog(), CAddGameDlg::kAddButton);
  EXPECT_FALSE(war.selected);
  End(CAddGameDlg::kAddButton);
  EXPECT_TRUE(war.selected);
}

TEST_F(Games, APathMustExistAndALaunchersStays) {
  app.settings.games.SortInsert({.code = "TANKS", .path = "QuorDP.exe", .selected = true});
  OpenHub(CSetupDlg::kGamesButton);
  OpenGame(0);
  // "{c2}" is also the column mark of a list row, so the name shows whether the path is escaped
  // for display and stored as typed. The file does not exist yet, which makes the first OK fail
  // with the dialog still open.
  Type(dialog(), Info::kPathBox, folder.Path("My {c2} Game"));
  Press(dialog(), Info::kOkButton);
  const std::string path = MakeFile("My {c2} Game");
  End(Info::kOkButton);
  OpenGame(1);
  Press(dialog(), Info::kChangeButton);
  Press(dialog(), Info::kRemoveButton);
  End(Info::kOkButton);
  EXPECT_THAT(boxes.Take(),
              ElementsAre(HasSubstr("cannot find"), HasSubstr("DirectPlay settings"), HasSubstr("un-install")));
  EXPECT_THAT(Rows(page(), Page::kGamesList),
              ElementsAre("{c1}SAMPLE{c2}" + skin::Escape(path), "{c1}TANKS{c2}[ DirectPlay game ]"));
  Close();
  EXPECT_EQ(Stored().games.GetGame("SAMPLE")->path, path);
}

TEST_F(Games, TheWizardStartsAfterTheSave) {
  OpenHub(CSetupDlg::kGamesButton);
  Press(page(), Page::kFindButton);
  Report();
  EXPECT_EQ(boxes.Take().back(), "The games setup wizard is not installed. Please press ADD GAME instead.");

  const std::string trace = folder.Path("it ran");
  ASSERT_TRUE(WriteTessarilRegistry("", "GamesWizard", "touch \"" + trace + '"', REG_SZ));
  OpenHub(CSetupDlg::kGamesButton);
  Press(page(), Page::kFindButton);
  // The command has not run yet at this point; it may do so only after Report(). As it runs in a
  // process of its own, its file is then waited for.
  EXPECT_FALSE(std::filesystem::exists(trace));
  Report();
  EXPECT_TRUE(Eventually([&] { return std::filesystem::exists(trace); }));
}

TEST_F(Games, AProgramIsPickedThroughTheLists) {
  const std::string program = FromHostPath(MakeFile(ToHostPath("jeux \xE9t\xE9/b\xEAte")));
  // The starting folder does not exist, and the picker is expected to open on the nearest one
  // above it that does.
  GameFind find(&main_window, folder.Path("gone/old"));
  bool worked = false;
  const unsigned timer = SetThreadTimer(1, [&] {
    // DoModal blocks, so a timer does the clicking. It waits until the window exists, and the
    // exchange keeps later ticks from repeating the steps.
    if (!find.m_hWnd || std::exchange(worked, true)) return;
    EXPECT_THAT(Rows(find, GameFind::kFolderList), ElementsAre("..", "jeux \xE9t\xE9"));
    // No file is selected yet, which brings the box about the invalid path.
    Press(find, GameFind::kOkButton);
    Select(find, GameFind::kFolderList, 1, skin::kDoubleClicked);
    Select(find, GameFind::kFileList, 0);
    Press(find, GameFind::kOkButton);
  });
  EXPECT_EQ(find.DoModal(), IDOK);
  KillTimer(0, timer);
  EXPECT_EQ(find.GetPathName(), program);
  EXPECT_THAT(boxes.Take(), ElementsAre("Sorry, this game path is invalid"));
}

TEST_F(Games, TheSearchPassesHiddenFoldersBy) {
  MakeFile(".trash/chess");
  MakeFile(".trash/go");
  const std::string program = MakeFile("a/b/Chess");
  MakeFile("c/chess");
  // "chess" must find a/b/Chess, whatever the case of its letters and ahead of c/chess, which lies
  // less deep. "go" exists only under the hidden folder, so the search ends with IDOK and an empty
  // path.
  for (const auto& [name, found] : {std::pair{"chess", program}, {"go", ""}}) {
    CGamesProgress search(&main_window, folder.path(), name);
    EXPECT_EQ(search.DoModal(), IDOK);
    EXPECT_EQ(search.found_path(), found);
  }
}

}  // namespace
}  // namespace games::testing_support
