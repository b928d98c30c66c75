// The title under a minimized document window's icon. What the mouse does to it happens to the icon.
#pragma once

#include "platform/frame/wnd.h"
#include "uikit/names.h"

namespace uikit {

class XMDIChildWnd;

class XMDIIconTitle : public CWnd {
 public:
  explicit XMDIIconTitle(XMDIChildWnd& owner) : owner_(owner) {}

  using CWnd::Create;
  bool Create();
  void Update();      // the owner's title has changed
  void Reposition();  // under the owner, and visible as it is

  // Where the title of a frame stands, or would stand, with its icon at a place.
  static RECT PlaceUnder(POINT icon, const CWnd& frame);

  const MessageMap& Messages() override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  void OnPaint();
  bool OnEraseBkgnd(HDC) { return true; }
  LRESULT OnHoverQuery(WPARAM passed_on, LPARAM query);
  LRESULT OnClickQuery(WPARAM passed_on, LPARAM query);
  bool IsActive() const;
  POINT ToOwner(POINT at) const;

  XMDIChildWnd& owner_;
  int wrap_width_ = 0;
  bool hot_ = false;  // the mouse is over it, and a click would open the window
};

}  // namespace uikit
