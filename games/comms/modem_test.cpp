// The modem road: dialled directly and through TAPI, on a simulated modem.
#include <gmock/gmock.h>

#include <csignal>
#include <future>

#include "games/comms/line/modem_settings.h"
#include "games/comms/testing/api_test.h"
#include "games/comms/testing/scripted_service.h"
#include "platform/base/registry_key.h"
#include "platform/dialogs/dialog.h"
#include "platform/lines/ras.h"
#include "platform/lines/serial_port.h"
#include "platform/lines/testing/test_modem.h"

namespace games::testing_support {
namespace {

using testing::HasSubstr;
using testkit::TestModem;

enum class Dialler { kModem, kTapi };

// Both roads end in the same dialled text: the direct one puts "atdt9," before the number, the
// TAPI one takes "9," from the registry. The registry switch decides which of them tsDuvariv uses.
void BindModem(Dialler dialler, const std::string& init_string = "ATE0") {
  RegistryKey key(HKEY_LOCAL_MACHINE, kModemKey, RegistryKey::Mode::kCreate);
  key.SetNumber(kUseTapiValue, dialler == Dialler::kTapi);
  key.SetText(kLineDeviceValue, "Test Modem");
  key.SetText(kDialPrefixValue, "9,");
  EXPECT_EQ(tsBindSerial({.device = "Root\\Modem\\0000",
                          .speed = 57600,
                          .initString = init_string,
                          .hangUpString = "ATH",
                          .dialPrefix = "atdt9,",
                          .phoneNumber = "5550123"}),
            ts_error::kOk);
}

class Dialling : public ApiTest, public testing::WithParamInterface<Dialler> {
 protected:
  bool IsTapi() const { return GetParam() == Dialler::kTapi; }
};

TEST_P(Dialling, LogsInThroughATerminalServerAndHangsUp) {
  ScriptedService service([](ScriptedService& s) {
    s.LogIn();
    s.Expect(ServerCode::Pleave);
    s.Expect(MessageKind::Cdisconnect);
    s.FallSilent();
  });
  const TestModem modem({.user = "guest", .password = "open", .port = service.port()});
  BindModem(GetParam());
  // The prompts are one more than the replies: after "Starting" nothing is sent, and the script is
  // done. The first and third pairs carry the user and password that the simulated modem asks for.
  tsLoginScript(std::vector<std::string>{"login:", "", "Password:", "Starting"},
                std::vector<std::string>{"guest", "never", "open"});
  ASSERT_EQ(tsDuvariv(), ts_error::kOk);
  // The modem's own answer is reported when dialling directly. TAPI gives a speed but no such
  // text, so the wording shows which road was really taken.
  EXPECT_EQ(Expect(mtype::kConnected).text, IsTapi() ? "CONNECT 28800 (via TAPI)" : "CONNECT 28800/ARQ");
  EXPECT_THAT(modem.Log(), HasSubstr("ATDT9,5550123"));
  tsLogin({.nickname = "RED"});
  Expect(mtype::kLogin);
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);
  EXPECT_TRUE(modem.AwaitLog("on hook"));
}

TEST_P(Dialling, ReportsWhatTheModemAnswers) {
  const TestModem modem;
  BindModem(GetParam());
  struct Case {
    std::string answer;
    int direct, through_tapi;
  };
  // Through TAPI only BUSY keeps an error of its own; the other two answers both become
  // kConnectFailed.
  for (const Case& c : {Case{"BUSY", ts_error::kLineBusy, ts_error::kLineBusy},
                        Case{"NO DIALTONE", ts_error::kNoDialTone, ts_error::kConnectFailed},
                        Case{"NO CARRIER", ts_error::kNoCarrier, ts_error::kConnectFailed}}) {
    // Dialled directly, NO CARRIER has to be answered three times before the single tsDuvariv
    // below reports it. In the other cases one answer is enough.
    for (int dials = c.direct == ts_error::kNoCarrier && !IsTapi() ? 3 : 1; dials > 0; --dials) modem.Answer(c.answer);
    ASSERT_EQ(tsDuvariv(), ts_error::kOk);
    EXPECT_EQ(NextError(), IsTapi() ? c.through_tapi : c.direct) << c.answer;
  }
}

TEST_P(Dialling, AnAbortEndsTheRingingAndTheLoginScript) {
  // Each stage is a text in the modem's log. Waiting for it places the abort: at "ATDT" the
  // silenced modem is still ringing, at "connected" the call is up but not yet the session.
  for (const std::string stage : {"ATDT", "connected"}) {
    const TestModem modem;
    BindModem(GetParam());
    if (stage == "ATDT") modem.Answer("SILENCE");
    tsService("games.example", "", "", "", "");
    ASSERT_EQ(tsDuvariv(), ts_error::kOk);
    ASSERT_TRUE(modem.AwaitLog(stage));
    tsAbort();
    EXPECT_EQ(NextError(), ts_error::kAborted);
    // An abort must also put the phone down, not just report kAborted, or the next round would
    // find the line taken.
    EXPECT_TRUE(modem.AwaitLog("on hook"));
  }
}

TEST_P(Dialling, TheCarriersLossIsALostLink) {
  ScriptedService service([](ScriptedService& s) {
    s.Greet();
    s.FallSilent();
  });
  const TestModem modem({.port = service.port()});
  BindModem(GetParam());
  ASSERT_EQ(tsDuvariv(), ts_error::kOk);
  Expect(mtype::kConnected);
  modem.DropCarrier();
  EXPECT_EQ(NextError(), ts_error::kLinkLost);
  // The loss was already reported, yet tsDisconnect still succeeds, and it clears the way for the
  // next tsDuvariv.
  EXPECT_EQ(tsDisconnect(), ts_error::kOk);

  // The test holds the modem's port itself, so the next call finds it taken. It stays open until
  // the error has come.
  const HANDLE port = OpenCommPort(modem.port());
  EXPECT_NE(port, INVALID_HANDLE_VALUE);
  ASSERT_EQ(tsDuvariv(), ts_error::kOk);
  EXPECT_EQ(NextError(), IsTapi() ? ts_error::kPortInUse : ts_error::kConnectFailed);
  CloseHandle(port);
}

// The suffix shows the road in the test's name, as in
// Modem/Dialling.TheCarriersLossIsALostLink/ThroughTapi.
INSTANTIATE_TEST_SUITE_P(Modem, Dialling, testing::Values(Dialler::kModem, Dialler::kTapi),
                         [](const auto& test) { return test.param == Dialler::kTapi ? "ThroughTapi" : "Directly"; });

using ModemSetUp = ApiTest;

TEST_F(ModemSetUp, MistakesHaveTheirOwnErrors) {
  const TestModem modem;
  BindModem(Dialler::kModem, "ATBAD");
  tsDuvariv();
  EXPECT_EQ(NextError(), ts_error::kModemFailed);

  // The carriage return would end the dial command and let the rest of the number through as a
  // second command. The number is refused before anything is sent, so the log has no ATDT, neither
  // from here nor from the failed initialisation above.
  tsBindSerial({.dialPrefix = "atdt", .phoneNumber = "1\rAT&F"});
  tsDuvariv();
  EXPECT_EQ(NextError(), ts_error::kConnectFailed);
  EXPECT_THAT(modem.Log(), Not(HasSubstr("ATDT")));

  BindModem(Dialler::kTapi);
  // This has to follow BindModem, which writes the name of the line that does exist.
  RegistryKey(HKEY_LOCAL_MACHINE, kModemKey, RegistryKey::Mode::kCreate).SetText(kLineDeviceValue, "Other");
  tsDuvariv();
  // The connect thread shows the box, and goes on when it is closed.
  ASSERT_TRUE(testkit::Await([] { return IsWindowVisible(GetTopWindow(0)); }));
  EXPECT_EQ(GetWindowText(GetTopWindow(0)), "Tessaril Dialler");
  // Without this the connect thread would stay in the box and the error below would never come.
  PostMessage(GetTopWindow(0), WM_COMMAND, IDOK, 0);
  EXPECT_EQ(NextError(), ts_error::kConnectFailed);

  tsBindSerial({.phoneNumber = "1"});
  tsDuvariv();
  EXPECT_EQ(NextError(), ts_error::kFailed);
}

TEST_F(ModemSetUp, APortCanBeNamedByItsNumber) {
  const TestModem modem;
  BindModem(Dialler::kModem);
  // This replaces the binding that BindModem has just made, so the device name is gone and only
  // the port number is left to find the modem by. The registry values stay.
  tsBindSerial({.port = 0, .speed = 9600, .option = 10, .dialPrefix = "atdt", .phoneNumber = "1"});
  modem.Answer("BUSY");
  tsDuvariv();
  EXPECT_EQ(NextError(), ts_error::kLineBusy);
}

class DialUpEntry : public ApiTest {
 protected:
  DialUpEntry() {
    // Both entries use the one modem, which is already there, since members are built before this
    // body runs. Their own number, "1", differs from the one that Dial gives.
    for (std::string_view name : {"Games", "Mail"})
      EXPECT_EQ(RasSetEntryPropertiesA(name, {.szLocalPhoneNumber = "1", .szDeviceName = "Test Modem"}), ERROR_SUCCESS);
  }

