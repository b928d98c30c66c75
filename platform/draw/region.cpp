/*
 * Does the arithmetic of areas on a list of rectangles. Adding relies on subtracting: the new
 * rectangle is first cut out of the list and then appended, so no point is covered twice.
 * Intersecting and subtracting can leave more rectangles than before, and parts that touch are not
 * joined again.
 */
#include "platform/draw/region.h"

bool Region::Contains(POINT p) const {
  return std::ranges::any_of(parts_, [&](const RECT& r) { return PtInRect(r, p); });
}

bool Region::Touches(const RECT& area) const {
  return std::ranges::any_of(parts_, [&](const RECT& r) { return !IsRectEmpty(IntersectRect(r, area)); });
}

RECT Region::Bounds() const {
  RECT all;
  for (const RECT& r : parts_) all = UnionRect(all, r);
  return all;
}

void Region::Add(const RECT& r) {
  if (IsRectEmpty(r)) return;
  Subtract(r);
  parts_.push_back(r);
}

void Region::Add(const Region& other) {
  for (const RECT& r : other.parts_) Add(r);
}

void Region::Subtract(const RECT& hole) {
  std::vector<RECT> left;
  for (const RECT& r : parts_) {
    RECT cut = IntersectRect(r, hole);
    if (IsRectEmpty(cut)) {
      left.push_back(r);
      continue;
    }
    // The rest falls into a full-width strip above the cut, pieces to its left and right, and a
    // full-width strip below. Cutting (3,3,6,6) out of (0,0,10,10) leaves (0,0,10,3), (0,3,3,6),
    // (6,3,10,6) and (0,6,10,10).
    for (const RECT& rest :
         {RECT{r.left, r.top, r.right, cut.top}, RECT{r.left, cut.top, cut.left, cut.bottom},
          RECT{cut.right, cut.top, r.right, cut.bottom}, RECT{r.left, cut.bottom, r.right, r.bottom}})
      if (!IsRectEmpty(rest)) left.push_back(rest);
  }
  parts_ = std::move(left);
}

void Region::Subtract(const Region& other) {
  for (const RECT& r : other.parts_) Subtract(r);
}

void Region::Intersect(const RECT& area) { Intersect(Region(area)); }

// Parts within each region are disjoint, so the pairwise overlaps are disjoint too and need no
// Subtract.
void Region::Intersect(const Region& other) {
  std::vector<RECT> both;
  for (const RECT& a : parts_)
    for (const RECT& b : other.parts_)
      if (RECT r = IntersectRect(a, b); !IsRectEmpty(r)) both.push_back(r);
  parts_ = std::move(both);
}

void Region::Offset(int dx, int dy) {
  for (RECT& r : parts_) r = OffsetRect(r, dx, dy);
}
