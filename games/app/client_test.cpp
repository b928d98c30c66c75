/*
 * These tests run the whole client against a test service and work it as a user would, by
 * pressing, typing and clicking in dialogs that are found by their ids. Settings are prepared with
 * Configure before Start; afterwards a test waits for the dialog that must come next and checks
 * the message boxes, the settings or what a second player finds at the service. Since much happens
 * through posted messages, results that may come late are awaited with Await or Eventually rather
 * than read at once.
 */
#include <gmock/gmock.h>

#include "games/app/testing/running_client.h"
#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "platform/lines/ras.h"
#include "platform/lines/testing/test_modem.h"
#include "platform/window/display_driver.h"
#include "testkit/time_zone.h"

namespace games::testing_support {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using Client = RunningClient;

// For the system's boxes, which start-up uses.
void AnswerNextBox(int button) {
  // Has to be called before the code that opens the box, because that call doesn't return until
  // the box is answered. The button is captured by value, as this function has long returned when
  // the answer is sent.
  testkit::WhenIdle([=] { SendMessage(GetActiveWindow(), WM_COMMAND, WPARAM(button)); });
}

// Without the maker's registry key the program finds no settings of its own, as on a new machine.
// The empty list of boxes at the end is the proof that nothing was asked.
TEST_F(Client, TheFirstStartAsksNothingAndQuitEndsTheProgram) {
  RegDeleteKey(HKEY_LOCAL_MACHINE, kMakerKey);
  Start();
  Await(kIdUserSetup);
  KeepPicture("user_selection", main_window());
  main_window().SendMessage(WM_COMMAND, CBackgroundDlg::kMaximiseButton);
  // The handle is kept because the check must be made on the old window after the program has
  // ended.
  const HWND window = main_window();
  PressQuit();
  Eventually([&] { return !IsWindow(window); });  // the end of the program ends this wait too
  // Checked again, because the wait above may have ended with the program and not with its
  // condition.
  EXPECT_FALSE(IsWindow(window));
  EXPECT_THAT(boxes.Take(), IsEmpty());
  EXPECT_EQ(ReadTessarilNumber("", "Window"), 0u);
}

TEST_F(Client, ASecondClientLeavesTheFirstOnesFilesAlone) {
  // The mutex plays the part of a first client that is already running.
  const HANDLE first = CreateMutex(false, "Tessaril Client");
  std::ofstream(UserFile("hpsw.cki")) << "cookie";
  AnswerNextBox(IDOK);
  EXPECT_FALSE(app.InitInstance());
  // Called although the start was refused, so that the check of the file covers the clean-up as
  // well.
  app.ExitInstance();
  EXPECT_TRUE(CFolder::FileExists(UserFile("hpsw.cki")));
  CloseHandle(first);
}

// The same damage is met twice. After a refusal the start fails and the missing value is still
// missing; after consent the start succeeds and the value is back.
TEST_F(Client, DamagedSettingsArePatchedOnlyWhenTheUserAgrees) {
  RegDeleteKey(HKEY_LOCAL_MACHINE, kProductKey + "\\Html");
  AnswerNextBox(IDNO);
  EXPECT_FALSE(app.InitInstance());
  app.ExitInstance();
  EXPECT_EQ(ReadTessarilRegistry("\\Html", "NEWS"), "");
  AnswerNextBox(IDYES);
  Start();
  EXPECT_EQ(ReadTessarilRegistry("\\Html", "NEWS"), "news");
}

// BOB is shown first because he is last_user. Each pass checks the name and then deletes that
// user, so the box must go from BOB to {C2} to AMY and end up empty. The stored {c2} is expected
// in capitals, with its braces intact.
TEST_F(Client, DeletingAUserSelectsTheNextOne) {
  Configure([](CTSRegistry& settings) {
    for (const char* name : {"AMY", "{c2}", "BOB"}) settings.AddUser(name, "");
    settings.last_user = "BOB";
  });
  Start();
  const CTSEditBox& name = Find<CTSEditBox>(kIdUserSetup, CUserSetupDlg::kNameBox);
  for (const char* selected : {"BOB", "{C2}", "AMY"}) {
    EXPECT_EQ(name.GetText(), selected);
    Press(kIdUserSetup, CUserSetupDlg::kDeleteUser);
  }
  EXPECT_EQ(name.GetText(), "");
  // With no user left there is nobody to go online as, so the way to the channels must be closed.
  EXPECT_FALSE(Await(kIdUserSetup).Find<CTSButton>(CUserSetupDlg::kChannels)->GetEnabled());
}

// The attempts add up like this: the remembered OLD is the first and brings the invalid password,
// the unknown nickname is the second, and the next press is the third, which ends the login. If
// the remembered password didn't count, the last message would come one press later.
TEST_F(Client, AWrongRememberedPasswordCountsAsTheFirstOfThreeAttempts) {
  // The temporary object is gone after this statement; what the test needs is the nickname that it
  // leaves registered.
  TestPlayer(service.port(), "RED");
  Configure([](CTSRegistry& settings) { settings.AddUser("RED", "OLD"); });
  Start({"/u", "red"});
  // A single channel is shown by the middle picture of the upper line, which has index 1.
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("Your password is invalid.")));
  Type(kIdLogin, CLoginDlg::kNameBox, "nobody");
  Type(kIdLogin, CLoginDlg::kPasswordBox, "guess");
  for (const char* message : {"has not been registered", "Maximum number of login attempts"}) {
    Press(kIdLogin, CLoginDlg::kUse);
    EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr(message)));
  }
  Await(kIdChannelSetup);
  EXPECT_FALSE(app.state.IsOnline());
}

