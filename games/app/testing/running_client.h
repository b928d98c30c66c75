// The whole client inside the test's process, with a real service. Windows are found by their dialog ids.
#pragma once

#include <algorithm>

#include "games/app/background_dlg.h"
#include "games/app/client_app.h"
#include "games/app/windows.h"
#include "games/client/testing/client_test.h"
#include "games/lobby/board/new_proposal_dlg.h"
#include "games/service/testing/test_player.h"
#include "outside/skin/testing/pictures.h"

namespace games::testing_support {

// Points the installed settings to the test's service.
inline void UseService(const TestService& service) {
  // ASSERT_TRUE returns from this function alone: a failed write marks the test as failed, but the
  // caller goes on.
  ASSERT_TRUE(WriteTessarilRegistry("\\Vidediduvus\\PPP", "TSPort", service.port_text(), REG_SZ));
}

// Fixture that owns the service, the client and the record of message boxes. Members are built
// before the constructor's body, so the app object already exists when the settings are installed,
// and they must be in place before Start. Configure likewise belongs before Start.
class RunningClient : public testing::Test {
 protected:
  explicit RunningClient(const std::string& service_settings = "") : service(service_settings) {
    InstallFreshSettings();
    UseService(service);
  }
  ~RunningClient() override {
    // Members are destroyed after this body, so the client still has its service and the message
    // box record while it shuts down.
    app.ExitInstance();
    for (MSG message; PeekMessage(&message, 0, 0, 0, PM_REMOVE);) {  // a WM_QUIT would end the next test
    }
  }

  void Start(std::vector<std::string> arguments = {}) {
    app.m_arguments = std::move(arguments);
    ASSERT_TRUE(app.InitInstance());
  }

  // Changes the stored settings before the start.
  static void Configure(const std::function<void(CTSRegistry&)>& change) {
    CTSRegistry settings;
    ASSERT_TRUE(settings.Load());
    change(settings);
    ASSERT_TRUE(settings.Save());
  }

  // Starts as a registered player whose password is remembered, and waits for the notice board.
  void StartInLobby(const std::string& nickname) {
    // The temporary player is gone at the end of this statement, before the client logs in under
    // the same nickname.
    TestPlayer(service.port(), nickname);
    Configure([&](CTSRegistry& settings) { settings.AddUser(nickname, TestPlayer::kPassword); });
    Start({"/u", nickname, "/c", "Tessaril Games", "/nn"});
    Press(kIdTerms, CNewsDlg::kCloseButton);
    Await(kIdNoticeBoard);
  }

  // Valid after Start has made the main window; a main window of another type makes the cast throw
  // std::bad_cast.
  CTSDialog& main_window() { return dynamic_cast<CTSDialog&>(*app.m_pMainWnd); }

  // The dialog of that id, once it is shown and takes input. For kIdNone, the main window.
  CTSDialog& Await(CTSDIALOG_ID id) {
    CTSDialog* found = nullptr;
    // The message boxes shown so far go into the exception's text, since they often tell why the
    // dialog did not come.
    if (!Eventually([&] { return (found = Usable(id, GetDesktopWindow())); }))
      throw std::runtime_error("no dialog " + std::to_string(id) + " " + testing::PrintToString(boxes.Take()));
    return *found;
  }

  template <class Control>
  Control& Find(CTSDIALOG_ID dialog, unsigned id) {
    Control* control = nullptr;
    const auto enabled = [&] {
      // Dialog and control are looked up afresh at each try, because a dialog may be closed and
      // opened again in between and a kept pointer would dangle.
      const CTSDialog* shown = Usable(dialog, GetDesktopWindow());
      control = shown ? shown->Find<Control>(id) : nullptr;
      return control && control->GetEnabled() && control->IsWindowVisible();
    };
    if (!Eventually(enabled))
      throw std::runtime_error("no control " + std::to_string(id) + " " + testing::PrintToString(boxes.Take()));
    return *control;
  }

