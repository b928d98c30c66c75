/*
 * Paints the desk, drives the icon animation and passes on what is dropped on it. The timer runs
 * from kStarted until the window is destroyed, and each tick moves the shared animation on before
 * the children hear of it.
 */
#include "mailapp/shell/frame/desk_client.h"

#include "core/app/window_messages.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/menus/context_menu.h"

namespace mailapp {

const MessageMap& DeskClient::Messages() {
  // Built once, at the first call, on top of the base class's map.
  static const MessageMap map{XMDIClientWnd::Messages(),
                              {
                                  On(WM_ERASEBKGND, &DeskClient::OnEraseBkgnd),
                                  On(WM_DESTROY, &DeskClient::OnDestroy),
                                  On(wm::kStarted, &DeskClient::OnStarted),
                                  OnRegistered(DragDropMessage(), &DeskClient::OnDragDrop),
                              }};
  return map;
}

bool DeskClient::OnEraseBkgnd(HDC dc) {
  FillRect(dc, GetClientRect(), GetSysColorBrush(COLOR_APPWORKSPACE));
  return true;
}

void DeskClient::OnStarted() {
  timer_.Start(0, [this] { Animate(); });
}

void DeskClient::OnDestroy() {
  // The timer's action uses this object, so it stops before the window goes.
  timer_.Stop();
  XMDIClientWnd::OnDestroy();
}

void DeskClient::Animate() {
  // While the main window is an icon the animation stands still, and later goes on from the same
  // step.
  if (::IsIconic(GetParent())) return;
  animation_.Advance();
  SendMessageToDescendants(wm::kAnimationTick, 0, 0, /*deep=*/false);
}

LRESULT DeskClient::DoContextMenu(HWND window, POINT screen) {
  // A click that came from another window shows no menu here.
  if (window == m_hWnd) ShowContextMenu(MenuContext::kDesk, window, screen);
  return 0;
}

// The main window knows what to do with things that are dropped beside all documents.
LRESULT DeskClient::OnDragDrop(WPARAM kind, LPARAM drag) {
  return ::SendMessage(GetParent(), DragDropMessage(), kind, drag);
}

}  // namespace mailapp
