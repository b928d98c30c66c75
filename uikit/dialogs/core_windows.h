// Implements what the libraries without windows need from the program: alerts, boxes, the wait cursor and notices to
// the other mail program. Start-up creates one on the main thread, and it is destroyed last.
#pragma once

#include <memory>

#include "core/app/inter_app.h"
#include "core/app/window_messages.h"
#include "uikit/namespace.h"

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
