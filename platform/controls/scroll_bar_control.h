// A scroll bar that stands alone.
#pragma once

#include "platform/controls/control.h"
#include "platform/window/scroll_bar_parts.h"

class ScrollBarControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  bool Vertical() const { return Has(SBS_VERT); }
  void Send(int code, int position);
  ScrollBarParts::Send Sender();
  bool Key(int key);
  void Stop();

  // Each of these returns its message's result.
  LRESULT OnLayoutChanged();
  LRESULT OnLButtonDown(POINT point);
  LRESULT OnMouseMove(POINT point);
  LRESULT OnSetRange(int minimum, int maximum);
  LRESULT OnSetPos(int position, bool redraw);

  ScrollBarParts parts_;
};