TEST_F(Client, TheLoginMayBeClosedWhileItsMessageBoxIsOpen) {
  TestPlayer(service.port(), "RED");
  Start({"/u", "RED", "/c", "Tessaril Games"});
  Type(kIdLogin, CLoginDlg::kPasswordBox, "guess");
  Press(kIdLogin, CLoginDlg::kUse);
  // Posted, so this call returns at once and the quit is delivered by whichever message loop is
  // running by then.
  main_window().PostMessage(kQuitMessage, kIdLogin, CLoginDlg::kGivenUp);
  Await(kIdChannelSetup);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("Your password is invalid.")));
}

TEST_F(Client, APasswordIsRememberedOnRequestAndRefusingTheTermsDisconnects) {
  TestPlayer(service.port(), "RED");
  Start({"/u", "RED", "/c", "Tessaril Games"});
  Type(kIdLogin, CLoginDlg::kPasswordBox, "guess");
  Press(kIdLogin, CLoginDlg::kUse);
  AwaitMessages();
  // The next try must not be typed into the nickname, where it could be read.
  const HWND password = Find<CTSEditBox>(kIdLogin, CLoginDlg::kPasswordBox);
  // The focus is looked for below the edit box, as the window that holds it is a child of the box.
  EXPECT_TRUE(Eventually([=] { return IsChild(password, GetFocus()); }));
  Type(kIdLogin, CLoginDlg::kPasswordBox, "secret");
  Find<CTSRadio>(kIdLogin, CLoginDlg::kRemember).SetValue(true);
  Press(kIdLogin, CLoginDlg::kUse);
  Press(kIdTerms, CNewsDlg::kRefuseButton);
  // No login is filled in this time. Reaching the terms again shows that the password was
  // remembered, although the terms were refused after it was accepted.
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  Press(kIdTerms, CNewsDlg::kCloseButton);
  Press(kIdNews, CNewsDlg::kCloseButton);
  Await(kIdNoticeBoard);
  EXPECT_TRUE(app.state.user_forums);
  EXPECT_TRUE(app.settings.games.GetGame("SAMPLE")->supported);
  EXPECT_THAT(boxes.Take(), IsEmpty());
}

