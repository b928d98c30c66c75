// The main roads, over real sockets, against servers and clients that people use.
#include <gmock/gmock.h>
#include <sys/ioctl.h>

#include <set>

#include "core/app/tick_timer.h"
#include "core/base/testing/scripted_prompts.h"
#include "duvariv/net/session/session_task.h"
#include "duvariv/net/testing/online_site.h"

namespace duvariv {
namespace {

using namespace store;
using namespace testing;

// Joins a site with real sockets to the checks that each test must pass at its end. A test sets up
// a peer, lets the program work until it is done, and then compares what the peer holds with the
// trays and the status here.
class RealPeers : public Test, public OnlineSite {
 protected:
  void TearDown() override {
    // A test that provokes a warning has to take it out of the host's list before it ends. The
    // password of the test accounts is "secret", and it must appear neither in the log nor in a
    // session window.
    EXPECT_THAT(Check(), IsEmpty());
    EXPECT_THAT(prompts.shown, IsEmpty());
    EXPECT_THAT(host.warnings, IsEmpty());
    EXPECT_THAT(host.log + host.windows, Not(HasSubstr("secret")));
    if (HasFailure()) std::cout << host.log.substr(0, 8000);
  }

  // A server may move a message from "new" to "cur" once a client has seen it, so both folders
  // count.
  static Texts MailAt(const RealServer& server) { return server.Files({"mail/ann/new", "mail/ann/cur"}); }

  // Stores the server's settings before each run, so a test can change the account between two
  // runs. A failed ASSERT leaves just this helper, not the test that calls it; a caller that loops
  // has to look at HasFailure().
  void RunNews(NewsServer server, const NewsWork& work = {.user_asked = true}) {
    ASSERT_TRUE(news().StoreServer(server));
    ASSERT_TRUE(services->StartNews(server, work));
    Finish();
  }

  // The chosen ports stay in the settings, where the tests read them to connect. The pending work
  // is run before a client tries to connect.
  void OpenLocalServers() {
    settings.servers = {.pop3_server = true, .smtp_server = true, .pop3_port = FreePort(), .smtp_port = FreePort()};
    services->Configure(settings);
    GetDispatcher().RunPending();
  }

  // Asks how many bytes wait without taking them, so that a recv after a true answer doesn't block
  // the thread in which the program runs as well.
  static bool HasInput(SOCKET client) {
    int waiting = 0;
    return ioctlsocket(client, FIONREAD, &waiting) == 0 && waiting > 0;
  }

