// What a printed text has around it: the title and a box of header lines before it, and the number of each page.
//
//   Title
//   +------------------------------+
//   | From:      Ann               |
//   | Subject:   A value of up to  |
//   |            three lines       |
//   +------------------------------+
#pragma once

#include <string>
#include <vector>

#include "uikit/views/draw_context.h"

namespace mailapp {

class HeaderBand {
 public:
  // The font's height counts the printer's dots. The width is that between the margins.
  HeaderBand(uikit::DrawContext& context, const LOGFONT& font, int width, std::string_view title,
             const std::vector<std::string>& lines);
  ~HeaderBand();
  HeaderBand(const HeaderBand&) = delete;
  HeaderBand& operator=(const HeaderBand&) = delete;

  int height() const { return height_; }
  int line_height() const { return line_height_; }

  void Draw(uikit::DrawContext& context, int top, int rule_width) const;
  void DrawPageNumber(uikit::DrawContext& context, int top, int page) const;

 private:
  struct Piece {
    HFONT font;
    POINT at;
    std::string text;
  };

  // Breaks the text into lines as high as the rectangle, and returns the y below the last one.
  int AddText(uikit::DrawContext& context, HFONT font, std::string_view text, const RECT& first_line, int most_lines);

  HFONT body_font_, label_font_, title_font_;
  int width_;
  int line_height_ = 0, height_ = 0, frame_top_ = 0, frame_bottom_ = 0;
  std::vector<Piece> pieces_;
};

}  // namespace mailapp
