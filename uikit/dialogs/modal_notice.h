// Tells a busy box to hide while a modal dialog is open over it.
#pragma once

#include "core/app/window_messages.h"
#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

// The window that is told about modal dialogs: the main frame or the busy box. It is 0 while no box is up.
HWND GetBusyNoticeWindow();
void SetBusyNoticeWindow(HWND window);

// Lives for the duration of each modal dialog. Threads other than the window's don't wait for the notice to be handled.
class ModalNotice {
 public:
  ModalNotice() : window_(GetBusyNoticeWindow()) { Tell(1); }
  ~ModalNotice() { Tell(0); }
  ModalNotice(const ModalNotice&) = delete;

 private:
  void Tell(WPARAM opened) const;
  HWND window_;
};

}  // namespace uikit
