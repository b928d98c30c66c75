// The ground that a dialog's controls stand on: its shape and its paint. Every skin::Dialog has one.
#pragma once

#include "outside/skin/form.h"

class CTSBitmapFrame {
 public:
  void SetStyle(skin::Form::Shape shape) { shape_ = shape; }
  Region GetRegion(SIZE size) const;
  void Paint(HDC dc, const RECT& client) const;

 private:
  skin::Form::Shape shape_ = skin::Form::Shape::kPlain;
};
