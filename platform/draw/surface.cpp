#include "platform/draw/surface.h"

void Surface::Resize(int new_width, int new_height, std::uint32_t fill) {
  std::vector<std::uint32_t> grown(std::size_t(new_width) * new_height, fill);
  for (int y = 0; y < std::min(height, new_height); ++y)
    std::copy_n(pixels.begin() + std::size_t(y) * width, std::min(width, new_width),
                grown.begin() + std::size_t(y) * new_width);
  pixels = std::move(grown);
  width = new_width;
  height = new_height;
  dirty = {0, 0, width, height};
  ++generation;
}
