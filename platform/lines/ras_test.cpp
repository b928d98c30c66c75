/*
 * Tests the phone book, the rules for the number to dial, and whole calls against a test modem.
 * The RemoteAccess fixture stores the entry "Provider" for that modem. Its Dial turns the
 * notifier's reports into one awaited result, and its HangUp waits until the handle is invalid,
 * because only then is the port free for the next call. IsGone refreshes status_, which the tests
 * read afterwards.
 */
#include "platform/lines/ras.h"

#include <gmock/gmock.h>

#include <future>

#include "platform/lines/location.h"
#include "platform/lines/stored_entry.h"
#include "platform/lines/testing/test_modem.h"

namespace {

using testing::HasSubstr;
using testkit::Await;

// The space and the hyphen must be gone from what is dialled, see the log in
// BringsTheLinkUpAndDown.
const RASENTRY kEntry{.szLocalPhoneNumber = "0845 496-0000", .szDeviceName = "Test Modem"};

TEST(PhoneBook, KeepsAnEntryAndItsServerType) {
  // 0x21D is 0x200, 0x10, 0x8, 0x4 and 0x1 together. It differs from the default 0x18, so an equal
  // result shows that the options were stored.
  RASENTRY entry{.dwfOptions = 0x21D, .dwCountryID = 353, .dwCountryCode = 353, .szAreaCode = "1"}, read;
  entry.ipaddrDns = "10.0.0.53";
  ASSERT_EQ(RasSetEntryPropertiesA("Far", entry), ERROR_SUCCESS);
  StoredEntry stored;
  ASSERT_EQ(stored.Read("Far"), ERROR_SUCCESS);
  // RASENTRY has no server type, so it is set in the record directly. The next
  // RasSetEntryPropertiesA has to carry it over.
  stored.server_type = "RVN";
  ASSERT_EQ(stored.Write("Far"), ERROR_SUCCESS);

  entry.szLocalPhoneNumber = "5550000";
  // Another case of the letters must reach the same entry, not make a second one.
  ASSERT_EQ(RasSetEntryPropertiesA("far", entry), ERROR_SUCCESS);
  ASSERT_EQ(RasGetEntryPropertiesA("Far", &read), ERROR_SUCCESS);
  EXPECT_EQ(read, entry);
  ASSERT_EQ(stored.Read("Far"), ERROR_SUCCESS);
  EXPECT_EQ(stored.server_type, "RVN");

  EXPECT_EQ(RasValidateEntryNameA("Far"), ERROR_ALREADY_EXISTS);
  EXPECT_EQ(RasValidateEntryNameA("a\\b"), ERROR_INVALID_NAME);
  EXPECT_EQ(RasDeleteEntryA("Far"), ERROR_SUCCESS);
  EXPECT_EQ(RasGetEntryPropertiesA("Far", &read), ERROR_CANNOT_FIND_PHONEBOOK_ENTRY);
}

TEST(PhoneBook, ARecordsOffsetsAndLengthsAreChecked) {
  const std::string good = *StoredEntry{.key = 0, .area_code = "01", .number = "234", .modem = "M"}.Encode();
  // An octal escape ends after three digits, so "\000234" is a NUL and then 234. The length is
  // given because the text has NULs inside: 3 + 4 + 4 = 11 bytes.
  EXPECT_EQ(good.substr(32, 11), std::string("01\000234\0PPP\0", 11));
  EXPECT_EQ(good[63], 'M');
  // A record cut short at any point must be refused.
  for (std::size_t size = 0; size < good.size(); ++size) EXPECT_FALSE(StoredEntry::Decode(good.substr(0, size)));
  // Each field in turn becomes 0xFFFFFFFF, which would wrap around if something were added to it
  // before the check.
  for (std::size_t offset : {8, 12, 20, 24})
    EXPECT_FALSE(StoredEntry::Decode(std::string(good).replace(offset, 4, 4, '\xFF'))) << offset;
  EXPECT_FALSE(StoredEntry{.configuration = std::string(900, 'x')}.Encode());
}

TEST(Location, DecidesWhatIsDialled) {
  ASSERT_TRUE(SetDiallingLocation({44, "0171", "9,"}));
  // 171 and 0171 are the same area, so only the outside-line prefix is added. The next case keeps
  // the area code, being another area of the same country. Without an area code the number goes
  // out as it stands. Abroad it is 00, 353, then 01 without its zero.
  EXPECT_EQ(NumberToDial(44, "171", "4960000"), "9,4960000");
  EXPECT_EQ(NumberToDial(44, "0845", "4960000"), "9,08454960000");
  EXPECT_EQ(NumberToDial(44, "", "08454960000"), "9,08454960000");
  EXPECT_EQ(NumberToDial(353, "01", "4960000"), "9,0035314960000");
}

class RemoteAccess : public testing::Test {
 protected:
  // EXPECT and not ASSERT, which returns from the function and so does not compile in a
  // constructor.
  RemoteAccess() { EXPECT_EQ(RasSetEntryPropertiesA("Provider", kEntry), ERROR_SUCCESS); }

