// The program from its start to its end, worked as its user would.
#include <semaphore>

#include "core/file/path_names.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/shell/documents/id_document.h"
#include "duvariv/shell/documents/id_view.h"
#include "duvariv/shell/documents/window_menu_entry.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "duvariv/shell/text/log.h"
#include "message/header/message_header.h"
#include "platform/base/sync.h"
#include "platform/frame/preview_view.h"
#include "store/delivery/mail_intake.h"
#include "testkit/scripted_dialogs.h"

namespace duvariv {
namespace {

using testing::HasSubstr;
using testing::Not;

// Steps that several tests share. Keys, typed text and answers are laid ready before Start() or
// RunCommand(), because a modal dialog keeps those calls from returning until it is answered. A
// test that forgets one waits in the dialog.
class ProgramTest : public ProgramFixture {
 protected:
  // asks_names is false once an earlier start got through the wizard: the installation exists by
  // then, so the page with the names is left out while the other five Returns stay the same.
  static void PassWizard(bool asks_names) {
    for (int page = 0; page < 3; ++page) Press(VK_RETURN);
    if (asks_names) {
      Type("Ann Example", VK_TAB);
      Type("ann");
    }
    Press(VK_RETURN);
    Press(VK_RETURN);
  }
  // The order is that of the questions: domain, POP3 server, login, password, SMTP server, and a
  // last one that is left empty. Alt+N then leaves the page. The dial dialog that follows is left
  // to the caller.
  void AnswerQuestions() {
    for (const std::string& answer : {std::string("example.com"), Server(provider.ports().pop3), std::string("ann"),
                                      std::string("secret"), Server(provider.ports().smtp), std::string()})
      Type(answer);
    Press('N', inject::kAlt);
  }

  // Into the out tray, as the mail program does it.
  static void WriteMail(const std::string& to) {
    const store::Installation& home = GetConfiguration().files().installation();
    // Each letter has the same Message-ID and text, so two of them differ in the receiver.
    // StoppedMailWaitsUntilItIsAskedFor writes two and expects both to be sent.
    const std::vector<std::string> lines{"From: ann@example.com", "To: " + to, "Subject: An answer",
                                         "Date: " + CurrentTime().FormatRfc822(), "Message-ID: <answer@example.com>"};
    message::MessageHeader header(false);
    header.ParseHeaders(lines);
    message::TextBlocks body;
    body.Append("Thank you");
    store::LocalDelivery delivery(home, header, lines);
    // The delivery keeps a pointer to body, which must therefore live until Store has returned.
    delivery.filing().text = {.header = lines, .has_empty_line = true, .body = &body};
    const auto stored = store::MailIntake(home).Store(delivery, [&] { return delivery.FileWritten({.seat = 1}); });
    // A failed ASSERT leaves just this helper, not the test that called it, which runs on and
    // fails later for want of the letter.
    ASSERT_TRUE(stored);
    // Stored mail starts out as filed. It has to be moved before a scan of the out tray can find
    // it.
    ASSERT_EQ(home.mail->MoveItem(stored->message, 1, {store::ItemState::kFiled, store::ItemState::kOutTray, 1}),
              store::MailBase::MoveResult::kMoved);
  }

