// An outline around a group of controls, or the empty place of a setup page.
#pragma once

#include "outside/skin/controls/control.h"

class CTSFrame : public skin::StillControl {
 public:
  Fitting Fit() const override { return {.grows_across = true}; }

 private:
  void Paint(HDC dc) override;
};