  ScriptedPrompts prompts;
};

TEST_F(RealPeers, CollectsAndDeletes) {
  RealServer server("pop3", nullptr, WithMail(3, 3'000'000));
  Collect(AccountAt(server));
  // The body starts with a line that is a single dot, which POP3 sends as two, since one alone
  // would end the message. Finding both that line and the last one shows that the dots were undone
  // and nothing was cut off.
  EXPECT_THAT(InTrayTexts(), AllOf(SizeIs(3), Each(AllOf(HasSubstr("\n\n.\n"), EndsWith("\nThe end\n")))));
  EXPECT_THAT(MailAt(server), IsEmpty());
  EXPECT_EQ(Status(Service::kMailIn), ServiceStatus{.done = 3});
}

TEST_F(RealPeers, KeepsMailOnTheServerUntilItIsDeletedHere) {
  RealServer server("pop3", nullptr, WithMail(3, 200));
  MailboxAccount account = AccountAt(server);
  // The mail stays on the server, so the second collection sees the same three letters again and
  // must file none of them twice.
  account.leave_mode = MailboxAccount::LeaveMode::kKeep;
  account.use_apop = true;
  Collect(account);
  Collect(account);
  ASSERT_THAT(InTray(), SizeIs(3));
  EXPECT_THAT(MailAt(server), SizeIs(3));
  // APOP sends a digest in place of the password, so this command can be shown in full.
  EXPECT_THAT(host.windows, HasSubstr("-> APOP ann"));

  // The second letter goes to the waste basket here, and the next collection deletes it on the
  // server, which leaves letters 1 and 3.
  Waste(InTray()[1]);
  Collect(account);
  EXPECT_THAT(MailAt(server), UnorderedElementsAre(HasSubstr("Letter 1"), HasSubstr("Letter 3")));
  EXPECT_EQ(mail().EmptyWasteBasket(1, {})->deleted, 1u);
  EXPECT_THAT(InTray(), SizeIs(2));
}

TEST_F(RealPeers, SaysWhyACollectionFailedUntilOneWorks) {
  // The status keeps the reason of a failure until a later collection succeeds. The test goes
  // through it twice, once with a refused password and once with a port on which nobody listens.
  RealServer server("pop3");
  MailboxAccount account = AccountAt(server);
  account.password = "wrong";
  Collect(account);
  EXPECT_THAT(Status(Service::kMailIn).failure, HasSubstr("Authentication failed"));
  Collect(AccountAt(server));
  EXPECT_EQ(Status(Service::kMailIn).failure, "");

  account.host = "127.0.0.1:" + std::to_string(FreePort());
  Collect(account);
  EXPECT_THAT(Status(Service::kMailIn).failure, HasSubstr("refused"));
  services->Configure(settings);  // the user mends the port
  Collect(AccountAt(server));
  EXPECT_EQ(Status(Service::kMailIn).failure, "");
}

TEST_F(RealPeers, ACollectionThatIsCutShortLosesAndDoublesNothing) {
  // With 60 letters, a collection that has done five is still far from its end when it is
  // interrupted.
  constexpr unsigned kMessages = 60;
  RealServer server("pop3", nullptr, WithMail(kMessages, 2000));
  ASSERT_TRUE(services->CollectMail(AccountAt(server)));
  // While a collection runs, a second one is refused instead of queued.
  EXPECT_FALSE(services->CollectMail(AccountAt(server)));
  ASSERT_TRUE(RunUntil([&] { return Status(Service::kMailIn).done >= 5; }));
  services->GoOffline();
  Finish();
  // Going offline at the user's wish isn't a failure.
  EXPECT_EQ(Status(Service::kMailIn).failure, "");

  Restart();
  ASSERT_TRUE(services->CollectMail(AccountAt(server)));
  // Fewer than five letters may be left after the first run, so the wait also ends when the work
  // does.
  ASSERT_TRUE(RunUntil([&] { return Status(Service::kMailIn).done >= 5 || !services->IsBusy(); }));
  Restart();  // in the midst of it

  Collect(AccountAt(server));
  std::set<std::string> letters;
  // Two copies of a letter may differ in the lines above the subject, so the comparison starts
  // there. The set then shows that none of the 60 is lost, and the size of the tray that none is
  // double.
  for (const std::string& text : InTrayTexts()) letters.insert(text.substr(text.find("Subject")));
  EXPECT_THAT(letters, SizeIs(kMessages));
  EXPECT_THAT(InTray(), SizeIs(kMessages));
  EXPECT_THAT(MailAt(server), IsEmpty());
}

TEST_F(RealPeers, SendsReportsAndRetries) {
  RealServer server("smtp");
  // The three addressees have three fates: the server takes the first, refuses the second for good
  // and takes the third at a later try. The lines of dots must arrive as they were written.
  Write({"To: good@example.net, never@example.net, later@example.net", "Subject: Plan"}, {".", "..", "The end"});
  SendThrough("");
  EXPECT_EQ(Status(Service::kMailOut), (ServiceStatus{.waiting = 1, .failure = "No outgoing server is set"}));
  SendThrough("127.0.0.1:" + std::to_string(FreePort()));
  EXPECT_THAT(Status(Service::kMailOut).failure, HasSubstr("refused"));

  SendThrough(server.address());
  EXPECT_THAT(server.Files({"sink/new"}),
              ElementsAre(AllOf(HasSubstr("X-RcptTo: good@example.net\n"), HasSubstr("\n\n.\n..\nThe end"))));
  // The permanent refusal comes back as a report in the in tray, while the letter stays in the out
  // tray for the addressee who is still to be tried.
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("Diagnostic-Code: smtp; 550 5.1.1 No such user")));
  EXPECT_EQ(CountOutTray(), 1u);

