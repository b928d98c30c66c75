/*
 * Dials a scripted modem through the telephony calls and checks the states of a call, the port
 * behind it and the reason it ended. The fixture's callback records states in a set, and each test
 * dials, then pumps messages until the state it needs has come.
 */
#include "platform/lines/tapi/tapi.h"

#include <set>

#include "platform/lines/serial_port.h"
#include "platform/lines/testing/test_modem.h"
#include "platform/window/window.h"

namespace {

class Telephony : public testing::Test {
 protected:
  Telephony() {
    auto callback = [this, thread = GetCurrentThreadId()](HCALL, DWORD message, DWORD state, DWORD mode) {
      EXPECT_EQ(GetCurrentThreadId(), thread);
      if (message == LINE_CALLSTATE) states_.insert(state);
      if (state == LINECALLSTATE_DISCONNECTED) mode_ = mode;
    };
    DWORD devices = 0;
    EXPECT_EQ(lineInitialize(&application_, callback, "Test", &devices), 0);
    EXPECT_EQ(lineOpen(application_, devices - 1, &line_), 0);
  }
  ~Telephony() override { lineShutdown(application_); }

  // Taking the state out of the set lets a second call in the same test wait for its own. The set
  // is looked at before GetMessage, so a state already recorded doesn't block; WM_QUIT ends the
  // wait without one.
  void AwaitState(DWORD state) {
    for (MSG message; !states_.erase(state) && GetMessage(&message);) DispatchMessage(message);
  }

  // Declared first, so the modem is installed before lineInitialize runs and outlives
  // lineShutdown.
  testkit::TestModem modem_;
  HLINEAPP application_ = nullptr;
  HLINE line_ = nullptr;
  HCALL call_ = nullptr;
  std::set<DWORD> states_;
  DWORD mode_ = 0;
};

TEST_F(Telephony, HandsOutTheConfiguredPortOfACall) {
  std::string configuration;
  ASSERT_EQ(lineGetDevConfig(0, &configuration, kDataModemClass), 0);
  // The modem sends bytes back, so the '~' written below returns and, as the event character,
  // raises EV_RXFLAG.
  configuration[kConfigEventChar] = '~';
  ASSERT_EQ(lineSetDevConfig(0, configuration, kDataModemClass), 0);
  ASSERT_GT(lineMakeCall(line_, &call_, "9,123"), 0);
  AwaitState(LINECALLSTATE_CONNECTED);

  HANDLE port = nullptr;
  ASSERT_EQ(lineGetID(call_, &port, kDataModemClass), 0);
  EXPECT_EQ(GetNegotiatedRate(port), 28800u);
  SetCommMask(port, EV_RXFLAG);
  DWORD events = 0;
  std::string back(2, '\0');
  EXPECT_TRUE(WriteFile(port, "a~", 2, nullptr, nullptr) && WaitCommEvent(port, &events, nullptr) &&
              ReadFile(port, back.data(), 2, nullptr, nullptr));
  EXPECT_EQ(back, "a~");

  CloseHandle(port);
  lineClose(line_);
  EXPECT_TRUE(modem_.Log().ends_with("ATDT9,123\nconnected\nATH\non hook\n")) << modem_.Log();
}

TEST_F(Telephony, ReportsABusyLineAndALostCarrier) {
  EXPECT_EQ(lineMakeCall(line_, &call_, "1\rATZ"), LINEERR_INVALADDRESS);
  modem_.Answer("BUSY");
  ASSERT_GT(lineMakeCall(line_, &call_, "123"), 0);
  AwaitState(LINECALLSTATE_IDLE);
  EXPECT_EQ(mode_, LINEDISCONNECTMODE_BUSY);

  ASSERT_GT(lineMakeCall(line_, &call_, "123"), 0);
  AwaitState(LINECALLSTATE_CONNECTED);
  modem_.DropCarrier();
  AwaitState(LINECALLSTATE_IDLE);
  // The first call left BUSY here, so this value must come from the second.
  EXPECT_EQ(mode_, LINEDISCONNECTMODE_NORMAL);
}

}  // namespace
