/*
 * Draws the lines that a TextLayout has computed, by way of a DrawContext. Paint fills the
 * background and then, for each line in the clip, puts the highlight below the text and has
 * DrawLine ask the layout for the line's marker and runs. DrawRun sends each run on to the rule,
 * object, squiggle and text steps. Nothing is measured or broken into lines here, so the layout
 * must be up to date, and both it and the context must outlive the painter. The DC is shared by
 * all steps and gets its former state back at the end.
 */
#include "mailapp/editor/layout/text_painter.h"

#include <algorithm>

#include "uikit/draw/draw_image.h"

namespace mailapp {

namespace {

constexpr COLORREF kBlack = RGB(0, 0, 0), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255), kDarkBlue = RGB(0, 0, 128);

// One period of the wave for each height up to the glyph's own, counted from its lower edge.
constexpr unsigned kUnderlineGlyph = 3560;
constexpr int kHighestWave = 8;

}  // namespace

TextPainter::TextPainter(uikit::DrawContext& context, const TextLayout& layout, const Look& look)
    : context_(context), layout_(layout), look_(look), saved_state_(SaveDC(context.dc())) {
  // TextOut then takes the height of the baseline, so runs in fonts of different sizes stand on
  // one line at top + ascent.
  SetTextAlign(context_.dc(), TA_BASELINE);
  // An opaque background would paint over the highlight, the squiggles and the overhang of
  // neighbouring letters.
  SetBkMode(context_.dc(), TRANSPARENT);
}

TextPainter::~TextPainter() { RestoreDC(context_.dc(), saved_state_); }

// Takes layout coordinates. Callers may pass an empty rectangle, such as a highlight outside the
// clip or a rule of no length.
void TextPainter::FillRect(const RECT& rect, COLORREF colour) {
  if (!IsRectEmpty(rect)) FillSolidRect(context_.dc(), context_.ToWindow(rect), colour);
}

void TextPainter::Paint(const RECT& clip) {
  FillRect(clip, look_.colours.background);
  const std::vector<DisplayLine>& lines = layout_.lines();
  for (std::size_t line = layout_.LineAt(clip.top); line < lines.size() && lines[line].top < clip.bottom; ++line) {
    if (lines[line].bottom() <= clip.top) continue;
    PaintHighlight(line, clip);
    DrawLine(line, clip);
  }
}

// Where the selection goes on to the end of the line or further, the line's own right edge is
// used: the offset at its end is also the start of the next line, so PointFor isn't asked for it.
void TextPainter::PaintHighlight(std::size_t index, const RECT& clip) {
  const TextRange range = layout_.RangeOf(index), selection = look_.selection;
  if (selection.empty() || selection.end <= range.begin || selection.begin >= range.end) return;
  const DisplayLine& line = layout_.lines()[index];
  RECT rect{line.left, line.top, line.right, line.bottom()};
  if (selection.begin > range.begin) rect.left = layout_.PointFor({selection.begin}).x;
  // A rule is drawn as far as rule_length, beyond the right edge of its line, and the highlight
  // must reach as far.
  const RecordType last = layout_.text().At(range.end - 1)->type;
  if (selection.end < range.end)
    rect.right = layout_.PointFor({selection.end}).x;
  else if (last == RecordType::kPageBreak || IsListEnd(last))
    rect.right = look_.rule_length;
  FillRect(IntersectRect(rect, clip), look_.colours.highlight_background);
}

void TextPainter::DrawLine(std::size_t index, const RECT& clip) {
  const DisplayLine& line = layout_.lines()[index];
  // The marker's text may be a view into this string, which must live until it is drawn.
  std::string sign;
  if (const std::optional<DisplayRun> marker = layout_.LineMarker(index, sign)) {
    context_.SelectObject(marker->font->font);
    SetTextColor(context_.dc(), ColourOf(marker->record));
    context_.TextOut(marker->x, line.top + line.ascent, marker->shown);
  }
  // With a line height of 16, a run that ends at 90 is still drawn for a clip that begins at 100.
  // Codes and objects aren't skipped at all, since a rule reaches far beyond its run.
  const int slant = line.height;  // Italic letters reach beyond their run.
  for (const DisplayRun& run : layout_.Runs(index))
    if (!run.record.is_text() || (run.right + slant > clip.left && run.x - slant < clip.right)) DrawRun(line, run);
}

COLORREF TextPainter::ColourOf(const TextRecord& record) const {
  if (context_.IsPrinting()) return kBlack;
  const TextColours& colours = look_.colours;
  if (IsQuoted(record.kind())) return colours.quoted;
  if (record.kind() == BlockKind::kHeaderLines) return colours.header_lines;
  if (record.kind() == BlockKind::kSignature) return colours.signature;
  // Formatted text may be quoted by its format while its kind says nothing of it.
  return record.attributes.format && record.attributes.format->quote_depth() ? colours.quoted : colours.text;
}

