/*
 * Lays out the title and the header lines once, in the constructor, as pieces of text placed
 * relative to the band's top. Draw only adds the top that it is given and measures nothing. The
 * pieces share the three fonts that the band creates and deletes.
 */
#include "mailapp/editor/layout/header_band.h"

#include <algorithm>
#include <limits>

#include "core/base/format.h"
#include "mailapp/editor/layout/strings.h"

namespace mailapp {

namespace {

constexpr int kTitlePercent = 125, kLabelChars = 17, kValueLines = 3;
constexpr int kAnyLines = std::numeric_limits<int>::max();

HFONT BoldFont(LOGFONT font, int percent) {
  font.lfWeight = FW_BOLD;
  // A height of -40 becomes -50 at 125 percent: the sign, which tells GDI how to read the height,
  // stays. At 100 percent only the weight changes.
  font.lfHeight = font.lfHeight * percent / 100;
  font.lfWidth = font.lfWidth * percent / 100;
  return CreateFontIndirect(font);
}

TEXTMETRIC MetricsOf(uikit::DrawContext& context, HFONT font) {
  context.SelectObject(font);
  return context.GetTextMetrics().value_or(TEXTMETRIC{});
}

int LineHeight(const TEXTMETRIC& metrics) { return metrics.tmHeight + metrics.tmExternalLeading; }

// How many characters fit into the width; at least one.
std::size_t FitChars(const uikit::DrawContext& context, std::string_view text, int width) {
  std::size_t count = 0;
  while (count < text.size() && (width -= context.GetTextExtent(text.substr(count, 1)).cx) >= 0) ++count;
  // Even a width too small for one character yields one, so the loop in AddText gets on.
  return std::max<std::size_t>(count, 1);
}

}  // namespace

HeaderBand::HeaderBand(uikit::DrawContext& context, const LOGFONT& font, int width, std::string_view title,
                       const std::vector<std::string>& lines)
    : body_font_(CreateFontIndirect(font)),
      label_font_(BoldFont(font, 100)),
      title_font_(BoldFont(font, kTitlePercent)),
      width_(width) {
  const HFONT before = GetCurrentFont(context.dc());
  const TEXTMETRIC body = MetricsOf(context, body_font_), label = MetricsOf(context, label_font_);
  line_height_ = std::max(LineHeight(body), LineHeight(label));
  const int gutter = std::min(body.tmAveCharWidth, width / 10);
  // The values start at the middle at the latest. With a gutter of 18 and labels of 340, that is
  // 358 in a width of 1000, but 200 in one of 400.
  const int value_x = gutter + std::min(label.tmAveCharWidth * kLabelChars, width / 2 - gutter);

  int y = AddText(context, title_font_, title, {0, 0, width, LineHeight(MetricsOf(context, title_font_))}, kAnyLines);
  // The frame begins half a line below the title and the text half a line below that, so the box
  // has equal room above and below its lines.
  frame_top_ = y + line_height_ / 2;
  y += line_height_;
  for (std::string line : lines) {
    std::ranges::replace(line, '\t', ' ');
    const std::size_t colon = line.find(':');
    // Without a colon the name is empty, and the whole line goes into the value column.
    const std::string name = colon == line.npos ? "" : line.substr(0, colon + 1);
    line.erase(0, line.find_first_not_of(' ', name.size()));
    // Both columns start at the same y, and the one that wraps into more lines decides where the
    // next header line begins.
    y = std::max(AddText(context, label_font_, name, {gutter, y, value_x, y + line_height_}, kAnyLines),
                 AddText(context, body_font_, line, {value_x, y, width - gutter, y + line_height_}, kValueLines));
  }
  frame_bottom_ = y + line_height_ / 2;
  height_ = y + line_height_;
  context.SelectObject(before);
}

HeaderBand::~HeaderBand() {
  for (const HFONT font : {body_font_, label_font_, title_font_}) DeleteObject(font);
}

int HeaderBand::AddText(uikit::DrawContext& context, HFONT font, std::string_view text, const RECT& first_line,
                        int most_lines) {
  context.SelectObject(font);
  int y = first_line.top;
  for (; !text.empty(); y += Height(first_line)) {
    std::size_t count = FitChars(context, text, Width(first_line));
    // When the last permitted line can't hold the rest, dots take its place: a long value shows
    // two lines of text and then "...".
    if (--most_lines == 0 && count < text.size()) text = "...";
    // Breaks behind the last blank that fits: "hello world" with room for 8 characters gives
    // "hello " and "world". A word without a blank before it is split.
    if (const std::size_t blank = text.rfind(' ', count - 1); count < text.size() && blank != text.npos)
      count = blank + 1;
    pieces_.push_back({font, {first_line.left, y}, std::string(text.substr(0, count))});
    text.remove_prefix(std::min(count, text.size()));
    if (most_lines == 0) text = {};
  }
  return y;
}

void HeaderBand::Draw(uikit::DrawContext& context, int top, int rule_width) const {
  // DrawPageNumber leaves the alignment centred, so it has to be set again here.
  SetTextAlign(context.dc(), TA_LEFT);
  for (const Piece& piece : pieces_) {
    context.SelectObject(piece.font);
    context.TextOut(piece.at.x, top + piece.at.y, piece.text);
  }
  const HPEN pen = CreatePen(PS_SOLID, rule_width, GetTextColor(context.dc()));
  const HPEN before = SelectObject(context.dc(), pen);
  context.DrawFrameRect({0, top + frame_top_, width_, top + frame_bottom_});
  // The old pen goes back first, because GDI objects must not be deleted while selected.
  SelectObject(context.dc(), before);
  DeleteObject(pen);
}

void HeaderBand::DrawPageNumber(uikit::DrawContext& context, int top, int page) const {
  context.SelectObject(label_font_);
  SetTextAlign(context.dc(), TA_CENTER);
  context.TextOut(width_ / 2, top, core::FormatRes(text::kPrintedPageNumber, page));
}

}  // namespace mailapp
