// The colours of the desktop.
#include <array>
#include <atomic>

#include "platform/draw/objects.h"

namespace {

constexpr int kColors = 25;
constexpr COLORREF Rgb(int rgb) { return RGB(rgb >> 16, rgb >> 8 & 0xFF, rgb & 0xFF); }

std::atomic<COLORREF> g_colors[kColors] = {
    Rgb(0xE2DFD7),  // scroll bar
    Rgb(0x5B7280),  // desktop
    Rgb(0x2F5C92),  // active caption
    Rgb(0xB9BEC4),  // inactive caption
    Rgb(0xF4F2ED),  // menu
    Rgb(0xFFFFFF),  // window
    Rgb(0x4D4A45),  // window frame
    Rgb(0x000000),  // menu text
    Rgb(0x000000),  // window text
    Rgb(0xFFFFFF),  // caption text
    Rgb(0xE9E6DF),  // active border
    Rgb(0xE9E6DF),  // inactive border
    Rgb(0x9B9D9C),  // workspace behind documents
    Rgb(0x2F6DB5),  // highlight
    Rgb(0xFFFFFF),  // highlighted text
    Rgb(0xE9E6DF),  // face
    Rgb(0xA5A199),  // shadow
    Rgb(0x77736B),  // grey text
    Rgb(0x000000),  // button text
    Rgb(0x3C4146),  // inactive caption text
    Rgb(0xFFFFFF),  // lit edge
    Rgb(0x66625B),  // dark shadow
    Rgb(0xF6F4F0),  // light edge
    Rgb(0x000000),  // tip text
    Rgb(0xFFFBE3),  // tip
};

}  // namespace

COLORREF GetSysColor(int which) { return which >= 0 && which < kColors ? g_colors[which].load() : 0; }

void SetSysColor(int which, COLORREF color) {
  if (which >= 0 && which < kColors) g_colors[which] = color;
}

HBRUSH GetSysColorBrush(int which) {
  static const auto brushes = [] {
    std::array<BrushObject*, kColors> made;
    for (int i = 0; i < kColors; ++i) {
      made[i] = MakeObject<BrushObject>(true);
      made[i]->system_color = i;
    }
    return made;
  }();
  return which >= 0 && which < kColors ? brushes[which] : nullptr;
}