void TextPainter::DrawRun(const DisplayLine& line, const DisplayRun& run) {
  const RecordType type = run.record.type;
  // The squiggle comes before the text so that the letters lie on top of it. A record without
  // shown characters, such as a page break, is finished after its rule or object.
  if (type == RecordType::kPageBreak || IsListEnd(type)) DrawRule(line, run);
  if (run.record.object && line.height > 0) DrawObject(line, run);
  if (run.shown.empty()) return;
  DrawSquiggle(line, run);
  DrawText(line, run);
}

// In up to three pieces: before, inside and behind the selection.
void TextPainter::DrawText(const DisplayLine& line, const DisplayRun& run) {
  const TextRecord& record = run.record;
  // Turns an offset in the text into a place in the shown characters. For a record from 10 to 15
  // and a selection from 12 to 20 the places are 2 and 5, so two characters are plain and three
  // highlighted. A code that takes one offset gets 0 or the full size, and has one colour however
  // many characters it shows.
  const auto place = [&](TextOffset offset) {
    return offset >= record.end() ? run.shown.size() : offset - std::min(offset, record.offset);
  };
  const std::size_t from = place(look_.selection.begin), to = place(look_.selection.end);
  context_.SelectObject(run.font->font);
  int x = run.x;
  const auto draw = [&](std::string_view piece, COLORREF colour) {
    if (piece.empty()) return;
    SetTextColor(context_.dc(), colour);
    context_.TextOut(x, line.top + line.ascent, piece);
    x += TextWidth(*run.font, piece);
  };
  if (from == to) return draw(run.shown, ColourOf(record));
  draw(run.shown.substr(0, from), ColourOf(record));
  draw(run.shown.substr(from, to - from), look_.colours.highlight_text);
  draw(run.shown.substr(to), ColourOf(record));
}

// Across the page, but not through the text or the object on its line.
void TextPainter::DrawRule(const DisplayLine& line, const DisplayRun& run) {
  const TextRecord& record = run.record;
  if (context_.IsPrinting() && record.kind() == BlockKind::kSignature) return;
  const int top = line.top + (line.height - look_.rule_width) / 2, bottom = top + look_.rule_width;
  // Only a rule that is first on its line has a part to the left. This part lies outside the
  // highlight, which begins at the line's left edge, so it keeps its colour when selected.
  if (record.offset == line.start) FillRect({0, top, run.x, bottom}, ColourOf(record));
  FillRect({record.object ? run.right : run.x, top, look_.rule_length, bottom},
           IsSelected(record) ? look_.colours.highlight_text : ColourOf(record));
}

void TextPainter::DrawObject(const DisplayLine& line, const DisplayRun& run) {
  const TextRecord& record = run.record;
  const bool is_link = record.type == RecordType::kLinkObject;
  COLORREF colour = is_link || context_.IsPrinting() ? ColourOf(record) : look_.colours.text;
  // Links that aren't mere anchors have colours of their own on the screen, and visited goes
  // before unresolved. A selection overrides them all below.
  if (const auto link = record.object->GetLinkState(); link && !link->anchor && !context_.IsPrinting())
    colour = link->visited ? kDarkBlue : link->unresolved ? kRed : kBlue;

  const int saved = SaveDC(context_.dc());
  context_.SelectObject(run.font->font);
  SetTextColor(context_.dc(), IsSelected(record) ? look_.colours.highlight_text : colour);
  // The object gets the top of the line, not the baseline; the layout has already told it the
  // line's height and ascent. Restoring the DC then undoes what it changes there.
  record.object->PlaceAndDraw(look_.view, context_, {run.x, line.top}, IsSelected(record));
  RestoreDC(context_.dc(), saved);
}

void TextPainter::DrawSquiggle(const DisplayLine& line, const DisplayRun& run) {
  const SpellMark mark = run.record.attributes.mark;
  if (!(mark == SpellMark::kError && look_.marks_errors) && !(mark == SpellMark::kIgnored && look_.marks_ignored))
    return;
  const int descent = line.height - line.ascent;
  // One unit stays free below the baseline if the descent is more than 2. The conversion comes
  // first because the wave's height is counted in window units.
  const RECT rect = context_.ToWindow(RECT{run.x, line.top + line.ascent + (descent > 2), run.right, line.bottom()});
  const int height = std::min(Height(rect), kHighestWave);
  COLORREF colour = mark == SpellMark::kError ? kRed : look_.colours.text;
  // An ignored word's wave has the text colour and an error's is red; either would vanish on a
  // background of the same colour.
  if (colour == look_.colours.background) colour = kBlue;
  // A wave of height 1 would have a period of 2 * 1 - 2 = 0, so a plain line is drawn. The
  // rectangle is already converted, hence not the member FillRect.
  if (height <= 1) return FillSolidRect(context_.dc(), rect, colour);

  static const uikit::DrawImage wave(kUnderlineGlyph);
  // The part for a lower wave starts further right and further down in the image. Height 8 takes
  // columns 0 to 14 and all rows; height 3 has corner 5 and takes columns 5 to 9 and rows 5 to 8,
  // a period of 4.
  const int corner = kHighestWave - height;
  wave.DrawRepeated(context_.dc(), rect.left, rect.top, Width(rect),
                    {corner, corner, corner + 2 * height - 2, kHighestWave}, colour);
}

}  // namespace mailapp
