#include <fstream>
#include <future>
#include <thread>

#include "duvariv/dial/connections/testing/fake_dialler.h"
#include "duvariv/messages.h"
#include "duvariv/net/testing/real_server.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/tools/windows/id_finger.h"
#include "duvariv/tools/windows/id_ping.h"
#include "duvariv/tools/windows/id_telnet.h"
#include "duvariv/tools/windows/id_traceroute.h"
#include "duvariv/tools/windows/terminal_keys.h"
#include "duvariv/tools/windows/tool_commands.h"
#include "platform/window/clipboard.h"
#include "uikit/sign_on/handed_command.h"

namespace duvariv {
namespace {

using testing::HasSubstr;

class Tools : public ProgramFixture {
 protected:
  void SetUp() override {
    Configure();
    ASSERT_TRUE(Start());
  }

  template <class Document>
  Document& Open(unsigned command, const std::string& host) {
    RunCommand(command);
    Document& document = *IdDocument::All<Document>().back();
    document.form()->GoTo(host, "");
    return document;
  }
  static std::string Status(const ToolDoc& document) {
    constexpr unsigned kStatusField = 1212;
    return GetDlgItemText(*document.form(), kStatusField);
  }
};

TEST_F(Tools, PingsAndTracesThisMachineButNotBothAtOnce) {
  IdPing& ping = Open<IdPing>(command::kPing, "127.0.0.1");
  if (!IcmpFile::IsAvailable()) {
    EXPECT_THAT(alerts, HasSubstr("net.ipv4.ping_group_range"));
    return;
  }
  IdTraceroute& trace = Open<IdTraceroute>(command::kTraceroute, "127.0.0.1");
  EXPECT_THAT(alerts, HasSubstr("simultaneously"));
  ASSERT_TRUE(Eventually([&] { return !ping.session(); }));
  EXPECT_THAT(Status(ping), HasSubstr("5 packets transmitted, 5 packets received, 0% packet loss"));

  EXPECT_EQ(&Open<IdTraceroute>(command::kTraceroute, "127.0.0.1"), &trace);
  ASSERT_TRUE(Eventually([&] { return !trace.session(); }));
  EXPECT_THAT(trace.lines().GetText(), HasSubstr("!E\r\n Stopped: destination reached"));
}

TEST_F(Tools, FingerReturnsToItsFormUntilSomebodyAnswers) {
  const std::uint16_t port = FreePort();
  const std::string query = "ann@inner@" + Server(port), answer = std::string(900, 'x') + "\r\n";
  IdFinger& finger = Open<IdFinger>(command::kFinger, query);
  ASSERT_TRUE(Eventually([&] { return !finger.session(); }));
  EXPECT_EQ(finger.GetTitle(), "not connected");
  EXPECT_THAT(Status(finger), HasSubstr("refused"));

  const SOCKET listener = CreateSocket(SOCK_STREAM);
  ASSERT_TRUE(bind(listener, {INADDR_LOOPBACK, port}) == 0 && listen(listener, 1) == 0);
  finger.form()->GoTo(query, "");
  ASSERT_TRUE(Eventually([&] { return !finger.form(); }));
  const SOCKET peer = accept(listener);
  std::string asked(11, ' ');
  recv(peer, asked.data(), std::ssize(asked), MSG_WAITALL);
  EXPECT_EQ(asked, "ann@inner\r\n");
  for (int i = 0; i < 3; ++i) send(peer, answer.data(), std::ssize(answer));
  closesocket(peer);
  closesocket(listener);
  ASSERT_TRUE(Eventually([&] { return !finger.session(); }));
  EXPECT_THAT(finger.lines().GetText(), testing::StartsWith(answer + answer + answer));
}

TEST_F(Tools, CopyFromTheFieldInUse) {
  const IdFinger& finger = Open<IdFinger>(command::kFinger, "");
  inject::TypeText("ann@inner");
  Settle();
  for (const unsigned command : {ID_EDIT_SELECT_ALL, ID_EDIT_COPY}) finger.frame()->SendMessage(WM_COMMAND, command);
  ASSERT_TRUE(OpenClipboard(finger.frame()->m_hWnd));
  EXPECT_EQ(GetClipboardData(CF_TEXT), "ann@inner");
  CloseClipboard();
}

// A command of the tool is under way beneath the box.
TEST_F(Tools, KeepTheProgramOpenWhileTheyShowAMessage) {
  const IdFinger& finger = Open<IdFinger>(command::kFinger, "");
  finger.frame()->EnableWindow(false);
  SendMessage(GetMainWindow(), WM_CLOSE);
  ASSERT_TRUE(IsWindow(GetMainWindow()));
  EXPECT_EQ(IdDocument::All<IdFinger>().size(), 1u);
  finger.frame()->EnableWindow(true);
}

TEST_F(Tools, WhoTypesIsNotInterruptedByWarnings) {
  const SOCKET server = CreateSocket(SOCK_DGRAM);
  SocketAddress address{INADDR_LOOPBACK, 0}, client;
  ASSERT_TRUE(bind(server, address) == 0 && getsockname(server, &address) == 0);
  GetConfiguration().settings().SetString("TIME", "", "Server", Server(address.port));
  GoOnline();
  RunCommand(command::kFinger);
  GetOnlineWork().CheckTimeNow();
  char request = 0;
  ASSERT_TRUE(Eventually([&] { return client.port || recvfrom(server, &request, 1, MSG_DONTWAIT, &client) > 0; }));
  inject::TypeText("a");
  sendto(server, "\1\1\1\1", 4, 0, client);
  ASSERT_TRUE(Eventually([] { return GetLog().GetText().find("time server time") != std::string::npos; }));
  for (const char* letter : {"n", "n", "@"}) {
    inject::TypeText(letter);
    core::RunTickTimers(GetTickCount() + 1000);
    Settle();
  }
  EXPECT_EQ(alerts, "");
  // An idle line that is hung up closes the window under the warning, which then comes again.
  std::vector<HWND> under;
  SetAlertAnswerer([&](const AlertRequest& request, const AlertBoxSettings& settings) {
    EXPECT_THAT(request.PlainText(), HasSubstr("wildly inaccurate"));
    under.push_back(settings.owner);
    for (IdFinger* finger : IdDocument::All<IdFinger>()) finger->OnCloseDocument();
    return IDCANCEL;
  });
  EXPECT_TRUE(Eventually([&] { return under.size() == 2; }));
  EXPECT_EQ(under.back(), GetMainWindow());
  closesocket(server);
}

TEST_F(Tools, ADroppedLineLeavesTheKeyboardToWhoTypes) {
  folder.Write("config/larkmoor/MODEM.ACC", "IDENT Modem\nTAG ANY\nDIAL\nWAIT 600 \"hi\"\nPROTOCOL PPP\n");
  ASSERT_TRUE(
      (ConnectionEntry{.name = "Modem", .access_script = "MODEM.ACC", .is_direct = false}.Save(GetConfiguration())));
  FakeDialler dialler(GetCallLog());
  dialler.line.greetings = {"hi", "hi"};
  GetConfiguration().dialler = &dialler;
  ASSERT_TRUE(GetOnlineState().OnConnectRequest("Modem"));
  RunCommand(command::kFinger);
  const HWND finger = GetActiveWindow();
  ASSERT_NE(finger, GetMainWindow());

  dialler.line.is_up = false;
  inject::TypeText("ann");
  GetMainFrame()->SendMessage(msg::kLineDropped);
  EXPECT_EQ(alerts, "");
  EXPECT_FALSE(GetCallLog().CurrentCall());
  answers = {IDYES};
  ASSERT_TRUE(Eventually([&] { return dialler.line.calls == 2 && !GetOnlineState().IsInTransition(); }));
  Settle();
  EXPECT_EQ(GetActiveWindow(), finger);
  Exit();
}

TEST_F(Tools, TelnetRunsARealShell) {
  const RealServer server("telnet", nullptr, [](const TestFolder& home) {
    // The server may drop the last output of a session that has ended, so the session waits for one more line.
    home.Write("session", "#!/bin/sh\nPS1='$ ' bash --norc\nread -r line\n");
  });
  ASSERT_TRUE(GetMainFrame()->HandleRequest("telnet://" + server.address() + "/"));
  IdTelnet& telnet = *IdDocument::All<IdTelnet>().front();
  const auto shows = [&](std::string_view start) {
    return Eventually(
        [&] { return telnet.protocol().screen() && telnet.protocol().screen()->Text().starts_with(start); });
  };
  ASSERT_TRUE(shows("$\r\n"));
  EXPECT_EQ(telnet.GetTitle(), "127.0.0.1 (VT100)");

  Type("echo $TERM $(stty size)");
  ASSERT_TRUE(shows("$ echo $TERM $(stty size)\r\nvt100 24 80\r\n$\r\n"));
  Press(VK_UP);
  Press('A', MK_CONTROL);  // The shell goes to the start of the line.
  Type("clear; ");
  ASSERT_TRUE(shows("vt100 24 80\r\n$\r\n"));

  Type("exit");
  ASSERT_TRUE(shows("vt100 24 80\r\n$ exit\r\nexit\r\n"));
  Type("");
  ASSERT_TRUE(Eventually([&] { return telnet.GetTitle() == "127.0.0.1 (VT100) : closed"; }));
  EXPECT_THAT(telnet.lines().GetText(), HasSubstr("vt100 24 80\r\n$ exit\r\nexit\r\n"));
  EXPECT_THAT(telnet.lines().GetText(), testing::EndsWith("\r\nEnd Of Telnet Session\r\n"));
  EXPECT_EQ(alerts, "");
}

TEST_F(Tools, ASecondStartHandsItsAddressOver) {
  auto second_start = std::async(std::launch::async, [] { return HandCommandOver("telnet://127.0.0.1:1"); });
  ASSERT_TRUE(Eventually([] { return !IdDocument::All<IdTelnet>().empty(); }));
  EXPECT_TRUE(second_start.get());
}

TEST_F(Tools, TelnetSkipsAllThatTheHostCallsStale) {
  const SOCKET listener = CreateSocket(SOCK_STREAM);
  const std::uint16_t port = FreePort();
  ASSERT_TRUE(bind(listener, {INADDR_LOOPBACK, port}) == 0 && listen(listener, 1) == 0);
  ASSERT_TRUE(GetMainFrame()->HandleRequest("telnet://" + Server(port)));
  IdTelnet& telnet = *IdDocument::All<IdTelnet>().front();
  ASSERT_TRUE(Eventually([&] { return !telnet.form(); }));
  const SOCKET host = accept(listener);
  std::string stale;
  for (int i = 0; i < 2000; ++i) stale += "stale\r\n";
  stale += static_cast<char>(telnet::kIac);
  const char data_mark = static_cast<char>(telnet::kDataMark);
  send(host, stale.data(), std::ssize(stale));
  send(host, &data_mark, 1, MSG_OOB);
  send(host, "fresh\r\n", 7);
  EXPECT_TRUE(Eventually([&] { return telnet.lines().GetText().find("fresh") != std::string::npos; }));
  EXPECT_THAT(telnet.lines().GetText(), testing::Not(HasSubstr("stale")));
  closesocket(host);
  closesocket(listener);
}

TEST_F(Tools, AHostThatOnlyAsksGetsNoEndlessAnswers) {
  constexpr std::size_t kMost = 2 << 20;
  const SOCKET listener = CreateSocket(SOCK_STREAM);
  const std::uint16_t port = FreePort();
  ASSERT_EQ(setsockopt(listener, SOL_SOCKET, SO_RCVBUF, 4096), 0);
  ASSERT_TRUE(bind(listener, {INADDR_LOOPBACK, port}) == 0 && listen(listener, 1) == 0);
  ASSERT_TRUE(GetMainFrame()->HandleRequest("telnet://" + Server(port)));
  IdTelnet& telnet = *IdDocument::All<IdTelnet>().front();
  ASSERT_TRUE(Eventually([&] { return !telnet.form(); }));
  const SOCKET host = accept(listener);
  std::string questions = "\xFF\xFD\x05";  // DO STATUS
  for (int i = 0; i < 10'000; ++i) questions += "\xFF\xFA\x05\x01\xFF\xF0";
  std::size_t waiting = 0;
  for (int round = 0; round < 80; ++round) {
    std::thread asking([&] { send(host, questions.data(), std::ssize(questions)); });
    const std::size_t before = telnet.session()->bytes_received();
    EXPECT_TRUE(Eventually([&] { return telnet.session()->bytes_received() >= before + questions.size(); }));
    asking.join();
    waiting = std::max(waiting, telnet.session()->pending_output());
  }
  EXPECT_GT(waiting, 0u);
  EXPECT_LT(waiting, kMost);
  closesocket(host);
  closesocket(listener);
}

TEST(TerminalKeys, FollowTheLayoutAndTheHostsModes) {
  using enum KeyModifier;
  struct Case {
    std::string modes;
    bool is_pc;
    KeyPress press;
    std::optional<std::string> typed;
  };
  const Case cases[] = {
      {"", false, {.key = VK_UP, .is_extended = true}, "\x1b[A"},
      {"\x1b[?1h", false, {.key = VK_LEFT, .is_extended = true}, "\x1bOD"},
      {"\x1b[?2l",
       false,
       {.key = VK_LEFT, .is_extended = true},
       "\x1b"
       "D"},
      {"", false, {.key = VK_PRIOR, .is_extended = true}, std::nullopt},
      {"", false, {VK_UP}, "8"},
      {"", true, {VK_UP}, std::nullopt},
      {"\x1b=", false, {VK_NUMPAD0 + 9}, "\x1bOy"},
      {"\x1b=", false, {.key = VK_RETURN, .is_extended = true}, "\x1bOM"},
      {"\x1b=", false, {VK_RETURN}, std::nullopt},
      {"\x1b=", false, {VK_ADD, kControl}, "\x1bOm"},
      {"", false, {VK_SUBTRACT}, "\x1bOS"},
      {"", false, {VK_F5}, "ls\r\\x\\"},
      {"", false, {.key = VK_F5, .is_repeated = true}, ""},
      {"", true, {VK_F5}, "\x1bOP"},
      {"", false, {VK_F4, kAlt}, std::nullopt},
  };
  for (const Case& c : cases) {
    LineStore lines;
    TelnetProtocol session({.emulation = EmulationSetting::kVt100}, lines);
    session.Start();
    std::string_view modes = c.modes;
    static_cast<void>(session.Receive(modes));
    TelnetKeyboard keyboard{.is_pc = c.is_pc};
    keyboard.Phrase(kNormal, 5) = R"(ls\R\x\\)";
    const std::optional<KeyAction> action = TranslateTerminalKey(c.press, keyboard, session);
    EXPECT_EQ(action ? std::optional(action->typed) : std::nullopt, c.typed) << &c - cases;
  }
}

TEST(TelnetRequests, NameAHostAndAPort) {
  for (const auto& [request, expected] : {std::pair{"telnet://ann:secret@far:2323/", "far 2323"},
                                          {"TELNET:far", "far telnet"},
                                          {"telnet far 25", "far 25"},
                                          {"telnet://", ""},
                                          {"telnetfar", ""},
                                          {"mailto:ann@far", ""}}) {
    const std::optional<TelnetRequest> parsed = ParseTelnetRequest(request);
    EXPECT_EQ(parsed ? parsed->host + " " + parsed->port : "", expected) << request;
  }
}

}  // namespace
}  // namespace duvariv
