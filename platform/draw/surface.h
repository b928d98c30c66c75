// The pixels of a top-level window, bitmap or page, and the way in which a device context reaches its part of them.
//
// Lock order: Surface::mutex, then the window tree, then one message queue.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/base/types.h"
#include "platform/draw/region.h"

struct Surface {
  int fineness = 1;  // Stored pixels across and down for each of the program's. It is set before the first Resize.
  std::mutex mutex;  // guards all that follows
  int width = 0, height = 0;          // in the program's pixels, like every place on the surface
  std::vector<std::uint32_t> pixels;  // 0xFFRRGGBB, FineWidth() * FineHeight()
  RECT dirty;                         // not yet shown
  int held = 0;                       // the number of paintings under way; nothing is shown until they end
  std::uint64_t generation = 0;       // moves whenever the size or the layout of the windows on it changes

  int FineWidth() const { return width * fineness; }
  int FineHeight() const { return height * fineness; }
  std::uint32_t* FineRow(int y) { return pixels.data() + std::size_t(y) * std::size_t(FineWidth()); }
  void Resize(int new_width, int new_height, std::uint32_t fill);
};

// What a device context draws on. Window contexts are given theirs by the window tree.
class DrawTarget {
 public:
  virtual ~DrawTarget() = default;
  virtual std::shared_ptr<Surface> GetSurface() = 0;
  // The part that may be drawn now, in the surface's pixels, and where the context's (0, 0) lies there. Called with
  // the surface's mutex held, and again only after its generation moved.
  virtual Region Visible(POINT& origin) = 0;
  // Something was drawn; the surface's dirty area already covers it. Called without the mutex.
  virtual void Drawn() = 0;
};
