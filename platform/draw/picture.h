// A picture file of the program, drawn at any size.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

struct Picture {
  int width = 0, height = 0;
  std::vector<std::uint32_t> argb;
  int fineness = 1;  // So many of these pixels across and down make one of the program's.
};

// The size 0 x 0 asks for the picture's own. Empty when the file can't be read.
Picture RenderPicture(std::string_view file, SIZE size = {});
// The same, as fine as the screen draws. The size is in the program's pixels.
Picture RenderFinePicture(std::string_view file, SIZE size = {});