  // Returns the error of the last report.
  DWORD Dial(const RASDIALPARAMS& parameters = {"Provider"}) {
    // Shared, because std::function needs a notifier that can be copied and a promise cannot be.
    // The reporting thread may also still hold it after Dial has returned.
    auto outcome = std::make_shared<std::promise<DWORD>>();
    auto notifier = [outcome](RASCONNSTATE state, DWORD error) {
      // A second set_value would throw, so this relies on one final report for each call.
      if (state & RASCS_DONE) outcome->set_value(error);
    };
    const DWORD refusal = RasDialA(parameters, notifier, &connection_);
    // A refused call makes no reports, and waiting for one would never end.
    return refusal != ERROR_SUCCESS ? refusal : outcome->get_future().get();
  }
  bool HangUp() {
    return RasHangUpA(connection_) == ERROR_SUCCESS && Await([&] { return IsGone(); });
  }
  bool IsGone() { return RasGetConnectStatusA(connection_, &status_) == ERROR_INVALID_HANDLE; }

  // Dials from a process of its own, which then ends without a word.
  void DialAndDie(bool ends_with_program) {
    // The fast style forks and goes on from here, so the child dials the modem this fixture has
    // already set up. The other style would run the test again from its start.
    GTEST_FLAG_SET(death_test_style, "fast");
    // _exit skips destructors and exit handlers, so nothing gets the chance to hang up. The exit
    // code carries the error of Dial, with 0 for a call that is up.
    EXPECT_EXIT(_exit(int(Dial({.szEntryName = "Provider", .ends_with_program = ends_with_program}))),
                testing::ExitedWithCode(0), "");
  }

