// A view in a minimized window doesn't keep the keyboard: it hands the focus on to the window around the icons.
#pragma once

#include "platform/frame/wnd.h"
#include "uikit/namespace.h"

namespace uikit {

class FocusDiversion {
 public:
  // Returns true if the message was handled and the view should ignore it.
  bool Takes(const CWnd& view, UINT message);

 private:
  bool diverted_ = false;
};

}  // namespace uikit
