// A font as one table of 256 characters: a whole-pixel width and a grey picture for each. Widths add up, and a text
// is drawn by laying pictures side by side.
#pragma once

#include <array>
#include <cstdint>
#include <mutex>
#include <string_view>
#include <vector>

#include "platform/draw/gdi.h"

class QFont;

// The character in Unicode; 0 where Windows-1252 has none.
char16_t UnicodeOf(unsigned char character);

class GlyphTable {
 public:
  struct Picture {
    short left = 0, top = 0;      // from the pen's place and the top of the line
    short width = 0, height = 0;  // the width is a multiple of 4
    std::uint32_t first = 0;      // in coverage
  };
  struct Pictures {
    std::array<Picture, 256> characters;
    std::vector<std::uint32_t> coverage;  // 0 to 256 in each half of the number: see LayFourPixels
    int before = 0, after = 0;            // how far pictures reach out of their characters' widths
  };

  // Tables are made once and kept.
  static const GlyphTable& For(const LOGFONT& font);

  int Width(std::string_view text) const {
    int sum = 0;
    for (unsigned char c : text) sum += widths[c];
    return sum;
  }
  // Made at the first call, since pages don't need them. The fineness is 1 or the screen's; the places in the pictures
  // are that fine.
  const Pictures& GetPictures(int fineness) const;
  QFont Font() const;

  std::array<std::uint16_t, 256> widths{};
  TEXTMETRIC metrics;
  int pixel_size = 0;                                 // of the characters
  int underline = 0, strike_out = 0, line_width = 1;  // from the top of the line
  LOGFONT font;

 private:
  explicit GlyphTable(const LOGFONT& font);

  Pictures DrawPictures(int fineness) const;

  mutable std::once_flag drawn_[2];  // plain and fine
  mutable Pictures pictures_[2];
};