// The service falls silent after the lobby is reached, so the refresh is the request that gets no
// answer. Closing must break off that wait and lead to the channels without a message.
TEST_F(Client, ClosingTheWindowEndsTheWaitForASilentService) {
  StartInLobby("RED");
  Find<skin::Control>(kIdNoticeBoard, CNoticeBoardDlg::kRefresh);
  service.Silence();
  Press(kIdNoticeBoard, CNoticeBoardDlg::kRefresh);
  input::CloseAsked(main_window());
  Await(kIdChannelSetup);
  EXPECT_THAT(boxes.Take(), IsEmpty());
}

TEST_F(Client, AQuitThatArrivesWhileConnectingIsPassedOver) {
  Start({"/u", "RED"});
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  // Sent without a dialog's id or a result. The connection must carry on regardless and reach the
  // login.
  main_window().PostMessage(kQuitMessage);
  Await(kIdLogin);
}

TEST_F(Client, LosingTheServiceAtTheLoginLeadsToTheChannels) {
  TestPlayer(service.port(), "RED");
  Start({"/u", "RED", "/c", "Tessaril Games"});
  Type(kIdLogin, CLoginDlg::kPasswordBox, "secret");
  // Killed just before the press, so that the login request is what meets the lost line. One
  // message is expected, not one for each layer that notices.
  service.Kill();
  Press(kIdLogin, CLoginDlg::kUse);
  Await(kIdChannelSetup);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("has been lost")));
}

TEST_F(Client, ASerialConnectionIsDialledUnlessTheModemHasChanged) {
  // The modem expects the service's port as its password. The same text is the connection's port,
  // which the command $P has to supply at the second prompt; prompts and commands go together by
  // position.
  const testkit::TestModem modem({.user = "guest", .password = service.port_text(), .port = service.port()});
  Configure([&](CTSRegistry& settings) {
    ASSERT_TRUE(settings.modem.Load(0, "", CTSLineDevice::Lookup::kByIndex));
    settings.modem.dial_prefix = "9,";
    settings.protocol = kSerialProtocol;
    settings.connections = {{.name = "Line",
                             .billing = settings.billing,
                             .protocol = settings.protocol,
                             .port = service.port_text(),
                             .dialer = "5550100",
                             .prompts = {"login: ", "Password: "},
                             .commands = {"guest", "$P"}}};
  });
  StartInLobby("RED");
  // The prefix "9," and the number 5550100 are dialled as one string.
  EXPECT_THAT(modem.Log(), HasSubstr("ATDT9,5550100"));
  EXPECT_GT(app.state.connect_speed, 0u);
  PressQuit();
  Await(kIdChannelSetup);
  // Awaited, since the modem may hang up a little after the channels are shown.
  EXPECT_TRUE(modem.AwaitLog("on hook"));

  // The port now differs from that of the modem that was loaded, so the next attempt must be
  // refused with a message and return to the channels.
  app.settings.modem.port_name = "COM4";
  Press(kIdChannelSetup, CChannelSetup::kFirstPicture + 1);
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("modem configuration has changed")));
  Await(kIdChannelSetup);
}

TEST_F(Client, ADialUpEntrysNumberFollowsThePrefixForAnOutsideLine) {
  const testkit::TestModem modem({.link = true});
  ASSERT_EQ(RasSetEntryPropertiesA("Games", {.szLocalPhoneNumber = "5550100", .szDeviceName = "Test Modem"}),
            ERROR_SUCCESS);
  // Names the dial-up entry created just above, and has to be in place before the client starts.
  ASSERT_TRUE(WriteTessarilRegistry("", "Dialer", "Games", REG_SZ));
  Configure([](CTSRegistry& settings) { settings.modem.dial_prefix = "9"; });
  StartInLobby("RED");
  // The line break is part of the expected text, so that extra digits after the number would fail
  // the test.
  EXPECT_THAT(modem.Log(), HasSubstr("ATDT95550100\n"));
}

