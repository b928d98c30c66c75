// What the libraries without windows ask of the program: alerts, boxes, the wait cursor, notices to the other mail
// program. Start-up makes one of these on the main thread; it ends after everything else.
#pragma once

#include <memory>

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "uikit/names.h"

namespace uikit {

class CoreWindows {
 public:
  explicit CoreWindows(MailProgram self);
  ~CoreWindows();
  CoreWindows(const CoreWindows&) = delete;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

// Tells the frame and every window in it when memory runs low.
void CheckLowMemory(HWND frame);

}  // namespace uikit
