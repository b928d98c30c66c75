/*
 * Starts, ends and restarts the program on the fixture's folder, and checks window titles, alerts
 * and stored settings. A test usually prepares settings or admin entries while the program is not
 * running and then calls Start itself. Start and RunCommand can wait inside a dialog, so what the
 * user does there is queued beforehand through InDialog and Press, in the order in which the steps
 * are due.
 */
#include <filesystem>

#include "core/file/path_names.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/frame/placement_text.h"
#include "mailapp/shell/testing/application_fixture.h"
#include "mailapp/windows/boxes/open_trays.h"
#include "platform/dialogs/dialog.h"
#include "store/admin/admin_file.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"

namespace mailapp {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

// Counted on from the numbers given: the password field is 212, the paths button 213 and the mail
// path 222.
enum : unsigned { kNameField = 211, kPasswordField, kPathsButton, kServerPath = 221, kMailPath };

class AppTest : public ApplicationFixture {
 protected:
  // Keeps the fixture's own SetUp from running, so that a test can prepare files before its first
  // Start.
  void SetUp() override {}

  core::ProfileFile ProgramSettings() {
    return core::ProfileFile(store::GetMailSettingsPath(), core::ProfileFile::Access::kOpenForEachUse);
  }
  // A failed ASSERT_TRUE leaves only this helper: the failure is recorded, but the calling test
  // goes on. The files object is gone on return, before the test calls Start.
  void ChangeAdminFile(const std::function<bool(store::AdminFile&)>& change) {
    store::UserFiles files;
    ASSERT_TRUE(files.SignOnAlone(ProgramSettings()));
    ASSERT_TRUE(change(*files.installation().admin));
  }
  // What the user does in the dialog that is up then.
  static void InDialog(std::function<void(HWND)> action) {
    // The active window is looked up when the action runs, not when it is queued, because the
    // dialog does not exist yet at that time.
    testkit::WhenIdle([action] { action(GetActiveWindow()); });
  }
  static void Press(unsigned button) {
    // Posted, not sent, so the action returns before the dialog handles the button and perhaps
    // closes.
    InDialog([button](HWND dialog) { PostMessage(dialog, WM_COMMAND, button); });
  }
};

TEST_F(AppTest, FirstDeskHasTheMailBoxOpenAndTheRestAsIcons) {
  ASSERT_TRUE(Start());
  // Brackets mark an icon: the out tray is "[Out tray]" here, and "Out tray" once BringToFront has
  // opened it in a later test.
  const std::vector<std::string> first_desk{"mailbox", "[Mailroom view]", "[Address book]", "[Waste basket]",
                                            "[Out tray]"};
  EXPECT_EQ(WindowTitles(), first_desk);
  EXPECT_THAT(alerts, IsEmpty());

  // Also after a first session that never ended.
  const std::string unfinished = folder.Read("larkmoor/user001/LARKMOOR.INI");
  ASSERT_TRUE(Exit());
  // The text was read while the program still ran, so it replaces whatever Exit has stored since.
  folder.Write("larkmoor/user001/LARKMOOR.INI", unfinished);
  ASSERT_TRUE(Start());
  EXPECT_EQ(WindowTitles(), first_desk);
}

TEST_F(AppTest, APreparedNewsstandDoesNotHideTheFirstMailBox) {
  ASSERT_TRUE(Start() && Exit());
  folder.Write("larkmoor/user001/LARKMOOR.INI",
               "[TIPS]\r\nShowTips=NO\r\n[DESKNEWS newsstand]\r\nnewsgroup=rec.test\r\n");
  ASSERT_TRUE(Start());
  EXPECT_THAT(WindowTitles(), testing::Contains("newsstand"));
  EXPECT_EQ(WindowTitles().front(), "mailbox");
}

TEST_F(AppTest, DeskComesBackAsItWasLeft) {
  ASSERT_TRUE(Start());
  const RECT place{30, 20, 500, 320};
  OpenMailBox("Work")->frame()->MoveWindow(place);
  OpenMailroomView()->SetShown(ShownDirection::kOutgoing);
  // Closing does not end the mail box: its frame is still there for the next line, and its icon
  // place is checked after the restart.
  box().frame()->SendMessage(WM_CLOSE);
  box().frame()->RememberIconPlace({300, 40});
  OutTrayDoc()->BringToFront();
  Settle();
  const std::vector<std::string> before = WindowTitles();
  EXPECT_EQ(before.front(), "Out tray");

  ASSERT_TRUE(Restart());
  EXPECT_EQ(WindowTitles(), before);
  EXPECT_EQ(FindDocument("Work")->frame()->GetFramePlacement().rcNormalPosition, place);
  EXPECT_EQ(box().frame()->GetFramePlacement().ptMinPosition, (POINT{300, 40}));
  // Exactly one, so the direction came back for the mailroom view and did not spread to another
  // tray.
  EXPECT_EQ(std::ranges::count(GetApp().Documents<DocTray>(), ShownDirection::kOutgoing, &DocTray::shown), 1);
  EXPECT_EQ(GetApp().NextMailListName(), "MailList 3");

  OutTrayDoc()->frame()->MDIMaximize();
  ASSERT_TRUE(Restart());
  EXPECT_TRUE(OutTrayDoc()->frame()->IsZoomed());
}

TEST_F(AppTest, AMainWindowThatNoLongerFitsTheScreenBeginsAnew) {
  ASSERT_TRUE(Start());
  const RECT usual = GetApp().frame().GetWindowRect();
  ASSERT_TRUE(Exit());
  // Written between Exit and Start, so that the exit cannot store the real position over it. The
  // window would be 9000 wide.
  core::ProfileFile(UserSettingsPath()).SetString("MAIN", {}, "Position", FormatPosition({0, 0, 9000, 500}));
  ASSERT_TRUE(Start());
  EXPECT_EQ(GetApp().frame().GetWindowRect(), usual);
}

TEST_F(AppTest, OnlyANewMailBoxBeginsWithTheDesktopsLanguage) {
  constexpr LanguageId kGerman = 1031;
  const auto speak = [](const char* locale) { setenv("LC_ALL", locale, 1); };
  ASSERT_TRUE(Start());
  speak("de_DE.UTF-8");
  ASSERT_TRUE(Restart());
  // The box was made before the locale changed, so it keeps its language although the program now
  // starts in German.
  EXPECT_EQ(box().identity().spelling.language, kBritishEnglish);

  ASSERT_TRUE(Exit());
  // These settings name no mail box, so the next start makes a new one while the locale is still
  // German. The restart under C.UTF-8 then shows that German was stored with the box and is not
  // read from the locale again.
  folder.Write("larkmoor/user001/LARKMOOR.INI", "[TIPS]\r\nShowTips=NO\r\n");
  ASSERT_TRUE(Start());
  speak("C.UTF-8");
  ASSERT_TRUE(Restart());
  EXPECT_EQ(box().identity().spelling.language, kGerman);
}

TEST_F(AppTest, OddDeskEntriesAreReported) {
  core::ProfileFile(UserSettingsPath())
      .Parse("[TIPS]\nShowTips=NO\n[DESKSENT old]\nA=1\n[DESKSENT standard]\nA=1\n[DESKODDS x]\nA=1\n");
  ASSERT_TRUE(Start());
  // The unknown entry is reported first although its section stands last in the text.
  EXPECT_THAT(alerts, ElementsAre("Initialisation: Unknown desktop entry", HasSubstr("Only one 'out tray' allowed")));
  // Of the two out trays "standard" stays and "old" is removed, although "old" comes first. The
  // unknown DESKODDS section is reported but kept.
  EXPECT_THAT(GetApp().settings().SubKeys("DESKSENT"), ElementsAre("standard"));
  EXPECT_TRUE(GetApp().settings().FindSection("DESKODDS", "x"));
}

TEST_F(AppTest, AnIncompleteSiteEndsTheStart) {
  ChangeAdminFile([](store::AdminFile& admin) { return admin.WriteSettings("[MAILDOMAIN]\rAccept=example.com\r"); });
  EXPECT_FALSE(Start());
  // A single alert lists what is missing. Accept is set above, so the acceptance setting must not
  // be among it.
  EXPECT_THAT(alerts, ElementsAre(AllOf(HasSubstr("Incompletely configured system"), HasSubstr("Local domain name"),
                                        Not(HasSubstr("acceptance")), HasSubstr("Local timezone"),
                                        HasSubstr("have not been set up"))));
}

TEST_F(AppTest, AUserWithAPasswordIsAskedForIt) {
  ChangeAdminFile([](store::AdminFile& admin) {
    store::AdminEntry user;
    if (admin.ReadEntry(1, user) != store::Found::kFound) return false;
    user.signs_on_alone = false;
    return admin.WriteUser(user, "secret");
  });
  ProgramSettings().SetString("PATHS", {}, "Name2", "nobody");
  // One action for each try: the wrong password brings the alert and the dialog again, and the
  // second action then types the right one. The focus check holds for both, so the password field
  // has the focus after a failure, too.
  for (const char* password : {"wrong", "secret"})
    InDialog([password](HWND dialog) {
      EXPECT_EQ(GetFocus(), GetDlgItem(dialog, kPasswordField));
      inject::TypeText(password);
      inject::PressKey(VK_RETURN);
    });
  ASSERT_TRUE(Start());
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("Incorrect username or password")));
  EXPECT_EQ(ProgramSettings().GetString("PATHS", {}, "Name2"), "");
  // Searches the whole settings text, so the password may not turn up under any key.
  EXPECT_THAT(ProgramSettings().Format(), Not(HasSubstr("secret")));
}

