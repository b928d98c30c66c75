// Where the icons of minimized document windows stand: on a grid that fills the area from its lower left corner.
//
//   row 1   | 3 | 4 | 5 |
//   row 0   | 0 | 1 | 2 |      the slots in the order in which they are filled
//
// Places are upper left corners of icons. Nothing here needs a window.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "platform/base/types.h"

namespace uikit {

struct IconCell {
  int column = 0, row = 0;
  auto operator<=>(const IconCell&) const = default;
};

struct IconGrid {
  SIZE area, spacing, box;  // the sizes of the whole area, a cell and an icon

  int Columns() const { return spacing.cx > 0 ? area.cx / spacing.cx : 0; }
  int Rows() const { return spacing.cy > 0 ? area.cy / spacing.cy : 0; }

  IconCell CellOf(POINT place) const;  // Returns the cell that contains the icon's centre.
  RECT AreaOf(IconCell cell) const;
  POINT PlaceIn(IconCell cell) const;

  // The slot with this number, also one above the area; none when not a single icon fits.
  std::optional<POINT> Slot(int number) const;
  // The first slot that is not taken; when all are, a place a little beside one.
  std::optional<POINT> FreeSlot(const std::function<bool(const RECT& cell)>& taken,
                                const std::function<bool(POINT place)>& spot_taken) const;
  // The nearest cell that is not held; the cell itself when all are.
  IconCell NearestFree(IconCell cell, const std::function<bool(IconCell)>& held) const;

  // Moves each icon to the nearest cell; the earlier ones choose first.
  std::vector<POINT> LinedUp(const std::vector<POINT>& places) const;
  // The icons' numbers in the order in which they are packed into the slots: row by row as they stand.
  std::vector<int> PackingOrder(const std::vector<POINT>& places) const;
};

}  // namespace uikit
