// Rows of pixels, combined by a truth table over pattern, source and target: bit 4*p + 2*s + d of the table is the
// answer for the bits p, s and d.
#pragma once

#include <cstdint>

#include "platform/draw/gdi.h"

constexpr std::uint32_t PixelFromColor(COLORREF color) {
  return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr COLORREF ColorFromPixel(std::uint32_t pixel) {
  return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
}
constexpr std::uint32_t kBlackPixel = 0xFF000000, kWhitePixel = 0xFFFFFFFF;

constexpr bool ReadsSource(BYTE table) { return (table >> 2 & 0x33) != (table & 0x33); }

inline void CombineRow(BYTE table, std::uint32_t* target, const std::uint32_t* pattern, const std::uint32_t* source,
                       int count) {
  std::uint32_t on[8];
  for (int i = 0; i < 8; ++i) on[i] = table >> i & 1 ? ~0u : 0u;
  for (int i = 0; i < count; ++i) {
    std::uint32_t p = pattern[i], s = source[i], d = target[i];
    std::uint32_t without = (~s & ((~d & on[0]) | (d & on[1]))) | (s & ((~d & on[2]) | (d & on[3])));
    std::uint32_t with = (~s & ((~d & on[4]) | (d & on[5]))) | (s & ((~d & on[6]) | (d & on[7])));
    target[i] = (~p & without) | (p & with) | 0xFF000000;
  }
}

// Lays a colour over a pixel, as thick as the coverage.
inline std::uint32_t BlendPixel(std::uint32_t under, std::uint32_t over, std::uint32_t coverage) {
  std::uint32_t part = coverage + (coverage >> 7);  // 0 to 256
  std::uint32_t red_blue = under & 0xFF00FF, green = under & 0x00FF00;
  red_blue += (((over & 0xFF00FF) - red_blue) * part) >> 8;
  green += (((over & 0x00FF00) - green) * part) >> 8;
  return 0xFF000000 | (red_blue & 0xFF00FF) | (green & 0x00FF00);
}