  // Only starts the call; how it ends comes later as an event. The host and port are those of the
  // games service, to be reached once the entry's link is up.
  static void Dial(const std::string& entry, int port, char policy, std::string_view password = "open") {
    tsSetChapParameters("guest", password);
    tsBindSocket({entry, "127.0.0.1", std::to_string(port), "5550123", policy});
    EXPECT_EQ(tsDuvariv(), ts_error::kOk);
  }

  // Asks RAS instead of the exports, so that a call counts however it was made.
  static std::size_t CallCount() {
    std::vector<RASCONN> calls;
    EXPECT_EQ(RasEnumConnectionsA(&calls), ERROR_SUCCESS);
    return calls.size();
  }

  const TestModem modem_{{.link = true}};
};

TEST_F(DialUpEntry, IsDialledWithTheChapNameAndClosedByThePolicy) {
  for (const char policy : {close_policy::kLeave, close_policy::kClose}) {
    {
      ScriptedService service([](ScriptedService& s) {
        s.Greet();
        s.FallSilent();
      });
      Dial("Games", service.port(), policy);
      EXPECT_EQ(Expect(mtype::kConnected).text, "CONNECT Games");
    }
    // Under kLeave the Games call is still up after the service has gone, so asking for Mail next
    // is refused with kWrongDialler. Under kClose no call remains.
    EXPECT_EQ(CallCount(), policy == close_policy::kLeave ? 1u : 0u);
    if (policy == close_policy::kLeave) {
      Dial("Mail", 1, policy);
      EXPECT_EQ(NextError(), ts_error::kWrongDialler);
    }
  }
  // The number from the binding was dialled, not the "1" that is stored in the entry.
  EXPECT_THAT(modem_.Log(), HasSubstr("ATDT5550123"));
  EXPECT_THAT(modem_.LinkOptions(), HasSubstr("guest"));
}

TEST_F(DialUpEntry, NoCallOutlastsAProgramThatWasKilled) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP() << "Under the sanitizer, a child that is forked beside other threads can't start any of its own.";
#endif
  ScriptedService service([](ScriptedService& s) {
    s.Greet();
    s.FallSilent();
  });
  // The fast style only forks, so the child goes on from here and can use the port of the service
  // made above. The threadsafe style would run the test again from its start.
  GTEST_FLAG_SET(death_test_style, "fast");
  const auto connect_and_die = [&] {
    Dial("Games", service.port(), close_policy::kClose);
    Expect(mtype::kConnected);
    EXPECT_EQ(CallCount(), 1u);
    // SIGKILL can't be caught, so no destructor or exit handler of the child gets to hang up.
    raise(SIGKILL);
  };
  EXPECT_EXIT(connect_and_die(), testing::KilledBySignal(SIGKILL), "");
  EXPECT_TRUE(testkit::Await([] { return CallCount() == 0; }));
}

