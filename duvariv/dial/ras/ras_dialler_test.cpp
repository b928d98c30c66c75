// The whole program in this process, dialling the modem on its pseudo-terminal.
#include "duvariv/dial/ras/phone_book.h"
#include "duvariv/dial/ras/testing/dialled_connection.h"
#include "duvariv/shell/testing/program_fixture.h"
#include "duvariv/shell/text/log.h"
#include "platform/lines/location.h"
#include "platform/lines/testing/test_modem.h"

namespace duvariv {
namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using CallState = CallRecord::State;

// Drives a DialSession against the running program and a test modem. The modem is a member, so it
// exists before SetUp adds the connection that uses it. What the session shows gathers in `shown`
// until a test clears it.
class ModemCall : public ProgramFixture {
 protected:
  void SetUp() override {
    // The connection is added before the program starts, and the session after it, since the
    // session is built on the program's configuration and call log.
    Configure([this](Configuration& configuration) { AddDialledConnection(configuration, provider.ports()); });
    ASSERT_TRUE(Start());
    session.emplace(GetConfiguration(), GetCallLog(), [this](std::string_view text) { shown += text; });
  }
  void TearDown() override {
    // Goes before Exit, as it works on what the program provides.
    session.reset();
    Exit();
  }

  // Runs a session as the dial dialog does, until the call is up or has ended.
  bool Dial() {
    Begin();
    // A session that isn't busy has either connected or given up, so the state decides.
    return RunUntil([&] { return !session->IsBusy(); }) && session->state() == DialSession::State::kConnected;
  }
  void Begin() {
    DialSession::Request request{.traces = true};
    request.connection.Load(GetConfiguration(), kDialled);
    ScriptUser nobody;
    session->Connect(request, nobody);
  }
  bool RunUntil(const std::function<bool()>& holds) {
    // Stands in for the dial dialog's timer. The condition is tested before each tick, so the
    // session isn't driven past the moment that a test waits for. The empty message wakes the
    // message loop, so that the condition is looked at again.
    const unsigned timer = SetThreadTimer(10, [&] {
      if (!holds()) session->Tick();
      PostMessage(GetMainWindow(), WM_NULL);
    });
    const bool has_held = Eventually(holds);
    KillTimer(0, timer);
    return has_held;
  }

  // A failed ASSERT leaves only this function, and the calling test runs on.
  static void ChangeEntry(const std::function<void(RASENTRY&)>& change) {
    RASENTRY record;
    ASSERT_EQ(RasGetEntryPropertiesA(kDialled, &record), ERROR_SUCCESS);
    change(record);
    ASSERT_EQ(RasSetEntryPropertiesA(kDialled, record), ERROR_SUCCESS);
  }
  static std::vector<CallState> LoggedCalls() {
    std::vector<CallRecord> records;
    EXPECT_TRUE(GetCallLog().Load(&records));
    std::vector<CallState> states;
    for (const CallRecord& record : records) states.push_back(record.state);
    return states;
  }

