// One of the main window's large buttons. Its name chooses picture and caption: "News", "Offers", "Competitions",
// "Help", "Quit", "Channels" or "Disconnect".
#pragma once

#include "outside/skin/controls/bitmap_button.h"

class CTSAnimatedButton : public CTSBitmapButton {
 public:
  using CTSBitmapButton::CTSBitmapButton;
  const std::string& GetName() const { return GetGraphics(); }
  void SetName(std::string_view name) { SetGraphics(name); }

  Fitting Fit() const override { return {.least = skin::kLargeButton}; }

 private:
  std::string ShownCaption() const override;
  COLORREF RestingColor() const override { return skin::color::kPanel; }
  RECT FaceArea() const override;
};
