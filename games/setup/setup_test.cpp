/*
 * Works the setup hub through its buttons, boxes and messages, and checks what reaches the stored
 * settings, which message boxes appear and which dialogs stay open. All tests but the one for the
 * debug window open a hub with OpenHub(). Close() sees a save or cancel through to the hub's
 * report, while a save that is expected to stop is awaited with AwaitHub(). After boxes.Stop() a
 * test answers the message boxes itself.
 */
#include "games/setup/debug_dlg.h"
#include "games/setup/regional_setup_dlg.h"
#include "games/setup/testing/hub_test.h"
#include "games/setup/your_dets_dlg.h"
#include "outside/skin/testing/pictures.h"
#include "platform/window/input_clock.h"
#include "testkit/windows.h"

namespace games::testing_support {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Hub = HubTest;

TEST_F(Hub, SaveKeepsWhatCancelTakesBack) {
  OpenHub(CSetupDlg::kRegionalButton);
  Select(page(), CRegionalSetupDlg::kLanguageList, 0);
  // The selection put "NL" into the settings at once. CANCEL reads the stored ones back.
  EXPECT_EQ(Close(CSetupDlg::kCancelButton), 0);
  EXPECT_EQ(app.settings.language, "EN");
  EXPECT_THAT(boxes.Take(), IsEmpty());

  OpenHub(CSetupDlg::kRegionalButton);
  Select(page(), CRegionalSetupDlg::kLanguageList, 0);
  EXPECT_EQ(Close(), 0);
  EXPECT_EQ(Stored().language, "NL");
  // The client still speaks "EN", so saving "NL" brings the restart notice and nothing else.
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("re-started")));
  EXPECT_THAT(app.open_dialogs, IsEmpty());
  EXPECT_EQ(app.state.outstanding_calls, 0);
}

TEST_F(Hub, OpensAPageOnlyInItsState) {
  // Each of the three presses meets the wrong state: the details need a login, which comes only
  // afterwards, and the other two pages need the client offline. The connection page from the
  // start stays.
  OpenHub(CSetupDlg::kDetailsButton);
  app.state.SetState(CTSSTATE_STATE::kLoggedIn);
  Press(*hub, CSetupDlg::kParentalButton);
  Press(*hub, CSetupDlg::kServerButton);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("Your Details"), HasSubstr("Parental"), HasSubstr("Server Setup")));
  EXPECT_THAT(app.open_dialogs, ElementsAre(kIdSetupHub, kIdConnectionSetup));
}

TEST_F(Hub, APageThatCannotFinishStopsTheSaveAndComesBack) {
  LogIn("RED");  // This player has no name or address.
  OpenHub(CSetupDlg::kDetailsButton);
  Type(page(), CYourDetsDlg::kEmailBox, "red@example.com");
  Press(*hub, CSetupDlg::kRegionalButton);
  Select(page(), CRegionalSetupDlg::kLanguageList, 0);
  // The nickname and password pass, so the missing first name is the first fault. The details page
  // replaces the regional one, and "NL" stays unwritten.
  Press(*hub, CSetupDlg::kSaveButton);
  AwaitHub();
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("first name")));
  EXPECT_THAT(app.open_dialogs, ElementsAre(kIdSetupHub, kIdYourDetails));
  EXPECT_EQ(Stored().language, "EN");
}

