// A button with a caption. The dialog's default button is amber.
#pragma once

#include "outside/skin/controls/pressable.h"

class CTSButton : public skin::Pressable {
 public:
  Fitting Fit() const override;

 private:
  void Paint(HDC dc) override;
};
