#include "games/client/dialogs/message_box.h"

#include "games/client/dialogs/card_fail_dlg.h"
#include "games/client/dialogs/message_box_dlg.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/texts.h"
#include "platform/frame/win_app.h"

namespace games {

std::string CIFMessageBox::LoadText(unsigned id) const { return ClientText(id); }

LRESULT CIFMessageBox::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_NCHITTEST) return HTCAPTION;
  const LRESULT result = Dialog::WindowProc(message, wparam, lparam);
  if (message == WM_INITDIALOG) CoverWaitingWindow();
  return result;
}

// The waiting windows have a box's size, so their edge would show beside a box that lay a little higher.
void CIFMessageBox::CoverWaitingWindow() {
  if (!owner_) return;
  const RECT own = GetWindowRect(), owner = ::GetWindowRect(owner_);
  if (Width(own) > Width(owner) || Height(own) > Height(owner)) return;
  const POINT place = MapWindowPoint(owner_, 0, CentredPlace(*this, owner_));
  SetWindowPos(0, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// The box belongs to the window in use, also while that is disabled, as during a request. Another pop-up would come up
// over it with the box. The main window is held too, or the player could quit underneath it.
int CIFMessageBox::Run() {
  const HWND before = GetActiveWindow();
  owner_ = GetSafeOwner(before);
  const HWND main = AfxGetMainWnd() ? AfxGetMainWnd()->m_hWnd : 0;
  if (!::IsWindowVisible(owner_)) owner_ = main;
  const bool holds_main = main && main != owner_ && ::IsWindowEnabled(main);
  if (holds_main) ::EnableWindow(main, false);
  const int result = int(DoModal());
  if (holds_main) ::EnableWindow(main, true);
  // A pop-up whose request has failed is still disabled. Without this, the main window would keep the keyboard.
  Dialog* popup = before != main ? FromHandle<Dialog>(before) : nullptr;
  if (popup && !popup->IsWindowEnabled()) popup->TakeFocus();
  return result;
}

CIFMessageBox& CIFMessageBoxSvrFactory::CreateObject(MessageBoxKind kind) {
  if (!box_ && kind == MessageBoxKind::kCardFailure) box_ = std::make_unique<CCardFailDlg>();
  if (!box_) box_ = std::make_unique<CMessageBoxDlg>();
  return *box_;
}

}  // namespace games