  SendThrough(server.address());
  // The retry goes to the remaining addressee alone: the sink grows from one file to two, and no
  // second report arrives.
  EXPECT_THAT(server.Files({"sink/new"}), AllOf(SizeIs(2), Contains(HasSubstr("X-RcptTo: later@example.net\n"))));
  EXPECT_THAT(InTray(), SizeIs(1));
  EXPECT_EQ(CountOutTray(), 0u);
  // Done counts addressees and not letters: one letter gives two done and one rejected.
  EXPECT_EQ(Status(Service::kMailOut), (ServiceStatus{.done = 2, .rejected = 1}));
}

// The program looks at the out tray again and again.
TEST_F(RealPeers, TellsOnceThatAWaitingLetterIsDamaged) {
  Write({"To: good@example.net"});
  const StoredRecord item = mail().ReadOutTray().value().front();
  // Takes the record away while the out tray still lists it, which makes the letter unreadable.
  // The copy in item allows it to be put back.
  ASSERT_TRUE(mail().DeleteRecord(item.number));
  for (int i = 0; i < 3; ++i) SendThrough("");
  // Three looks at the tray give one warning. It is taken out of the list here because TearDown
  // accepts none.
  EXPECT_THAT(std::exchange(host.warnings, {}), SizeIs(1));
  // The record must get its old number back, or the out tray's entry would still point to nothing
  // when TearDown checks the files.
  EXPECT_EQ(mail().AddRecordData(item.bytes), item.number);
}

TEST_F(RealPeers, SendsWhatAKilledProgramWasSending) {
  RealServer server("smtp");
  const std::uint32_t message = Write({"To: good@example.net"}, Texts(60000, std::string(70, 'x')));
  // Leaves the entry on hold, as a program does that is killed while it sends. The restart must
  // send the letter without being asked to.
  ASSERT_EQ(mail().UpdateOutgoing(message, 1, MailBase::Hold::kHold), Found::kFound);
  settings.sending.gateway = server.address();
  Restart();
  // 60,000 lines of 70 characters and a line end are more than 4,260,000 bytes, so the letter has
  // gone out whole and once.
  EXPECT_THAT(server.Files({"sink/new"}), ElementsAre(SizeIs(Gt(60000u * 71))));
  EXPECT_EQ(CountOutTray(), 0u);
}

