// Shows the hourglass for as long as it lives.
#pragma once

#include "platform/frame/win_app.h"

namespace games {

class WaitCursor {
 public:
  WaitCursor() { Change(1); }
  ~WaitCursor() { Change(-1); }
  WaitCursor(const WaitCursor&) = delete;
  WaitCursor& operator=(const WaitCursor&) = delete;

 private:
  static void Change(int change) {
    if (CWinApp* app = AfxGetApp()) app->DoWaitCursor(change);
  }
};

}  // namespace games
