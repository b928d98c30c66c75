// The commands of the main window.
#include <algorithm>

#include "core/app/user_rights.h"
#include "core/base/format.h"
#include "duvariv/commands.h"
#include "duvariv/costs/windows/call_cost_window.h"
#include "duvariv/dial/windows/connection_commands.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/shell/app/file_care.h"
#include "duvariv/shell/app/guide.h"
#include "duvariv/shell/app/mail_program.h"
#include "duvariv/shell/app/online_work.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/dialogs/settings_dialogs.h"
#include "duvariv/shell/dialogs/strings.h"
#include "duvariv/shell/documents/window_menu_entry.h"
#include "duvariv/shell/frame/main_frame.h"
#include "duvariv/shell/frame/strings.h"
#include "duvariv/tools/windows/tool_commands.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/dialogs/xedit.h"
#include "uikit/settings/about_box.h"

namespace duvariv {
namespace {

// The about box with a text field that names the seat, the installation's admin path and the
// configuration's folder. The base class sets the dialog up first, since the field can only be
// filled once the controls exist.
class AboutDuvariv : public AboutBox {
 public:
  explicit AboutDuvariv(HWND owner) : AboutBox(kDialog, owner, LoadString(text::kProgramTitle)) {}

 private:
  static constexpr unsigned kMore = 1220;

  bool OnInitDialog() override {
    AboutBox::OnInitDialog();
    SetWindowText(LoadString(text::kAboutTitle));
    const Configuration& configuration = GetConfiguration();
    // The three arguments have to suit the placeholders in kAboutText.
    more_.AppendText(FormatRes(text::kAboutText, configuration.SeatName(),
                               configuration.files().installation().admin_path, configuration.folder()));
    ::SetFocus(GetDlgItem(IDOK));
    // False tells Windows that the focus has been set here. With true, it would put the focus on
    // the first control instead of OK.
    return false;
  }

