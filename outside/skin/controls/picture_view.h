// Shows one of the skin's pictures.
#pragma once

#include "outside/skin/controls/control.h"
#include "outside/skin/drawing.h"

namespace skin {

class PictureView : public StillControl {
 public:
  explicit PictureView(unsigned picture) : picture_(picture) {}
  Fitting Fit() const override { return {}; }

 private:
  void Paint(HDC dc) override { DrawPicture(dc, GetClientRect(), picture_); }

  unsigned picture_;
};

}  // namespace skin
