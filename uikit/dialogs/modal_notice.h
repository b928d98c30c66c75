// While a busy box is up, it makes room for every dialog that opens over it.
#pragma once

#include "core/app/window_messages.h"
#include "platform/window/window.h"
#include "uikit/names.h"

namespace uikit {

// Who hears of modal windows: the main frame, or the busy box itself; 0 while none is up.
HWND GetBusyNoticeWindow();
void SetBusyNoticeWindow(HWND window);

// Stands around the run of each modal dialog. Other threads than the window's don't wait for it.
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