  // Looks for the named mutex as another process would. The handle is closed at once, since an
  // open one would keep the mutex alive after the program has let go of it, and the check after
  // Exit() would fail.
  static bool OthersSeeItOnline() {
    const HANDLE mutex = OpenMutex(kOnlineMutex);
    return mutex && CloseHandle(mutex);
  }
};

// The first start runs the wizard and goes online through the dial dialog. The second finds
// everything set up and stays offline.
TEST_F(ProgramTest, GoesFromNothingToMailFetchedAndSent) {
  PassWizard(true);
  AnswerQuestions();
  Press(VK_RETURN);  // the dial dialog
  ASSERT_TRUE(Start());
  EXPECT_TRUE(OthersSeeItOnline());
  ASSERT_TRUE(DashboardShows("Mail in", "Idle 3 fetched")) << GetLog().GetText();
  // Mail that has been fetched is deleted on the server.
  EXPECT_TRUE(provider.mailbox().Read().empty());

  WriteMail("cleo@example.org");
  RunCommand(command::kSendMail);
  ASSERT_TRUE(DashboardShows("Mail out", "1 sent")) << GetLog().GetText();
  EXPECT_THAT(provider.sent().Read().begin()->second, HasSubstr("Thank you"));
  Exit();
  EXPECT_FALSE(OthersSeeItOnline());
  EXPECT_THAT(folder.Read("config/larkmoor/LARKMOOR.INI"), HasSubstr("Name1=ann"));

  ASSERT_TRUE(Start());  // nothing is asked
  EXPECT_FALSE(GetOnlineState().IsOnline());
  std::vector<CallRecord> calls;
  ASSERT_TRUE(GetCallLog().Load(&calls));
  // ElementsAre with a single matcher demands exactly one record, so the second start has made no
  // call of its own.
  EXPECT_THAT(calls, testing::ElementsAre(testing::Field(&CallRecord::carrier, kFreeCarrier)));
  EXPECT_EQ(alerts, "");
}

// Three starts, each of which gets further. Escape in the wizard leaves nothing on the disk, while
// Escape in the later questions keeps the installation and lets the program start.
TEST_F(ProgramTest, CancelledQuestionsReturnAtTheNextStart) {
  Press(VK_ESCAPE);
  EXPECT_FALSE(Start());
  EXPECT_FALSE(PathExists(folder.Path("larkmoor"), true));

  PassWizard(true);
  Type("example.com");
  Press(VK_ESCAPE);
  ASSERT_TRUE(Start());
  Exit();

  // The names were stored by the start before, but the provider's questions begin again at the
  // first one, though the domain had already been typed.
  PassWizard(false);
  AnswerQuestions();
  Press(VK_RETURN);
  ASSERT_TRUE(Start());
  EXPECT_TRUE(DashboardShows("Mail in", "3 fetched"));
}

TEST_F(ProgramTest, AWrongPasswordShowsUntilItIsMendedAndNoPasswordIsEverShown) {
  // The wrong password goes straight into the settings before the start, so that the first
  // collection fails at the server and not in a dialog.
  Configure([](Configuration& configuration) {
    MailboxAccountList accounts = ReadMailboxAccounts(configuration);
    accounts.at(1).password = "mistaken";
    ASSERT_TRUE(WriteMailboxAccounts(configuration, accounts));
    configuration.settings().SetBool("MAIL", "", "Debug", true);
  });
  ASSERT_TRUE(Start());
  answers = {kAlertFirst};  // "You must be connected to do this"
  // The command is given offline. The alert's first button agrees to connect, and this Return then
  // confirms the dial dialog.
  Press(VK_RETURN);
  RunCommand(command::kCollectMail);
  ASSERT_TRUE(DashboardShows("Mail in", "Failed 0 fetched "));

  Press('E', inject::kAlt);
  Press('P', inject::kAlt);
  Type("secret");
  Press(VK_ESCAPE);  // the list isn't confirmed
  RunCommand(command::kMailAccounts);
  // What the account's own dialog accepts stays in the list dialog until that is confirmed too, so
  // Escape there has dropped the new password.
  EXPECT_EQ(ReadMailboxAccounts(GetConfiguration()).at(1).password, "mistaken");

  Press('E', inject::kAlt);
  Press('P', inject::kAlt);
  Type("secret");
  // Has to be set up before the command, which returns only when the list is closed. By the time
  // the keys are used up the account's dialog has gone, and IDOK reaches the list.
  testkit::WhenIdle([] { PostMessage(GetActiveWindow(), WM_COMMAND, IDOK); });
  RunCommand(command::kMailAccounts);

  // Earlier alerts would otherwise be searched along with those of the next dialog.
  alerts.clear();
  Press('E', inject::kAlt);
  Type("127.0.0.1:1");  // which isn't told the password of the other
  Press(VK_ESCAPE);
  // The first Escape leaves the account, the second the list. The changed server is thus not
  // stored, and the collection below still goes to the right one.
  Press(VK_ESCAPE);
  RunCommand(command::kMailAccounts);
  EXPECT_THAT(alerts, HasSubstr("Enter the password for this server"));

  RunCommand(command::kCollectMail);
  // Compares the whole text, so that nothing of the failure before may be left on the dashboard.
  EXPECT_TRUE(Eventually([] { return Dashboard("Mail in") == "Idle 3 fetched"; })) << Dashboard("Mail in");
  // The log and the settings file are searched together: the PASS command must appear masked, and
  // neither password may stand in plain text in either place.
  EXPECT_THAT(GetLog().GetText() + folder.Read("config/larkmoor/duvariv.INI"),
              testing::AllOf(HasSubstr("PASS *****"), Not(HasSubstr("secret")), Not(HasSubstr("mistaken"))));
}

TEST_F(ProgramTest, ANewAccountTellsWhoGetsItsMail) {
  Configure([](Configuration& configuration) {
    ASSERT_TRUE(configuration.files().installation().admin->WriteUser({.number = 2, .name = "ben"}, ""));
  });
  ASSERT_TRUE(Start());
  // The part of the login before the @ is looked up among the local e-mail names. For ann there is
  // one; ben.smith is not the same as ben, so that login brings the warning.
  for (const auto& [login, warning] :
       {std::pair{"ann@example.net", ""}, {"ben.smith@example.net", "Nobody here has the email name ben.smith"}}) {
    Press('A', inject::kAlt);
    Type("pop.example.net", VK_TAB);
    Type(login, VK_TAB);
    Type("secret");
    // Leaves the list without storing the account, so the second round starts from the same list
    // as the first.
    Press(VK_ESCAPE);
    RunCommand(command::kMailAccounts);
    // The alerts of both rounds gather in one string. One raised for ann would still stand at its
    // front in the second round and fail the check there.
    EXPECT_THAT(alerts, testing::StartsWith(*warning ? std::string("Mail account: ") + warning : ""));
  }
  EXPECT_THAT(alerts, HasSubstr("ann"));
}

TEST_F(ProgramTest, ANewsServerGetsItsCommandsOneByOneIfTheUserWants) {
  Configure();
  ASSERT_TRUE(Start());
  Press('E', inject::kAlt);
  Type("news.example.net", VK_TAB);
  Press('C', inject::kAlt);
  Type("1");
  testkit::WhenIdle([] { PostMessage(GetActiveWindow(), WM_COMMAND, IDOK); });
  RunCommand(command::kNewsServers);
  // Read anew from the settings, so the value has passed through the dialog and the storage. News
  // servers count from 0, whereas the first mail account is number 1.
  EXPECT_EQ(ReadNewsServers(GetConfiguration())->at(0).max_queue, 0);
}

TEST_F(ProgramTest, ASessionsWindowOpensOnlyWhenAskedAndGoingOfflineEndsTheTransfer) {
  // The server never finishes the first message, which keeps the transfer under way for as long as
  // the test needs it.
  provider.AddFault({"RETR", samples::Fault::kHang});
  Configure();
  ASSERT_TRUE(Start());
  GoOnline();
  ASSERT_TRUE(DashboardShows("Mail in", "Fetching"));
  ASSERT_EQ(WindowMenuEntry::All().size(), 1u);
  IdDocument* session = IdDocument::All().at(0);
  // The session has a document and an entry in the window menu from the start. Its frame is made
  // when that entry is chosen.
  EXPECT_FALSE(session->frame());
  RunCommand(WindowMenuEntry::All()[0]->command());
  ASSERT_TRUE(session->frame());

  RunCommand(command::kToggleOnline);
  // Checked without waiting: when the command returns, the transfer must already have ended.
  EXPECT_FALSE(GetOnlineState().IsOnline() || GetOnlineWork().IsBusy());
  session->frame()->SendMessage(WM_COMMAND, ID_EDIT_SELECT_ALL);
  // The document outlives its session, so what was said to the server can still be read offline.
  EXPECT_THAT(static_cast<IdView*>(session->GetViews().at(0))->SelectedText(),
              testing::AllOf(HasSubstr("-> USER ann\r\n"), HasSubstr("end of session")));

  // Closing the window of a transfer stops that.
  session->frame()->SendMessage(WM_CLOSE);
  GoOnline();
  ASSERT_TRUE(Eventually([] { return WindowMenuEntry::All().size() == 1; }));
  WindowMenuEntry::All()[0]->Open();
  IdDocument::All().at(0)->frame()->SendMessage(WM_CLOSE);
  // Here the end is awaited, because closing the window merely asks the session to stop.
  EXPECT_TRUE(Eventually([] { return !GetOnlineWork().IsBusy(); }));
  // Both fetches were cut off inside RETR. No message had arrived whole, so none may have been
  // deleted.
  EXPECT_EQ(provider.mailbox().Read().size(), 3u);
  EXPECT_EQ(alerts, "");
}

// Mail held back by the user's stop must stay in the out tray even when new mail causes another
// scan. The user's next command to send releases both letters.
TEST_F(ProgramTest, StoppedMailWaitsUntilItIsAskedFor) {
  provider.AddFault({"DATA", samples::Fault::kHang});
  Configure([](Configuration& configuration) {
    // Short times, so that the new scan comes while the test waits.
    for (const auto& [key, seconds] : {std::pair{"PostDelay", 0}, {"SendCheckSecs", 1}})
      configuration.settings().SetNumber("MAIL", "", key, seconds);
  });
  ASSERT_TRUE(Start());
  GoOnline();
  WriteMail("cleo@example.org");
  RunCommand(command::kSendMail);
  ASSERT_TRUE(DashboardShows("Mail out", "Sending"));
  RunCommand(command::kStopTransfers);
  ASSERT_TRUE(Eventually([] { return !GetOnlineWork().IsBusy(); }));
  WriteMail("dora@example.org");
  // The stopped letter and the new one make two. That they are counted but not sent is the point
  // of the test.
  ASSERT_TRUE(DashboardShows("Mail out", "2 waiting"));  // the out tray has been looked at again
  EXPECT_TRUE(provider.sent().Read().empty());
  provider.EndFaults();
  RunCommand(command::kSendMail);
  EXPECT_TRUE(DashboardShows("Mail out", "2 sent")) << GetLog().GetText();
}

TEST_F(ProgramTest, MailLeavesWithTheFirstCollectionAfterAnOutage) {
  // Port 0 lets the system pick a free port. The listener is a temporary that is gone at the end
  // of the statement, so the number is known but nobody answers there until the test listens on it
  // again.
  const std::uint16_t port = samples::Listener(0, [](SOCKET) {}).port();
  Configure([&](Configuration& configuration) {
    ProfileFile& settings = configuration.settings();
    settings.SetString("MAIL", "", "Gateway", Server(port));
    settings.SetString("MAIL", "", "GateRetry", "4,0");
    for (const auto& [key, seconds] : {std::pair{"PostDelay", 0}, {"SendCheckSecs", 1}})
      settings.SetNumber("MAIL", "", key, seconds);
  });
  ASSERT_TRUE(Start());
  GoOnline();
  ASSERT_TRUE(DashboardShows("Mail in", "Idle 3 fetched"));
  WriteMail("cleo@example.org");
  const auto count_failures = [] {
    const std::string log = GetLog().GetText();
    int count = 0;
    // Stepping on by one keeps find from returning the same place again: a hit at 10 makes the
    // next search begin at 11. npos ends the loop.
    for (std::size_t at = 0; (at = log.find("SMTP failure connecting", at)) != log.npos; ++at) ++count;
    return count;
  };
  // Four failures, the first number in GateRetry, must be in the log before the server comes up.
  // Otherwise a retry could deliver the letter and the collection would prove nothing.
  ASSERT_TRUE(Eventually([&] { return count_failures() == 4; }));

  // Declared before the listener, whose connections refer to it, and so destroyed after it.
  samples::Faults no_faults;
  const samples::Listener server(port, [&](SOCKET socket) {
    samples::Connection client(socket, no_faults);
    client.Greet("220 Hello");
    while (const std::optional<samples::Command> command = client.ReadCommand()) {
      client.Reply(command->verb == "DATA" ? "354 Go ahead" : "250 OK");
      // DATA gets two replies, one before the text and one after it. Every other command gets a
      // plain 250.
      if (command->verb == "DATA" && client.ReadText()) client.Reply("250 Accepted");
    }
  });
  // The settings name this port. Had another program taken it meanwhile, the test would stop here
  // instead of failing at the dashboard.
  ASSERT_EQ(server.port(), port);
  // No command to send is given: a collection that succeeds must be enough to set the waiting
  // letter going.
  RunCommand(command::kCollectMail);
  EXPECT_TRUE(DashboardShows("Mail out", "1 sent")) << GetLog().GetText();
}

// It would be sent again at the next start.
TEST_F(ProgramTest, ALogOutWaitsForAServerThatIsTakingALetter) {
  // Set on the server's thread and read on the test's. Like the semaphore, it is declared before
  // the listener that uses it.
  std::atomic<bool> has_text = false;
  // Starts at zero, so the server stops at acquire() with the whole letter in hand but not yet
  // acknowledged.
  std::binary_semaphore may_answer{0};
  samples::Faults no_faults;
  const samples::Listener server(0, [&](SOCKET socket) {
    samples::Connection client(socket, no_faults);
    client.Greet("220 Hello");
    while (const std::optional<samples::Command> command = client.ReadCommand()) {
      client.Reply(command->verb == "DATA" ? "354 Go ahead" : "250 OK");
      if (command->verb != "DATA" || !client.ReadText()) continue;
      has_text = true;
      may_answer.acquire();
      client.Reply("250 Accepted");
    }
  });
  Configure([&](Configuration& configuration) {
    configuration.settings().SetString("MAIL", "", "Gateway", Server(server.port()));
  });
  ASSERT_TRUE(Start());
  GoOnline();
  WriteMail("cleo@example.org");
  RunCommand(command::kSendMail);
  EXPECT_TRUE(Eventually([&] { return has_text.load(); }));

  // Posted work runs when the windows' thread next handles its messages, which from here on is
  // inside the shutdown. The server can thus answer only if the program really waits for it.
  GetDispatcher().Post([&] { may_answer.release(); });
  PostQuitMessage(0);  // as at the end of a session
  // Windows may end the process as soon as this message has been handled, so the letter must be
  // settled before it returns.
  GetMainFrame()->SendMessage(WM_ENDSESSION, true);
  End();
  ASSERT_TRUE(Start());
  // An empty out tray shows that the late answer was still recorded.
  EXPECT_EQ(GetConfiguration().files().installation().mail->ReadOutTray()->size(), 0u);
}

// One that has ended by itself takes its log along.
TEST_F(ProgramTest, EndsOnlyAfterItsWarningsHaveBeenRead) {
  Configure();
  ASSERT_TRUE(Start());
  GetOnlineWork().Warn({.title = "Mail", .lines = {"The disk is full."}});
  // The same title and lines as an alert that nobody has read yet, so Warn drops it and a single
  // line is expected below.
  GetOnlineWork().Warn({.title = "Mail", .lines = {"The disk is full."}});
  GetMainFrame()->PostMessage(WM_CLOSE);
  EXPECT_TRUE(Eventually([] { return !GetMainFrame(); }));
  EXPECT_EQ(alerts, "Mail: The disk is full.\n");
}

TEST_F(ProgramTest, AStartGoesOnlineThoughAnUnreadWarningKeepsTheLastOneOpen) {
  Configure([](Configuration& configuration) {
    ProgramSettings settings = ProgramSettings::Read(configuration.settings());
    settings.online_at_start = true;
    settings.Write(configuration.settings());
  });
  ASSERT_TRUE(Start());
  ASSERT_TRUE(GetOnlineState().IsOnline());
  // The start has gone online by itself. The line is dropped so that the later return to it can be
  // seen.
  GetOnlineState().Disconnect(OnlineState::Tools::kCloseUnasked);
  bool is_read = false;
  // Runs while the warning is open, which is the state under test: the window is closed, yet the
  // program can't end. The focus message then stands for a new start that finds it running.
  SetAlertAnswerer([&](const AlertRequest&, const AlertBoxSettings&) {
    GetMainFrame()->SendMessage(WM_CLOSE);  // as after "Exit after disconnect"
    EXPECT_FALSE(GetOnlineState().IsOnline());
    GetMainFrame()->SendMessage(RegisterWindowMessage(kFocusMessage));
    EXPECT_TRUE(GetOnlineState().IsOnline());
    is_read = true;
    return IDOK;
  });
  GetOnlineWork().Warn({.title = "Mail", .lines = {"The disk is full."}});
  // The expectations above run only if the box is shown, and is_read proves that it was.
  EXPECT_TRUE(Eventually([&] { return is_read; }));
  EXPECT_TRUE(DashboardShows("Mail in", "3 fetched"));
}

TEST_F(ProgramTest, DamagedMailFilesLeadToARebuildAndTheMailIsBack) {
  Configure();
  ASSERT_TRUE(Start());
  GoOnline();
  ASSERT_TRUE(DashboardShows("Mail in", "Idle 3 fetched"));
  WriteMail("cleo@example.org");
  Exit();
  // Overwrites the base and leaves the spool beside it, from which the rebuild has to recover the
  // messages.
  folder.Write("larkmoor/MAIL/MAILBASE", std::string(20'000, 'x'));

  // Declining the rebuild must not prevent the start: the program runs with its files closed, and
  // the command can mend them later.
  answers = {IDNO};
  ASSERT_TRUE(Start());
  EXPECT_TRUE(DashboardShows("Connection", "files are not open"));
  answers = {IDYES};
  RunCommand(command::kRebuildMail);
  // Three fetched and one written make the four. Whether the letter in the out tray had been sent
  // was recorded in the file that is lost, hence the second text.
  EXPECT_THAT(std::exchange(alerts, ""), testing::AllOf(HasSubstr("Messages kept: 4. Messages lost: 0."),
                                                        HasSubstr("it is not known whether it was sent")));
  EXPECT_TRUE(GetOnlineWork().IsOpen());
  RunCommand(command::kCheckFiles);
  EXPECT_EQ(alerts, "Check files: No faults found\n");
}

TEST_F(ProgramTest, RebuildingWaitsUntilNobodyElseUsesTheFiles) {
  Configure();
  ASSERT_TRUE(Start());
  GoOnline();
  // Shares reading and writing, as a program at work on the files would. The open handle alone is
  // enough to deny the rebuild the exclusive use it needs.
  const HANDLE other =
      CreateFile(folder.Path("larkmoor/NEWS/NSPOOL"), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  // Yes to the rebuild, then Cancel when told that the files are in use.
  answers = {IDYES, IDCANCEL};
  RunCommand(command::kRebuildNews);
  CloseHandle(other);
  // No count of articles may appear, which shows that the rebuild was given up before it began.
  EXPECT_THAT(alerts, testing::AllOf(HasSubstr("Another program is using the files"), Not(HasSubstr("kept:"))));
  EXPECT_TRUE(GetOnlineWork().IsOpen() && GetOnlineState().IsOnline());  // as before
  answers = {IDYES};
  RunCommand(command::kRebuildNews);
  EXPECT_TRUE(GetOnlineState().IsOnline());
  EXPECT_THAT(alerts, HasSubstr("Articles kept: 0."));
}

TEST_F(ProgramTest, CreatesMissingFilesButNeverHalfAPair) {
  Configure();
  // Both news files go together, so they can be made anew as an empty pair. The address book
  // stands alone.
  for (const char* file : {"NEWS/NEWSBASE", "NEWS/NSPOOL", "MAIL/ADDRBOOK"})
    DeleteFile(folder.Path("larkmoor/") + file);
  answers = {IDYES};
  ASSERT_TRUE(Start());
  EXPECT_TRUE(GetOnlineWork().IsOpen()) << alerts;
  Exit();

  // MAILBASE stays. A new, empty spool beside it would not hold the texts of the messages that it
  // lists.
  DeleteFile(folder.Path("larkmoor/MAIL/MSPOOL"));
  ASSERT_TRUE(Start());
  RunCommand(command::kCreateFiles);
  EXPECT_THAT(alerts, HasSubstr("is missing and was not created"));
  EXPECT_FALSE(PathExists(folder.Path("larkmoor/MAIL/MSPOOL")));
}

TEST_F(ProgramTest, AUserWithAPasswordIsAskedForIt) {
  Configure([](Configuration& configuration) {
    store::AdminFile& admin = *configuration.files().installation().admin;
    store::AdminEntry ann;
    ASSERT_EQ(admin.ReadEntry(1, ann), store::Found::kFound);
    // With this off, the attempt to sign on without a dialog fails and the password is asked for.
    ann.signs_on_alone = false;
    ASSERT_TRUE(admin.WriteUser(ann, "sesame"));
  });
  // The wrong word is refused and the dialog stays open, so Escape is needed to leave it.
  Type("barley");
  Press(VK_ESCAPE);
  EXPECT_FALSE(Start());
  EXPECT_NE(alerts, "");

  Type("sesame");
  ASSERT_TRUE(Start());
  GoOnline();
  EXPECT_TRUE(DashboardShows("Mail in", "3 fetched"));
}

TEST_F(ProgramTest, TheLogCanBeSavedAndPrinted) {
  Configure();
  ASSERT_TRUE(Start());
  for (int line = 0; line < 100; ++line) LogPrint("line " + std::to_string(line) + std::string(line * 2, '.') + "\n");
  testkit::ScriptedDialogs user;
  user.file = {[&](FileDialogState& state) {
    state.path = folder.Path("saved.log");
    return DialogEvent::kAccepted;
  }};
  RunCommand(command::kSaveLog);
  // The log's plain line feeds are written to the file as CR LF.
  EXPECT_THAT(folder.Read("saved.log"), HasSubstr("line 0\r\nline 1..\r\n"));

  RunCommand(ID_FILE_PRINT_PREVIEW);
  ASSERT_TRUE(dynamic_cast<CPreviewView*>(GetMainFrame()->GetActiveView())) << alerts;
  RunCommand(ID_APP_EXIT);  // ends only the preview
  Exit();
}

TEST_F(ProgramTest, TheRightsOfEverybodyLast) {
  Configure();
  ASSERT_TRUE(Start());
  store::AdminFile& admin = *GetConfiguration().files().installation().admin;
  store::AdminEntry user, everyone;
  ASSERT_TRUE(admin.StampBuild("Dec 15 1998", "10:00:00"));
  ASSERT_TRUE(admin.ReadEntry(1, user) == store::Found::kFound &&
              admin.ReadEntry(store::kEveryone, everyone) == store::Found::kFound);
  user.rights = 0;
  everyone.rights = kAdministrateDuvariv;
  ASSERT_TRUE(admin.WriteWorkgroup(everyone) && admin.WriteUser(user));
  // Nothing here tells the program of the change. OnlineWork's users timer has to read the tables
  // again, which is why the test waits.
  EXPECT_TRUE(Eventually([] { return !GetUserRights().Has(kAlterDialling); }));
  // The user's own rights are now 0, so this one comes from the workgroup of everybody.
  EXPECT_TRUE(GetUserRights().Has(kAdministrateDuvariv));
}

TEST_F(ProgramTest, CommandsNeedTheirRights) {
  Configure();
  ASSERT_TRUE(Start());
  // Number 2 is not in the tables, so RefreshUsers finds no such user and leaves the rights at 0.
  // For number 1 it would bring ann's rights back in the middle of the test.
  GetUserRights().SignOn(2, 0);
  for (const unsigned command :
       {command::kToggleOnline, command::kConnections, command::kProvider, command::kMailAccounts, command::kOptions,
        command::kRebuildMail, command::kCreateFiles}) {
    RunCommand(command);  // a dialog would never end
    // Emptied each time, so that every command has to raise an alert of its own.
    EXPECT_NE(std::exchange(alerts, ""), "") << command;
  }
  EXPECT_FALSE(GetOnlineState().IsOnline());
}

}  // namespace
}  // namespace duvariv
