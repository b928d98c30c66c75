/*
 * Drives the modal dialogs with injected keys and checks what they leave in the modem list, the
 * phone book and the dialling location. The input is queued before a dialog opens, because the
 * opening call returns only when the dialog has closed.
 */
#include "platform/lines/dialogs/line_dialogs.h"

#include <gtest/gtest.h>

#include "platform/lines/location.h"
#include "platform/lines/modem_list.h"
#include "platform/lines/ras.h"
#include "testkit/windows.h"

namespace {

// Types into one field after another, and then presses Enter.
void FillIn(std::initializer_list<std::string> fields) {
  for (const std::string& text : fields) {
    testkit::WhenIdle([=] { inject::TypeText(text); });
    testkit::WhenIdle([] { inject::PressKey(VK_TAB); });
  }
  testkit::WhenIdle([] { inject::PressKey(VK_RETURN); });
}

TEST(LineDialogs, AModemIsInstalledOnceItsDeviceExists) {
  FillIn({"Desk", "/dev/nowhere"});
  FillIn({});  // the complaint
  // Refuse has put the focus back on the device and selected its text, so typing replaces it. The
  // empty text leaves the default link command untouched.
  FillIn({"/dev/null", "", "44", "0113"});
  ASSERT_TRUE(InstallModem(0));
  const ModemInfo modem = FindModem("Desk").value();
  EXPECT_EQ(modem.device, "/dev/null");
  EXPECT_EQ(modem.link_command, kDefaultLinkCommand);
  EXPECT_EQ(GetDiallingLocation().value().area_code, "0113");
}

TEST(LineDialogs, AnEntryIsCreatedAndGetsAnInstalledModemWhenEdited) {
  ASSERT_TRUE(AddModem("Desk", "/dev/null", ""));
  FillIn({"Games", "44", "0845", "4960000"});
  ASSERT_EQ(RasCreatePhonebookEntryA(0), ERROR_SUCCESS);
  RASENTRY created, edited;
  ASSERT_EQ(RasGetEntryPropertiesA("Games", &created), ERROR_SUCCESS);
  EXPECT_EQ(created.szAreaCode + " " + created.szLocalPhoneNumber + " " + created.szDeviceName, "0845 4960000 Desk");

  edited = created;
  edited.szDeviceName = "Gone";
  ASSERT_EQ(RasSetEntryPropertiesA("Games", edited), ERROR_SUCCESS);
  // Enter alone accepts the dialog. The entry names a modem that is not installed, and must come
  // back with "Desk" and otherwise unchanged.
  FillIn({});
  ASSERT_EQ(RasEditPhonebookEntryA(0, "Games"), ERROR_SUCCESS);
  ASSERT_EQ(RasGetEntryPropertiesA("Games", &edited), ERROR_SUCCESS);
  EXPECT_EQ(edited, created);
  EXPECT_EQ(RasEditPhonebookEntryA(0, "Nobody"), ERROR_CANNOT_FIND_PHONEBOOK_ENTRY);
}

}  // namespace
