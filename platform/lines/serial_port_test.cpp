/*
 * Checks the calls of serial_port.h against a test modem. The fixture opens the modem's port and
 * holds one overlapped record for operations that have to stay pending. Connect dials, and from
 * then on the bytes sent come back, so a test reads what it wrote itself.
 */
#include "platform/lines/serial_port.h"

#include "platform/lines/testing/test_modem.h"

namespace {

constexpr DWORD kPatience = 60000;

class SerialPort : public testing::Test {
 protected:
  ~SerialPort() override {
    // Goes before the event, because closing the port aborts what is pending, and the end of an
    // operation sets the event.
    CloseHandle(port_);
    CloseHandle(pending_.hEvent);
  }

  void Send(std::string_view bytes) {
    ASSERT_TRUE(WriteFile(port_, bytes.data(), DWORD(bytes.size()), nullptr, nullptr));
  }
  std::string Take(std::size_t count) {
    std::string bytes(count, '\0');
    EXPECT_TRUE(ReadFile(port_, bytes.data(), DWORD(count), nullptr, nullptr));
    return bytes;
  }
  void Connect() {
    Send("ATDT1\r");
    const std::string_view answer = "ATDT1\r\r\nCONNECT 28800/ARQ\r\n";
    ASSERT_EQ(Take(answer.size()), answer);
  }

  // Stands before port_, whose initialiser needs the port's name from it.
  testkit::TestModem modem_;
  HANDLE port_ = OpenCommPort(modem_.port());
  OVERLAPPED pending_{.hEvent = CreateEvent(true, true)};
};

TEST_F(SerialPort, HasOneUserAtATime) {
  ASSERT_TRUE(IsCommPort(port_));
  EXPECT_EQ(OpenCommPort(modem_.port()), INVALID_HANDLE_VALUE);
  EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
  EXPECT_EQ(OpenCommPort("COM9"), INVALID_HANDLE_VALUE);
  EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
  CloseHandle(port_);
  port_ = OpenCommPort(modem_.port());
  EXPECT_TRUE(IsCommPort(port_));
}

TEST_F(SerialPort, CarriesEveryByteThroughFullQueues) {
  Connect();
  std::string bytes(200000, '\0');
  // The second term shifts the pattern by one every 256 bytes (index 0 gives 0, index 256 gives
  // 1), so a lost or doubled block of 256 shows.
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 7 + i / 256);
  ASSERT_FALSE(WriteFile(port_, bytes.data(), DWORD(bytes.size()), nullptr, &pending_));
  EXPECT_EQ(GetLastError(), ERROR_IO_PENDING);
  // Reading comes before the wait for the write, which needs the queues drained to get to its end.
  EXPECT_TRUE(Take(bytes.size()) == bytes);
  DWORD done = 0;
  EXPECT_TRUE(GetOverlappedResult(port_, &pending_, &done, true));
  EXPECT_EQ(done, bytes.size());
}

TEST_F(SerialPort, AReadEndsByItsTimeoutsOrByAPurge) {
  char byte = 0;
  DWORD done = 1;
  ASSERT_FALSE(ReadFile(port_, &byte, 1, &done, &pending_));
  EXPECT_EQ(WaitForSingleObject(pending_.hEvent, 0), WAIT_TIMEOUT);
  PurgeComm(port_, PURGE_RXABORT);
  EXPECT_FALSE(GetOverlappedResult(port_, &pending_, &done, false));
  EXPECT_EQ(GetLastError(), ERROR_OPERATION_ABORTED);

  SetCommTimeouts(port_, {.ReadIntervalTimeout = MAXDWORD});
  EXPECT_TRUE(ReadFile(port_, &byte, 1, &done, &pending_));
  EXPECT_EQ(done, 0u);
  // With interval and multiplier both at MAXDWORD the constant alone counts: 10 ms for the first
  // byte, then success with 0 bytes.
  SetCommTimeouts(port_, {MAXDWORD, MAXDWORD, 10});
  EXPECT_TRUE(ReadFile(port_, &byte, 1, &done, nullptr));
  EXPECT_EQ(done, 0u);
}

TEST_F(SerialPort, OnlyTheEventCharacterAndTheCarrierEndAWait) {
  Connect();
  ASSERT_TRUE(SetCommState(port_, {.EvtChar = '~'}));
  SetCommMask(port_, EV_RXFLAG | EV_RLSD);
  DWORD events = 0;
  ASSERT_FALSE(WaitCommEvent(port_, &events, &pending_));
  Send("abc");
  // Proves that the three bytes have arrived; without it the check below could pass merely by
  // being early.
  Take(3);
  EXPECT_EQ(WaitForSingleObject(pending_.hEvent, 0), WAIT_TIMEOUT);
  Send("~");
  ASSERT_EQ(WaitForSingleObject(pending_.hEvent, kPatience), WAIT_OBJECT_0);
  EXPECT_EQ(events, EV_RXFLAG);

  modem_.DropCarrier();
  ASSERT_TRUE(WaitCommEvent(port_, &events, nullptr));
  EXPECT_EQ(events, EV_RLSD);
  // The "~" was left unread on purpose: bytes received before the loss can still be read, and the
  // read after them fails.
  EXPECT_EQ(Take(1), "~");
  char byte = 0;
  EXPECT_FALSE(ReadFile(port_, &byte, 1, nullptr, nullptr));
}

}  // namespace
