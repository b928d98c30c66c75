#include "mailapp/shell/frame/header_bar.h"

#include "mailapp/shell/frame/frame_kid.h"
#include "platform/dialogs/dialog.h"

namespace mailapp {
namespace {

// With Ctrl or Shift these are also the frame's keys for the text below the bar.
bool IsEditKey(const MSG& message) {
  const WPARAM key = message.wParam;
  return (message.message == WM_KEYDOWN || message.message == WM_KEYUP) &&
         (key == VK_INSERT || key == VK_DELETE || key == 'C' || key == 'V' || key == 'X');
}

}  // namespace

void HeaderBar::OnInitialUpdate() {
  UpdateData(false);
  AttachFields(m_hWnd);
  FrameKid::EnableBarNotify(*this);
}

bool HeaderBar::RememberFocus(HWND window) {
  focus_ = window && IsChild(m_hWnd, window) ? window : 0;
  return focus_;
}

bool HeaderBar::RestoreFocus() {
  if (!IsWindow(focus_)) return false;
  ::SetFocus(focus_);
  return true;
}

bool HeaderBar::PreTranslateMessage(const MSG& message) {
  return IsEditKey(message) ? IsDialogMessage(m_hWnd, message) : CDialogBar::PreTranslateMessage(message);
}

}  // namespace mailapp
