// The main window's icon while that is minimized: it flashes for new mail, and shows whether any mail waits in a box.
#pragma once

#include "core/app/tick_timer.h"
#include "mailapp/shell/frame/icon_animation.h"
#include "platform/frame/wnd.h"

namespace mailapp {

class NewMailIcon {
 public:
  explicit NewMailIcon(CWnd& frame) : frame_(frame) {}
  void Update(bool is_minimized);

 private:
  void Step();

  CWnd& frame_;
  core::TickTimer timer_;
  IconAnimation steps_;
  bool announces_mail_ = false;
};

}  // namespace mailapp
