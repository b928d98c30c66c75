// Between the units of a document and the dots of a screen or printer.
//
// Most views count in dots; those with a ruler count in millimetres or inches, and look alike on every device.
#pragma once

#include "platform/base/types.h"
#include "platform/draw/region.h"
#include "uikit/namespace.h"

namespace uikit {

enum MapMode {
  MM_TEXT = 1,
  MM_LOMETRIC,    // a tenth of a millimetre
  MM_HIMETRIC,    // a hundredth
  MM_LOENGLISH,   // a hundredth of an inch
  MM_HIENGLISH,   // a thousandth
  MM_TWIPS,       // a 20th of a point
  MM_ISOTROPIC,   // by the extents, the same on both axes
  MM_ANISOTROPIC  // by the extents
};

struct Mapping {
  int mode = MM_TEXT;
  SIZE logical{1, 1}, device{1, 1};  // extents: so many units are so many dots
  bool operator==(const Mapping&) const = default;
};

class DocUnits {
 public:
  DocUnits() = default;  // dots
  DocUnits(const Mapping& mapping, SIZE dots_per_inch);

  bool AreDots() const { return dots_; }
  int XToDevice(int x) const { return dots_ ? x : Scale(x, device_x_, doc_x_); }
  int YToDevice(int y) const { return dots_ ? y : Scale(y, device_y_, doc_y_); }
  int XToDoc(int x) const { return dots_ ? x : Scale(x, doc_x_, device_x_); }
  int YToDoc(int y) const { return dots_ ? y : Scale(y, doc_y_, device_y_); }
  POINT ToDevice(POINT p) const { return {XToDevice(p.x), YToDevice(p.y)}; }
  POINT ToDoc(POINT p) const { return {XToDoc(p.x), YToDoc(p.y)}; }
  SIZE ToDevice(SIZE s) const { return {XToDevice(s.cx), YToDevice(s.cy)}; }
  SIZE ToDoc(SIZE s) const { return {XToDoc(s.cx), YToDoc(s.cy)}; }
  RECT ToDevice(const RECT& r) const;
  RECT ToDoc(const RECT& r) const;

 private:
  static int Scale(int value, double by, double from);

  bool dots_ = true;
  double doc_x_ = 1, doc_y_ = 1, device_x_ = 1, device_y_ = 1;
};

// The largest coordinate that drawing calls accept. Anything further out is invisible.
constexpr int kFarthestDot = 32767;
constexpr int ClampDot(std::int64_t dot) { return int(std::clamp<std::int64_t>(dot, -kFarthestDot - 1, kFarthestDot)); }
constexpr POINT ClampedOffset(POINT p, POINT by) {
  return {ClampDot(std::int64_t{p.x} + by.x), ClampDot(std::int64_t{p.y} + by.y)};
}
constexpr RECT ClampedOffset(const RECT& r, POINT by) {
  const POINT from = ClampedOffset(POINT{r.left, r.top}, by), to = ClampedOffset(POINT{r.right, r.bottom}, by);
  return {from.x, from.y, to.x, to.y};
}
constexpr POINT Negative(POINT p) { return {-p.x, -p.y}; }

}  // namespace uikit