// One channel is there at first and six are added, but the one for card holders is left out. The
// remaining six are one more than the pictures can show, so the list appears. Its rows are the
// first channel, Two, Three and then Four, which makes Four row 3.
TEST_F(Client, ManyChannelsAreListedAndAChannelIsDescribedFirstOnRequest) {
  Start();
  app.settings.channel_info = 1;
  // A copy, because push_back may move the channels and leave a reference dangling.
  CTSChannel channel = app.settings.channels.at(0);
  for (const char* name : {"Two", "Three", "For card holders", "Four", "Five", "Six"}) {
    channel.name = name;
    // "For" matches "For card holders" but not "Four", whose third letter differs.
    channel.billing = channel.name.starts_with("For") ? kBillingCard : kAny;
    app.settings.channels.push_back(channel);
  }
  Type(kIdUserSetup, CUserSetupDlg::kNameBox, "red");
  Press(kIdUserSetup, CUserSetupDlg::kChannels);
  ClickRow(kIdChannelSetup, CChannelSetup::kChannelList, 3);
  EXPECT_EQ(app.settings.channel, "Four");
  Press(kIdChannelSetup, CChannelSetup::kConnectButton);
  // Closing the description must leave the user at the channels; accepting it, two steps on, is
  // what connects.
  Press(kIdChannelInfo, CChannelInfoDlg::kCloseButton);
  Press(kIdChannelSetup, CChannelSetup::kConnectButton);
  Press(kIdChannelInfo, CChannelInfoDlg::kAcceptButton);
  Await(kIdLogin);
}

// A base of its own, so that its zone is set before RunningClient is constructed. In this notation
// the sign is reversed: ABC-5 is five hours ahead of UTC.
struct ServiceElsewhere {
  const testkit::TimeZone service_zone{"ABC-5"};
};
// Members are constructed after the bases, so the player's zone takes over once RunningClient
// exists. XYZ+8 is eight hours behind UTC, thirteen behind the service.
struct PlayerElsewhere : ServiceElsewhere, RunningClient {
  const testkit::TimeZone player_zone{"XYZ+8"};
};

TEST_F(PlayerElsewhere, ProposesAGameForTheirOwnTime) {
  constexpr std::time_t kHalfAnHour = 30 * 60;
  StartInLobby("RED");
  Press(kIdNoticeBoard, CNoticeBoardDlg::kCreate);
  const std::time_t wanted = std::time(nullptr) + kHalfAnHour;
  std::tm here{}, utc{};
  localtime_r(&wanted, &here);
  gmtime_r(&wanted, &utc);
  // The day, month, hour and minute boxes must have consecutive ids in this order. tm_mon counts
  // from 0, hence the 1 added.
  for (int box = ProposalForm::kFirstNumber;
       const int number : {here.tm_mday, here.tm_mon + 1, here.tm_hour, here.tm_min})
    Type(kIdNewProposal, unsigned(box++), std::to_string(number));
  Find<CTSRadio>(kIdNewProposal, CNewProposalDlg::kAt).SetValue(true);
  Press(kIdNewProposal, ProposalForm::kAccept);

  const auto text = [](const char* form, const std::tm& time) {
    char buffer[32];
    return std::string(buffer, std::strftime(buffer, sizeof buffer, form, &time));
  };
  Await(kIdDiary);
  EXPECT_TRUE(Eventually([&] { return Shows(kIdDiary, CNoticeBoardDlg::kProposalList, text("%H:%M %d/%m", here)); }));
  TestPlayer blue(service.port(), "BLUE");
  // Asked for before the list is fetched, whose times are then compared with UTC.
  blue.Find(SysVarRecord{.name = "UTC_DATES"});
  const std::string sent = blue.List<ProposalRecord>(browser::kProposal).at(0).time.Text();
  // Takes the minutes at positions 3 and 4 and the date from position 7 on, and leaves the hour
  // out. For 14:05 UTC on 3 September both sides read "05 03/09".
  EXPECT_EQ(sent.substr(3, 2) + sent.substr(7), text("%M %d/%m", utc));
  Press(kIdDiary, CNoticeBoardDlg::kNoticeBoard);
  Await(kIdNoticeBoard);
}

