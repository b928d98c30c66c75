// Rows of pixels, combined by a truth table over pattern, source and target: bit 4*p + 2*s + d of the table is the
// result for the bits p, s and d.
#pragma once

#include <cstdint>
#include <cstring>
#include <span>
#include <vector>

#include "platform/draw/gdi.h"
#include "platform/draw/surface.h"

constexpr std::uint32_t PixelFromColor(COLORREF color) {
  return 0xFF000000 | (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}
constexpr COLORREF ColorFromPixel(std::uint32_t pixel) {
  return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
}
constexpr std::uint32_t kBlackPixel = 0xFF000000, kWhitePixel = 0xFFFFFFFF;
constexpr std::uint32_t BlackOrWhite(std::uint32_t pixel) {  // as bright as the eye sees it
  return (pixel >> 16 & 0xFF) * 2 + (pixel >> 8 & 0xFF) * 5 + (pixel & 0xFF) >= 8 * 128 ? kWhitePixel : kBlackPixel;
}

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

// Lays a colour over a pixel; a coverage of 256 hides what lay under it.
inline std::uint32_t BlendPixel(std::uint32_t under, std::uint32_t over, std::uint32_t coverage) {
  std::uint32_t red_blue = under & 0xFF00FF, green = under & 0x00FF00;
  red_blue += (((over & 0xFF00FF) - red_blue) * coverage) >> 8;
  green += (((over & 0x00FF00) - green) * coverage) >> 8;
  return 0xFF000000 | (red_blue & 0xFF00FF) | (green & 0x00FF00);
}

// The same for four neighbours at once. Each number is worked on as two halves of 16 bits, so the coverage stands in
// both.
inline void LayFourPixels(std::uint32_t* pixels, std::uint32_t over, const std::uint32_t* coverage) {
  typedef std::uint32_t Four __attribute__((vector_size(16)));
  typedef std::uint16_t Halves __attribute__((vector_size(16)));
  Four under, part;
  std::memcpy(&under, pixels, 16);
  std::memcpy(&part, coverage, 16);
  const Four low = under & 0xFF00FF, high = under >> 8 & 0xFF00FF;
  const Four over_low = Four{} + (over & 0xFF00FF), over_high = Four{} + (over >> 8 & 0xFF00FF);
  const Halves more = Halves(part), less = 256 - more;
  const Halves new_low = (Halves(low) * less + Halves(over_low) * more) >> 8;
  const Halves new_high = (Halves(high) * less + Halves(over_high) * more) >> 8;
  under = Four(new_low) | Four(new_high) << 8;
  std::memcpy(pixels, &under, 16);
}

// The two colours of a black and white picture become those of a context.
inline void RecolorMonochrome(std::span<std::uint32_t> pixels, COLORREF black, COLORREF white) {
  for (std::uint32_t& pixel : pixels) pixel = PixelFromColor(pixel == kWhitePixel ? white : black);
}
// In the other direction, the background colour becomes white, all else black.
inline void MakeMonochrome(std::span<std::uint32_t> pixels, COLORREF background) {
  for (std::uint32_t& pixel : pixels) pixel = pixel == PixelFromColor(background) ? kWhitePixel : kBlackPixel;
}

// The part of a surface that lies within an area, copied. Both are in its stored pixels.
struct PixelBlock {
  RECT place;
  std::vector<std::uint32_t> pixels;
};
inline PixelBlock ReadPixels(Surface& surface, const RECT& area) {
  std::lock_guard lock(surface.mutex);
  PixelBlock block{IntersectRect(area, {0, 0, surface.FineWidth(), surface.FineHeight()}), {}};
  block.pixels.resize(std::size_t(Width(block.place)) * Height(block.place));
  auto* out = block.pixels.data();
  for (int y = block.place.top; y < block.place.bottom; ++y, out += Width(block.place))
    std::copy_n(surface.FineRow(y) + block.place.left, Width(block.place), out);
  return block;
}
