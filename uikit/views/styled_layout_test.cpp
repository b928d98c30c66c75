/*
 * Checks where lines break and where they begin, by writing a layout out as a short string that
 * can be compared. Lay sets a new text, LayAgain lays out the present one in another width, and
 * the last test feeds runs by hand instead.
 */
#include "uikit/views/styled_layout.h"

#include <gtest/gtest.h>

namespace uikit {
namespace {

// Each line as "x text", pieces on one line divided by "|", lines by "/". A character of the font is 8 units wide.
class StyledText : public testing::Test {
 protected:
  StyledText() { dc = CreateDC(nullptr); }
  ~StyledText() override { DeleteDC(dc); }
  std::string Lay(std::string_view html, int columns) {
    layout.SetText(html);
    return LayAgain(columns);
  }
  std::string LayAgain(int columns) {
    SelectObject(dc, font);
    width = GetTextExtent(dc, "x").cx;
    // The extra half width makes up for the half character that the layout keeps free, so exactly
    // `columns` characters remain.
    EXPECT_TRUE(layout.LayoutText(dc, font, columns * width + width / 2));
    std::string text;
    int top = -1;
    for (const LayoutLine& line : layout.lines()) {
      // Pieces with the same top stand on one line.
      if (top != -1) text += line.top == top ? "|" : "/";
      text += std::to_string(line.x / width) + " " + line.text;
      top = line.top;
    }
    return text;
  }
  HDC dc;
  const HFONT font = GetStockObject(SYSTEM_FIXED_FONT);
  int width = 0;
  StyledLayout layout;
};

TEST_F(StyledText, BreaksLines) {
  // In 13 columns, or 104 units, "mid" takes 24: centred it begins at 40, which is column 5, and
  // "end" at the right begins at 80, column 10.
  for (const auto& [html, columns, lines] : {
           std::tuple{"one two three", 14, "3 one two/3 three"},
           {"one incomprehensible two", 14, "3 one/3 incomprehensible/3 two"},
           {"<a href=x>a link that stays</a> whole", 14, "3 a link that stays/3 whole"},
           {"one <b>two</b> three", 14, "3 one |7 two/3 three"},
           {"<p align=center>mid<p align=right>end", 13, "5 mid/10 end"},
           {"<ol><li>one two three</ol>", 16, "3 1.|6 one two/6 three"},
           {"<ul><li>one</ul>", 16, "3 *|5 one"},
       })
    EXPECT_EQ(Lay(html, columns), lines) << html;
}

TEST_F(StyledText, ANewWidthLaysOutAgain) {
  Lay("one two three", 40);
  EXPECT_EQ(layout.lines().size(), 1u);
  EXPECT_EQ(LayAgain(14), "3 one two/3 three");
}

TEST_F(StyledText, TakesRunsOneByOne) {
  layout.Begin(dc, font, false, 100, 400);
  const LayoutLine* line = layout.LayoutOne(dc, {}, "Hello", false, false);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->top, 100);
  // The single line is gone, so the break below finds no waiting line and is really added.
  EXPECT_FALSE(layout.PopFirstLine());
  TextFormat line_end;
  line_end.set_kind(TextFormat::kLineEnd);
  const int height = layout.AddBreak(dc, line_end);
  EXPECT_GT(height, 0);
  // Without lines this is the layout's own top, which the break has moved down.
  EXPECT_EQ(layout.NextLineTop(), 100 + height);
}

}  // namespace
}  // namespace uikit