TEST_F(AppTest, WithoutAnInstallationTheUserCanChooseOtherPaths) {
  const std::string moved = folder.Path("Moved");
  std::filesystem::rename(folder.Path("larkmoor"), moved);
  Press(IDCANCEL);
  EXPECT_FALSE(Start());
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("use the Duvariv program to create new files")));
  // A cancelled start must not create the missing folder again.
  EXPECT_FALSE(std::filesystem::exists(folder.Path("larkmoor")));

  // The steps in order: open the paths dialog, type the new admin path where the focus is, check
  // that the mail path has followed it, then confirm the paths and the sign-on. The actions refer
  // to the local path, which lives until Start has returned.
  Press(kPathsButton);
  InDialog([&](HWND) { inject::TypeText(moved); });
  InDialog([&](HWND dialog) { EXPECT_EQ(GetDlgItemText(dialog, kMailPath), moved + "/MAIL/"); });
  Press(IDOK);
  Press(IDOK);
  ASSERT_TRUE(Start());
  EXPECT_EQ(GetApp().installation().admin_path, moved + "/");
  // The admin path used before has moved to the second place of the remembered ones.
  EXPECT_EQ(ProgramSettings().GetString("PATHS", {}, "Adminpath2"), paths.admin);
}

TEST_F(AppTest, WhoeverStartsItFirstIsToldToStartTheOtherProgram) {
  std::filesystem::rename(folder.Path("larkmoor"), folder.Path("Moved"));
  std::filesystem::remove(store::GetMailSettingsPath());
  EXPECT_FALSE(Start());  // a sign-on dialog would never end
  EXPECT_THAT(alerts, ElementsAre(HasSubstr("start Duvariv first")));

  // With the second answer the start goes on to a dialog, which the queued Cancel ends.
  answers = {uikit::kAlertSecond};
  Press(IDCANCEL);
  EXPECT_FALSE(Start());
}

