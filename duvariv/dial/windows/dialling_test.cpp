// The online state and the dial dialog over a modem that the test plays.
#include <filesystem>

#include "core/app/tick_timer.h"
#include "core/file/banner.h"
#include "duvariv/dial/connections/testing/fake_dialler.h"
#include "duvariv/dial/windows/connection_commands.h"
#include "duvariv/dial/windows/line_watch.h"
#include "duvariv/messages.h"
#include "duvariv/net/session/session_task.h"
#include "duvariv/net/session/socket_session.h"
#include "duvariv/shell/documents/connection_doc.h"
#include "duvariv/shell/testing/program_fixture.h"

namespace duvariv {
namespace {

using testing::HasSubstr;

// A command that opens a modal dialog returns only once the dialog has ended. So the tests queue
// what is to happen inside it with WhenIdle, before they run the command. Several queued steps are
// used up in the order in which they were queued, as one dialog follows another.
class DiallingTest : public ProgramFixture {
 protected:
  void SetUp() override {
    Configure([this](Configuration& configuration) {
      // After DIAL the script waits for "hi", so a test decides through the fake line's greetings,
      // or later through its waiting text, whether and when a call gets through.
      folder.Write("config/larkmoor/MODEM.ACC", "IDENT Modem\nTAG ANY\nDIAL\nWAIT 600 \"hi\"\nPROTOCOL PPP\n");
      ASSERT_TRUE(
          (ConnectionEntry{.name = "Modem", .access_script = "MODEM.ACC", .is_direct = false}.Save(configuration)));
    });
    ASSERT_TRUE(Start());
    // The fixture owns the fake, and the configuration only gets a pointer to it. It is put in
    // after Start and before any test dials.
    GetConfiguration().dialler = &dialler.emplace(GetCallLog());
  }
  void TearDown() override { Exit(); }

  // Posts rather than sends, so the queued step that calls this can return before the dialog acts
  // on it. A high word of zero in the WPARAM is BN_CLICKED, so the control id alone stands for a
  // click.
  static void Post(unsigned control) { PostMessage(GetActiveWindow(), WM_COMMAND, control); }

