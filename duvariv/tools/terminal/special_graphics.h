// The VT100's line-drawing set.
#pragma once

#include <string_view>

namespace duvariv {

constexpr char kFirstGraphic = '^';

struct SpecialGraphic {
  static constexpr int kGrid = 8;

  char plain;  // It stands for the glyph in a text, and is drawn when there are no strokes.
  // Lines through points of the cell. A point is two digits, x and y, from 0 to kGrid. A blank lifts the pen.
  std::string_view strokes;
};

const SpecialGraphic& GraphicOf(char character);

}  // namespace duvariv
