// A progress bar.
#pragma once

#include "platform/controls/control.h"

// Shows progress within a range that the parent sets through messages.
class ProgressBarControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;

 private:
  int MoveTo(std::int64_t position);  // returns the previous one

  // MoveTo keeps position_ between the limits; step_ may be negative.
  int minimum_ = 0, maximum_ = 100, position_ = 0, step_ = 10;
};
