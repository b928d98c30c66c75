/*
 * Tests Dialsmith from the stored bytes up to the window. The first test changes an entry directly
 * in the registry; the others open the dialog or examine the layouts. Tests that open it install
 * two modems first, because a single one would make it press OK and close.
 */
#include <gmock/gmock.h>

#include "games/dialup/common/dial_up_system.h"
#include "games/dialup/dialsmith/dialsmith_dialog.h"
#include "games/dialup/dialsmith/entry_details.h"
#include "platform/base/registry_key.h"
#include "platform/lines/modem_list.h"
#include "platform/lines/ras.h"
#include "platform/lines/stored_entry.h"
#include "platform/menus/menu.h"
#include "testkit/looks.h"
#include "testkit/windows.h"

namespace games::dialup {
namespace {

TEST(Dialsmith, ChangesTheModemInPlaceAndKeepsTheValuesType) {
  StoredEntry entry{.number = "1", .modem = "A long modem name", .device_type = "modem", .configuration = "kept"};
  RegistryKey book(HKEY_CURRENT_USER, kPhoneBookKey, RegistryKey::Mode::kCreate);
  // Stored with an unusual type, so that a rewrite with the ordinary one would be noticed.
  ASSERT_EQ(RegSetValueEx(book.get(), "KX Tandry", REG_NONE, *entry.Encode()), ERROR_SUCCESS);
  // The first round replaces a long name with a shorter one, and the comparison of all bytes shows
  // that nothing of the long name is left. The second passes an empty name, which must leave
  // "Short" in place.
  for (const char* modem : {"Short", ""}) {
    EXPECT_EQ(SetEntryModem("KX Tandry", modem), ERROR_SUCCESS);
    entry.modem = "Short";
    RegValue value;
    ASSERT_EQ(RegQueryValueEx(book.get(), "KX Tandry", &value), ERROR_SUCCESS);
    EXPECT_EQ(value.data, entry.Encode());
    EXPECT_EQ(value.type, REG_NONE);
  }
}

TEST(Dialsmith, ListsTheDetailsOfTheChosenEntry) {
  StartDialUpSystem();
  ASSERT_TRUE(AddModem("One", "/dev/null", "") && AddModem("Two", "/dev/null", ""));
  DialsmithDialog dialog;
  ASSERT_TRUE(dialog.Create(kChooserDialog));
  auto* dialers = CWnd::FromHandle<CComboBox>(dialog.GetDlgItem(kDialerList));
  auto* details = CWnd::FromHandle<CListBox>(dialog.GetDlgItem(kDetailsList));
  dialers->SetCurSel(dialers->FindStringExact(-1, "Tessaril"));
  // Setting the selection from code sends no CBN_SELCHANGE, so the button asks for the details.
  // SendMessage returns after the handler has filled the list.
  dialog.SendMessage(WM_COMMAND, kTestButton);
  std::vector<std::string> lines;
  for (int line = 0; line < details->GetCount(); ++line) lines.push_back(details->GetText(line));
  EXPECT_THAT(lines, testing::ElementsAre("Details for dialer Tessaril", "Offset = 90", ">",
                                          "Telephone number = (171) 4960002", "Country code = 44", "Protocol = PPP",
                                          "Modem = ", "DeviceType = modem", "Settings size = "));
  // An unknown entry gives text as well, with the failure as its last line.
  EXPECT_EQ(EntryDetails("Other").back(), "Failed to fetch details for dialer Other");
}

// The developers' test area lies below the window's edge on purpose.
TEST(Dialsmith, ItsDialogsAreInOrder) {
  // Any other kind of fault in any dialog fails the test.
  EXPECT_THAT(testkit::FaultsOfAllDialogs(), testing::Each(testing::HasSubstr("reaches over the edge")));
}

TEST(Dialsmith, TheSystemMenuOpensTheAboutBox) {
  StartDialUpSystem();
  ASSERT_TRUE(AddModem("One", "/dev/null", "") && AddModem("Two", "/dev/null", ""));
  DialsmithDialog dialog;
  ASSERT_TRUE(dialog.Create(kChooserDialog));
  dialog.ShowWindow(SW_SHOW);
  std::string title;
  // Must be set up before the command is sent: SendMessage doesn't return until the modal About
  // box has closed, and this callback is what closes it.
  testkit::WhenIdle([&] {
    const HWND box = GetLastActivePopup(dialog);
    title = GetWindowText(box);
    EndDialog(box, IDOK);
  });
  const HMENU menu = GetSystemMenu(dialog);
  // OnInitDialog appends About last, so the last item's identifier is the command.
  dialog.SendMessage(WM_SYSCOMMAND, GetMenuItemID(menu, GetMenuItemCount(menu) - 1));
  EXPECT_EQ(title, "About Dialsmith");
}

}  // namespace
}  // namespace games::dialup
