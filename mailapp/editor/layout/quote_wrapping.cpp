#include "mailapp/editor/layout/quote_wrapping.h"

#include <ranges>
#include <utility>

#include "mailapp/editor/layout/text_layout.h"
#include "mailapp/editor/model/edit_context.h"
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

}  // namespace

void WrapQuotedText(DocumentText& text, uikit::DrawContext& context, HFONT font) {
  if (!text.has_formats() && !HasQuotedText(text)) return;
  const TextMark cursor(text, text.cursor());
  const std::vector<DisplayLine> lines = QuotedLines(text, context, font);
  TextOffset end = text.size();
  for (const DisplayLine& line : std::views::reverse(lines)) {
    const std::optional<TextOffset> start = StartOf(line, std::exchange(end, line.start), text);
    std::optional<TextRecord> first = start ? text.At(*start) : std::nullopt;
    if (first && first->type == RecordType::kQuoteMark) first = text.At(first->offset + 1);
    if (!first || (!line.starts_paragraph && (!IsQuoted(first->kind()) || EndsLine(first->type)))) continue;

    const TextAttributes attributes = first->attributes;
    text.Seek(first->offset);
    if (!line.starts_paragraph) text.InsertRecord(RecordType::kLineEnd, {}, attributes);
    const std::string prefix = attributes.format ? PlainPrefix(*attributes.format, line.starts_paragraph) : "";
    if (!prefix.empty()) text.InsertRecord(RecordType::kText, prefix, attributes);
  }
  text.RemoveFormats();
  RenewQuoteMarks(text, {0, text.size()});
  text.Seek(cursor.offset());
}

}  // namespace mailapp
