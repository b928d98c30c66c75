/*
 * Drives the main window against simulated game servers on this machine and checks what a user
 * would see. The window, the servers and the worker threads are set up once and shared, so what
 * one test selects or saves is still there for the next. Input goes in as clicks, keys and
 * messages; results are read from the tree, the report, the status line and a file that a fake
 * game writes. Other threads feed the window, so the tests pump messages until a condition holds.
 */
#include "Tools/QuorView/main_wnd.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "Tools/QuorView/config.h"
#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/dll_interface.h"
#include "Tools/Shared/shedwork_util.h"
#include "games/simulator/game_servers.h"
#include "platform/base/clock.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"
#include "testkit/looks.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

using testing::AllOf;
using testing::HasSubstr;
using Game = SimulatedServer::Game;

namespace quorview {
namespace {

constexpr DWORD kPatience = 60000;

// The browser in front of a few servers; its tests follow each other in one window.
class Browser : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    RegisterStandardControls();
    // Never deleted, so the servers go on answering after this function has returned.
    static auto* servers = new GameServers;
    servers->Add({.game = Game::kHalfLife, .name = "Lunch", .players = {{"Ada", 1}}});
    servers->Add(Game::kSin, [](std::uint16_t port, std::string_view request) {
      // Built afresh for each request, so flipping `changed` renames the player in the next reply
      // without a restart of the server.
      const std::vector<SimulatedPlayer> players{{changed ? "Late" : "Early", 7, 30}};
      return AnswerQuery({.game = Game::kSin, .name = "Downtown", .players = players}, port, request);
    });
    const TestFolder folder;
    // The added line alone makes a list that isn't valid, as the last test shows; here it must not
    // spoil the good lines.
    folder.Write("list", servers->Configuration() + "GXNone.dll/127.0.0.1/1\n");
    ShowWindow(CreateMainWindow(), SW_SHOW);
    StartWorkerThreads();
    // Called directly and not on a thread of its own as in WinMain, so the file is read before
    // `folder` goes out of scope.
    LoadConfigProc({.path = folder.path(), .file = "list"});
    // The tree follows a little later.
    ASSERT_TRUE(WaitForQueries() && WaitUntil([] { return Find("Ada") && (Find("Early") || Find("Late")); }));
  }

  static HWND Control(unsigned id) { return GetDlgItem(MainWindow(), id); }

  static bool WaitUntil(const std::function<bool()>& condition) {
    // The unsigned difference stays right when the tick count wraps round to 0. Messages are
    // pumped before each look, because this thread owns the window and must handle what other
    // threads post to it.
    for (const DWORD start = GetTickCount(); GetTickCount() - start < kPatience; Sleep(5)) {
      testkit::WaitUntilIdle();
      if (condition()) return true;
    }
    return false;
  }
  static bool WaitForQueries() {
    return WaitUntil([] { return !QueriesRun() && GetDlgItemText(MainWindow(), IDC_STATUS) == "Ready."; });
  }

  // "Half-Life[Lunch[Ada[]]]..."
  static std::string TreeText(HTREEITEM parent = TVI_ROOT) {
    std::string text;
    for (HTREEITEM item = Next(TVGN_CHILD, parent); item; item = Next(TVGN_NEXT, item))
      text += TreeView_GetItemText(Control(IDC_TREE), item) + "[" + TreeText(item) + "]";
    return text;
  }
  static HTREEITEM Find(const std::string& name, HTREEITEM parent = TVI_ROOT) {
    for (HTREEITEM item = Next(TVGN_CHILD, parent); item; item = Next(TVGN_NEXT, item)) {
      if (TreeView_GetItemText(Control(IDC_TREE), item) == name) return item;
      if (HTREEITEM below = Find(name, item)) return below;
    }
    return 0;
  }
  static HTREEITEM Next(UINT which, HTREEITEM item) {
    return HTREEITEM(SendMessage(Control(IDC_TREE), TVM_GETNEXTITEM, which, LPARAM(item)));
  }
  static void ClickItem(const std::string& name, bool twice = false) {
    const HTREEITEM item = Find(name);
    // Unfolds the parents and scrolls; an item out of sight has no rectangle to click.
    SendMessage(Control(IDC_TREE), TVM_ENSUREVISIBLE, 0, LPARAM(item));
    RECT place{int(item), 0, 0, 0};
    // The message reads the item from the start of the rectangle that it then fills. `true` asks
    // for the label alone: with left 20 and right 60 the click lands at 40, on the text.
    SendMessage(Control(IDC_TREE), TVM_GETITEMRECT, true, LPARAM(&place));
    const POINT middle{(place.left + place.right) / 2, (place.top + place.bottom) / 2};
    twice ? testkit::DoubleClick(Control(IDC_TREE), middle) : testkit::Click(Control(IDC_TREE), middle);
    testkit::WaitUntilIdle();
  }