TEST_F(Client, ANewLoginCanBeDisturbed) {
  StartInLobby("RED");
  Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar).GetTool(CTSToolbar::kPager).DoClick();
  CTSRadio& quiet = Find<CTSRadio>(kIdPager, cPagerDlg::kDontDisturb);
  quiet.DoClick();
  // Without this wait the last check could pass merely because the choice had never taken effect.
  ASSERT_TRUE(Eventually([&] { return quiet.GetValue(); }));
  service.Kill();
  Await(kIdChannelSetup);
  EXPECT_FALSE(quiet.GetValue());
}

// The service sends three packets ahead, and hangs up unless they are acknowledged in time.
TEST_F(Client, TheLineIsServedWhileNoLobbyWindowPolls) {
  // More than the three packets that may be sent ahead, so the service can't deliver them all
  // unless the client acknowledges some while the terms are open.
  constexpr int kPages = 8;
  TestPlayer blue(service.port(), "BLUE");
  TestPlayer(service.port(), "RED");
  Configure([](CTSRegistry& settings) { settings.AddUser("RED", TestPlayer::kPassword); });
  Start({"/u", "RED", "/c", "Tessaril Games", "/nn"});
  Await(kIdTerms);
  for (int number = 1; number <= kPages; number++) {
    ServerMessage page(ServerCode::PmessageEx);
    page.u.msgEx = {"BLUE", "RED", pager_letter::kNickname, "Page " + std::to_string(number)};
    blue.Send(page);
    // Waits for the answer to one page before the next is sent.
    blue.Await(ServerCode::Rresultstr);
  }
  // The pages must be stored while the terms are still shown; once these are closed, the pager has
  // to receive every one of them.
  ASSERT_TRUE(Eventually([&] { return std::ranges::count(app.api->StoredKinds(), mtype::kPager) == kPages; }));
  Press(kIdTerms, CNewsDlg::kCloseButton);
  EXPECT_TRUE(Eventually([] { return Shown(kIdPager, cPagerDlg::kConversation).size() == kPages; }));
  EXPECT_THAT(boxes.Take(), IsEmpty());
}

// A window that lay buried under another one would keep the toolbar disabled.
TEST_F(Client, NeitherTheClubsNorAPageGetBuried) {
  // The first half opens the clubs and then a help page over them. Closing the page must lead to
  // the notice board, with the toolbar in use again.
  StartInLobby("RED");
  CTSToolbar& toolbar = Find<CTSToolbar>(kIdNone, CBackgroundDlg::kToolbar);
  toolbar.GetTool(CTSToolbar::kClubs).DoClick();
  Await(kIdClubs);
  Press(kIdNone, CBackgroundDlg::kHelpButton);
  Press(kIdHelp, CNewsDlg::kCloseButton);
  Await(kIdNoticeBoard);
  EXPECT_TRUE(toolbar.GetEnabled());

  TestPlayer blue(service.port(), "BLUE");
  const int proposal = blue.Create(ProposalRecord{.game = "SAMPLE", .places = 2, .time = "NOW"}).id;
  blue.Send(ServerCode::Plockin, proposal);
  blue.Await(ServerCode::Rlockin);
  Press(kIdNoticeBoard, CNoticeBoardDlg::kRefresh);
  ASSERT_TRUE(Eventually([] { return Shows(kIdNoticeBoard, CNoticeBoardDlg::kProposalList, "BLUE"); }));
  ClickRow(kIdNoticeBoard, CNoticeBoardDlg::kProposalList, 0);
  // Kept as a handle, because the dialog is to be destroyed while the test still asks about it.
  const HWND locker_room = Await(kIdLockerRoom);
  Press(kIdLockerRoom, CLockerRoomDlg::kGameFaq);
  const CTSDialog& page = Await(kIdHelp);
  // The challenger withdraws while a help page covers the locker room. The locker room must go,
  // the page must stay in front with no other dialog showing, and closing the page must lead back
  // to the board.
  blue.Send(ServerCode::Pcancel, proposal);
  ASSERT_TRUE(Eventually([&] { return !IsWindow(locker_room); }));
  EXPECT_FALSE(IsWindowVisible(app.current_dialog));
  page.SendMessage(WM_COMMAND, CNewsDlg::kCloseButton);
  Await(kIdNoticeBoard);
  EXPECT_TRUE(toolbar.GetEnabled());
}