  XEdit more_{*this, kMore, {.select_on_tab = false}};
};

// Looks an entry up by its command. Null means that no entry has the command now, as can happen
// when a window closes after its menu was filled.
const WindowMenuEntry* FindWindowEntry(unsigned command) {
  const auto& entries = WindowMenuEntry::All();
  const auto entry = std::ranges::find(entries, command, &WindowMenuEntry::command);
  return entry == entries.end() ? nullptr : *entry;
}

}  // namespace

// ---- Online

void MainFrame::OnToggleOnline() { GetOnlineState().ToggleOnline(OnlineState::Request::kByUser); }

void MainFrame::OnUpdateToggleOnline(CCmdUI& ui) {
  const OnlineState& online = GetOnlineState();
  // The tab and the key belong in a menu only. A button has no m_hMenu, and would show them as
  // part of its caption.
  ui.SetText(LoadString(online.IsOnline() ? text::kGoOffline : text::kGoOnline) + (ui.m_hMenu ? "\tF4" : ""));
  // In the middle of dialling or hanging up there is no settled state to toggle, so the command
  // waits for the end.
  ui.Enable(GetOnlineWork().IsOpen() && !online.IsInTransition());
}

void MainFrame::OnUpdateWithFiles(CCmdUI& ui) { ui.Enable(GetOnlineWork().IsOpen()); }

void MainFrame::OnCollectMail() {
  // If RequireOnline fails, the && ends the command without an alert from here. The alert follows
  // only when the line is there and the collecting couldn't begin. OnSendMail works the same way.
  if (GetOnlineState().RequireOnline(text::kCollectMailTitle) && !GetOnlineWork().CollectMailNow())
    AlertInfoId(m_hWnd, text::kCollectMailTitle, AlertRequest(text::kNoMailAccount));
}

void MainFrame::OnSendMail() {
  if (GetOnlineState().RequireOnline(text::kSendMailTitle) && !GetOnlineWork().SendMailNow())
    AlertInfoId(m_hWnd, text::kSendMailTitle, AlertRequest(text::kSendingIsOff));
}

void MainFrame::OnFetchNews() {
  // Indexed by the result of FetchNewsNow, so the order must follow that enumeration, and a new
  // result needs a new entry. Zero means that there is nothing to report; result 2, for example,
  // gives kNewsServerIsOff.
  static constexpr unsigned kReasons[] = {0, text::kNoNewsServer, text::kNewsServerIsOff, text::kOtherNewsConnection};
  if (!GetOnlineState().RequireOnline(text::kFetchNewsTitle)) return;
  if (const unsigned reason = kReasons[static_cast<int>(GetOnlineWork().FetchNewsNow())])
    AlertInfoId(m_hWnd, text::kFetchNewsTitle, AlertRequest(reason));
}

void MainFrame::OnCheckTime() {
  if (GetOnlineState().RequireOnline(text::kCheckTimeTitle)) GetOnlineWork().CheckTimeNow();
}

void MainFrame::OnStopTransfers() { GetOnlineWork().StopTransfers(); }

// This looks at the line alone, so the command is enabled online even when no transfer is running.
void MainFrame::OnUpdateStopTransfers(CCmdUI& ui) { ui.Enable(GetOnlineState().IsOnline()); }

// ---- Files and settings

void MainFrame::OnFileCommand(UINT command) {
  // The message map sends only kReadMail and the range from kCheckFiles to kCreateFiles here. A
  // command added to that range does nothing until it gets a case.
  switch (command) {
    case command::kReadMail:
      return StartMailProgram(m_hWnd);
    case command::kCheckFiles:
      return CheckFiles(m_hWnd);
    case command::kRebuildMail:
      return RebuildFiles(m_hWnd, FileSet::kMail);
    case command::kRebuildNews:
      return RebuildFiles(m_hWnd, FileSet::kNews);
    case command::kRebuildAddresses:
      return RebuildFiles(m_hWnd, FileSet::kAddresses);
    case command::kCreateFiles:
      return CreateMissingFiles(m_hWnd);
  }
}

void MainFrame::OnSettings(UINT command) {
  struct Entry {
    unsigned command;
    Right right;
    bool (*run)(HWND owner);  // returns whether anything may have changed
  };
  // Each row ties a settings command to the right it needs and the dialog it runs. Only the
  // connections ask for kAlterDialling.
  static constexpr Entry kDialogs[] = {
      {command::kConnections, kAlterDialling, RunConnectionsDialog},
      {command::kProvider, kAdministrateDuvariv, ConfigureProvider},
      {command::kMailAccounts, kAdministrateDuvariv, RunMailAccountsDialog},
      {command::kSending, kAdministrateDuvariv, RunSendingDialog},
      {command::kLocalServers, kAdministrateDuvariv, RunLocalServersDialog},
      {command::kNewsServers, kAdministrateDuvariv, RunNewsServersDialog},
      {command::kTimeSettings, kAdministrateDuvariv, RunTimeDialog},
      {command::kHousehold, kAdministrateDuvariv, RunHouseholdDialog},
      {command::kOptions, kAdministrateDuvariv, RunOptionsDialog},
  };
  // The result is used without a test for the end, so each command that the message map sends
  // here, from kConnections to kOptions, must have a row.
  const Entry& dialog = *std::ranges::find(kDialogs, command, &Entry::command);
  // The right is checked first, so a user without it never sees the dialog. A dialog that reports
  // no change leaves the running work alone.
  if (!GetUserRights().Check(dialog.right, text::kSettingsTitle) || !dialog.run(m_hWnd)) return;
  GetOnlineWork().Reconfigure();
  // This comes after Reconfigure, so that the check already works with the new time settings.
  if (command == command::kTimeSettings) GetOnlineWork().CheckTimeNow();
}

// ---- Windows and help

void MainFrame::OnTool(UINT command) { OpenTool(command); }

void MainFrame::OnCallCosts() { OpenCallCostWindow(); }

void MainFrame::OnWindowEntry(UINT command) {
  // A command whose window has gone meanwhile is ignored.
  if (const WindowMenuEntry* entry = FindWindowEntry(command)) entry->Open();
}

// The pointer serves as a yes or no: an item without an entry is greyed.
void MainFrame::OnUpdateWindowEntry(CCmdUI& ui) { ui.Enable(FindWindowEntry(ui.m_nID)); }

void MainFrame::OnGuide() { ShowDuvarivGuide(); }

void MainFrame::OnAbout() { AboutDuvariv(m_hWnd).DoModal(); }

}  // namespace duvariv