  static HWND Find(unsigned id) {  // on one of the pages
    // The pages are child dialogs of the main window. Hidden ones are searched too, so visibility
    // has to be checked apart.
    for (HWND page = GetWindow(MainWindow(), GW_CHILD); page; page = GetWindow(page, GW_HWNDNEXT))
      if (HWND control = IsDialog(page) ? GetDlgItem(page, id) : 0) return control;
    return 0;
  }
  static std::string Report() {
    HWND list = Find(IDC_REPORT);
    std::string text;
    for (int row = 0; row < SendMessage(list, LVM_GETITEMCOUNT); ++row)
      text += ListView_GetItemText(list, row, 0) + "=" + ListView_GetItemText(list, row, 1) + ";";
    return text;
  }

  static inline std::atomic<bool> changed = false;
};

TEST_F(Browser, ShowsServersWithTheirPlayersAndRules) {
  EXPECT_THAT(TreeText(), AllOf(HasSubstr("Half-Life[Lunch[Ada[]]]"), HasSubstr("Sin[Downtown[")));
  ClickItem("Tessaril Games");
  EXPECT_THAT(Report(), HasSubstr("Description=Tessaril QuorView;"));
  EXPECT_FALSE(IsWindowEnabled(Control(IDC_JOIN)));
  ClickItem("Lunch");
  EXPECT_THAT(Report(), HasSubstr("server=127.0.0.1;"));
  EXPECT_TRUE(IsWindowEnabled(Control(IDC_JOIN)));
  // The first press unfolds Lunch and the second moves to its first child, Ada, whose frags are
  // then reported.
  inject::PressKey(VK_RIGHT);
  inject::PressKey(VK_RIGHT);
  testkit::WaitUntilIdle();
  EXPECT_THAT(Report(), HasSubstr("frags=1;"));
}

TEST_F(Browser, KeepsItsPlaceWhenServersAreQueriedAgain) {
  changed = false;
  ClickItem("Downtown");
  SendMessage(Control(IDC_TREE), TVM_EXPAND, TVE_EXPAND, LPARAM(Find("Downtown")));
  // Kept as a handle, so that the comparison below is about the item itself and not just one with
  // the same name.
  const HTREEITEM selected = TreeView_GetSelection(Control(IDC_TREE));
  changed = true;
  SendMessage(Control(IDC_REFRESH), BM_CLICK);
  EXPECT_TRUE(WaitUntil([] { return Find("Late") && !Find("Early"); }));
  EXPECT_TRUE(WaitForQueries());
  EXPECT_THAT(TreeText(), AllOf(HasSubstr("Sin[Downtown[Late[]]]"), HasSubstr("Lunch"))) << "who left is gone";
  EXPECT_EQ(TreeView_GetSelection(Control(IDC_TREE)), selected);
  EXPECT_TRUE(IsWindowEnabled(Control(IDC_REFRESH)));
}

