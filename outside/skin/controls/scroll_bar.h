// The upright scroll bar of a list, a text box or a page. It shows only while there is something to scroll.
#pragma once

#include <functional>

#include "outside/skin/controls/control.h"

class CTSScrollBar : public skin::Control {
 public:
  // `scrolled` gets the position that the user asks for; its owner answers with SetBar.
  explicit CTSScrollBar(std::function<void(int position)> scrolled) : scrolled_(std::move(scrolled)) {}

  void PlaceIn(const RECT& area);  // along its right edge
  void SetBar(int length, int page, int position);

  Fitting Fit() const override { return {.least = {skin::kScrollBarWidth, 0}, .grows_down = true}; }
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  void Paint(HDC dc) override;
  bool IsTabStop() const override { return false; }
  RECT Thumb() const;
  void DragTo(int y);

  std::function<void(int)> scrolled_;
  int length_ = 0, page_ = 1, position_ = 0;
  int grip_ = 0;  // where on the thumb the mouse holds it
};
