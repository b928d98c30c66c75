// How a stretch of text looks.
#pragma once

#include <cstdint>

#include "message/namespace.h"

namespace message {

struct TextFormat {
  enum Alignment : std::uint8_t { kRight = 251, kCentre, kTop, kMiddle, kBottom };
  enum Flags : std::uint32_t {
    kBold = 1,
    kItalic = 2,
    kFixedPitch = 4,
    kUnderline = 8,
    kQuoteDepth = 0xF0,
    kStartsItem = 0x400,
    kKind = 0xF000,
  };
  enum Kind { kText = 0, kLineEnd = 4, kImageLink = 5, kLink = 6 };

  std::uint8_t level = 0;       // of indentation; above 250 it is an alignment
  std::uint8_t size = 3;        // 1 to 7
  std::uint16_t item = 0xFFFF;  // its number in a list, 0 for a bullet; 0xFFFF for none
  std::uint32_t flags = 0;

  Kind kind() const { return Kind(flags >> 12 & 15); }
  void set_kind(Kind kind) { flags = (flags & ~std::uint32_t{kKind}) | std::uint32_t(kind) << 12; }
  int quote_depth() const { return int(flags >> 4 & 15); }
  bool operator==(const TextFormat&) const = default;
};

}  // namespace message
