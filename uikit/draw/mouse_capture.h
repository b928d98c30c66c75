// Whether a window holds the mouse during a drag.
#pragma once

#include "platform/window/window.h"
#include "uikit/namespace.h"

namespace uikit {

class MouseCapture {
 public:
  explicit MouseCapture(HWND owner = 0) : owner_(owner) {}
  void SetOwner(HWND owner) { owner_ = owner; }

  void Capture() {
    captured_ = true;
    SetCapture(owner_);
  }
  void Release() {
    if (!captured_) return;
    captured_ = false;
    if (GetCapture() == owner_) ReleaseCapture();  // another window may have taken it
  }
  bool IsCaptured() const { return captured_; }

 private:
  HWND owner_;
  bool captured_ = false;
};

}  // namespace uikit
