// The title under a minimized document window's icon. What the mouse does to it happens to the icon.
#pragma once

#include "platform/frame/wnd.h"
#include "uikit/namespace.h"

namespace uikit {

class XMDIChildWnd;

class XMDIIconTitle : public CWnd {
 public:
  explicit XMDIIconTitle(XMDIChildWnd& owner) : owner_(owner) {}

  using CWnd::Create;
  bool Create();
  void Reposition();  // under the owner, with its title, and visible as it is
  // Where it stands, or would stand, when the owner's icon is at a place.
  RECT PlaceUnder(POINT icon) const;

  const MessageMap& Messages() override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  void OnPaint();
  bool OnEraseBkgnd(HDC) { return true; }
  LRESULT OnHoverQuery(WPARAM passed_on, LPARAM query);
  LRESULT OnClickQuery(WPARAM passed_on, LPARAM query);
  bool IsActive() const;
  POINT ToOwner(POINT at) const;

  // The owner's title as it is shown; measured when it changes, since all icons ask for it when one looks for a place.
  struct Shown {
    std::string title, text;
    SIZE room, size;
  };
  const Shown& GetShown() const;

  XMDIChildWnd& owner_;
  mutable Shown shown_;
  bool hot_ = false;  // the mouse is over it, and a click would open the window
};

}  // namespace uikit