TEST_F(AppTest, TheCommandLineNamesUserAndPaths) {
  const std::string name = ProgramSettings().GetString("PATHS", {}, "Name1");
  // The remembered path leads nowhere, so the start can succeed only with the paths from the
  // command line.
  ProgramSettings().SetString("PATHS", {}, "Adminpath1", "/nowhere/");
  ASSERT_TRUE(Start({name + ",," + paths.admin + "," + paths.mail + "," + paths.news + ","}));
  EXPECT_THAT(alerts, IsEmpty());
}

// The last user needs no password, and it is not that user's mail which opens.
TEST_F(AppTest, WhoeverTheCommandLineNamesIsAskedForThePassword) {
  ChangeAdminFile([](store::AdminFile& admin) {
    store::AdminEntry ben;
    ben.number = 2;
    ben.name = "ben";
    ben.full_name = "Ben Example";
    return admin.WriteUser(ben, "secret");
  });
  InDialog([](HWND dialog) {
    EXPECT_EQ(GetDlgItemText(dialog, kNameField), "ben");
    EXPECT_EQ(GetFocus(), GetDlgItem(dialog, kPasswordField));
    inject::TypeText("secret");
    inject::PressKey(VK_RETURN);
  });
  // User 2 has never signed on, so the folder and the settings that turn the tips off are made by
  // hand.
  core::CreateDirectoryPath(paths.UserFolder(2));
  core::ProfileFile(paths.UserFolder(2) + "LARKMOOR.INI").SetBool("TIPS", {}, "ShowTips", false);
  ProgramSettings().SetString("PATHS", {}, "Adminpath1", "/nowhere/");
  ASSERT_TRUE(Start({"ben,," + paths.admin + "," + paths.mail + "," + paths.news + ","}));
  // 2 is the number given to ben above; the remembered user would have number 1.
  EXPECT_EQ(GetApp().seat(), 2);
}

TEST_F(AppTest, HelpOpensTheGuideAlsoFromADialog) {
  ASSERT_TRUE(Start());
  std::string title;
  // Four steps for two dialogs: F1 in the about box opens the guide, whose title is read before
  // Cancel closes it, and OK then closes the about box. RunCommand returns after that, so the
  // title is set when it is compared.
  InDialog([](HWND) { inject::PressKey(VK_F1); });
  InDialog([&](HWND guide) { title = GetWindowText(guide); });
  Press(IDCANCEL);
  Press(IDOK);
  RunCommand(ID_APP_ABOUT);
  EXPECT_EQ(title, "A Guide to Larkmoor");
}

}  // namespace
}  // namespace mailapp
