// A test that works the setup hub and its pages.
#pragma once

#include <gmock/gmock.h>

#include "games/client/testing/client_test.h"
#include "games/setup/setup_dlg.h"

namespace games::testing_support {

// OpenHub() must come before the helpers that use hub or its page. Report() destroys the hub's
// window, after which a test may open another.
class HubTest : public ClientTest {
 protected:
  // The client starts in the language of its settings, so the restart notice appears only when a
  // test saves another one.
  HubTest() { app.state.language_code = app.settings.language; }

  void OpenHub(unsigned page_button = 0, CTSDIALOG_ID start_page = kIdNone) {
    hub = new CSetupDlg(&main_window, start_page);
    ASSERT_TRUE(hub->Create());
    if (page_button) Press(*hub, page_button);
  }
  CTSDialog& page() { return *hub->shown_page(); }
  // The dialog that a page has opened.
  CTSDialog& dialog() {
    CTSDialog* const active = CWnd::FromHandle<CTSDialog>(GetActiveWindow());
    // An active hub means that no page has opened a dialog. Throwing ends the test before it works
    // the wrong window.
    if (!active || active == hub) throw std::runtime_error("no dialog is open");
    return *active;
  }
  void AwaitHub() {
    // A save that stops enables the page and then the hub, so both are awaited.
    ASSERT_TRUE(Eventually([&] { return hub->IsWindowEnabled() && page().IsWindowEnabled(); }));
  }

  // Presses SAVE or CANCEL, and returns the hub's report.
  LPARAM Close(unsigned button = CSetupDlg::kSaveButton) {
    Press(*hub, button);
    return Report();
  }
  LPARAM Report() {
    EXPECT_TRUE(Eventually([&] { return !main_window.reports.empty(); }));
    hub->DestroyWindow();
    // The exchange empties the list, so the next hub in the same test waits for its own report.
    return std::exchange(main_window.reports, {}).at(0).second;
  }
  static CTSRegistry Stored() {
    // Loading a fresh object shows what was written, not what app.settings holds in memory.
    CTSRegistry stored;
    EXPECT_TRUE(stored.Load());
    return stored;
  }

  static void Press(CTSDialog& window, unsigned id) { window.Find<skin::Pressable>(id)->DoClick(); }
  static void Type(CTSDialog& window, unsigned id, std::string_view text) {
    window.Find<CTSEditBox>(id)->SetText(text);
  }
  static std::string Typed(CTSDialog& window, unsigned id) { return window.Find<CTSEditBox>(id)->GetText(); }
  static std::string Caption(CTSDialog& window, unsigned id) { return window.Find<skin::Control>(id)->GetCaption(); }
  static void Select(CTSDialog& window, unsigned id, int row, skin::Event event = skin::kChanged) {
    CTSListBox& list = *window.Find<CTSListBox>(id);
    list.SetListIndex(row);
    // Sends the page the command for a choice in the list, with the id in the low word and the
    // event in the high word, so that its message map runs the handler.
    window.SendMessage(WM_COMMAND, WPARAM(MAKELPARAM(int(id), int(event))), list.m_hWnd);
  }
  static std::vector<std::string> Rows(CTSDialog& window, unsigned id) {
    const CTSListBox& list = *window.Find<CTSListBox>(id);
    std::vector<std::string> rows;
    for (int i = 0; i < list.GetCount(); i++) rows.push_back(list.GetText(i));
    return rows;
  }

  CSetupDlg* hub = nullptr;
};

}  // namespace games::testing_support
