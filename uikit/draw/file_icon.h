// The icons of program files.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/draw/picture.h"
#include "uikit/draw/draw_image.h"
#include "uikit/draw/exe_file.h"

namespace uikit {

// The icon of the program, in the size of icons, or a stand-in for a program without one. Empty for a file that is no
// program or can't be read, which the user is told once. Read again only after a failure.
DrawImage LoadFileIcon(std::string_view path);

// ---- The steps behind LoadFileIcon

// One icon as a program file stores it: a bitmap whose height counts the picture and its mask, one above the other.
struct StoredIcon {
  int width = 0, height = 0, bits = 0;  // per pixel
  std::string data;

  static std::optional<StoredIcon> Read(std::string data);  // nothing for a damaged one, and for PNG files
  Picture Draw() const;
};
// Returns the icon that best suits that colour depth and size, or nothing if the file has none.
std::optional<StoredIcon> FindFileIcon(const ExeFile& file, int display_bits, SIZE wanted);

}  // namespace uikit
