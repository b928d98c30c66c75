// How one display line is filled. Words are added while they fit; the blanks after a word may reach beyond the edge.
#include <algorithm>

#include "mailapp/editor/layout/text_layout.h"
#include "mailapp/editor/model/format_marks.h"

namespace mailapp {

namespace {

constexpr int kLeastPieceChars = 10;  // A word that is too long for any line fills one that has room for this much.
constexpr int kMostCodes = 1000;      // Each tab is drawn by itself, and whole lines of them may hang over the edge.
constexpr std::size_t kChunk = 128;   // So many characters are read at once, however long their run is.
constexpr std::string_view kLineEndMark = "\xB6", kTabMark = "\xB7", kBullet = "\x95";

// Calls the function for the records of the range until it returns false.
template <class Function>
void ForEachRecord(const TextModel& text, TextRange range, Function function) {
  for (TextOffset start = range.begin; start < range.end; start += kChunk)
    for (const TextRecord& record : text.Records({start, std::min(start + kChunk, range.end)}))
      if (!function(record)) return;
}

bool HasOwnLine(RecordType type) { return type == RecordType::kLineObject || type == RecordType::kPageObject; }
}  // namespace

struct TextLayout::Fitting {
  TextOffset start = 0;
  int left = 0, right_edge = 0;
  int hanging_indent = 0;

  int x = left;
  TextOffset end = start;         // Of what fits so far.
  TextOffset word_start = start;  // The last place where the line may be broken.
  int word_x = left;
  int codes = 0;
  bool in_gap = false;
  bool is_mixed = false;  // It has formatted text or an object, so its height must be measured.
  bool ends_paragraph = false;

