// The desk: the main window's area, on which the document windows and their icons stand.
#pragma once

#include "core/app/tick_timer.h"
#include "mailapp/shell/frame/icon_animation.h"
#include "uikit/mdi/xmdi_client_wnd.h"

namespace mailapp {

class DeskClient : public uikit::XMDIClientWnd {
 public:
  // The icons on the desk hear of each step by kAnimationTick.
  const IconAnimation& animation() const { return animation_; }

  LRESULT DoContextMenu(HWND window, POINT screen) override;
  const MessageMap& Messages() override;

 private:
  bool OnEraseBkgnd(HDC dc);
  void OnStarted();
  void OnDestroy();
  void Animate();
  LRESULT OnDragDrop(WPARAM kind, LPARAM drag);

  IconAnimation animation_;
  core::TickTimer timer_;
};

}  // namespace mailapp