TEST_F(Browser, SetsGamesUpAndStartsThem) {
  TestFolder game;
  // The arguments go to one file that is renamed when complete, so whoever sees `started` never
  // reads half a line.
  game.Write("my.exe", "#!/bin/sh\necho \"$*\" > part\nmv part started\n");
  std::filesystem::permissions(game.Path("my.exe"), std::filesystem::perms::owner_all);
  ClickItem("Sin");
  HWND tabs = Control(IDC_TABS);
  ASSERT_EQ(SendMessage(tabs, TCM_GETITEMCOUNT), 2);
  RECT tab;
  SendMessage(tabs, TCM_GETITEMRECT, 1, LPARAM(&tab));
  testkit::Click(tabs, {tab.left + 5, tab.top + 5});
  testkit::WaitUntilIdle();
  EXPECT_TRUE(IsWindowVisible(Find(IDC_GAME_EXE)));
  // Tab goes round the window in reading order; the round begins in the page, so it turns once.
  EXPECT_THAT(testkit::FaultsOfDialog(MainWindow()), testing::ElementsAre(HasSubstr("Tab goes back from \"&Join")));
  SetWindowText(Find(IDC_GAME_EXE), "my.exe");
  SetWindowText(Find(IDC_GAME_PATH), game.path());
  SendMessage(Find(IDC_APPLY), BM_CLICK);
  // Another game's field is empty, so the name that comes back for Sin was stored for that game
  // and not merely left in the control.
  ClickItem("Half-Life");
  EXPECT_EQ(GetWindowText(Find(IDC_GAME_EXE)), "");
  ClickItem("Sin");
  EXPECT_EQ(GetWindowText(Find(IDC_GAME_EXE)), "my.exe");

  // A server has one page only, so the report must take the place of the settings that were open.
  ClickItem("Downtown", true);
  EXPECT_EQ(SendMessage(tabs, TCM_GETITEMCOUNT), 1);
  EXPECT_TRUE(IsWindowVisible(Find(IDC_REPORT)));
  EXPECT_TRUE(WaitUntil([&] { return !game.Read("started").empty(); }));
  EXPECT_THAT(game.Read("started"), testing::StartsWith("+connect 127.0.0.1:"));

  std::filesystem::remove(game.Path("started"));
  inject::PressKey(VK_RETURN);
  // Enter has to pass through IsDialogMessage, as it does in WinMain's loop, to work as a dialog
  // key.
  for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);)
    if (!IsDialogMessage(MainWindow(), message)) TranslateMessage(message), DispatchMessage(message);
  EXPECT_TRUE(WaitUntil([&] { return !game.Read("started").empty(); })) << "Enter on a server";
}

TEST_F(Browser, ShowsServersWhileOthersKeepAnswering) {
  // The thread's loop watches this flag and no stop token, so it must be set before `others` is
  // destroyed and joined. An ASSERT that returned early in between would leave the join waiting
  // forever.
  std::atomic<bool> over = false;
  const std::jthread others([&] {
    // With a notice about every 5 ms there is no quiet spell; a tree that waited for one would not
    // show Garden in time.
    for (; !over; Sleep(5)) TreeChanged();
  });
  SetAttribute("Shogo/Garden", "port", "1");
  EXPECT_TRUE(WaitUntil([] { return Find("Garden") != 0; }));
  over = true;
}

TEST_F(Browser, TellsWhyThereAreNoServers) {
  TestFolder folder;
  folder.Write("list", "GXNone.dll/127.0.0.1/1\n");
  LoadConfigProc({.path = folder.path(), .file = "list"});
  testkit::WaitUntilIdle();
  EXPECT_EQ(GetDlgItemText(MainWindow(), IDC_STATUS), "The list of game servers is not valid.");
  EXPECT_TRUE(IsWindowVisible(Control(IDC_FAILURE)));
  LoadConfigProc({.path = folder.path(), .file = "missing"});
  testkit::WaitUntilIdle();
  EXPECT_THAT(GetDlgItemText(MainWindow(), IDC_STATUS), HasSubstr("could not be read."));
}

}  // namespace
}  // namespace quorview
