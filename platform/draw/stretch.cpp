/*
 * Produces the pixels of a resized picture by tracing each one back to a span of source columns
 * and rows, which Mix turns into one colour. Needed and Row share the mapping in Along, so what
 * Needed asks for is what Row later reads.
 */
#include "platform/draw/stretch.h"

RECT StretchedRows::Needed(const RECT& area, const RECT& from, SIZE to) {
  if (IsRectEmpty(area)) return {};
  // The right edge is exclusive, so the last pixel's span gives the end. With 10 columns shrunk to
  // 4, target columns 1 and 2 stand for 2 to 5 and 5 to 7, so 2 to 7 is needed.
  return {from.left + Along(area.left, Width(from), to.cx).first, from.top + Along(area.top, Height(from), to.cy).first,
          from.left + Along(area.right - 1, Width(from), to.cx).end,
          from.top + Along(area.bottom - 1, Height(from), to.cy).end};
}

const std::uint32_t* StretchedRows::Row(int left, int y, int count) {
  const RECT& have = block_.place;
  // At equal size the row is handed out straight from the block, without a copy or clamping, so
  // the request must lie inside the block.
  if (Width(from_) == to_.cx && Height(from_) == to_.cy)
    return block_.pixels.data() + std::size_t(from_.top + y - have.top) * Width(have) + from_.left + left - have.left;
  // Moves a span into the block's coordinates and keeps at least one pixel of it there. This needs
  // a block that isn't empty.
  auto within = [](Span span, int shift, int end) {
    int first = std::clamp(span.first + shift, 0, end - 1);
    return Span{first, std::clamp(span.end + shift, first + 1, end)};
  };
  const Span rows = within(Along(y, Height(from_), to_.cy), from_.top - have.top, Height(have));
  row_.resize(count);
  for (int i = 0; i < count; ++i)
    row_[i] = Mix(within(Along(left + i, Width(from_), to_.cx), from_.left - have.left, Width(have)), rows);
  return row_.data();
}

std::uint32_t StretchedRows::Mix(Span x, Span y) const {
  const std::uint32_t* row = block_.pixels.data() + std::size_t(y.first) * Width(block_.place);
  const int count = (x.end - x.first) * (y.end - y.first);
  // When a picture grows, a span is a single pixel and no average is needed.
  if (count == 1) return row[x.first];
  std::uint64_t red = 0, green = 0, blue = 0;
  for (int line = y.first; line < y.end; ++line, row += Width(block_.place))
    for (int at = x.first; at < x.end; ++at) {
      if (keep_black_ && row[at] == kBlackPixel) return kBlackPixel;
      red += row[at] >> 16 & 0xFF;
      green += row[at] >> 8 & 0xFF;
      blue += row[at] & 0xFF;
    }
  return 0xFF000000 | std::uint32_t(red / count) << 16 | std::uint32_t(green / count) << 8 |
         std::uint32_t(blue / count);
}