TEST_F(DialUpEntry, ACallOfAnotherProgramIsUsedAndLeftUp) {
  std::promise<RASCONNSTATE> end;
  HRASCONN call = 0;
  const auto notifier = [&](RASCONNSTATE state, DWORD) {
    // RASCS_DONE marks the states that end the dialling, whether well or badly. The promise takes
    // one value, so the intermediate states must not reach it.
    if (state & RASCS_DONE) end.set_value(state);
  };
  ASSERT_EQ(RasDialA({.szEntryName = "Games", .szUserName = "guest", .szPassword = "open"}, notifier, &call),
            ERROR_SUCCESS);
  ASSERT_EQ(end.get_future().get(), RASCS_Connected);
  {
    ScriptedService service([](ScriptedService& s) {
      s.Greet();
      s.FallSilent();
    });
    // The policy says kClose, but the call was already up when the exports came to use it, so it
    // is still counted after the session.
    Dial("Games", service.port(), close_policy::kClose);
    Expect(mtype::kConnected);
  }
  EXPECT_EQ(CallCount(), 1u);
  RasHangUpA(call);
  EXPECT_TRUE(testkit::Await([] { return CallCount() == 0; }));
}

TEST_F(DialUpEntry, NoCallOutlastsAFailure) {
  // This answer serves the first dial only. The second gets through and fails on its password, and
  // the third fails because nothing listens on port 1.
  modem_.Answer("BUSY");
  for (const auto& [password, error] :
       {std::pair{"open", ts_error::kLineBusy}, std::pair{"wrong", ts_error::kNotAuthenticated},
        std::pair{"open", ts_error::kUnreachable}}) {
    // Even with kLeave a failed attempt takes its call down; the policy matters only after a
    // success.
    Dial("Games", 1, close_policy::kLeave, password);
    EXPECT_EQ(NextError(), error);
    EXPECT_EQ(CallCount(), 0u);
  }
}

}  // namespace
}  // namespace games::testing_support
