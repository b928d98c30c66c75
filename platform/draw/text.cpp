// Measuring and drawing text.
#include <algorithm>

#include "platform/draw/device_context.h"

namespace {

// Draws a piece of a line with the context's colours.
void Put(HDC dc, int x, int y, std::string_view text) {
  // Empty text draws nothing, not even a background.
  if (text.empty()) return;
  const auto& state = dc->state;
  dc->canvas->Text(dc->ToCanvas(POINT{x, y}), text, dc->Glyphs(), state.colors.text,
                   state.background_mode == OPAQUE ? std::optional(state.colors.background) : std::nullopt);
}

}  // namespace

// The alignment flags say which point of the text (x, y) is; the code turns it into the top left
// corner that Put expects.
void TextOut(HDC dc, int x, int y, std::string_view text) {
  auto& state = dc->state;
  const int width = dc->Glyphs().Width(text), align = state.text_align;
  const TEXTMETRIC& metrics = dc->Glyphs().metrics;
  // Here the x and y passed in are ignored. The stored position moves on for the next call: from
  // 100, a text 40 wide leaves it at 140 if left-aligned and at 60 if right-aligned, while centred
  // text doesn't move it.
  if (align & TA_UPDATECP) {
    x = state.position.x;
    y = state.position.y;
    if ((align & TA_CENTER) == TA_LEFT) state.position.x += width;
    if ((align & TA_CENTER) == TA_RIGHT) state.position.x -= width;
  }
  // TA_CENTER includes the bit of TA_RIGHT, so the masked value is compared instead of testing a
  // single bit.
  if ((align & TA_CENTER) == TA_CENTER) x -= width / 2;
  if ((align & TA_CENTER) == TA_RIGHT) x -= width;
  // TA_BASELINE includes the bit of TA_BOTTOM and has to be tested first.
  if ((align & TA_BASELINE) == TA_BASELINE)
    y -= metrics.tmAscent;
  else if (align & TA_BOTTOM)
    y -= metrics.tmHeight;
  Put(dc, x, y, text);
}

// The height is that of the font, so empty text has a height too.
SIZE GetTextExtent(HDC dc, std::string_view text) {
  const GlyphTable& glyphs = dc->Glyphs();
  return {glyphs.Width(text), glyphs.metrics.tmHeight};
}

// Both ends are included, so widths must have room for last - first + 1 numbers. A bad range
// writes nothing.
bool GetCharWidth(HDC dc, int first, int last, int* widths) {
  if (first < 0 || last > 255 || first > last) return false;
  std::copy(dc->Glyphs().widths.begin() + first, dc->Glyphs().widths.begin() + last + 1, widths);
  return true;
}

bool GetTextMetrics(HDC dc, TEXTMETRIC* out) {
  *out = dc->Glyphs().metrics;
  return true;
}

