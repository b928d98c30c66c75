// Areas made of rectangles that don't overlap.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/base/types.h"

constexpr int Width(const RECT& r) { return r.right - r.left; }
constexpr int Height(const RECT& r) { return r.bottom - r.top; }
// Reversed edges count as empty, so the result of a subtraction can be tested without sorting its
// edges.
constexpr bool IsRectEmpty(const RECT& r) { return r.right <= r.left || r.bottom <= r.top; }
// The right and bottom edges lie outside, so two rectangles that share an edge have no point in
// common.
constexpr bool PtInRect(const RECT& r, POINT p) {
  return p.x >= r.left && p.x < r.right && p.y >= r.top && p.y < r.bottom;
}
constexpr RECT OffsetRect(const RECT& r, int dx, int dy) {
  return {r.left + dx, r.top + dy, r.right + dx, r.bottom + dy};
}
// Negative distances shrink the rectangle.
constexpr RECT InflateRect(const RECT& r, int dx, int dy) {
  return {r.left - dx, r.top - dy, r.right + dx, r.bottom + dy};
}
constexpr RECT ScaleRect(const RECT& r, int factor) {
  return {r.left * factor, r.top * factor, r.right * factor, r.bottom * factor};
}
// Rectangles that don't meet give all zeros instead of reversed edges: (0,0,10,10) and
// (20,0,30,10) would otherwise yield left 20 and right 10.
constexpr RECT IntersectRect(const RECT& a, const RECT& b) {
  RECT r{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
  return IsRectEmpty(r) ? RECT{} : r;
}
// An empty rectangle is passed over, or its corner would stretch the result, for example to (0,0).
constexpr RECT UnionRect(const RECT& a, const RECT& b) {
  if (IsRectEmpty(a)) return b;
  if (IsRectEmpty(b)) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// Small enough that a few such values can be added without overflowing an int.
constexpr int kFar = 1 << 24;  // beyond every surface and page

// Since no two parts overlap, a caller can work through them one by one without touching a pixel
// twice.
class Region {
 public:
  Region() = default;
  explicit Region(const RECT& r) { Add(r); }

  bool IsEmpty() const { return parts_.empty(); }
  bool Contains(POINT p) const;
  bool Touches(const RECT& r) const;
  RECT Bounds() const;
  // Changing the region while walking this list invalidates the walk.
  const std::vector<RECT>& Parts() const { return parts_; }

  void Add(const RECT& r);
  void Add(const Region& other);
  void Subtract(const RECT& r);
  void Subtract(const Region& other);
  void Intersect(const RECT& r);
  void Intersect(const Region& other);
  void Offset(int dx, int dy);

 private:
  std::vector<RECT> parts_;
};
