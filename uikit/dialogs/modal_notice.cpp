#include "uikit/dialogs/modal_notice.h"

#include <atomic>

#include "core/app/window_messages.h"

namespace uikit {
namespace {
std::atomic<HWND> busy_notice_window;
}

HWND GetBusyNoticeWindow() { return busy_notice_window; }
void SetBusyNoticeWindow(HWND window) { busy_notice_window = window; }

void ModalNotice::Tell(WPARAM opened) const {
  if (!window_) return;
  if (GetWindowThreadId(window_) == GetCurrentThreadId())
    SendMessage(window_, wm::kModalChange, opened);
  else
    PostMessage(window_, wm::kModalChange, opened);
}

}  // namespace uikit
