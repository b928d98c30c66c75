/*
 * Lays one text out for a printer and draws it page by page. The constructor does the measuring:
 * it works out margins and page size in printer dots, puts itself in place as the text's
 * presenter, measures the text, builds the header box and then cuts the lines into pages.
 * PrintPage only looks up a finished page and draws its lines, the box and the number. Several
 * jobs can share a sheet by passing NextStart() on as the next job's start. The destructor gives
 * the text back to the presenter it had before.
 */
#include "mailapp/editor/layout/text_print_job.h"

#include <algorithm>

#include "core/base/busy_cursor.h"
#include "mailapp/editor/layout/header_band.h"
#include "mailapp/editor/layout/text_painter.h"

namespace mailapp {

namespace {

// In hundredths of an inch.
constexpr int kLeftMargin = 75, kRightMargin = 50, kTopMargin = 50, kBottomMargin = 50;
constexpr int kRulesPerInch = 127;  // A rule is 0.2 mm wide.
constexpr int kPointsPerInch = 72;

// Turns points into dots, rounding the height to the nearest: 10 points at 300 dots an inch give
// (3000 + 36) / 72 = 42. The minus sign makes GDI take it as the height of the characters, not of
// the cell. A width of 0 stays 0, which leaves the choice to GDI.
LOGFONT InDots(LOGFONT font, SIZE per_inch) {
  font.lfHeight = -(std::abs(font.lfHeight) * per_inch.cy + kPointsPerInch / 2) / kPointsPerInch;
  font.lfWidth = font.lfWidth * per_inch.cx / kPointsPerInch;
  return font;
}

}  // namespace

TextPrintJob::TextPrintJob(HDC printer, DocumentText& text, PrintSettings settings, PrintStart start, EView* view)
    : text_(text), view_(view), screen_presenter_(text.presenter()) {
  const core::BusyCursor busy;
  uikit::DrawContext context(printer, uikit::Mapping{});
  const SIZE per_inch = context.GetUnitsPerInch();
  margin_ = {per_inch.cx * kLeftMargin / 100, per_inch.cy * kTopMargin / 100};
  // HORZRES and VERTRES leave out the strip that the printer can't reach, so the margins come on
  // top of that strip. With 2400 dots at 300 an inch, the width is 2400 - 225 - 150 = 2025.
  printable_ = {GetDeviceCaps(printer, HORZRES) - margin_.x - per_inch.cx * kRightMargin / 100,
                GetDeviceCaps(printer, VERTRES) - margin_.y - per_inch.cy * kBottomMargin / 100};
  // Below 127 dots an inch the division gives 0, and the rule would have no width.
  rule_width_ = std::max(per_inch.cy / kRulesPerInch, 1);
  // From here on the text's EnginePageSize() answers with printable_, so that must be set before
  // this and the layout measured after it.
  text_.set_presenter(this);

  const LOGFONT font = InDots(settings.font, per_inch);
  font_ = CreateFontIndirect(font);
  // Takes over just the height; weight and slant of the main font don't carry over.
  if (!settings.formatted_face.empty())
    formatted_font_ = CreateFontIndirect({.lfHeight = font.lfHeight, .lfFaceName = settings.formatted_face});
  layout_ = std::make_unique<TextLayout>(text);
  layout_->Measure(context, {font_, formatted_font_, TextLayout::Purpose::kPrinter, printable_.cx});
  layout_->Update(context);

  band_ = std::make_unique<HeaderBand>(context, font, printable_.cx, settings.title, settings.header_lines);
  const int line = band_->line_height();
  // The lower bound of two lines keeps body_height at one line or more, however small the paper.
  // With a height of 3000 and lines of 50, the number stands at 2950 and the text ends by 2900, a
  // blank line above it.
  footer_top_ = std::max(printable_.cy - line, 2 * line);
  const int body_height = footer_top_ - line, above_text = band_->height() + line;
  // A fresh page is kept even if the box is too tall for it, since the next would have no more
  // room.
  if (start.height && start.height + above_text > body_height) start = {start.page + 1, 0};
  header_top_ = start.height;
  pages_.Paginate(*layout_, header_top_ + above_text, body_height, start.page);
}

TextPrintJob::~TextPrintJob() {
  text_.set_presenter(screen_presenter_);
  DeleteObject(font_);
  if (formatted_font_) DeleteObject(formatted_font_);
}

// The printer's own line breaks stay out of this: whoever asks still gets those of the screen.
std::vector<TextOffset> TextPrintJob::SoftBreaks(TextRange range) {
  return screen_presenter_ ? screen_presenter_->SoftBreaks(range) : std::vector<TextOffset>{};
}

// Leaves two lines free between this text and the header box of the next.
PrintStart TextPrintJob::NextStart() const {
  return {pages_.last_page(), pages_.EndHeight() + 2 * band_->line_height()};
}

void TextPrintJob::PrintPage(HDC dc, int number, Footer footer) {
  const PageTable::Entry* const page = pages_.Page(number);
  if (!page) return;
  uikit::DrawContext context(dc, uikit::Mapping{});
  layout_->Update(context);
  TextPainter painter(context, *layout_, {.rule_length = printable_.cx, .rule_width = rule_width_, .view = view_});

  const std::vector<DisplayLine>& lines = layout_->lines();
  // Puts page->top at page->origin below the top margin. With a top of 5800, an origin of 0 and a
  // margin of 150, this is 5650, and the page's first line lands at 150.
  const int origin_y = page->top - page->origin - margin_.y;
  for (std::size_t line = layout_->LineAt(page->top); line < lines.size() && lines[line].top < page->bottom; ++line) {
    // A picture of a whole page, such as a fax, needs the margins too.
    const InlineObject* const object = text_.ObjectAtOffset(lines[line].start);
    const bool fills_page = object && object->BreaksPrintedPage();
    // Holds for the rest of the page and overrides what the caller asked for.
    if (fills_page) footer = Footer::kNone;
    context.SetOrigin({fills_page ? 0 : -margin_.x, origin_y});
    painter.DrawLine(line, {0, page->top, printable_.cx, page->bottom});
  }

  // The box and the number are placed in page coordinates, not in those of the text.
  context.SetOrigin({-margin_.x, -margin_.y});
  SetTextColor(dc, RGB(0, 0, 0));
  if (number == pages_.first_page()) band_->Draw(context, header_top_, rule_width_);
  if (footer == Footer::kPageNumber) band_->DrawPageNumber(context, footer_top_, number);
}

}  // namespace mailapp