  std::optional<FakeDialler> dialler;
};

TEST_F(DiallingTest, ADroppedLineIsRedialledIfTheUserWishes) {
  FakeLine& line = dialler->line;
  // One greeting for each call: the first connection and the redial.
  line.greetings = {"hi", "hi"};
  EXPECT_TRUE(GetOnlineState().OnConnectRequest("Modem"));
  ASSERT_TRUE(GetOnlineState().IsOnline() && line.is_up);

  // The first question comes after one call and is answered with yes. The second comes after two
  // calls, and the no ends the redialling, so the state goes offline for good.
  SetAlertAnswerer([&](const AlertRequest& request, const AlertBoxSettings&) {
    alerts += request.PlainText();
    EXPECT_TRUE(DashboardShows("Connection", "Offline"));
    return line.calls == 1 ? IDYES : IDNO;
  });
  line.is_up = false;
  // The call counter already rises while the dialog is still dialling, so the test also waits for
  // the transition to end before it looks at the state.
  ASSERT_TRUE(Eventually([&] { return line.calls == 2 && !GetOnlineState().IsInTransition(); }));
  EXPECT_TRUE(GetOnlineState().IsOnline());
  EXPECT_TRUE(DashboardShows("Mail in", "3 fetched"));
  line.is_up = false;
  EXPECT_TRUE(Eventually([] { return !GetOnlineState().IsOnline(); }));
  EXPECT_THAT(alerts, HasSubstr("Do you wish to redial?"));
}

TEST_F(DiallingTest, TheLineIsHungUpAfterTheConnectionsHaveEnded) {
  dialler->line.greetings = {"hi"};
  ASSERT_TRUE(GetOnlineState().OnConnectRequest("Modem"));
  ASSERT_TRUE(DashboardShows("Mail in", "3 fetched"));
  // An open socket makes GoOffline wait in AwaitConnections before it opens the dialog that hangs
  // up. UDP needs no server at the other end for that.
  SocketSession last({.host = "127.0.0.1", .service = "9", .kind = SocketTarget::Kind::kUdp}, {});
  last.Open();
  testkit::WhenIdle([&] {
    constexpr DWORD kLongerThanAHangUp = 300;
    // The line has to stay up for the whole 300 ms in which the socket is open. Closing the socket
    // then ends the wait long before its limit of 10 seconds.
    EXPECT_TRUE(Eventually([&, start = GetTickCount()] { return GetTickCount() - start > kLongerThanAHangUp; }));
    EXPECT_TRUE(dialler->line.is_up);
    last.Close();
  });
  RunCommand(command::kToggleOnline);
  EXPECT_FALSE(GetOnlineState().IsOnline() || dialler->line.is_up);
}

TEST_F(DiallingTest, TheQuestionWhetherToDisconnectKeepsNoIdleLineUp) {
  // Counts as an active Telnet session, which is one of the kinds of tool that MayCloseTools asks
  // about.
  struct Session : ConnectionDoc {
    Tool tool() const override { return Tool::kTelnet; }
    bool IsActive() const override { return true; }
  };
  dialler->line.greetings = {"hi"};
  ASSERT_TRUE(GetOnlineState().OnConnectRequest("Modem"));
  // IdleSecondsLeft is 0 until the watch has read the line's counters at its first tick, so this
  // has to wait.
  ASSERT_TRUE(Eventually([] { return GetOnlineState().IdleSecondsLeft() > 0; }));
  new Session;
  answers = {IDNO};
  RunCommand(ID_APP_EXIT);
  EXPECT_THAT(alerts, HasSubstr("Are you sure that you wish to disconnect?"));
  EXPECT_TRUE(GetOnlineState().IsOnline());
  // GoOffline would have set the idle limit to 0. Time left on the clock shows that a declined
  // question leaves the watch running.
  EXPECT_GT(GetOnlineState().IdleSecondsLeft(), 0u);

  // Here the answer to the idle prompt arrives while the question is still open. Disconnect holds
  // no lock while it asks, so the line can be hung up from inside the question. The no that
  // follows then only keeps the program open.
  SetAlertAnswerer([](const AlertRequest&, const AlertBoxSettings&) {
    GetMainFrame()->SendMessage(msg::kIdleAnswer, true);  // nobody is there
    return IDNO;
  });
  RunCommand(ID_APP_EXIT);
  EXPECT_FALSE(GetOnlineState().IsOnline() || dialler->line.is_up);
  EXPECT_TRUE(GetMainFrame()) << "The user would rather keep the program.";
}

// Over the dial dialog, a box would keep the program from its work and from its watch over the line.
TEST_F(DiallingTest, WhatGoesWrongWhileItDialsIsToldOnceItWorks) {
  SetAlertAnswerer([&](const AlertRequest& request, const AlertBoxSettings&) {
    EXPECT_FALSE(GetOnlineState().IsInTransition()) << request.PlainText();
    alerts += request.PlainText() + "\n";
    return IDOK;
  });
  std::filesystem::create_directory(folder.Path("config/larkmoor/duvariv.INI.new"));  // the settings can't be saved
  testkit::WhenIdle([&] {
    ASSERT_TRUE(GetOnlineState().IsDialling());
    GetConfiguration().settings().SetBool("PATHS", "", "Changed", true);
    constexpr DWORD kLongerThanAnyPeriod = 60'000;
    // Keeps the first kSize bytes, the banner, and replaces all the rest with 20,000 bytes of x,
    // so that the file is still recognised by its start but its content can't be read.
    const std::string users = folder.Read("larkmoor/LARKMOOR.USR").substr(0, FileBanner::kSize);
    folder.Write("larkmoor/LARKMOOR.USR", users + std::string(20'000, 'x'));
    // Pretends that a minute has passed, so periodic work falls due while the dialog is still
    // dialling.
    RunTickTimers(GetTickCount() + kLongerThanAnyPeriod);
    // Only now does the script get what it waits for. Both failures have happened by then, and
    // neither may show an alert before the transition is over.
    dialler->line.waiting = "hi";
  });
  ASSERT_TRUE(GetOnlineState().OnConnectRequest("Modem"));
  // The alerts may come in either order and at different times, so the test waits until both file
  // names have been seen.
  EXPECT_TRUE(Eventually([&] {
    return alerts.find("LARKMOOR.USR") != alerts.npos && alerts.find("duvariv.INI.new") != alerts.npos;
  })) << alerts;
}

TEST_F(DiallingTest, CancellingMidScriptHangsUpBeforeTheDialogGoes) {
  // The line has no greeting here, so the script stays in its WAIT until the dialog is cancelled.
  SetCurrentConnectionName(GetConfiguration(), "Modem");
  Press(VK_RETURN);
  testkit::WhenIdle([this] {
    EXPECT_TRUE(dialler->line.is_up);
    // While a dial dialog is open, OnConnectRequest returns false, whether or not the dialog takes
    // the request over.
    EXPECT_FALSE(GetOnlineState().OnConnectRequest("Any provider"));
    Post(IDCANCEL);
  });
  RunCommand(command::kToggleOnline);
  EXPECT_FALSE(GetOnlineState().IsOnline() || dialler->line.is_up || GetCallLog().CurrentCall());
}

// Nobody may have been there to close it.
TEST_F(DiallingTest, ADialogLeftByAFailedCallDoesNotKeepTheNextStartFromDialling) {
  GetConfiguration().settings().SetBool("MAIN", "", "OnlineAtStart", true);
  // The first call fails on BUSY and the dialog stays open. The second greeting is for the call
  // that the focus message sets off.
  dialler->line.greetings = {"BUSY", "hi"};
  testkit::WhenIdle([this] {
    EXPECT_TRUE(Eventually([] { return GetOnlineState().HasGivenUp(); }));
    // Arrives while OnConnectRequest is still inside the dialog and holds the transition guard. An
    // automatic toggle can't begin a new transition then, but passes an empty request to a dialog
    // that has given up.
    GetMainFrame()->SendMessage(RegisterWindowMessage(kFocusMessage));
  });
  GetOnlineState().OnConnectRequest("Modem");
  EXPECT_TRUE(GetOnlineState().IsOnline());
}

TEST_F(DiallingTest, ARequestDuringTheCountdownDialsAtOnce) {
  GetConfiguration().settings().SetBool("VIDEDIDUVU", "", "Delay", true);
  // The delay is so long that the test can't pass by waiting for its end. It also keeps the status
  // text at "99" followed by two more digits, however many seconds have gone by.
  GetConfiguration().settings().SetNumber("VIDEDIDUVU", "", "DialDelay", 9999);
  dialler->line.greetings = {"hi"};
  testkit::WhenIdle([] {
    EXPECT_THAT(GetDlgItemText(GetActiveWindow(), DialDialog::kStatusLine), HasSubstr("Ready to dial in 99"));
    // The dialog takes this request over, and the request guard then stays locked until the dialog
    // ends. That is why the next one is turned away.
    GetOnlineState().OnConnectRequest("Modem");
    GetOnlineState().OnConnectRequest("Any provider");  // is refused
  });
  RunCommand(command::kToggleOnline);
  EXPECT_TRUE(dialler->line.is_up);
  RunCommand(command::kToggleOnline);
  EXPECT_FALSE(GetOnlineState().IsOnline() || dialler->line.is_up);
}

TEST_F(DiallingTest, AConnectionWhoseModemIsGoneDoesNotBecomeADirectOne) {
  // The entry names a modem that the dialler doesn't list. With no modem at all, the first place
  // in the combo box is the direct connection, and saving that choice would lose the telephone
  // entry.
  dialler->entries["Modem"] = {.modem = "Gone", .number = "123"};
  dialler->device.name.clear();
  testkit::WhenIdle([] {
    Post(IDOK);  // offers to install the modem
    Post(IDOK);
  });
  EXPECT_TRUE(EditConnection(GetMainWindow(), "Modem"));
  ConnectionEntry connection;
  connection.Load(GetConfiguration(), "Modem");
  EXPECT_FALSE(connection.is_direct);
  EXPECT_EQ(dialler->entries["Modem"].modem, "Gone");
}

TEST_F(DiallingTest, AnotherProviderComesWithItsOwnNumberAndGoesWithCancel) {
  constexpr unsigned kChangeProvider = 1307, kNumber = 1309, kProviders = 1611;
  // Unescaped, the line reads POP "Leeds\"0113", a point of presence called Leeds with the number
  // 0113.
  folder.Write("config/larkmoor/OTHER.ACC", "IDENT Other\nTAG OTHER\nPOP \"Leeds\\\"0113\"\nDIAL\nPROTOCOL PPP\n");
  GetConfiguration().settings().SetBool("ACCESS", "OTHER", "Completed", true);
  dialler->entries["Modem"] = {.modem = "Test modem", .number = "123"};
  // Three steps for nested dialogs: open the choice of provider from the editor, choose there, and
  // then look at the editor again.
  testkit::WhenIdle([] { Post(kChangeProvider); });
  testkit::WhenIdle([] {
    SendMessage(GetDlgItem(GetActiveWindow(), kProviders), CB_SELECTSTRING, WPARAM(-1), LPARAM("Other"));
    Post(IDOK);
  });
  testkit::WhenIdle([] {
    // The old number 123 belonged to the former script. ChangeScript clears it and takes the
    // number of the first point of presence.
    EXPECT_EQ(GetDlgItemText(GetActiveWindow(), kNumber), "0113");
    Post(IDCANCEL);
  });
  EXPECT_FALSE(EditConnection(GetMainWindow(), "Modem"));
  EXPECT_EQ(GetConfiguration().account.provider, kAnyProvider);
}

TEST_F(DiallingTest, TheProviderOfTheSelectedConnectionCountsAtOnce) {
  constexpr unsigned kConnections = 2721;
  folder.Write("config/larkmoor/OTHER.ACC", "IDENT Other\nTAG OTHER\nDIAL\nPROTOCOL PPP\n");
  ASSERT_TRUE((ConnectionEntry{.name = "Other line", .access_script = "OTHER.ACC"}.Save(GetConfiguration())));
  testkit::WhenIdle([] {
    const HWND list = GetDlgItem(GetActiveWindow(), kConnections);
    SendMessage(list, LB_SELECTSTRING, WPARAM(-1), LPARAM("Other line"));
    // Selecting by message sends no notification, so the test sends the one that a user's click
    // would cause. The low word is the control and the high word the event.
    SendMessage(GetActiveWindow(), WM_COMMAND, MAKELPARAM(kConnections, LBN_SELCHANGE), LPARAM(list));
    Post(IDOK);
  });
  RunConnectionsDialog(GetMainWindow());
  EXPECT_EQ(GetConfiguration().account.provider, "OTHER");

  testkit::WhenIdle([] {
    const HWND combo = GetDlgItem(GetActiveWindow(), DialDialog::kConnections);
    SendMessage(combo, CB_SELECTSTRING, WPARAM(-1), LPARAM("Any provider"));
    SendMessage(GetActiveWindow(), WM_COMMAND, MAKELPARAM(DialDialog::kConnections, CBN_SELCHANGE), LPARAM(combo));
    Post(DialDialog::kCloseStop);
  });
  RunCommand(command::kToggleOnline);
  EXPECT_EQ(GetConfiguration().account.provider, kAnyProvider);
}

TEST_F(DiallingTest, ADirectConnectionRefusesADelayOfOneSecond) {
  GetConfiguration().settings().SetBool("VIDEDIDUVU", "", "Delay", true);
  testkit::WhenIdle([] {
    // The countdown is switched on above, so the dialog checks the delay when OK is pressed.
    SetDlgItemText(GetActiveWindow(), DialDialog::kDelaySeconds, "1");
    Post(IDOK);
  });
  // The refused OK leaves the dialog open. Escape ends it, so that RunCommand returns.
  Press(VK_ESCAPE);
  RunCommand(command::kToggleOnline);
  EXPECT_THAT(alerts, HasSubstr("must be at least 2 secs"));
  EXPECT_FALSE(GetOnlineState().IsOnline());
}

TEST_F(DiallingTest, AnIdleLineIsHungUpTwentySecondsAfterThePrompt) {
  FakeLine line{.is_up = true, .is_monitored = true};
  FakeController controller(line);
  DWORD now = 0;
  LineWatch watch(GetMainWindow(), controller, 120, [&] { return now; });
  // Sets the clock, ticks once, and takes the answer out of the queue, so that one answer can't
  // count for two calls. Only a true answer means hanging up.
  const auto disconnects_at = [&](DWORD seconds) {
    now = seconds * 1000;
    watch.Tick();
    MSG answer;
    return PeekMessage(&answer, GetMainWindow(), msg::kIdleAnswer, msg::kIdleAnswer, PM_REMOVE) && answer.wParam;
  };
  // 121 seconds are more than the limit of 120, so the prompt opens and monitoring goes off, but
  // nothing is hung up yet.
  EXPECT_FALSE(disconnects_at(121) || line.is_monitored);
  line.counters->received = 1000;  // traffic takes the prompt away
  EXPECT_FALSE(disconnects_at(130) || disconnects_at(250));
  EXPECT_TRUE(line.is_monitored);
  // The traffic was seen at 130, so 250 is exactly 120 seconds later and not yet idle. The prompt
  // opens at 251. At 271 it has been open for exactly 20 seconds, which isn't enough; at 272 it
  // is.
  EXPECT_FALSE(disconnects_at(251) || disconnects_at(271));
  EXPECT_TRUE(disconnects_at(272));

  line.counters->sent = 3000;  // so does an upload, to which nothing comes back
  EXPECT_FALSE(disconnects_at(394));
  // 300 bytes in one tick are below the 512 that count as traffic. The last activity stays at 394,
  // the prompt opens at 516, and its time is over at 537.
  line.counters->sent += 300;  // some program looks for devices
  EXPECT_FALSE(disconnects_at(516) || disconnects_at(536));
  EXPECT_TRUE(disconnects_at(537));
}

TEST_F(DiallingTest, ALineIsIdleWhileAServerIsMuteUnlessItMayHaveTakenAMessage) {
  // Delays a stop while it waits for the first answer, as a session does that has handed over a
  // message. The task counts as waiting for just that time.
  struct Sending : Conversation {
    void Talk(Channel& channel) override {
      std::string answer;
      channel.DelayStop(true);
      EXPECT_EQ(channel.Receive(answer, Seconds(600)), Channel::Result::kDone);
      channel.DelayStop(false);
      channel.Receive(answer, Seconds(600));
    }
  };
  const Lifetime lifetime;
  FakeLine line{.is_up = true, .is_monitored = true};
  FakeController controller(line);
  DWORD now = 0;
  LineWatch watch(GetMainWindow(), controller, 120, [&] { return now; });
  const auto is_idle_at = [&](DWORD seconds) {
    now = seconds * 1000;
    watch.Tick();
    return !line.is_monitored;
  };
  SessionTask task("sending", std::make_shared<Sending>(), lifetime.poster(), {.ended = [] {}});
  ASSERT_TRUE(Eventually([] { return SessionTask::CountWaiting() == 1; }));
  EXPECT_FALSE(is_idle_at(121));
  // The silence counts from 0, so at 600 the wait still passes for activity. At 720 it no longer
  // does, but only 120 seconds have gone by since then. At 721 the line is idle.
  EXPECT_FALSE(is_idle_at(600) || is_idle_at(720));
  EXPECT_TRUE(is_idle_at(721)) << "This server never answers, and the call costs money.";
  line.counters->received += 1000;
  // The traffic seen at 800 starts the ten minutes of silence anew, so the wait counts as activity
  // again at 921.
  EXPECT_FALSE(is_idle_at(800) || is_idle_at(921));
  task.input().Write("250 OK");
  ASSERT_TRUE(Eventually([] { return SessionTask::CountWaiting() == 0; }));
  // Nothing waits any more, so only the 120 seconds since 921 count: 1041 is the last moment
  // within them.
  EXPECT_FALSE(is_idle_at(1041));
  EXPECT_TRUE(is_idle_at(1042));
}

TEST_F(DiallingTest, TheIdlePromptLeavesTheKeyboardToAWindowInUse) {
  FakeLine line{.is_up = true, .is_monitored = true};
  FakeController controller(line);
  DWORD now = 0;
  LineWatch watch(GetMainWindow(), controller, 120, [&] { return now; });
  // Opens another window, which is active when the prompt appears. The prompt must then show
  // itself without taking the focus.
  RunCommand(command::kFinger);
  const HWND in_use = GetActiveWindow();
  ASSERT_NE(in_use, GetMainWindow());
  now = 121'000;
  watch.Tick();
  EXPECT_FALSE(line.is_monitored);
  EXPECT_EQ(GetActiveWindow(), in_use);
}

}  // namespace
}  // namespace duvariv
