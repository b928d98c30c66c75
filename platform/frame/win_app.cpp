#include "platform/frame/win_app.h"

#include <utility>

#include "platform/menus/menu.h"

namespace {
CWinApp* application = nullptr;
}

CWinApp* AfxGetApp() { return application; }

CWnd* AfxGetMainWnd() {
  CWinThread* thread = AfxGetThread();
  return thread && thread->m_pMainWnd ? thread->m_pMainWnd : application ? application->m_pMainWnd : nullptr;
}

int AfxMessageBox(std::string_view text, UINT type) {
  return application ? application->DoMessageBox(text, type) : MessageBox(CWnd::GetSafeOwner(), text, {}, type);
}

CWinApp::CWinApp() {
  m_bAutoDelete = false;
  application = this;
  TakeThread();
  RegisterStandardControls();
  RegisterMenus();
}

CWinApp::~CWinApp() {
  if (application == this) application = nullptr;
}

int CWinApp::Main(std::span<const std::string> arguments) {
  m_arguments.assign(arguments.begin(), arguments.end());
  return Live();
}

int CWinApp::DoMessageBox(std::string_view text, UINT type) {
  if (!(type & MB_ICONMASK)) {
    const UINT buttons = type & MB_TYPEMASK;
    type |= buttons == MB_OK || buttons == MB_OKCANCEL ? MB_ICONEXCLAMATION : MB_ICONQUESTION;
  }
  return MessageBox(CWnd::GetSafeOwner(), text, m_pszAppName, type);
}

void CWinApp::DoWaitCursor(int change) {
  if (change < 0 && !waiting_) return;
  const int before = std::exchange(waiting_, waiting_ + change);
  if (waiting_) {
    const HCURSOR cursor = SetCursor(LoadCursor(IDC_WAIT));
    if (!before) before_waiting_ = cursor;
  } else if (before) {
    SetCursor(before_waiting_);
  }
}
