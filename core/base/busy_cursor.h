// The wait cursor, shown as long as one of these objects lives:
//
//   BusyCursor busy;                  during a long operation
//   BusyCursor quiet(kSuspended);     the normal cursor again, for a dialog in the midst of one
//
// Used on the windows' thread. Without a display, in tests and tools, nothing is shown.
#pragma once

#include "platform/base/types.h"

namespace core {

// The interface through which the cursor reaches the program's windows.
class BusyDisplay {
 public:
  virtual ~BusyDisplay() = default;
  virtual void ShowWaitCursor(bool wait) = 0;
  virtual void TellWindow(HWND window, bool busy) = 0;  // Sends wm::kWindowBusy.
};

enum Suspended { kSuspended };

class BusyCursor {
 public:
  BusyCursor();
  explicit BusyCursor(Suspended);
  // The window is told that it is busy, unless another one was told so before.
  explicit BusyCursor(HWND window);
  BusyCursor(const BusyCursor&) = delete;
  ~BusyCursor();

  static void SetDisplay(BusyDisplay* display);  // Call it on the windows' thread.
  static bool IsWindowThread();                  // always false without a display
  // Lets the busy window take input for a while, as when a box asks whether to go on, or blocks it again.
  static void LetWindowReact(bool react);
  // Ends the window's busy state although the operation goes on.
  static void Release();
};

}  // namespace core
