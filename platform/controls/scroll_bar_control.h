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
  void Stop();

  ScrollBarParts parts_;
};
