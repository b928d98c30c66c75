// Files that take far more time or memory than their pixels: a small one would stop the program that shows it.
#pragma once

#include <string>
#include <string_view>

namespace outside {

// A JPEG file can repeat passes over all pixels, each a few bytes long.
bool HasTooManyScans(std::string_view jpeg);

// The strips of a TIFF file can all name the same bytes, which are read for each of them.
bool HasRepeatedStrips(std::string_view tiff);

// Only what the pixels need: texts and colour profiles are packed, and would be unpacked.
std::string KeepPixelChunks(std::string_view png);

// The pixels' data can unpack to much more than the picture holds. This takes about as long as showing the picture.
bool HasSurplusPixels(std::string_view png);

}  // namespace outside