// A gateway that passes mail on would send the half that it has.
TEST_F(RealPeers, GoingOfflineLetsAServerTakeTheWholeMessage) {
  // These 14 MB are meant to be more than the sockets' buffers hold, so the program is still in
  // the midst of the text when it is told to go offline.
  constexpr std::size_t kLines = 200'000, kLineLength = 70;
  Write({"To: good@example.net"}, Texts(kLines, std::string(kLineLength, 'x')));
  const SOCKET listener = CreateSocket(SOCK_STREAM);
  SocketAddress address{INADDR_LOOPBACK, 0};
  int never_blocks = 1;
  // Port 0 lets the system choose, and getsockname puts the choice into address. The listener must
  // not block, because accept is called again and again while the program works in the same
  // thread.
  ASSERT_TRUE(bind(listener, address) == 0 && getsockname(listener, &address) == 0 && listen(listener, 1) == 0 &&
              ioctlsocket(listener, FIONBIO, &never_blocks) == 0);
  settings.sending.gateway = "127.0.0.1:" + std::to_string(address.port);
  services->Configure(settings);
  services->RequestScan(NetServices::Scan::kAtOnce);

  SOCKET server = INVALID_SOCKET;
  ASSERT_TRUE(RunUntil([&] { return (server = accept(listener)) != INVALID_SOCKET; }));
  std::string received;
  // Reads what has come until it ends with the given text. A recv that fails returns -1, which
  // counts as no bytes here.
  const auto hears = [&](std::string_view end) {
    return RunUntil([&] {
      static char block[1 << 20];
      if (HasInput(server)) received.append(block, std::max(recv(server, block, sizeof block), 0));
      return received.ends_with(end);
    });
  };
  const auto answer = [&](std::string_view reply) { return send(server, reply.data(), int(reply.size())) > 0; };
  // Each reply draws the next command: the greeting draws the HELO or EHLO, and the three 250s
  // draw MAIL, RCPT and DATA. The bare 250 offers no extension, so the program sends one command
  // at a time.
  for (const char* reply : {"220\r\n", "250\r\n", "250\r\n", "250\r\n"}) {
    received.clear();  // The next reply waits for the next command.
    ASSERT_TRUE(answer(reply) && hears("\r\n"));
  }
  // The text has begun to arrive but isn't read yet, which holds the program up in the middle of
  // the message.
  ASSERT_TRUE(answer("354\r\n") && RunUntil([&] { return HasInput(server); }));
  // The long delay keeps a slow machine from cutting the session off before the message is
  // through.
  SessionTask::SetStopDelay(Seconds(600));
  services->GoOffline();
  // The closing dot must still come after going offline, and the reply to it takes the letter out
  // of the out tray.
  EXPECT_TRUE(hears("\r\n.\r\n") && answer("250\r\n"));
  Finish();
  EXPECT_GT(received.size(), kLines * kLineLength);
  EXPECT_EQ(CountOutTray(), 0u);
  closesocket(server);
  closesocket(listener);
}

TEST_F(RealPeers, DeliversMailAtHomeWhileOffline) {
  services->GoOffline();
  Write({"To: ann@home.local", "Subject: Old"}, {}, CurrentTime() - 100);
  Write({"To: ann@home.local", "Subject: New"}, {}, CurrentTime());
  // Without a delay the letter that was written this moment is as ready to go as the older one.
  settings.sending.post_delay = 0;
  services->Configure(settings);
  Finish();
  EXPECT_THAT(InTray(), SizeIs(2));
  EXPECT_EQ(CountOutTray(), 0u);
  // Delivery at home needs no server and leaves the counts of outgoing mail at zero.
  EXPECT_EQ(Status(Service::kMailOut), ServiceStatus());
}

TEST_F(RealPeers, ServesOtherMailPrograms) {
  OpenLocalServers();
  const std::string swaks =
      "swaks --pipeline -f eve@example.net -s 127.0.0.1:" + std::to_string(settings.servers.smtp_port);
  // SMTP and POP3 both double a dot at the start of a line. This one passes through both, and the
  // mbox file below shows whether it is still single.
  EXPECT_THAT(RunCommand(swaks + " -t ann@example.com --body .dotted"), HasSubstr("250 2.6.0 OK, message received"));
  // A stranger may write to an address of ours but may not send through us to another domain.
  EXPECT_THAT(RunCommand(swaks + " -t ann@example.net"), HasSubstr("550 5.1.2"));
  ASSERT_THAT(InTray(), SizeIs(1));

  const std::string mpop =
      "mpop --file=/dev/null --tls=off --auth=user --user=ann --passwordeval='echo secret' "
      "--host=127.0.0.1 --port=" +
      std::to_string(settings.servers.pop3_port) + " --uidls-file=" + folder.Path("seen") + " --delivery=mbox," +
      folder.Path("got");
  // Without the right to local POP3 the correct password gets the same answer as a wrong one.
  EXPECT_THAT(RunCommand(mpop), HasSubstr("Bad user or password"));
  AdminEntry ann;
  ASSERT_EQ(home().admin->ReadEntry(1, ann), Found::kFound);
  ann.rights |= kLocalPop3;
  ASSERT_TRUE(home().admin->WriteUser(ann, "secret"));
  folder.Write("got", "");
  EXPECT_THAT(RunCommand(mpop), HasSubstr("1 message"));
  // POP3 deletes at the end of a session, so the in tray is looked at once the session is over.
  Finish();
  EXPECT_THAT(folder.Read("got"), HasSubstr("\n.dotted\n"));
  EXPECT_THAT(InTray(), IsEmpty());
  EXPECT_THAT(host.log, HasSubstr("1 messages of ann were deleted here"));

  services->GoOffline();
  EXPECT_FALSE(IsListening(settings.servers.smtp_port));
}

