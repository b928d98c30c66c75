#include "uikit/views/xform_view.h"

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/win_app.h"

namespace uikit {

const MessageMap& XFormView::Messages() {
  static const MessageMap map{CFormView::Messages(),
                              {
                                  On(WM_CTLCOLOR, &XFormView::DoCtlColor),
                                  On(WM_RBUTTONUP, &XFormView::OnRButtonUp),
                                  On(WM_CONTEXTMENU, &XFormView::DoContextMenu),
                              }};
  return map;
}

bool XFormView::OnCmdMsg(const Command& command) {
  constexpr unsigned kHelp = 57670;
  if (CFormView::OnCmdMsg(command)) return true;
  CWinApp* app = AfxGetApp();
  return command.id == kHelp && app && app->OnCmdMsg(command);
}

void XFormView::OnInitialUpdate() {
  CFormView::OnInitialUpdate();
  AttachFields(m_hWnd);
  // Clicks on the controls are told to the form and its frame.
  for (HWND child = GetTopWindow(); child; child = ::GetWindow(child, GW_HWNDNEXT))
    SetWindowExStyle(child, GetWindowExStyle(child) & ~DWORD{WS_EX_NOPARENTNOTIFY});
}

void XFormView::OnDocumentChanged(CView*, LPARAM, void*) {
  UpdateData(false);
  Invalidate();
}

SIZE XFormView::GetFormSize() const {
  const DialogTable* table = DialogTable::Find(number_);
  return table ? table->Arrange(GetFont()).client : SIZE{};
}

void XFormView::OnRButtonUp(UINT keys, POINT at) {
  if (!(keys & MK_LBUTTON)) CFormView::OnRButtonUp(keys, at);
}

LRESULT XFormView::DoContextMenu(HWND, POINT) { return Default(); }

HBRUSH XFormView::DoCtlColor(HDC dc, HWND control, UINT kind) { return OnCtlColor(dc, control, kind); }

LRESULT XMDIFormView::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  return focus_.Takes(*this, message) ? 0 : XFormView::WindowProc(message, wparam, lparam);
}

}  // namespace uikit
