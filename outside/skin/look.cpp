/*
 * Makes the skin's fonts once and measures text with them on a screen device context, so widths
 * are known before a window is painted.
 */
#include "outside/skin/look.h"

#include <array>

#include "platform/draw/screen.h"
#include "platform/frame/wnd.h"

namespace skin {

namespace {

HFONT MakeFont(const char* name, int points, int weight) {
  return CreateFontIndirect({.lfHeight = -PixelsOfPoints(points, kScreenDotsPerInch),
                             .lfWeight = weight,
                             .lfPitchAndFamily = FF_SWISS,
                             .lfFaceName = name});
}

}  // namespace

HFONT Font(Face face) {
  static const std::array fonts{MakeFont("Tessaril Medium", 8, FW_NORMAL), MakeFont("Tessaril Medium", 8, FW_BOLD),
                                MakeFont("Tessaril", 10, FW_BOLD), MakeFont("Tessaril", 14, FW_BOLD)};
  // The face is the index, so the fonts must stand in the order of Face.
  return fonts[size_t(face)];
}

int TextWidth(std::string_view text, Face face) {
  const CClientDC screen(0);
  SelectObject(screen, Font(face));
  return GetTextExtent(screen, text).cx;
}

}  // namespace skin