  void BeginWord(TextOffset offset) {
    word_start = offset;
    word_x = x;
    in_gap = false;
  }
};

const uikit::LayoutFont& TextLayout::FontOf(const TextRecord& record) const {
  if (!record.attributes.format) return plain_;
  const uikit::LayoutFont* font = formats_->GetFont(measuring_dc_, *record.attributes.format);
  return font ? *font : plain_;
}

DisplayRun TextLayout::MakeRun(const TextRecord& record, int x) const {
  DisplayRun run{record, {}, x, x, &FontOf(record)};
  const bool show_marks = text_.options().show_marks && device_.purpose == Purpose::kScreen;
  switch (record.type) {
    using enum RecordType;
    case kText:
      run.shown = record.text;
      break;
    case kQuoteMark:
      run.shown = text_.quote_mark();
      break;
    case kLiteral:
      run.shown = record.text == "\r" || record.text == "\n" ? " " : std::string_view(&default_char_, 1);
      break;
    case kLineEnd:
      if (show_marks) run.shown = kLineEndMark;
      if (!show_marks) run.right += char_width_ / 2;
      break;
    case kTab:
    case kHangingTab: {
      const RulerMarker stop = ruler_.NextStop(x - origin_ + char_width_);
      if (show_marks) run.shown = kTabMark;
      run.right = stop ? origin_ + stop.position : x + char_width_;
      return run;
    }
    case kPageBreak:
    case kListEnd:
      run.right += char_width_ / 2;
      break;
    case kLineObject:
    case kPageObject:
    case kLinkObject:
      run.right += record.object->GetSize().cx;
      break;
  }
  run.right += TextWidth(*run.font, run.shown);
  return run;
}

std::vector<DisplayRun> TextLayout::Runs(const DisplayLine& line, TextOffset end) const {
  std::vector<DisplayRun> runs;
  ForEachRecord(text_, {line.start, end}, [&](const TextRecord& record) {
    runs.push_back(MakeRun(record, runs.empty() ? line.left : runs.back().right));
    return true;
  });
  return runs;
}

std::optional<TextRecord> TextLayout::FirstContent(TextOffset start) const {
  if (start >= end_) return {};
  const std::optional<TextRecord> first = text_.At(start);
  return first->type == RecordType::kQuoteMark && start + 1 < end_ ? text_.At(start + 1) : first;
}

std::optional<DisplayRun> TextLayout::LineMarker(std::size_t line, std::string& buffer) const {
  const std::optional<TextRecord> first = FirstContent(lines_[line].start);
  if (!first) return {};
  if (!lines_[line].starts_paragraph) {
    if (!lines_[line].hanging_indent || !IsQuoted(first->kind())) return {};
    while (!lines_[line].starts_paragraph) --line;
    const TextOffset start = lines_[line].start;
    buffer = QuoteMarksAt(text_, start);
    return DisplayRun{*first, buffer, lines_[line].left, lines_[line].left, &plain_};
  }
  if (!first->attributes.format) return {};
  const TextFormat& format = *first->attributes.format;
  if (!StartsItem(format)) return {};
  buffer = ItemSign(format, kBullet);
  const auto indents = formats_->GetIndents(format);
  const int x = lines_[line].left - (indents.text - indents.marker);
  return DisplayRun{*first, buffer, x, lines_[line].left, &FontOf(*first)};
}

// ---- The edges of a line

int TextLayout::RightEdge(const TextRecord& first) const {
  if (device_.purpose == Purpose::kPrinter) return WrapWidth();
  const DocumentText::Options& options = text_.options();
  const auto at_column = [&](int column) { return column ? origin_ + column * char_width_ / 2 : kNoLimit; };
  const bool is_quoting = device_.purpose == Purpose::kQuoting;
  if (first.kind() == BlockKind::kSignature || (IsQuoted(first.kind()) && is_quoting))
    return at_column(options.quoted_wrap_column);
  // In a writer, a quotation keeps its lines.
  if (IsQuoted(first.kind()) && !first.attributes.format) return options.quoted_wrap_column ? kNoLimit : WrapWidth();
  // A quotation that the writer has edited is ordinary text, but keeps its lines. Of a text that was saved meanwhile,
  // only the marks tell.
  const std::optional<TextRecord> before = text_.Before(first.offset);
  const bool was_quoted = first.attributes.was_quoted || (before && before->type == RecordType::kQuoteMark);
  if (was_quoted && options.quoted_wrap_column) return std::max(at_column(options.quoted_wrap_column), WrapWidth());
  // Formatted text has no lines of its own, and reads better in a narrow column.
  if (first.attributes.format && options.wrap_column) return std::min(at_column(options.wrap_column), WrapWidth());
  return WrapWidth();
}

// Sets where the line begins, and returns its right edge.
int TextLayout::StartLine(DisplayLine& line, const std::optional<TextRecord>& first) const {
  const bool is_plain = !first || first->kind() == BlockKind::kPlain;
  const int margin = !is_plain ? ruler_.LeftEdge() : line.starts_paragraph ? ruler_.left() : ruler_.indent();
  line.left = line.hanging_indent ? line.hanging_indent : origin_ + margin;
  if (!first) return WrapWidth();
  if (HasOwnLine(first->type)) {
    const int free = std::max(WrapWidth() - origin_ - first->object->GetSize().cx, 0);
    line.left = origin_ + (first->type == RecordType::kPageObject ? free / 2 : 0);
    return WrapWidth();
  }

  const int right_edge = RightEdge(*first);
  const std::optional<TextFormat>& format = first->attributes.format;
  if (device_.purpose == Purpose::kQuoting && !line.hanging_indent) {
    if (first->kind() == BlockKind::kQuotedInReply && first->offset == line.start)
      line.left += TextWidth(plain_, text_.quote_mark());
    if (format) line.left += TextWidth(plain_, PlainPrefix(*format, line.starts_paragraph));
  } else if (format && !line.hanging_indent) {
    line.left += formats_->GetIndents(*format).text;
  }
  // However deep a list or a quotation is nested, a few characters fit.
  if (format || line.hanging_indent)
    line.left = std::max(std::min(line.left, right_edge - kLeastPieceChars * char_width_), origin_);
  return right_edge;
}

int TextLayout::IndentBelowMarks(const DisplayLine& line, const std::optional<TextRecord>& first) const {
  if (!line.starts_paragraph || !first || !IsQuoted(first->kind())) return 0;
  const bool is_quoting = device_.purpose == Purpose::kQuoting;
  if (first->attributes.format && !is_quoting) return 0;
  // A new quotation gets its own mark on each line anyway.
  const TextOffset start = is_quoting ? first->offset : line.start;
  const std::string marks = QuoteMarksAt(text_, start);
  if (marks.empty()) return 0;
  return line.left + TextWidth(plain_, (start > line.start ? text_.quote_mark() : "") + marks);
}

// ---- Words

bool TextLayout::IsLongWord(TextOffset start, int limit) const {
  int width = 0;
  ForEachRecord(text_, {start, end_}, [&](const TextRecord& record) {
    if (record.type == RecordType::kLinkObject) width += record.object->GetSize().cx;
    if (!record.is_text()) return record.type == RecordType::kLinkObject && width <= limit;
    const std::size_t blank = record.text.find(' ');
    width += TextWidth(FontOf(record), record.text.substr(0, blank));
    return blank == record.text.npos && width <= limit;
  });
  return width > limit;
}

// What stands at the offset doesn't fit. The line ends there or before the word.
void TextLayout::BreakWord(Fitting& fit, TextOffset offset, bool can_split) const {
  const int room = fit.right_edge - fit.left;
  const bool fills_line = can_split && fit.right_edge - fit.word_x >= std::min(room, kLeastPieceChars * char_width_) &&
                          IsLongWord(fit.word_start, room);
  if (fit.word_start == fit.start || fills_line) {
    fit.end = offset;
  } else {
    fit.end = fit.word_start;
    fit.x = fit.word_x;
  }
}

// These two return whether the line goes on.
bool TextLayout::FitText(Fitting& fit, const TextRecord& record) const {
  const int* const widths = FontOf(record).widths;
  TextOffset offset = record.offset;
  for (const char character : record.text) {
    const int width = widths[static_cast<unsigned char>(character)];
    if (character == ' ') {
      fit.in_gap = true;
    } else {
      if (fit.in_gap) fit.BeginWord(offset);
      if (fit.x + width > fit.right_edge && offset > fit.start) {
        BreakWord(fit, offset, true);
        return false;
      }
    }
    fit.x += width;
    ++offset;
  }
  fit.end = offset;
  return true;
}

bool TextLayout::FitCode(Fitting& fit, const TextRecord& record) const {
  if (HasOwnLine(record.type) && record.offset > fit.start) return false;
  if (!EndsLine(record.type) && ++fit.codes > kMostCodes) return false;
  const int right = MakeRun(record, fit.x).right;
  const bool is_literal = record.type == RecordType::kLiteral;
  if (is_literal || record.type == RecordType::kLinkObject) {
    if (fit.in_gap || is_literal) fit.BeginWord(record.offset);
    if (right > fit.right_edge && record.offset > fit.start) {
      BreakWord(fit, record.offset, false);
      return false;
    }
  }
  fit.in_gap = record.type != RecordType::kLinkObject;
  fit.x = right;
  fit.end = record.end();
  if (record.type == RecordType::kHangingTab && right + kLeastPieceChars * char_width_ <= fit.right_edge)
    fit.hanging_indent = right;
  fit.ends_paragraph = EndsLine(record.type);
  return !fit.ends_paragraph;
}

// ---- The whole line

void TextLayout::MeasureMixedLine(DisplayLine& line, TextOffset end, int right_edge) const {
  const std::vector<DisplayRun> runs = Runs(line, end);
  const TextRecord& first = runs.front().record;
  int ascent = 0, descent = 0;
  for (const DisplayRun& run : runs) {
    if (run.record.type == RecordType::kLineEnd && runs.size() > 1) continue;
    ascent = std::max(ascent, run.font->ascent);
    descent = std::max(descent, run.font->line_height - run.font->ascent);
  }
  line.ascent = ascent;
  line.height = ascent + descent;

  if (HasOwnLine(first.type)) {
    const int height = first.object->GetSize().cy;
    line.height = first.type == RecordType::kPageObject ? std::max(height, line.height) : height;
    line.ascent = line.height - first.object->GetBaselineOffset();
    line.extent = line.right;
  } else if (const auto& format = first.attributes.format; format && IsAligned(*format) && right_edge != kNoLimit) {
    const int free = std::max(right_edge - line.right, 0);
    line.left += format->level == TextFormat::kRight ? free : format->level == TextFormat::kCentre ? free / 2 : 0;
    line.right = Runs(line, end).back().right;
    line.extent = line.right + char_width_;
  }
  for (const DisplayRun& run : runs)
    if (run.record.object) run.record.object->SetLineValues(line.height, line.ascent);
}

// Completes a line of which the start, the top and the paragraph's state are known. Returns as much of the next one.
std::optional<DisplayLine> TextLayout::FitLine(DisplayLine& line) {
  const std::optional<TextRecord> first = FirstContent(line.start);
  const int right_edge = StartLine(line, first);
  Fitting fit{line.start, line.left, right_edge, line.hanging_indent};
  if (const int indent = IndentBelowMarks(line, first)) fit.hanging_indent = indent;
  ForEachRecord(text_, {line.start, end_}, [&](const TextRecord& record) {
    fit.is_mixed |= record.object || record.attributes.format;
    return record.is_text() ? FitText(fit, record) : FitCode(fit, record);
  });

  line.right = fit.x;
  line.extent = fit.x + char_width_;
  line.height = plain_.line_height;
  line.ascent = plain_.ascent;
  if (fit.is_mixed) MeasureMixedLine(line, fit.end, right_edge);
  if (fit.end == end_ && !fit.ends_paragraph) return {};
  return DisplayLine{.start = fit.end,
                     .top = line.bottom(),
                     .hanging_indent = fit.ends_paragraph ? 0 : fit.hanging_indent,
                     .starts_paragraph = fit.ends_paragraph};
}

}  // namespace mailapp
