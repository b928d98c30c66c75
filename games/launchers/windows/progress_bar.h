// A bar in the skin's look that fills from the left.
#pragma once

#include "outside/skin/controls/control.h"
#include "outside/skin/drawing.h"

namespace games {

class ProgressBar : public skin::StillControl {
 public:
  static constexpr int kFull = 100;

  void SetPercent(int percent) {
    // Progress may be reported often with the same value, and only a change is worth a repaint.
    if (std::exchange(percent_, percent) != percent) Redraw();
  }
  Fitting Fit() const override { return {.least = {skin::kButtonWidth, skin::kRowHeight}, .grows_across = true}; }

 private:
  void Paint(HDC dc) override {
    RECT area = GetClientRect();
    skin::FillRounded(dc, area, skin::color::kField);
    // Multiplied before the division to keep whole numbers exact: 200 wide at 25 percent gives 50.
    area.right = area.right * percent_ / kFull;
    // At zero there would be no width to round.
    if (percent_ > 0) skin::FillRounded(dc, area, skin::color::kAccent);
  }

  int percent_ = 0;
};

}  // namespace games
