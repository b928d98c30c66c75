// A range between two handles. It reports kChanged. The left and right arrow keys move a handle; the space bar goes
// from one handle to the other.
#pragma once

#include "outside/skin/controls/control.h"

class CTSSliderCtrl : public skin::Control {
 public:
  int GetLowerSetting() const { return lower_; }
  void SetLowerSetting(int value);  // pushes the upper one along
  int GetUpperSetting() const { return upper_; }
  void SetUpperSetting(int value);
  void SetRange(int minimum, int maximum);  // 0 to 9 at first; the handles go to its ends

  Fitting Fit() const override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  void Paint(HDC dc) override;
  RECT HandleArea(bool upper) const;
  int Travel() const;
  void MoveHandle(int value);
  void DragTo(int x);

  int minimum_ = 0, maximum_ = 9, lower_ = minimum_, upper_ = maximum_;
  bool on_upper_ = false;  // the handle that keys and mouse move
};
