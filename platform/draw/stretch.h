// The rows of a picture at another size. A shrunken pixel is the average of those it stands for, or black if one of
// them is and black must not get lost: thin lines of a fax stay readable.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/raster.h"

class StretchedRows {
 public:
  // block: as much of the picture as is needed; from: all of it, in the block's coordinates.
  StretchedRows(const PixelBlock& block, const RECT& from, SIZE to, bool keep_black)
      : block_(block), from_(from), to_(to), keep_black_(keep_black) {}

  // Pixels from (left, y) on, counted from the corner of the stretched picture; good until the next call.
  const std::uint32_t* Row(int left, int y, int count);

  // What has to be read for an area of the stretched picture.
  static RECT Needed(const RECT& area, const RECT& from, SIZE to);

 private:
  struct Span {
    int first, end;
  };
  static Span Along(int at, int from, int to) {
    int first = int(std::int64_t(at) * from / to), end = int(std::int64_t(at + 1) * from / to);
    return {first, std::max(end, first + 1)};
  }
  std::uint32_t Mix(Span x, Span y) const;

  const PixelBlock& block_;
  const RECT from_;
  const SIZE to_;
  const bool keep_black_;
  std::vector<std::uint32_t> row_;
};
