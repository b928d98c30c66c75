/*
 * Runs dialogs made from a numbered table or from a template in memory. Create and DoModal both go
 * through Make; WM_INITDIALOG then fills the controls from the members, and OK reads them back
 * before the dialog ends.
 */
#include "platform/frame/dialog.h"

#include <utility>

#include "platform/frame/win_app.h"
#include "platform/window/system_commands.h"

const MessageMap& CDialog::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_INITDIALOG, &CDialog::OnInit),
                                  OnCommand(IDOK, &CDialog::OnOK),
                                  OnCommand(IDCANCEL, &CDialog::OnCancel),
                              }};
  return map;
}

CDialog::~CDialog() {
  // By now the derived part is gone, so messages sent during the destruction reach only the
  // handlers of CDialog and its bases.
  if (m_hWnd) DestroyWindow();
}

void CDialog::InitModalIndirect(std::span<const BYTE> block, HWND owner) {
  // The template is copied, so the caller's block may go before DoModal is called.
  block_.assign(block.begin(), block.end());
  owner_ = owner;
}

bool CDialog::Make(HWND owner) {
  // A template takes precedence over the table number.
  return MakeWindow(
      [&] { return block_.empty() ? CreateDialog(number_, owner, nullptr) : CreateDialog(block_, owner, nullptr); });
}

bool CDialog::Create(unsigned number, HWND owner) {
  number_ = number;
  return Make(owner ? owner : GetSafeOwner());
}

std::intptr_t CDialog::DoModal() {
  if (!Make(GetSafeOwner(owner_))) return -1;
  return RunModalDialog(m_hWnd, AfxPreTranslateMessage);
}

bool CDialog::PreTranslateMessage(const MSG& message) {
  return CWnd::PreTranslateMessage(message) || IsDialogMessage(m_hWnd, message);
}

bool CDialog::OnCmdMsg(const Command& command) {
  if (CWnd::OnCmdMsg(command)) return true;
  // The rest are the dialog's own controls, or commands of the program.
  if (command.code || command.notice || command.id >= kFirstSystemCommand || command.id <= IDHELP) return false;
  // Only plain commands above IDHELP and below the system's range get here; the owner is asked
  // before the thread.
  if (CWnd* owner = FromHandle(GetParent()); owner && owner->OnCmdMsg(command)) return true;
  CWinThread* thread = AfxGetThread();
  return thread && thread->OnCmdMsg(command);
}

bool CDialog::OnInitDialog() {
  UpdateData(false);
  return true;
}

void CDialog::OnOK() {
  // The controls must be read while they still exist, so this comes before EndDialog.
  UpdateData(true);
  EndDialog(IDOK);
}

void CDialog::OnCancel() { EndDialog(IDCANCEL); }