  void Press(CTSDIALOG_ID dialog, unsigned id) {
    const skin::Control& button = Find<skin::Control>(dialog, id);
    // The command goes straight to the button's parent, without mouse or activation, and
    // SendMessage returns when the handler has finished.
    SendMessage(button.GetParent(), WM_COMMAND, id, button.m_hWnd);
  }
  void Type(CTSDIALOG_ID dialog, unsigned id, std::string_view text) { Find<CTSEditBox>(dialog, id).SetText(text); }
  void ClickRow(CTSDIALOG_ID dialog, unsigned id, int row) {
    // Rows count from 0, so row 1 needs a list of at least two rows.
    ASSERT_TRUE(Eventually([&] { return Shown(dialog, id).size() > std::size_t(row); })) << "no row " << row;
    CTSListBox& list = Find<CTSListBox>(dialog, id);
    list.SetListIndex(row);
    // The parent is told of the change and then of the click, with the control's id in the low
    // word and the event in the high word, as WM_COMMAND expects.
    for (const UINT event : {skin::kChanged, skin::kClicked})
      SendMessage(list.GetParent(), WM_COMMAND, WPARAM(MAKELPARAM(int(id), int(event))), list.m_hWnd);
  }
  // The rows of a list; none while its dialog takes no input.
  static std::vector<std::string> Shown(CTSDIALOG_ID dialog, unsigned id) {
    const CTSDialog* shown = Usable(dialog, GetDesktopWindow());
    const CTSListBox* list = shown ? shown->Find<CTSListBox>(id) : nullptr;
    std::vector<std::string> rows;
    for (int row = 0; list && row < list->GetCount(); row++) rows.push_back(list->GetText(row));
    return rows;
  }
  static bool Shows(CTSDIALOG_ID dialog, unsigned id, std::string_view text) {
    return std::ranges::any_of(Shown(dialog, id), [&](const std::string& row) { return row.find(text) != row.npos; });
  }

  void Propose() {
    Press(kIdNoticeBoard, CNoticeBoardDlg::kCreate);
    Press(kIdNewProposal, ProposalForm::kAccept);
    Await(kIdLockerRoom);
  }
  void AcceptChallenger() {
    // The challenge and its acceptance both travel through the service, so the list is watched for
    // "Pending" before the click and for "Accepted" after it. Row 1 is the second row.
    ASSERT_TRUE(Eventually([&] { return Shows(kIdLockerRoom, CLockerRoomDlg::kPlayerList, "Pending"); }));
    ClickRow(kIdLockerRoom, CLockerRoomDlg::kPlayerList, 1);
    Press(kIdLockerPlayerDetails, CIFPlayerDetails::kFirstButton + kAcceptPlayer);
    ASSERT_TRUE(Eventually([&] { return Shows(kIdLockerRoom, CLockerRoomDlg::kPlayerList, "Accepted"); }));
  }

  void PressQuit() { Press(kIdNone, CBackgroundDlg::kQuitButton); }
  std::vector<std::string> AwaitMessages() {
    // EXPECT_TRUE, because ASSERT_TRUE can't be used in a function that returns a value. After a
    // time-out the result is empty.
    EXPECT_TRUE(Eventually([&] { return boxes.Any(); }));
    return boxes.Take();
  }

  TestService service;
  CClientApp app;
  MessageBoxes boxes;

 private:
  // Searches depth first from the topmost window down, so the upper of two dialogs with the same
  // id is found. A hidden or disabled window is skipped together with everything inside it, and so
  // is a window that is no CTSDialog. A lobby dialog that is busy is not returned, but its
  // children are still searched.
  static CTSDialog* Usable(CTSDIALOG_ID id, HWND parent) {
    for (HWND window = GetTopWindow(parent); window; window = GetWindow(window, GW_HWNDNEXT)) {
      CTSDialog* dialog = CWnd::FromHandle<CTSDialog>(window);
      if (!dialog || !dialog->IsWindowVisible() || !dialog->IsWindowEnabled()) continue;
      const auto* lobby = dynamic_cast<LobbyDialog*>(dialog);
      if (dialog->dialog_id() == id && !(lobby && lobby->IsBusy())) return dialog;
      if (CTSDialog* inside = Usable(id, window)) return inside;
    }
    return nullptr;
  }
};

}  // namespace games::testing_support
