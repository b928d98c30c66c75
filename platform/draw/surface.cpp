/*
 * Changes a surface's size, keeps the pixels that both sizes share and fills the rest; it takes no
 * lock itself.
 */
#include "platform/draw/surface.h"

void Surface::Resize(int new_width, int new_height, std::uint32_t fill) {
  const std::size_t new_row = std::size_t(new_width) * fineness;
  std::vector<std::uint32_t> grown(new_row * new_height * fineness, fill);
  // FineRow still counts with the old width here, so the members change only after the copy.
  for (int y = 0; y < std::min(height, new_height) * fineness; ++y)
    std::copy_n(FineRow(y), std::min(width, new_width) * fineness, grown.begin() + y * new_row);
  pixels = std::move(grown);
  width = new_width;
  height = new_height;
  dirty = {0, 0, width, height};
  ++generation;
}
