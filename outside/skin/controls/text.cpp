/*
 * Draws a caption in one of several styles, which decide its font, height and measuring. All
 * styles but the note take one line; a note is broken by Wrap, which HeightFor and Paint share so
 * that the height asked for matches the lines drawn.
 */
#include "outside/skin/controls/text.h"

#include "outside/skin/drawing.h"
#include "platform/base/letters.h"
#include "platform/controls/edit_lines.h"

using namespace skin;

namespace {

// The views returned point into `text`, which must outlive them.
std::vector<std::string_view> Wrap(std::string_view text, int width) {
  const CClientDC screen(0);
  // This has to be the font that GetFace gives for a note, or the lines would break at other
  // widths than they are drawn with.
  SelectObject(screen, Font(Face::kText));
  CharWidths widths;
  GetCharWidth(screen, 0, int(widths.width.size()) - 1, widths.width.data());
  EditLines lines;
  lines.Lay(text, widths, std::max(width, 1), false);
  std::vector<std::string_view> wrapped;
  for (int i = 0; i < lines.Count(); ++i) {
    const std::string_view line = text.substr(lines.Start(i), lines.End(i) - lines.Start(i));
    // For a line of nothing but spaces find_last_not_of gives npos, and npos + 1 is 0, which
    // leaves an empty line that still takes up its row.
    wrapped.push_back(line.substr(0, line.find_last_not_of(' ') + 1));
  }
  return wrapped;
}

}  // namespace

Face CTSText::GetFace() const {
  if (style_ == kTitle) return Face::kTitle;
  if (style_ == kHeading) return Face::kHeading;
  return style_ == kLabel ? Face::kLabel : Face::kText;
}

std::string CTSText::Shown() const {
  std::string shown = GetCaption();
  // Done here and not in Paint, so that Fit measures the capitals that are drawn.
  if (style_ == kTitle) std::ranges::transform(shown, shown.begin(), ToUpper);
  return shown;
}

Control::Fitting CTSText::Fit() const {
  const int height = style_ == kTitle ? kTitleHeight : style_ == kHeading ? kFieldHeight : kRowHeight;
  // Values and notes ask for a small fixed width and grow across instead, so a long text does not
  // widen the layout.
  const bool measured = style_ != kValue && style_ != kNote;
  return {.least = {measured ? TextWidth(Shown(), GetFace()) : kRowHeight, height},
          .grows_across = style_ != kLabel,
          .is_line = style_ == kValue};
}

int CTSText::HeightFor(int width) const {
  return style_ == kNote ? int(Wrap(GetCaption(), width).size()) * kRowHeight : Fit().least.cy;
}

void CTSText::Paint(HDC dc) {
  RECT area = GetClientRect();
  if (style_ != kNote) return DrawLine(dc, area, Shown(), GetFace(), Shade(color_), alignment_);
  for (const std::string_view line : Wrap(GetCaption(), Width(area))) {
    area.bottom = area.top + kRowHeight;
    DrawLine(dc, area, line, GetFace(), Shade(color_), alignment_);
    area.top = area.bottom;
  }
}