namespace {

// A line of text as DrawText shows it: without its prefix marks, and with the places that they underline.
struct ShownLine {
  std::string text;
  // Indices into text, counted after the marks were taken out.
  std::vector<std::size_t> underlined;
};

// A doubled mark stands for one ampersand: "&Save && e&xit" is shown as "Save & exit" with places
// 0 and 8 underlined.
ShownLine WithoutPrefixes(std::string_view line, unsigned format) {
  ShownLine shown;
  for (std::size_t i = 0; i < line.size(); ++i) {
    if (line[i] == '&' && !(format & DT_NOPREFIX)) {
      // A single mark at the very end is dropped.
      if (++i == line.size()) break;
      if (line[i] != '&') shown.underlined.push_back(shown.text.size());
    }
    shown.text += line[i];
  }
  return shown;
}

// Each tab is measured from the text already expanded, so rounding doesn't add up from stop to
// stop. With stops 48 apart and blanks 4 wide, a tab at 30 gives (18 + 2) / 4 = 5 blanks and ends
// at 50. A tab gives at least one blank, so words stay apart.
std::string ExpandTabs(std::string text, const GlyphTable& glyphs) {
  // Eight average characters to a stop, filled with blanks as near as they come.
  const int stop = std::max(8 * glyphs.metrics.tmAveCharWidth, 1), blank = std::max<int>(glyphs.widths[' '], 1);
  std::string out;
  for (char c : text)
    if (c == '\t')
      out.append(std::max((stop - glyphs.Width(out) % stop + blank / 2) / blank, 1), ' ');
    else
      out += c;
  return out;
}

// Cuts a paragraph where it would grow too wide: at blanks only, so a long word stands alone.
void AppendWrapped(std::string_view paragraph, int width, const GlyphTable& glyphs, unsigned format,
                   std::vector<std::string_view>& lines) {
  // Prefix marks take no room on the screen, so they are removed before measuring.
  auto wide = [&](std::string_view text) { return glyphs.Width(WithoutPrefixes(text, format).text) > width; };
  while (wide(paragraph)) {
    std::size_t cut = std::string_view::npos;
    // Looks for the last blank before which the text still fits. The first blank is accepted even
    // if the text before it is too wide. With letters and blanks 10 wide and a width of 60, "aaa
    // bb cc" is cut after "aaa bb".
    for (std::size_t blank = paragraph.find(' '); blank != std::string_view::npos;) {
      if (cut != std::string_view::npos && wide(paragraph.substr(0, blank))) break;
      cut = blank;
      blank = paragraph.find(' ', paragraph.find_first_not_of(' ', blank));
    }
    if (cut == std::string_view::npos) break;
    lines.push_back(paragraph.substr(0, cut));
    // The blanks at the cut belong to neither line, and blanks at the end of the paragraph don't
    // open another one.
    std::size_t next = paragraph.find_first_not_of(' ', cut);
    if (next == std::string_view::npos) return;
    paragraph.remove_prefix(next);
  }
  lines.push_back(paragraph);
}

// The lines are views into text, which must outlive them. With DT_SINGLELINE, line breaks stay in
// the text.
std::vector<std::string_view> SplitLines(std::string_view text, int width, const GlyphTable& glyphs, unsigned format) {
  if (format & DT_SINGLELINE) return {text};
  std::vector<std::string_view> lines;
  // The test includes the end, so empty text still gives one empty line.
  for (std::size_t at = 0; at <= text.size();) {
    std::size_t end = std::min(text.find_first_of("\r\n", at), text.size());
    if (format & DT_WORDBREAK)
      AppendWrapped(text.substr(at, end - at), width, glyphs, format, lines);
    else
      lines.push_back(text.substr(at, end - at));
    at = end + (text.substr(end, 2) == "\r\n" ? 2 : 1);
    if (at == text.size()) break;  // a last line break opens no line
  }
  return lines;
}

void Underline(HDC dc, int x, int y, const ShownLine& line) {
  const GlyphTable& glyphs = dc->Glyphs();
  for (std::size_t at : line.underlined) {
    // An ellipsis may have cut off the underlined character.
    if (at >= line.text.size()) continue;
    int left = x + glyphs.Width(std::string_view(line.text).substr(0, at));
    FillSolidRect(dc,
                  {left, y + glyphs.underline, left + glyphs.widths[BYTE(line.text[at])],
                   y + glyphs.underline + glyphs.line_width},
                  dc->state.colors.text);
  }
}

}  // namespace