TEST_F(RealPeers, AClientTooManyWaitsForItsTurn) {
  OpenLocalServers();
  settings.servers.max_server = 1;
  services->Configure(settings);
  SOCKET clients[2];
  // The system completes a connection before the program accepts it, so both connects succeed. The
  // client without a turn is known by the greeting that doesn't come.
  for (SOCKET& client : clients)
    ASSERT_EQ(connect(client = CreateSocket(SOCK_STREAM), {INADDR_LOOPBACK, settings.servers.smtp_port}), 0);
  ASSERT_TRUE(RunUntil([&] { return HasInput(clients[0]); }));
  EXPECT_FALSE(HasInput(clients[1]));
  closesocket(clients[0]);
  EXPECT_TRUE(RunUntil([&] { return HasInput(clients[1]); }));
  closesocket(clients[1]);
}

TEST_F(RealPeers, AClientThatOnlyTalksGivesItsPlaceToOneThatWaits) {
  OpenLocalServers();
  settings.servers.max_server = settings.servers.max_pop3_server = 1;
  services->Configure(settings);
  const auto hears = [](SOCKET client, std::string_view wanted) {
    std::string heard;
    return RunUntil([&] {
      char buffer[1000];
      if (HasInput(client)) heard.append(buffer, std::size_t(recv(client, buffer, sizeof buffer)));
      return heard.find(wanted) != heard.npos;
    });
  };
  const auto say = [](SOCKET client, std::string_view text) { return send(client, text.data(), int(text.size())) > 0; };
  // The test moves the clock itself, by 11 seconds at each call, so that time limits run out
  // without waiting.
  DWORD now = GetTickCount();
  const auto let_time_pass = [&] { RunTickTimers(now += 11'000); };
  constexpr char kBegun[] = "HELO x\r\nMAIL FROM:<>\r\nRCPT TO:<ann@example.com>\r\nDATA\r\n";
  // A POP3 client before its login, an SMTP client between two commands, and one that is sending a
  // message. The first two may be put out at once when time runs out, the third must be allowed to
  // finish.
  for (const auto& [port, talk, answer] : {std::tuple{settings.servers.pop3_port, "CAPA\r\n", "UIDL"},
                                           {settings.servers.smtp_port, "HELO x\r\nMAIL FROM:<>\r\n", "250 2.1.0"},
                                           {settings.servers.smtp_port, kBegun, "354"}}) {
    SOCKET clients[2];
    for (SOCKET& client : clients) ASSERT_EQ(connect(client = CreateSocket(SOCK_STREAM), {INADDR_LOOPBACK, port}), 0);
    EXPECT_TRUE(say(clients[0], talk) && hears(clients[0], answer));
    EXPECT_EQ(SessionTask::CountWaiting(), 0) << "No telephone line is kept for a client of ours.";
    // This compares addresses and not texts, which is enough because the third case uses this very
    // array.
    if (talk == kBegun) {
      // After 33 seconds the message can still be ended and is accepted. From then on this client
      // has to give way like the others.
      for (int i = 0; i < 3; ++i) let_time_pass();
      EXPECT_TRUE(say(clients[0], ".\r\n") && hears(clients[0], "2.6.0")) << "A message isn't interrupted.";
    }
    EXPECT_TRUE(RunUntil([&] {
      let_time_pass();
      return HasInput(clients[1]);
    }));
    for (const SOCKET client : clients) closesocket(client);
    Finish();
  }
  EXPECT_THAT(InTray(), SizeIs(1));
}

// The parameter picks the kind of server: one that grants everything, one without NEWNEWS, so that
// articles are found by number, and one that asks for a login.
class RealNews : public RealPeers, public WithParamInterface<const char*> {};

TEST_P(RealNews, ListsPostsAndFetches) {
  RealServer inn("news", GetParam());
  NewsServer server{.host = inn.address()};
  if (GetParam() == std::string("login")) {
    // Without an account the server answers 480, and the status must say so. The account is then
    // added for the runs that follow.
    RunNews(server);
    EXPECT_THAT(Status(Service::kNewsIn).failure, HasSubstr("480"));
    server.account = "ann";
    server.password = "secret";
  }
  // The first run brings the list of groups, without which there is nothing to subscribe to.
  RunNews(server);
  NewsGroup group;
  ASSERT_EQ(news().FindGroup("test.two", group), Found::kFound);

  Subscribe("test.one");
  Subscribe("test.two", NewsGroup::kHeadersOnly);
  Write({"Newsgroups: test.one", "Subject: One"}, {".", "First"});
  Write({"Newsgroups: test.two", "Subject: Two"}, {"Second"});
  // The server has no such group and refuses the article with 441, which comes back as a report in
  // the in tray.
  Write({"Newsgroups: test.none", "Subject: Three"});
  RunNews(server);
  EXPECT_EQ(CountOutTray(), 0u);
  EXPECT_THAT(InTrayTexts(), ElementsAre(HasSubstr("nntp; 441")));
  EXPECT_EQ(Status(Service::kNewsOut), (ServiceStatus{.done = 2, .rejected = 1}));

  // The server takes a moment before it lists what was posted.
  ASSERT_TRUE(RunUntil([&] {
    // An ASSERT that fails in RunNews doesn't end this loop, hence the look at HasFailure().
    RunNews(server);
    return HasFailure() || (!Article("<written1@example.com>").empty() && !Article("<written2@example.com>").empty());
  }));
  EXPECT_THAT(Article("<written1@example.com>"), EndsWith("\n\n.\nFirst\n"));
  // This group is subscribed for headers alone, so the text is missing until it is asked for.
  EXPECT_THAT(Article("<written2@example.com>"), AllOf(HasSubstr("Subject: Two"), Not(HasSubstr("Second"))));

  const std::uint32_t number = news().FindByMessageId("<written2@example.com>")->number;
  ASSERT_TRUE(news().AddRequest("<written2@example.com>", ArticleRequest::kAll, 0));
  RunNews(server);
  // An overview has no Path line, so finding one shows that the complete header has taken its
  // place. The number must stay the same, since users' marks refer to it.
  EXPECT_THAT(Article("<written2@example.com>"), AllOf(HasSubstr("Path:"), EndsWith("\n\nSecond\n")));
  EXPECT_EQ(news().FindByMessageId("<written2@example.com>")->number, number);
  // Two articles and then the text that was requested make three.
  EXPECT_EQ(Status(Service::kNewsIn), ServiceStatus{.done = 3});
}

// A test's name can't contain a hyphen, so just the first two letters are used: "pl", "no" and
// "lo".
INSTANTIATE_TEST_SUITE_P(, RealNews, Values("plain", "no-newnews", "login"),
                         [](const auto& info) { return std::string(info.param, 0, 2); });

TEST_F(RealPeers, ChecksTheTime) {
  RealServer server("time");
  settings.time_server = server.address();
  services->Configure(settings);
  services->StartTimeCheck(true);
  EXPECT_TRUE(RunUntil([&] {
    // The timers run inside the wait, so that work that depends on them goes on until the log has
    // the result.
    RunTickTimers();
    return host.log.find("TIME: PC clock is") != std::string::npos;
  }));
}

}  // namespace
}  // namespace duvariv