  testkit::TestModem modem{{.user = kDialLogin, .password = kDialPassword, .link = true}};
  std::optional<DialSession> session;
  std::string shown;
};

TEST_F(ModemCall, LogsInAfterTwoBusyLinesAndShowsThePasswordNowhere) {
  modem.Answer("BUSY");
  modem.Answer("BUSY");
  ASSERT_TRUE(Dial()) << shown << alerts;
  // Two busy attempts and the one that got through.
  EXPECT_EQ(session->attempt(), 3u);
  // The entry's "0845 496 0000" is dialled without its blanks and, within the same country,
  // without a country code.
  EXPECT_THAT(modem.Log(), HasSubstr("ATDT08454960000\nconnected\nlogged in\n"));
  EXPECT_THAT(shown, AllOf(HasSubstr("Dial failure: The line is busy."), HasSubstr("login: "), HasSubstr("*****")));
  // The password ends in ;c, so finding that in the shown text or the log would give it away.
  EXPECT_THAT(shown + GetLog().GetText(), Not(HasSubstr(";c")));
  EXPECT_THAT(GetLog().GetText(), HasSubstr("IP address 10.64.0.2 and gateway 10.64.0.1"));
  EXPECT_GT(session->controller()->Statistics().value().received, 0u);

  session->End();
  // PollStatus aborts the record of a busy call, hence no charge for the first two; the third was
  // connected and then ended.
  EXPECT_THAT(LoggedCalls(), ElementsAre(CallState::kNoCharge, CallState::kNoCharge, CallState::kCompleted));
  EXPECT_TRUE(modem.Log().ends_with("on hook\n") && !modem.LinkRuns());
}

TEST_F(ModemCall, ALinkThatWillFailAgainIsNotRedialled) {
  // The first command can't be run, and the second ends with 19, the code by which pppd reports
  // failed authentication. PollStatus marks both outcomes as fatal.
  for (const auto& [command, reason] :
       {std::pair{"/no/such/command", "link command"}, {"/bin/sh -c \"exit 19\"", "the password was refused"}}) {
    ASSERT_TRUE(AddModem("Test Modem", modem.device(), command));
    // The log keeps the calls of the earlier round, so only the growth is compared. Exactly one
    // more call shows that there was no redial.
    const std::size_t earlier = LoggedCalls().size();
    EXPECT_FALSE(Dial());
    EXPECT_THAT(shown, HasSubstr(reason));
    EXPECT_EQ(LoggedCalls().size(), earlier + 1);
  }
}

TEST_F(ModemCall, RedialNowAndStopWorkMidScript) {
  const auto asks_for_login = [&] { return shown.find("login: ") != std::string::npos; };
  Begin();
  ASSERT_TRUE(RunUntil(asks_for_login));
  // Without this, the prompt of the first call would satisfy the second wait at once.
  shown.clear();
  session->RedialNow();
  ASSERT_TRUE(RunUntil(asks_for_login));
  session->StartHangUp();
  ASSERT_TRUE(RunUntil([&] { return !session->IsBusy(); }));
  // Both calls were connected, and each was hung up with ATH; the first went on hook before the
  // second was dialled.
  EXPECT_THAT(modem.Log(), testing::ContainsRegex("connected\nATH\non hook\n.*connected\nATH\non hook\n$"));
}

TEST_F(ModemCall, ACarrierLostMidCollectionIsRedialled) {
  // The server hangs at the second message, so the carrier is lost with one message fetched and
  // others waiting.
  provider.AddFault({"RETR 2", samples::Fault::kHang, 1});
  GoOnline();
  ASSERT_TRUE(DashboardShows("Mail in", "1 fetched")) << alerts << Dashboard("Mail in");
  answers = {IDYES};
  modem.DropCarrier();
  // The mailbox can only become empty if the second call resumes the collection.
  ASSERT_TRUE(Eventually([&] { return answers.empty() && provider.mailbox().Read().empty(); }));
  EXPECT_THAT(alerts, HasSubstr("Do you wish to redial?"));
  EXPECT_TRUE(GetOnlineState().IsOnline() && modem.LinkRuns());
}

TEST_F(ModemCall, OddOptionsAreFixedOrRemembered) {
  ChangeEntry([](RASENTRY& record) { record.dwfOptions |= RASEO_DisableLcpExtensions | RASEO_SwCompression; });
  // Cancelling at the second question keeps neither answer: the next dial needs both again, as the
  // emptied `answers` shows.
  answers = {kAlertSecond, IDCANCEL};
  EXPECT_FALSE(Dial());
  EXPECT_EQ(modem.Log(), "");

  answers = {kAlertSecond, kAlertFirst};
  EXPECT_TRUE(Dial());
  EXPECT_TRUE(answers.empty());
  // The accepted oddity is remembered as bit 2, or 4, in the connection's own section, which is
  // why the last dial raises no alert.
  EXPECT_EQ(GetConfiguration().settings().GetNumber("VIDEDIDUVU", kDialled, "Checks", 0), 1u << 2);
  // 0x1D is the sum of the options that CreateEntry sets, 1 + 4 + 8 + 16. RASEO_SwCompression has
  // been taken out, while the accepted RASEO_DisableLcpExtensions is still there.
  ChangeEntry([](RASENTRY& record) { EXPECT_EQ(record.dwfOptions, 0x1Du | RASEO_DisableLcpExtensions); });
  alerts.clear();
  EXPECT_TRUE(Dial());
  EXPECT_EQ(alerts, "");
}

TEST_F(ModemCall, ADoubtfulNumberOrLocationIsAskedAbout) {
  struct Case {
    std::string number;
    DiallingLocation here;
    std::string question;
  };
  // Each case pairs a number with the country and area code where the user is. The first number
  // has only nine digits; the second is fine, but the user is in country 33 and the connection in
  // 44.
  for (const auto& [number, here, question] :
       {Case{"0845 49600", {44, "020"}, "too short"}, Case{"0845 4960000", {33, "1"}, "different country"},
        Case{"0845 4960000", {44, ""}, "specify the area code"},
        Case{"071 4960000", {44, "71"}, "specify the area code"}}) {
    ConnectionEntry connection;
    connection.Load(GetConfiguration(), kDialled);
    connection.country = 44;
    // The number lives in the phone book entry and the country in the connection, so both are
    // stored again for each case.
    ASSERT_TRUE(connection.Save(GetConfiguration()) && SetDiallingLocation(here) &&
                GetConfiguration().dialler->CreateOrUpdateEntry(0, connection, {"Test Modem", number}));
    alerts.clear();
    EXPECT_FALSE(Dial());
    EXPECT_THAT(alerts, HasSubstr(question));
  }
  // Checked once after the loop, so it covers all the cases: the questions come before anything
  // reaches the modem.
  EXPECT_EQ(modem.Log(), "");
}

TEST_F(ModemCall, WithoutTheScriptTheLinkCommandGetsTheLogin) {
  const testkit::TestModem plain({.name = "Plain", .link = true});
  ChangeEntry([](RASENTRY& record) { record.szDeviceName = "Plain"; });
  // With the PPP server type, Dial creates no link for a script. The login then travels only in
  // the dial parameters, and the link command must receive it from there.
  ASSERT_EQ(SetServerType(kDialled, false), ERROR_SUCCESS);
  ASSERT_TRUE(Dial()) << shown;
  EXPECT_THAT(plain.LinkOptions(), HasSubstr("user \"ann\""));
  session->End();
}

TEST_F(ModemCall, TheUniversalModemsFileSetsTheModemUp) {
  ASSERT_TRUE(AddModem("Larkmoor Universal Modem", modem.device(), ""));
  ChangeEntry([](RASENTRY& record) { record.szDeviceName = "Larkmoor Universal Modem"; });
  ASSERT_TRUE(Dial()) << shown << alerts;
  // The setup commands come before the number on the same device, so the script has had its turn
  // at the port before the dial begins.
  EXPECT_THAT(modem.Log(), testing::StartsWith("ATZ\nAT\nATQ0V1&C1&D2X4\nATDT"));
}

TEST_F(ModemCall, AMissingModemIsOfferedForInstallation) {
  ChangeEntry([](RASENTRY& record) { record.szDeviceName = "Gone"; });
  // One answer for the question about the entry, one for the offer to install.
  answers = {kAlertFirst, kAlertFirst};
  // The keys are queued before Dial, which doesn't return while the dialog is open. The name typed
  // must be "Gone", since EntryDevice looks for just that.
  Type("Gone", VK_TAB);
  Type(modem.device(), VK_TAB);
  Press(VK_DELETE);
  Press(VK_RETURN);
  EXPECT_TRUE(Dial()) << shown << alerts;
  EXPECT_THAT(alerts, HasSubstr("Modem not found"));
  EXPECT_EQ(FindModem("Gone").value().port, "COM2");
}

}  // namespace
}  // namespace duvariv
