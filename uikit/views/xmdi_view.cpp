#include "uikit/views/xmdi_view.h"

namespace uikit {

const MessageMap& XMDIView::Messages() {
  static const MessageMap map{CView::Messages(), {On(WM_CONTEXTMENU, &XMDIView::DoContextMenu)}};
  return map;
}

LRESULT XMDIView::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  // When no window of the program had the focus, the view may keep it.
  const bool between_windows = IsWindow(HWND(wparam));
  if (between_windows && focus_.Takes(*this, message)) return 0;
  return CView::WindowProc(message, wparam, lparam);
}

LRESULT XMDIView::DoContextMenu(HWND, POINT) { return Default(); }

}  // namespace uikit
