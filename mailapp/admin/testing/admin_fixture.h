// For tests of the administration's dialogs. The user's steps are noted first, and carried out one after another in
// whichever dialog is in front by then:
//
//   Press(kNew), Type(kName, "bills"), Press(IDOK), Press(IDOK);
//   RunCommand(command::kConfigureTags);
#pragma once

#include "mailapp/shell/testing/application_fixture.h"
#include "platform/controls/controls.h"
#include "platform/frame/property_sheet.h"
#include "store/admin/admin_file.h"

namespace mailapp {

// Drives dialogs from a test. Press, Type, Select, Tick and ShowPage only note a step, and look up
// the window when the step runs; Control, Rows and Entry act at once, so within a running dialog
// they belong in a step passed to Then.
class AdminFixture : public ApplicationFixture {
 protected:
  static const store::Installation& files() { return GetApp().installation(); }

  // In the front dialog, or on the page that it shows.
  static HWND Control(unsigned id) {
    const HWND dialog = GetActiveWindow();
    if (const HWND control = GetDlgItem(dialog, id)) return control;
    // The pages of a property sheet are its child windows. Hidden ones are skipped, since their
    // controls may bear the same ids.
    for (HWND page = GetWindow(dialog, GW_CHILD); page; page = GetWindow(page, GW_HWNDNEXT))
      if (const HWND control = IsWindowVisible(page) ? GetDlgItem(page, id) : 0) return control;
    ADD_FAILURE() << "'" << GetWindowText(dialog) << "' has no control " << id;
    return 0;
  }
  static std::vector<std::string> Rows(unsigned list) {
    std::vector<std::string> rows;
    for (LRESULT row = 0; row < SendMessage(Control(list), LB_GETCOUNT); row++) {
      // LB_GETTEXT also writes a closing zero, which falls on the string's own terminator.
      rows.emplace_back(std::size_t(SendMessage(Control(list), LB_GETTEXTLEN, WPARAM(row))), '\0');
      SendMessage(Control(list), LB_GETTEXT, WPARAM(row), LPARAM(rows.back().data()));
    }
    return rows;
  }

  static void Then(std::function<void()> step) { testkit::WhenIdle(std::move(step)); }
  static void Press(unsigned button) {
    // Posted, not sent: a click that opens a modal dialog would otherwise not return until that
    // dialog closed, and the step would hang in it.
    Then([button] { PostMessage(Control(button), BM_CLICK); });
  }
  static void Type(unsigned field, const std::string& text) {
    // The text is copied into the step, which runs after the caller's string may be gone.
    Then([=] { SetWindowText(Control(field), text); });
  }
  static void Select(unsigned list, int row) {
    Then([=] {
      SendMessage(Control(list), LB_SETCURSEL, WPARAM(row));
      // LB_SETCURSEL does not notify the parent, so the message that a user's click would cause is
      // sent by hand.
      SendMessage(GetParent(Control(list)), WM_COMMAND, WPARAM(MAKELPARAM(list, LBN_SELCHANGE)), LPARAM(Control(list)));
    });
  }
  static void Tick(unsigned list, int row) {
    Select(list, row);
    Then([list] { SendMessage(Control(list), WM_CHAR, ' '); });
  }
  static void ShowPage(int index) {
    Then([index] { CWnd::FromHandle<CPropertySheet>(GetActiveWindow())->SetActivePage(index); });
  }

  static store::AdminEntry Entry(std::string_view name, store::AdminEntry::Kind kind = store::AdminEntry::kUser) {
    store::AdminEntry entry;
    // A missing entry fails the test but does not stop it; the entry is then returned as it
    // stands.
    EXPECT_EQ(files().admin->FindEntry(name, kind, entry), store::Found::kFound) << name;
    return entry;
  }
};

}  // namespace mailapp