TEST_F(Client, AUsedUpQuotaRefusesTheConnection) {
  // The last field is the present time, so the minutes in the record belong to today and the
  // connection is refused.
  Configure([](CTSRegistry& settings) { settings.parental = {"MUM", 0, 0, 10, 0, 10, 10, DWORD(GetSystemSeconds())}; });
  Start({"/u", "RED", "/c", "Tessaril Games"});
  EXPECT_THAT(AwaitMessages(), ElementsAre(HasSubstr("daily allocated quota")));
  Await(kIdChannelSetup);
}

TEST_F(Client, YesterdaysMinutesDoNotCountAgainstToday) {
  constexpr int kTwoDays = 2 * 24 * 60 * 60;
  Configure([](CTSRegistry& settings) {
    // The same record as in the test above but for the time, which lies 172,800 seconds back. The
    // date therefore differs at whatever hour the test runs.
    settings.parental = {"MUM", 0, 0, 10, 0, 10, 10, DWORD(GetSystemSeconds() - kTwoDays)};
  });
  StartInLobby("RED");
  // Nine rather than ten, as some of the first minute may have passed by now.
  EXPECT_GE(Find<CTSConnectionStatus>(kIdNone, CBackgroundDlg::kStatusControl).GetMinutesLeft(), 9);
}

TEST_F(Client, ACardCustomerIsOfferedACallBackOnLeaving) {
  StartInLobby("RED");
  // Set after the login, together with a call-back number, so that quitting brings up the offer
  // instead of the channels.
  app.settings.chap_secret = "card";
  app.player.callback_number = "0123456";
  PressQuit();
  Press(kIdCallBack, CCallBackDlg::kCancelButton);
  // Cancelling the offer also cancels the leaving, so a second quit is needed to see it again.
  PressQuit();
  Find<CTSRadio>(kIdCallBack, CCallBackDlg::kCallMe).SetValue(true);
  Type(kIdCallBack, CCallBackDlg::kHoursBox, "24");
  // 24 hours and 1 minute make 1,441 minutes, one above the limit. With 0 minutes the same entry
  // is accepted.
  Type(kIdCallBack, CCallBackDlg::kMinutesBox, "1");
  Type(kIdCallBack, CCallBackDlg::kNumberBox, "0999999");
  KeepPicture("call_back", Await(kIdCallBack));
  Press(kIdCallBack, CCallBackDlg::kAccept);
  EXPECT_THAT(boxes.Take(), ElementsAre(HasSubstr("less than 24 hours")));
  Type(kIdCallBack, CCallBackDlg::kMinutesBox, "0");
  Press(kIdCallBack, CCallBackDlg::kAccept);
  Await(kIdChannelSetup);
  EXPECT_THAT(boxes.Take(), IsEmpty());
  const PlayerRecord key{.nickname = "RED", .password = TestPlayer::kPassword};
  // Looked up by another connection, which shows that the new number has reached the service and
  // not just the client's own copy.
  EXPECT_EQ(TestPlayer(service.port(), "RED").Find(key).callbacknumber.View(), "0999999");
}

// The offer can't be carried out without a line, so it must give way to the channels by itself.
TEST_F(Client, TheCallBackIsNoLongerOfferedOnceTheLineIsLost) {
  StartInLobby("RED");
  app.settings.chap_secret = "card";
  app.player.callback_number = "0123456";
  PressQuit();
  Await(kIdCallBack);
  service.Kill();
  Await(kIdChannelSetup);
}

}  // namespace
}  // namespace games::testing_support
