#include "uikit/dialogs/xdialog.h"

#include "core/app/window_messages.h"
#include "uikit/dialogs/modal_notice.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {
namespace {

bool IsOwnerButton(HWND window) {
  return GetClassName(window) == "Button" && (GetWindowStyle(window) & BS_TYPEMASK) == BS_OWNERDRAW;
}

}  // namespace

XDialog::XDialog(unsigned number, HWND owner)
    : CDialog(number, owner), link_([this] {
        if (m_hWnd) PostMessage(wm::kCloseDialog);
      }) {}

const MessageMap& XDialog::Messages() {
  static const MessageMap map{CDialog::Messages(),
                              {
                                  On(WM_DRAWITEM, &XDialog::OnDrawItem),
                                  On(WM_WINDOWPOSCHANGING, &XDialog::OnWindowPosChanging),
                              }};
  return map;
}

bool XDialog::OnInitDialog() {
  const bool result = CDialog::OnInitDialog();
  AttachFields(m_hWnd);
  return result;
}

// Without a default button, Enter presses the one that has the focus.
bool XDialog::PreTranslateMessage(const MSG& message) {
  if (message.message == WM_KEYDOWN && message.wParam == VK_RETURN && IsOwnerButton(GetFocus()) &&
      !SendMessage(DM_GETDEFID)) {
    ::SendMessage(GetFocus(), BM_CLICK);
    return true;
  }
  return CDialog::PreTranslateMessage(message);
}

void XDialog::OnDrawItem(UINT id, DRAWITEMSTRUCT& item) {
  CWnd* control = FromHandle(item.hwndItem);
  if (control && control->SendChildNotifyLastMsg()) return;
  if (item.CtlType == ODT_BUTTON)
    DrawOwnerButton(item);
  else
    CDialog::OnDrawItem(id, item);
}

void XDialog::OnWindowPosChanging(WINDOWPOS& place) {
  SendMessageToDescendants(wm::kCloseDropDowns);
  CDialog::OnWindowPosChanging(place);
}

const MessageMap& XModalDialog::Messages() {
  static const MessageMap map{XDialog::Messages(), {On(wm::kCloseDialog, &XModalDialog::OnCloseRequest)}};
  return map;
}

std::intptr_t XModalDialog::DoModal() {
  const ModalNotice notice;
  return XDialog::DoModal();
}

LRESULT XModalDialog::OnCloseRequest(WPARAM, LPARAM) {
  EndDialog(IDCANCEL);
  return 0;
}

RECT PlaceBeside(const RECT& window, const RECT& keep_clear, const RECT& desktop) {
  if (IsRectEmpty(IntersectRect(window, keep_clear))) return window;
  const int width = Width(window), height = Height(window);
  const auto at = [&](int left, int top) { return RECT{left, top, left + width, top + height}; };

  // Below or above, whichever has more room...
  const int below = desktop.bottom - keep_clear.bottom, above = keep_clear.top - desktop.top;
  if (below >= above && height <= below) return at(window.left, keep_clear.bottom + (below - height) / 2);
  if (below < above && height <= above) return at(window.left, desktop.top + (above - height) / 2);
  const int top = below >= above ? desktop.bottom - height : desktop.top;

  // ... else at a side, where it may have to cover a part.
  const int right = desktop.right - keep_clear.right, left = keep_clear.left - desktop.left;
  if (right >= left && width <= right) return at(keep_clear.right + (right - width) / 2, window.top);
  if (right < left && width <= left) return at(desktop.left + (left - width) / 2, window.top);
  return at(right >= left ? desktop.right - width : desktop.left, top);
}

void FitWindowToDesktop(HWND window, const RECT& keep_clear) {
  const RECT before = GetWindowRect(window), place = PlaceBeside(before, keep_clear, MonitorFromRect(before).work);
  if (place != before) MoveWindow(window, place);
}

}  // namespace uikit
