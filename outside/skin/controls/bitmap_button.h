// A button with a picture, chosen by name; bitmap_button.cpp lists the names. An unknown name, such as that of a
// channel's own picture, gives one of the channel pictures. It is 24 pixels square unless the form gives it a Size.
// A caption stands under the picture.
#pragma once

#include "outside/skin/controls/pressable.h"

class CTSBitmapButton : public skin::Pressable {
 public:
  CTSBitmapButton() = default;
  explicit CTSBitmapButton(std::string_view graphics) : graphics_(graphics) {}

  const std::string& GetGraphics() const { return graphics_; }
  void SetGraphics(std::string_view name) { graphics_ = name, Redraw(); }
  void SetHighlighted(bool on) { highlighted_ = on, Redraw(); }  // amber, like the button of the page on view

  Fitting Fit() const override { return {.least = {skin::kButtonHeight, skin::kButtonHeight}}; }

 protected:
  void Paint(HDC dc) override;
  virtual std::string ShownCaption() const { return GetCaption(); }
  virtual COLORREF RestingColor() const { return skin::color::kButton; }

 private:
  std::string graphics_;
  bool highlighted_ = false;
};
