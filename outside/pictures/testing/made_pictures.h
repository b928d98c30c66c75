// For tests: picture files as another program writes them.
#pragma once

#include <cstdio>
#include <string>

namespace outside {

// The arguments of ImageMagick's "convert", up to the name of the format: "-size 4x2 xc:red png".
inline std::string MakePicture(const std::string& arguments) {
  std::string bytes;
  FILE* pipe = popen(("convert " + arguments + ":-").c_str(), "r");
  char block[4096];
  for (std::size_t got; pipe && (got = std::fread(block, 1, sizeof block, pipe)) > 0;) bytes.append(block, got);
  if (pipe) pclose(pipe);
  return bytes;
}

// Three pages of 1728 x 1100 pixels.
inline std::string MakeFax() {
  return MakePicture(
      "-size 1728x1100 xc:white xc:black pattern:checkerboard -monochrome -units PixelsPerInch -density 204x196 "
      "-compress Group4 tiff");
}

}  // namespace outside
