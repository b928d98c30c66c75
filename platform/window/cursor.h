// What a cursor looks like, for the display.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/window/window.h"

struct CursorObject {
  unsigned number = 0;  // IDC_...; 0 for one with a picture of its own
  POINT hot_spot;
  int width = 0, height = 0;
  std::vector<std::uint32_t> pixels;  // 0xAARRGGBB
};
