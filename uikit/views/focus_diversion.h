// A view in a minimized window doesn't keep the keyboard: it hands the focus on to the window around the icons.
#pragma once

#include "platform/frame/wnd.h"
#include "uikit/names.h"

namespace uikit {

class FocusDiversion {
 public:
  // Whether the view needn't see its message.
  bool Takes(const CWnd& view, UINT message);

 private:
  bool diverted_ = false;
};

}  // namespace uikit
