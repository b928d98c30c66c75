/*
 * Puts the kit's client object over the MDI client window that the base frame creates, and routes
 * commands to it. A choice in the window menu arrives in DefWindowProc as a child's id and goes on
 * to ChooseChild, directly or by way of the dialog that lists more windows. This replaces the
 * default activation, which doesn't know the kit's icons.
 */
#include "uikit/mdi/xmdi_frame_wnd.h"

#include "uikit/mdi/select_window_dialog.h"
#include "uikit/mdi/xmdi_child_wnd.h"

namespace uikit {

const MessageMap& XMDIFrameWnd::Messages() {
  static const MessageMap map{CMDIFrameWnd::Messages(),
                              {
                                  On(WM_CREATE, &XMDIFrameWnd::OnCreate),
                                  OnCommand(ID_LINE_UP_ICONS, &XMDIFrameWnd::OnLineUpIcons),
                                  OnCommand(ID_MINIMIZE_ALL, &XMDIFrameWnd::MinimizeAll),
                              }};
  return map;
}

int XMDIFrameWnd::OnCreate(CREATESTRUCT& window) {
  if (CMDIFrameWnd::OnCreate(window) == -1) return -1;
  // The base call has to come first, since it sets m_hWndMDIClient. A client that already has a
  // window isn't subclassed again; a failure ends the creation.
  return client_->m_hWnd || client_->SubclassWindow(m_hWndMDIClient) ? 0 : -1;
}

void XMDIFrameWnd::OnLineUpIcons() { client_->ArrangeIconTitles(); }

void XMDIFrameWnd::MinimizeAll() {
  for (XMDIChildWnd* child = client_->FirstKitChild(); child; child = child->NextKitChild())
    if (!child->IsMinimized()) child->ShowFrame(SW_SHOWMINNOACTIVE);
}

LRESULT XMDIFrameWnd::DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  const unsigned id = LOWORD(wparam);
  // A nonzero lparam means a control sent the command, not a menu.
  if (message != WM_COMMAND || lparam || id < kFirstMdiChild)
    return CMDIFrameWnd::DefWindowProc(message, wparam, lparam);
  if (id != kMoreMdiChildren) {
    ChooseChild(id);
  } else if (SelectWindowDialog dialog(*this); dialog.DoModal() == IDOK) {
    ChooseChild(dialog.GetChosen());
  }
  return 0;
}

void XMDIFrameWnd::ChooseChild(unsigned id) {
  // The menu ids are the children's window ids.
  auto* chosen = FromHandle<CMDIChildWnd>(client_->GetDlgItem(id));
  if (!chosen) return;
  auto* kit_child = dynamic_cast<XMDIChildWnd*>(chosen);
  bool zoomed = false;
  CMDIChildWnd* active = MDIGetActive(&zoomed);
  if (chosen == active) {
    // Choosing the active window changes something only if it is an icon.
    if (kit_child ? kit_child->IsMinimized() : chosen->IsIconic()) chosen->ActivateFrame(SW_SHOWNORMAL);
  } else if (!zoomed) {
    chosen->ActivateFrame();
  } else {
    if (kit_child) {
      kit_child->ShowFrame(SW_HIDE);
      kit_child->ShowFrame(SW_SHOWMAXIMIZED);
    } else {
      chosen->ShowWindow(SW_SHOWMAXIMIZED);
    }
    // As in the client's OnMDINext, the window that was maximized goes back to its former state
    // without being activated.
    if (auto* before = dynamic_cast<XMDIChildWnd*>(active))
      before->ShowFrame(before->CameMaximizedFromIcon() ? SW_SHOWMINNOACTIVE : SW_SHOWNOACTIVATE);
    else
      active->ShowWindow(SW_SHOWNOACTIVATE);
  }
}

}  // namespace uikit
