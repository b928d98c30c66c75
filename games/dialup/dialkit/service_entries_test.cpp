/*
 * Checks ConfigureEntry against the raw bytes in the phone book, once for a merge that succeeds
 * and once for entries that must be refused. Comparing whole encoded values also catches changes
 * to fields that the function has no business with.
 */
#include "games/dialup/dialkit/service_entries.h"

#include <gtest/gtest.h>

#include "platform/base/private_profile.h"
#include "platform/base/registry_key.h"
#include "platform/base/shell.h"
#include "platform/lines/modem_list.h"
#include "platform/lines/ras.h"
#include "platform/lines/stored_entry.h"

namespace games::dialup {
namespace {

TEST(ServiceEntries, TakeTheirNumbersFromTheSettingsAndKeepWhatIsNotTheirs) {
  ASSERT_TRUE(AddModem("Quick", "/dev/null", ""));
  ASSERT_TRUE(WritePrivateProfileString("TS Inet", "PhoneNumber", "555", GetWindowsDirectory() + "/dialkit.ini"));
  // These unusual values would show up as a difference if the merge replaced any of them with a
  // default.
  StoredEntry expected{.key = 0xC3, .first_word = 7, .fifth_word = 9, .country_code = 31, .area_code = "20"};
  expected.reserved = "twenty reserved byte";
  expected.modem = "QUICK";
  expected.device_type = "isdn";
  expected.configuration = "old";
  ASSERT_EQ(expected.Write("TS Inet"), ERROR_SUCCESS);

  // Without a choice the stored modem stays; its name differs in case, so it has no configuration.
  ASSERT_EQ(ConfigureEntry(ServiceEntries()[0], ""), ERROR_SUCCESS);
  // The settings give only a number, so the area code is the built-in 171 and replaces the stored
  // 20.
  expected.area_code = "171";
  expected.number = "555";
  expected.configuration.clear();
  EXPECT_EQ(RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey).Data("TS Inet"), expected.Encode());
}

TEST(ServiceEntries, LeaveAnEntryUnchangedThatIsDamagedOrWouldNotFit) {
  const std::string sound = *StoredEntry{.number = "1"}.Encode();
  // The first case is cut to 100 bytes and must fail as damaged. The second is a good entry whose
  // new number of 48 digits is too long to store.
  for (const auto& [stored, number, error] : {
           std::tuple{sound.substr(0, 100), std::string("2"), DWORD{ERROR_CORRUPT_PHONEBOOK}},
           std::tuple{sound, std::string(48, '2'), DWORD{ERROR_INVALID_PARAMETER}},
       }) {
    RegistryKey book(HKEY_CURRENT_USER, kPhoneBookKey, RegistryKey::Mode::kCreate);
    book.SetBinary("Tessaril", stored);
    EXPECT_EQ(ConfigureEntry({"Tessaril", "", number}, "Quick"), error);
    EXPECT_EQ(book.Data("Tessaril"), stored);
  }
}

}  // namespace
}  // namespace games::dialup
