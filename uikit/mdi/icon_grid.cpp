/*
 * Converts between icon places and grid cells and looks for free ones. Rows count upwards from the
 * lower edge while y grows downwards, so CellOf and AreaOf subtract from the area's height. The
 * searches keep no record of icons; callers tell them through callbacks what is taken.
 */
#include "uikit/mdi/icon_grid.h"

#include <algorithm>
#include <numeric>
#include <set>

namespace uikit {

namespace {

// Rounds down for a positive `b`, where plain division rounds towards zero: -10 / 75 would be
// column 0, but the icon is in column -1.
int FloorDivide(int a, int b) { return a / b - (a % b < 0); }

}  // namespace

IconCell IconGrid::CellOf(POINT place) const {
  return {FloorDivide(place.x + box.cx / 2, spacing.cx), FloorDivide(area.cy - place.y - box.cy / 2, spacing.cy)};
}

RECT IconGrid::AreaOf(IconCell cell) const {
  const int left = cell.column * spacing.cx, bottom = area.cy - cell.row * spacing.cy;
  return {left, bottom - spacing.cy, left + spacing.cx, bottom};
}

POINT IconGrid::PlaceIn(IconCell cell) const {
  const RECT place = AreaOf(cell);
  return {place.left + (spacing.cx - box.cx) / 2, place.top};
}

std::optional<POINT> IconGrid::Slot(int number) const {
  if (!Columns() || !Rows()) return std::nullopt;
  return PlaceIn({number % Columns(), number / Columns()});
}

std::optional<POINT> IconGrid::FreeSlot(const std::function<bool(const RECT&)>& taken,
                                        const std::function<bool(POINT)>& spot_taken) const {
  // First looks for an empty cell. Failing that, it tries the slots' own spots at shift 0, then
  // spots 8 pixels further right and up in each round, staying below the smaller spacing.
  const int count = Columns() * Rows();
  for (int i = 0; i < count; i++)
    if (!taken(AreaOf({i % Columns(), i / Columns()}))) return Slot(i);
  if (!count) return std::nullopt;
  for (int shift = 0; shift < std::min(spacing.cx, spacing.cy); shift += 8)
    for (int i = 0; i < count; i++) {
      const POINT place = *Slot(i), beside{place.x + shift, place.y - shift};
      if (!spot_taken(beside)) return beside;
    }
  return std::nullopt;
}

IconCell IconGrid::NearestFree(IconCell cell, const std::function<bool(IconCell)>& held) const {
  const int columns = Columns(), rows = Rows();
  // The inner max keeps the upper bound from falling below 0, which clamp does not allow. Without
  // columns or rows the search finds nothing, and cell 0, 0 comes back.
  cell = {std::clamp(cell.column, 0, std::max(columns - 1, 0)), std::clamp(cell.row, 0, std::max(rows - 1, 0))};
  const auto free = [&](IconCell at) {
    return at.column >= 0 && at.column < columns && at.row >= 0 && at.row < rows && !held(at);
  };
  if (free(cell)) return cell;
  const int furthest = std::max({columns - cell.column, cell.column, rows - cell.row, cell.row});
  for (int distance = 1; distance <= furthest; distance++) {
    // Once around, from the right: down, left, up, right and down again.
    IconCell at{cell.column + distance, cell.row};
    // A square ring has 8 * distance cells. At distance 1 around 0, 0 the walk is (1,0), (1,-1),
    // (0,-1), (-1,-1), (-1,0), (-1,1), (0,1), (1,1). Cells outside the grid are passed over by
    // `free`.
    for (int step = 0; step < 8 * distance; step++) {
      if (free(at)) return at;
      if (step < distance || step >= 7 * distance)
        at.row--;
      else if (step < 3 * distance)
        at.column--;
      else if (step < 5 * distance)
        at.row++;
      else
        at.column++;
    }
  }
  return cell;
}

std::vector<POINT> IconGrid::LinedUp(const std::vector<POINT>& places) const {
  std::set<IconCell> held;
  std::vector<POINT> moved;
  for (POINT place : places) {
    const IconCell cell = NearestFree(CellOf(place), [&](IconCell at) { return held.contains(at); });
    held.insert(cell);
    moved.push_back(PlaceIn(cell));
  }
  return moved;
}

std::vector<int> IconGrid::PackingOrder(const std::vector<POINT>& places) const {
  std::vector<int> order(places.size());
  std::iota(order.begin(), order.end(), 0);
  // Icons in one row with the same x keep their given order, because the sort is stable.
  std::ranges::stable_sort(order, {}, [&](int i) {
    const POINT place = places[size_t(i)];
    return std::pair(CellOf(place).row, place.x);
  });
  return order;
}

}  // namespace uikit
