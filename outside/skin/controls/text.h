// A title, a label, a value, or some lines of text.
#pragma once

#include "outside/skin/controls/control.h"

class CTSText : public skin::StillControl {
 public:
  enum Style {
    kValue,    // one plain line, which takes the width that is left
    kLabel,    // one bold line
    kNote,     // broken into lines; give it a Height if its text comes later
    kHeading,  // one line, between a label and a title
    kTitle,    // in capitals
  };
  enum Alignment { kLeft = DT_LEFT, kCentre = DT_CENTER, kRight = DT_RIGHT };

  CTSText() = default;
  explicit CTSText(Style style, Alignment alignment = kLeft) : style_(style), alignment_(alignment) {}

  Style GetStyle() const { return style_; }
  void SetStyle(Style style) { style_ = style, Redraw(); }
  void SetAlignment(Alignment alignment) { alignment_ = alignment, Redraw(); }
  void SetForeColor(COLORREF color) { color_ = color, Redraw(); }

  Fitting Fit() const override;
  int HeightFor(int width) const override;

 private:
  void Paint(HDC dc) override;
  skin::Face GetFace() const;
  std::string Shown() const;

  Style style_ = kValue;
  Alignment alignment_ = kLeft;
  COLORREF color_ = skin::color::kText;
};
