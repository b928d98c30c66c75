/*
 * Keeps the display lines in step with an edited text. Each change only widens a record of what
 * was touched, counted from both ends of the text. Update then breaks lines anew from shortly
 * before the change until a fresh line begins where an old one did, splices them in and moves the
 * rest. The lookups further down search the lines, which are sorted by offset and by top. Measure
 * has to come before the first Update, since it sets the fonts and widths that lines are fitted
 * with.
 */
#include "mailapp/editor/layout/text_layout.h"

#include <algorithm>
#include <span>

namespace mailapp {
namespace {

// How many of the fresh lines, from the first on, lie before the edit and look like the old ones.
std::size_t CountSameLines(std::span<const DisplayLine> old, std::span<const DisplayLine> fresh, TextOffset edited) {
  std::size_t same = 0;
  // A line ends where the next one starts, so that start must agree too. The last line is never
  // counted, which leaves the caller a fresh line to begin its band with.
  while (same + 1 < std::min(old.size(), fresh.size()) && fresh[same] == old[same] &&
         fresh[same + 1].start == old[same + 1].start && fresh[same + 1].start <= edited)
    ++same;
  return same;
}

}  // namespace

int TextWidth(const uikit::LayoutFont& font, std::string_view characters) {
  int width = 0;
  // A plain char may be negative, which would index before the table.
  for (const char character : characters) width += font.widths[static_cast<unsigned char>(character)];
  return width;
}

TextLayout::TextLayout(DocumentText& text) : text_(text) { text_.AddObserver(*this); }

TextLayout::~TextLayout() { text_.RemoveObserver(*this); }

void TextLayout::Measure(uikit::DrawContext& context, const Device& device) {
  device_ = device;
  const HFONT before = context.SelectObject(device.font);
  const TEXTMETRIC metrics = context.GetTextMetrics().value_or(TEXTMETRIC{});
  plain_.font = device.font;
  plain_.line_height = std::max(metrics.tmHeight + metrics.tmExternalLeading, 1);
  // The external leading counts as ascent, so it lies above the characters.
  plain_.ascent = metrics.tmAscent + metrics.tmExternalLeading;
  GetCharWidth(context.dc(), 0, 255, plain_.widths);
  context.SelectObject(before);
  char_width_ = std::max(metrics.tmAveCharWidth, 1);
  default_char_ = char(metrics.tmDefaultChar);

  const bool is_printer = device.purpose == Purpose::kPrinter;
  origin_ = is_printer ? 0 : char_width_ / 2;
  ruler_ = text_.ruler();
  ruler_.Rescale(char_width_);
  // The printer's right edge is rounded down to whole characters, 1000 dots at 12 each to 996, and
  // stays in this layout. Otherwise the rescaled ruler is written back to the text.
  if (is_printer)
    ruler_.SetRight(device.page_width / char_width_ * char_width_);
  else
    text_.mutable_ruler() = ruler_;

  const bool single_font = device.purpose == Purpose::kQuoting;
  const HFONT formatted = device.formatted_font && !single_font ? device.formatted_font : device.font;
  formats_.emplace().Begin(context.dc(), formatted, single_font, 0, WrapWidth());
  // Nothing at either end counts as unchanged, so the next Update lays out the whole text.
  changed_ = Changed{};
}

int TextLayout::WrapWidth() const {
  return device_.purpose == Purpose::kPrinter ? device_.page_width : origin_ + ruler_.right();
}

// ---- Following the edits

void TextLayout::OnTextChanged(const TextChange& change) {
  if (change.what == TextChange::kSpellMarks) return;
  // Inserting 5 characters at 20 into 100 gives head 20 and tail 80. Inserting 2 more at 60 gives
  // 60 and 45, merged to 20 and 45. A tail counted from the end stays right when the text before
  // it grows or shrinks.
  const Changed now{change.offset, text_.size() - std::min(change.offset + change.inserted, text_.size())};
  changed_ = changed_ ? Changed{std::min(changed_->head, now.head), std::min(changed_->tail, now.tail)} : now;
}

void TextLayout::MeasureObjects(uikit::DrawContext& context, TextRange range) {
  const auto objects = text_.objects();
  // The binary search needs the objects in the order of their offsets.
  auto object = std::ranges::lower_bound(objects, range.begin, {}, [](const auto& each) { return each->offset(); });
  for (; object != objects.end() && (*object)->offset() < range.end; ++object) {
    const uikit::LayoutFont& font = FontOf(*text_.At((*object)->offset()));
    const HFONT before = context.SelectObject(font.font);
    (*object)->SetLineValues(font.line_height, font.ascent);
    (*object)->Remeasure(context);
    context.SelectObject(before);
  }
}

// A word that has become shorter may move up, and where a long word is split depends on all of that word.
std::size_t TextLayout::FirstLineAffected(TextOffset offset) const {
  constexpr int kLinesBack = 2;
  std::size_t line = LineOf({offset});
  // An edit at the very start of a line can also change how the line above ends.
  if (line && lines_[line].start == offset) --line;
  for (int i = 0; i < kLinesBack && !lines_[line].starts_paragraph; ++i) --line;
  return line;
}

// Lays the lines out anew from `first` on, until one behind the edit begins as an old line does. Returns the index of
// that old line: it and those below are still right.
std::size_t TextLayout::FitChangedLines(std::size_t first, TextOffset changed_end, std::ptrdiff_t growth,
                                        std::vector<DisplayLine>& fresh) {
  std::size_t old = first;
  std::optional<DisplayLine> next = lines_[first];
  while ((next = FitLine(fresh.emplace_back(*next)))) {
    if (next->start <= changed_end) continue;
    // With 5 characters inserted, a fresh line at 130 matches the old one at 125. Its indent and
    // paragraph flag must agree as well, or the old lines below would not follow from it.
    const TextOffset old_start = TextOffset(std::ptrdiff_t(next->start) - growth);
    while (old < lines_.size() && lines_[old].start < old_start) ++old;
    if (old < lines_.size() && lines_[old].start == old_start && lines_[old].hanging_indent == next->hanging_indent &&
        lines_[old].starts_paragraph == next->starts_paragraph)
      return old;
  }
  return lines_.size();
}

// An edit splits the old lines in three:
//
//   up to `first`    untouched
//   up to `kept`     replaced by the `fresh` lines, of which the first may look as before
//   the rest         the same, but moved
TextLayout::Band TextLayout::Update(uikit::DrawContext& context) {
  if (!changed_) return {};
  const TextOffset new_end = text_.LimitedTotal();
  Changed changed = *changed_;
  // If part of the text is or was hidden, the unchanged tail says nothing about the visible lines.
  // A tail of 0 has everything from the head on laid out anew.
  if (end_ != size_ || new_end != text_.size()) changed = {std::min({changed.head, end_, new_end}), 0};
  const std::ptrdiff_t growth = std::ptrdiff_t(text_.size()) - std::ptrdiff_t(size_);
  const TextOffset changed_end = text_.size() - changed.tail;
  const std::size_t first = FirstLineAffected(changed.head);
  // Growth is taken from the old size above, while the fitting below needs the new end.
  end_ = new_end;
  size_ = text_.size();

  measuring_dc_ = context.dc();
  MeasureObjects(context, {changed.head, std::min(changed_end, end_)});
  std::vector<DisplayLine> fresh;
  const std::size_t kept = FitChangedLines(first, changed_end, growth, fresh);
  measuring_dc_ = nullptr;
  changed_.reset();

  const std::size_t same = CountSameLines(std::span(lines_).subspan(first, kept - first), fresh, changed.head);
  // If the fresh lines end at another height than those they replace, everything below shifts and
  // must be redrawn.
  const bool moves_rest = fresh.back().bottom() != lines_[kept - 1].bottom();
  const Band band{fresh[same].top, moves_rest ? kNoLimit : fresh.back().bottom()};
  Splice(first, kept, fresh, growth);
  return band;
}

// Puts the fresh lines in place of those from `first` up to `last`, and moves the ones below.
void TextLayout::Splice(std::size_t first, std::size_t last, const std::vector<DisplayLine>& fresh,
                        std::ptrdiff_t growth) {
  const auto widest_of = [](std::span<const DisplayLine> lines) {
    return std::ranges::max(lines, {}, &DisplayLine::extent).extent;
  };
  const int drop = fresh.back().bottom() - lines_[last - 1].bottom();
  const int old_widest = widest_of(std::span(lines_).subspan(first, last - first)), new_widest = widest_of(fresh);
  for (DisplayLine& line : std::span(lines_).subspan(last)) {
    // A negative growth wraps around in unsigned arithmetic and still gives the right sum.
    line.start += TextOffset(growth);
    line.top += drop;
  }

  const auto at = [&](std::size_t index) { return lines_.begin() + std::ptrdiff_t(index); };
  // Makes the gap fit before copying: 5 fresh lines for 3 old ones insert two, 1 for 3 erases two.
  if (fresh.size() > last - first)
    lines_.insert(at(last), fresh.size() - (last - first), {});
  else
    lines_.erase(at(first + fresh.size()), at(last));
  std::ranges::copy(fresh, at(first));
  // All lines are searched only if the widest one may have gone. With a widest of 500, replacing a
  // line of 300 by one of 420 keeps 500.
  widest_ = old_widest == widest_ && new_widest < widest_ ? widest_of(lines_) : std::max(widest_, new_widest);
}

// ---- Lines

TextRange TextLayout::RangeOf(std::size_t line) const {
  return {lines_[line].start, line + 1 < lines_.size() ? lines_[line + 1].start : end_};
}

std::size_t TextLayout::LineOf(LayoutPoint point) const {
  const auto after = std::ranges::upper_bound(lines_, point.offset, {}, &DisplayLine::start);
  const std::size_t line = std::size_t(after - lines_.begin()) - 1;
  // At a wrap at offset 40, {40} is on the lower line and {40, true} on the upper. A paragraph's
  // start has no such second place.
  return point.at_line_end && lines_[line].start == point.offset && !lines_[line].starts_paragraph ? line - 1 : line;
}

std::size_t TextLayout::LineAt(int y) const {
  const auto after = std::ranges::upper_bound(lines_, std::max(y, 0), {}, &DisplayLine::top);
  return std::size_t(after - lines_.begin()) - 1;
}

std::vector<DisplayRun> TextLayout::Runs(std::size_t line) const { return Runs(lines_[line], RangeOf(line).end); }

bool TextLayout::AcceptsCaret(std::size_t line) const {
  if (RangeOf(line).empty()) return true;
  const TextRecord first = *text_.At(lines_[line].start);
  return first.type != RecordType::kLineObject || (first.object->AcceptsCaret() && lines_[line].height > 0);
}

TextLayout::Band TextLayout::BandOf(TextRange range) const {
  // A range that begins at a wrap takes in the line above too, where that place is also shown.
  return {lines_[LineOf({range.begin, true})].top, lines_[LineOf({range.end})].bottom()};
}

std::vector<TextOffset> TextLayout::SoftBreaks(TextRange range) const {
  std::vector<TextOffset> breaks;
  // A wrap exactly at the range's end is included, one at its beginning is not.
  for (std::size_t line = LineOf({range.begin}) + 1; line < lines_.size() && lines_[line].start <= range.end; ++line)
    if (!lines_[line].starts_paragraph) breaks.push_back(lines_[line].start);
  return breaks;
}

// ---- Places

POINT TextLayout::PointFor(LayoutPoint point) const {
  const std::size_t index = LineOf(point);
  const DisplayLine& line = lines_[index];
  // Only the runs before the offset are built, so the right edge of the last is the x. Offsets in
  // hidden text count as the visible end.
  const std::vector<DisplayRun> runs = Runs(line, std::min(point.offset, end_));
  return {runs.empty() ? line.left : runs.back().right, line.top};
}

LayoutPoint TextLayout::PositionInLine(std::size_t line, int x) const {
  for (const DisplayRun& run : Runs(line)) {
    const TextRecord& record = run.record;
    // A point to the right of the text stays before the line end, not in the next paragraph.
    if (EndsLine(record.type)) return {record.offset};
    if (x >= run.right) continue;
    if (!record.is_text()) {
      if (2 * (x - run.x) <= run.right - run.x) return {record.offset};
      continue;
    }
    int left = run.x;
    for (std::size_t i = 0; i < record.size(); ++i) {
      const int width = TextWidth(*run.font, record.text.substr(i, 1));
      // The nearer side of a character wins. With widths of 10 from x 100, a point at 114 lies
      // before the second character's middle and gives offset 1 of the run.
      if (2 * (x - left) <= width) return {record.offset + i};
      left += width;
    }
  }
  const TextRange range = RangeOf(line);
  // Behind the last run of a wrapped line, the flag keeps the place on this line instead of the
  // start of the next.
  return {range.end, line + 1 < lines_.size()};
}

}  // namespace mailapp