  testkit::TestModem modem_{{.link = true}};
  HRASCONN connection_ = 0;
  RASCONNSTATUS status_;
};

TEST_F(RemoteAccess, BringsTheLinkUpAndDown) {
  ASSERT_EQ(Dial({"Provider", "", "ann", "a\"b\\\xFC"}), ERROR_SUCCESS);
  EXPECT_THAT(modem_.Log(), HasSubstr("ATQ0V1&C1&D2\nATDT08454960000\n"));
  // The quote and the backslash come out escaped, and the byte FC comes out as C3 BC, its letter
  // in UTF-8.
  EXPECT_THAT(modem_.LinkOptions(), HasSubstr("user \"ann\"\npassword \"a\\\"b\\\\\xC3\xBC\"\ndefaultroute\n"));
  RASPPPIP projection;
  ASSERT_EQ(RasGetProjectionInfoA(connection_, &projection), ERROR_SUCCESS);
  EXPECT_EQ(projection.szIpAddress + " " + projection.szServerIpAddress, "10.64.0.2 10.64.0.1");
  HRASCONN second = 0;
  EXPECT_EQ(RasDialA({"Provider"}, nullptr, &second), ERROR_PORT_ALREADY_OPEN);

  ASSERT_TRUE(HangUp());
  EXPECT_THAT(modem_.Log(), HasSubstr("ATH\non hook\n"));
  EXPECT_FALSE(modem_.LinkRuns());
}

TEST_F(RemoteAccess, AFailedDialTellsWhy) {
  for (const auto& [answer, error] : {std::pair{"BUSY", 676u}, {"NO ANSWER", 678u}, {"NO DIALTONE", 680u}}) {
    modem_.Answer(answer);
    EXPECT_EQ(Dial(), error);
    ASSERT_FALSE(IsGone());
    EXPECT_EQ(status_.rasconnstate, RASCS_Disconnected);
    EXPECT_EQ(status_.dwError, error);
    std::string text;
    EXPECT_EQ(RasGetErrorStringA(error, &text), ERROR_SUCCESS);
    ASSERT_TRUE(HangUp());
  }
  // The carriage return would end the dial command and begin another. The error arrives in a
  // report, after the call has begun, so there is a handle to hang up.
  EXPECT_EQ(Dial({"Provider", "1\rAT&F"}), ERROR_BAD_PHONE_NUMBER);
  ASSERT_TRUE(HangUp());
  EXPECT_EQ(Dial({"Provider", "", "ann", "wrong"}), ERROR_AUTHENTICATION_FAILURE);
  ASSERT_TRUE(HangUp());
  EXPECT_EQ(Dial({"Nobody"}), ERROR_CANNOT_FIND_PHONEBOOK_ENTRY);
}

TEST_F(RemoteAccess, HangsUpWhileItRings) {
  modem_.Answer("SILENCE");
  // Not through Dial, which would wait for an outcome that this silent modem does not give.
  ASSERT_EQ(RasDialA({"Provider"}, nullptr, &connection_), ERROR_SUCCESS);
  // Makes sure that the hang-up falls into the dialling and not before it.
  ASSERT_TRUE(modem_.AwaitLog("ATDT"));
  ASSERT_TRUE(HangUp());
  EXPECT_TRUE(modem_.AwaitLog("on hook"));
}

TEST_F(RemoteAccess, ALostCarrierEndsTheLink) {
  ASSERT_EQ(Dial(), ERROR_SUCCESS);
  modem_.DropCarrier();
  // IsGone has to be false as well, since only then has status_ been filled by this look.
  ASSERT_TRUE(Await([&] { return !IsGone() && status_.rasconnstate == RASCS_Disconnected; }));
  EXPECT_EQ(status_.dwError, ERROR_REMOTE_DISCONNECTION);
  EXPECT_FALSE(modem_.LinkRuns());
  EXPECT_TRUE(HangUp());
}

TEST_F(RemoteAccess, ACallOutlivesItsProgramUnlessItIsTiedToIt) {
  std::vector<RASCONN> calls;
  ASSERT_EQ(RasEnumConnectionsA(&calls), ERROR_SUCCESS);
  DialAndDie(true);
  ASSERT_TRUE(Await([&] { return RasEnumConnectionsA(&calls) == ERROR_SUCCESS && calls.empty(); }));
  EXPECT_FALSE(modem_.LinkRuns());

  DialAndDie(false);
  HRASCONN second = 0;
  EXPECT_EQ(RasDialA({"Provider"}, nullptr, &second), ERROR_PORT_ALREADY_OPEN);
  ASSERT_EQ(RasEnumConnectionsA(&calls), ERROR_SUCCESS);
  ASSERT_EQ(calls.size(), 1u);
  EXPECT_EQ(calls[0].szEntryName, "Provider");
  EXPECT_TRUE(modem_.LinkRuns());
  // The handle was made in the process that died, so it is taken from the list for HangUp to use.
  connection_ = calls[0].hrasconn;
  EXPECT_TRUE(HangUp());
}

}  // namespace
