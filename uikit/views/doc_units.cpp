#include "uikit/views/doc_units.h"

#include <cmath>
#include <limits>

namespace uikit {

DocUnits::DocUnits(const Mapping& mapping, SIZE dots_per_inch) : dots_(mapping.mode == MM_TEXT) {
  constexpr int kPerInch[] = {0, 0, 254, 2540, 100, 1000, 1440};
  if (dots_) return;
  if (mapping.mode >= MM_LOMETRIC && mapping.mode <= MM_TWIPS) {
    doc_x_ = doc_y_ = kPerInch[mapping.mode];
    device_x_ = dots_per_inch.cx;
    device_y_ = dots_per_inch.cy;
    return;
  }
  const auto not_zero = [](int extent) { return extent ? double(extent) : 1.0; };
  doc_x_ = not_zero(mapping.logical.cx);
  doc_y_ = not_zero(mapping.logical.cy);
  device_x_ = not_zero(mapping.device.cx);
  device_y_ = not_zero(mapping.device.cy);
  if (mapping.mode != MM_ISOTROPIC) return;
  const double x = dots_per_inch.cx * doc_x_ / device_x_, y = dots_per_inch.cy * doc_y_ / device_y_;
  const double both = std::max(std::floor((std::fabs(x) + std::fabs(y)) / 2), 1.0);
  doc_x_ = std::copysign(both, x);
  doc_y_ = std::copysign(both, y);
  device_x_ = dots_per_inch.cx;
  device_y_ = dots_per_inch.cy;
}

int DocUnits::Scale(int value, double by, double from) {
  constexpr int kMost = std::numeric_limits<int>::max();
  if (value == kMost) return kMost;  // "up to the end" stays so
  return int(std::clamp(value * by / from + 0.5, -double(kMost), double(kMost)));
}

RECT DocUnits::ToDevice(const RECT& r) const {
  return {XToDevice(r.left), YToDevice(r.top), XToDevice(r.right), YToDevice(r.bottom)};
}

RECT DocUnits::ToDoc(const RECT& r) const { return {XToDoc(r.left), YToDoc(r.top), XToDoc(r.right), YToDoc(r.bottom)}; }

}  // namespace uikit
