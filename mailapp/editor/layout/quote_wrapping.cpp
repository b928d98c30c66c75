#include "mailapp/editor/layout/quote_wrapping.h"

#include <utility>

#include "mailapp/editor/layout/text_layout.h"
#include "mailapp/editor/model/edit_context.h"
#include "mailapp/editor/model/format_marks.h"
#include "mailapp/editor/model/text_mark.h"
#include "mailapp/editor/model/words.h"

namespace mailapp {

namespace {

bool HasQuotedText(const TextModel& text) {
  for (const TextRecord& record : text.Records())
    if (IsQuoted(record.kind())) return true;
  return false;
}

std::vector<DisplayLine> QuotedLines(DocumentText& text, uikit::DrawContext& context, HFONT font) {
  TextLayout layout(text);
  layout.Measure(context, {.font = font, .purpose = TextLayout::Purpose::kQuoting});
  layout.Update(context);
  return layout.lines();
}

// A line that would begin inside a long word, such as an address, begins behind it. None when the word goes on in the
// next line, at `end`: the new line then begins there.
std::optional<TextOffset> StartOf(const DisplayLine& line, TextOffset end, const TextModel& text) {
  TextOffset start = line.start;
  if (line.starts_paragraph || !CutsWord(text, start)) return start;
  while (start < end && CutsWord(text, start)) ++start;
  if (start == end) return std::nullopt;
  while (text.ExportText({start, start + 1}) == " ") ++start;
  return start;
}

// Where the words before a wrap end, behind `start`.
TextOffset EndOfWords(const TextModel& text, TextOffset start, TextOffset end) {
  while (end > start && text.ExportText({end - 1, end}) == " ") --end;
  return end;
}

// Those that somebody else's words within the paragraph begin with. Each of its lines needs them.
std::string EarlierMarks(const TextModel& text, TextOffset paragraph) {
  const std::optional<TextRecord> first = text.At(paragraph);
  return QuoteMarksAt(text, paragraph + (first && first->type == RecordType::kQuoteMark));
}

}  // namespace

void WrapQuotedText(DocumentText& text, uikit::DrawContext& context, HFONT font) {
  if (!text.has_formats() && !HasQuotedText(text)) return;
  const TextMark cursor(text, text.cursor());
  const std::vector<DisplayLine> lines = QuotedLines(text, context, font);
  std::vector<TextOffset> paragraphs;  // where that of each line starts
  for (const DisplayLine& line : lines) paragraphs.push_back(line.starts_paragraph ? line.start : paragraphs.back());
  TextOffset end = text.size();
  for (std::size_t i = lines.size(); i-- > 0;) {
    const DisplayLine& line = lines[i];
    const std::optional<TextOffset> start = StartOf(line, std::exchange(end, line.start), text);
    std::optional<TextRecord> first = start ? text.At(*start) : std::nullopt;
    if (first && first->type == RecordType::kQuoteMark) first = text.At(first->offset + 1);
    if (!first || (!line.starts_paragraph && (!IsQuoted(first->kind()) || EndsLine(first->type)))) continue;

    const TextAttributes attributes = first->attributes;
    if (line.starts_paragraph) {
      text.Seek(first->offset);
    } else {
      const TextOffset words_end = EndOfWords(text, lines[i - 1].start, first->offset);
      if (words_end < first->offset) text.Erase({words_end, first->offset});
      text.Seek(words_end);
      text.InsertRecord(RecordType::kLineEnd, {}, attributes);
    }
    std::string prefix = attributes.format ? PlainPrefix(*attributes.format, line.starts_paragraph) : "";
    if (!line.starts_paragraph) prefix += EarlierMarks(text, paragraphs[i]);
    if (!prefix.empty()) text.InsertRecord(RecordType::kText, prefix, attributes);
  }
  text.RemoveFormats();
  RenewQuoteMarks(text, {0, text.size()});
  text.Seek(cursor.offset());
}

}  // namespace mailapp