// Splits the text, prepares each line as it will be shown, and then either measures or draws. The
// lines are prepared first because their widths decide whether clipping is needed. The result is
// the height of the lines, whether or not they fit into the area.
int DrawText(HDC dc, std::string_view text, RECT* area, unsigned format) {
  const GlyphTable& glyphs = dc->Glyphs();
  const int line_height = glyphs.metrics.tmHeight;

  const std::vector<std::string_view> lines = SplitLines(text, Width(*area), glyphs, format);
  const int height = int(lines.size()) * line_height;

  std::vector<ShownLine> shown;
  int widest = 0;
  for (std::string_view line : lines) {
    ShownLine one = WithoutPrefixes(line, format);
    if (format & DT_EXPANDTABS) one.text = ExpandTabs(std::move(one.text), glyphs);
    // Characters go from the end until the rest and the dots fit. With characters and dots 10 wide
    // and an area of 50, eight letters start at 80 + 30 = 110; six are removed, and two letters
    // with three dots remain. In a very narrow area just the dots are left.
    if (int width = glyphs.Width(one.text); format & DT_END_ELLIPSIS && width > Width(*area)) {
      width += glyphs.Width("...");
      for (; !one.text.empty() && width > Width(*area); one.text.pop_back())
        width -= glyphs.Width(one.text.substr(one.text.size() - 1));
      one.text += "...";
    }
    widest = std::max(widest, glyphs.Width(one.text));
    shown.push_back(std::move(one));
  }
  // Measuring keeps the top left corner, moves the other two edges and draws nothing.
  if (format & DT_CALCRECT) {
    area->right = area->left + widest;
    area->bottom = area->top + height;
    return height;
  }

  int y = area->top;
  if (format & DT_SINGLELINE && format & DT_VCENTER) y += (Height(*area) - line_height) / 2;
  // Coming after DT_VCENTER, this wins if both flags are set.
  if (format & DT_SINGLELINE && format & DT_BOTTOM) y = area->bottom - line_height;
  const bool clipped = !(format & DT_NOCLIP) && (widest > Width(*area) || y < area->top || y + height > area->bottom);
  // SaveDC keeps the caller's clipping, which the matching RestoreDC below brings back; -1 means
  // the state saved last.
  if (clipped) {
    SaveDC(dc);
    IntersectClipRect(dc, *area);
  }
  for (const ShownLine& line : shown) {
    int x = area->left, width = glyphs.Width(line.text);
    if (format & DT_CENTER) x += (Width(*area) - width) / 2;
    if (format & DT_RIGHT) x = area->right - width;
    Put(dc, x, y, line.text);
    Underline(dc, x, y, line);
    y += line_height;
  }
  if (clipped) RestoreDC(dc, -1);
  return height;
}

// Stops are distances from origin, not from x, so pieces drawn by separate calls can share the
// same columns. The returned width runs from x to the end of the last piece.
SIZE TabbedTextOut(HDC dc, int x, int y, std::string_view text, std::span<const int> stops, int origin) {
  const GlyphTable& glyphs = dc->Glyphs();
  const int start = x;
  for (;;) {
    const std::string_view piece = text.substr(0, text.find('\t'));
    Put(dc, x, y, piece);
    x += glyphs.Width(piece);
    // Without another tab the piece is the whole remaining text, which ends the loop.
    if (piece.size() == text.size()) return {x - start, glyphs.metrics.tmHeight};
    text.remove_prefix(piece.size() + 1);
    // One stop stands for equal distances; beyond the last there are eight average characters to a stop.
    const int at = x - origin;
    // Takes the first stop in list order that lies beyond the text, so the stops must ascend.
    auto next = std::ranges::find_if(stops, [&](int stop) { return stop > at; });
    int every = std::max(stops.size() == 1 ? stops[0] : 8 * glyphs.metrics.tmAveCharWidth, 1);
    // Text that ends exactly on a stop moves to the next one: with one stop of 40, both 80 and 85
    // lead to (2 + 1) * 40 = 120.
    x = origin + (stops.size() > 1 && next != stops.end() ? *next : (at / every + 1) * every);
  }
}

void GrayString(HDC dc, std::string_view text, int x, int y) {
  // The setters return the old values, which are put back after drawing.
  const COLORREF color = SetTextColor(dc, GetSysColor(COLOR_GRAYTEXT));
  const int mode = SetBkMode(dc, TRANSPARENT);
  Put(dc, x, y, text);
  SetBkMode(dc, mode);
  SetTextColor(dc, color);
}