TEST_F(Hub, WhoIsRefusedWhileTypingReadsWhyAndGoesOnInThatBox) {
  LogIn("RED");
  OpenHub(CSetupDlg::kDetailsButton);
  boxes.Stop();
  CTSEditBox& password = *page().Find<CTSEditBox>(CYourDetsDlg::kPasswordBox);
  password.SetFocus();
  HWND owner = 0;
  bool was_open_on = false;
  // The outer step types a line into the open box. The inner one runs once that has been handled,
  // notes whether the box is still there, and closes it by command.
  testkit::WhenIdle([&] {
    const HWND box = GetActiveWindow();
    owner = GetWindow(box, GW_OWNER);
    inject::TypeText("word1\n");
    testkit::WhenIdle([&, box] {
      was_open_on = IsWindow(box);
      ::SendMessage(box, WM_COMMAND, CMessageBoxDlg::kCloseButton);
    });
  });
  {
    const input::OneMoment moment;
    // Three characters are fewer than the five a password needs, so the save that the newline
    // starts is refused.
    inject::TypeText("abc\n");
    EXPECT_TRUE(Eventually([&] { return was_open_on; })) << "closed unread";
  }
  EXPECT_EQ(owner, hub->m_hWnd);
  EXPECT_TRUE(IsChild(password, GetFocus()));
  // The box selects its text when it gets the focus back, so "newer" replaces "abc" and appears in
  // capitals.
  inject::TypeText("newer");
  testkit::WaitUntilIdle();
  EXPECT_EQ(password.GetText(), "NEWER");
}

TEST_F(Hub, AQuestionLiesOverSetupAndNotOverAnotherPopup) {
  LogIn("RED");
  CTSDialog& other = *new CDebugDlg(&main_window);
  ASSERT_TRUE(other.Create());
  OpenHub(CSetupDlg::kDetailsButton);
  // With the nickname these are the boxes that must be filled, and "newer" is just long enough.
  // The changed password then brings up the question for its repetition.
  for (const unsigned id : {CYourDetsDlg::kPasswordBox, CYourDetsDlg::kFirstNameBox, CYourDetsDlg::kLastNameBox,
                            CYourDetsDlg::kAddress1Box, CYourDetsDlg::kPostcodeBox})
    Type(page(), id, "newer");
  boxes.Stop();
  HWND owner = 0;
  testkit::WhenIdle([&] {
    owner = GetWindow(GetActiveWindow(), GW_OWNER);
    ::SendMessage(GetActiveWindow(), WM_COMMAND, CMessageBoxDlg::kSecondButton);
  });
  // The handle is copied because Close() destroys the window.
  const HWND setup = *hub;
  Close();
  EXPECT_EQ(owner, setup);
}

TEST_F(Hub, WithNothingToConnectThroughItStartsOnTheGames) {
  app.settings.channels.clear();
  OpenHub(0, kIdModemSetup);
  EXPECT_EQ(page().dialog_id(), kIdGamesSetup);
  EXPECT_FALSE(hub->Find<CTSBitmapButton>(CSetupDlg::kModemButton)->GetEnabled());
}

TEST_F(Hub, TheDebugWindowDrainsTheLogAndHidesTheSecret) {
  app.settings.chap_secret = "sesame";
  app.event_log.EnableLogging(true);
  app.event_log.LogMessage(std::string(130, 'x'));
  app.event_log.LogMessage(7u);
  CTSDialog& debug = *new CDebugDlg(&main_window);
  ASSERT_TRUE(debug.Create());
  KeepPicture("debug", debug);
  // The 130 characters are split into 62, 62 and 6, and the rows after the first are indented by
  // two spaces.
  EXPECT_THAT(Rows(debug, CDebugDlg::kOutputList),
              ElementsAre(std::string(62, 'x'), "  " + std::string(62, 'x'), "  xxxxxx"));
  EXPECT_THAT(Rows(debug, CDebugDlg::kStateList), Contains("{c1}ChapPassword{c2}********"));

  const auto selected_after = [&](unsigned kind) {
    app.event_log.LogMessage(kind);
    debug.SendMessage(WM_TIMER, CDebugDlg::kRefreshTimer);
    return debug.Find<CTSListBox>(CDebugDlg::kMessagesList)->GetListIndex();
  };
  // The selection follows the newest row, 8, until the user picks another: after row 0 is
  // selected, 9 arrives without moving it.
  EXPECT_EQ(selected_after(8), 1);
  Select(debug, CDebugDlg::kMessagesList, 0);
  EXPECT_EQ(selected_after(9), 0);
  EXPECT_THAT(Rows(debug, CDebugDlg::kMessagesList), ElementsAre("7", "8", "9"));
}

}  // namespace
}  // namespace games::testing_support
