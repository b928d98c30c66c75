/*
 * Finds word, paragraph and line boundaries by stepping through the records of a TextModel.
 * IsWordBreakAt decides for one record, WordAt widens a range with it in both directions, and
 * NextWord and PrevWord skip the breaks beside such a range. The paragraph functions ask IsTextAt
 * instead, where a link object counts as text.
 */
#include "mailapp/editor/model/words.h"

#include "mailapp/editor/model/text_model.h"

namespace mailapp {
namespace {

// The offset must hold a record, as the result of At is used unchecked.
bool IsTextAt(const TextModel& text, TextOffset offset) {
  const RecordType type = text.At(offset)->type;
  return type == RecordType::kText || type == RecordType::kLinkObject;
}

}  // namespace

bool IsWordBreakAt(const TextModel& text, TextOffset offset) {
  const std::optional<TextRecord> record = text.At(offset);
  if (!record || !record->is_text()) return true;
  if (record->text[0] != '-') return IsWordBreak(record->text[0], 0);
  // Whether a hyphen breaks depends on what follows it; '\0' stands for a code or the end of the
  // text there.
  const std::optional<TextRecord> next = text.At(offset + 1);
  return IsWordBreak('-', next && next->is_text() ? next->text[0] : '\0');
}

bool CutsWord(const TextModel& text, TextOffset offset) {
  const auto belongs_to_word = [](const std::optional<TextRecord>& record) {
    return record && (record->type == RecordType::kLinkObject || (record->is_text() && record->text[0] != ' '));
  };
  return belongs_to_word(text.Before(offset)) && belongs_to_word(text.At(offset));
}

TextOffset NextWord(const TextModel& text, TextOffset offset) {
  offset = WordAt(text, offset).end;
  while (offset < text.size() && IsWordBreakAt(text, offset)) ++offset;
  return offset;
}

// In "foo bar", offset 4 steps back over the blank to 3, and the word that ends there begins at 0.
TextOffset PrevWord(const TextModel& text, TextOffset offset) {
  offset = std::min(offset, text.size());
  while (offset > 0 && IsWordBreakAt(text, offset - 1)) --offset;
  return WordAt(text, offset).begin;
}

TextRange WordAt(const TextModel& text, TextOffset offset) {
  offset = std::min(offset, text.size());
  TextRange word{offset, offset};
  while (word.begin > 0 && !IsWordBreakAt(text, word.begin - 1)) --word.begin;
  while (!IsWordBreakAt(text, word.end)) ++word.end;
  return word;
}

TextOffset ParagraphDown(const TextModel& text, TextOffset offset) {
  bool after_text = false;
  for (const TextRecord& record : text.Records({offset, kTextEnd})) {
    const bool is_text = IsTextAt(text, record.offset);
    // Codes before the text are passed, since only one right behind text ends the search.
    if (after_text && !is_text) return record.end();
    after_text = is_text;
  }
  return text.size();
}

TextOffset ParagraphUp(const TextModel& text, TextOffset offset) {
  offset = std::min(offset, text.size());
  while (offset > 0 && !IsTextAt(text, offset - 1)) --offset;
  while (offset > 0 && IsTextAt(text, offset - 1)) --offset;
  return offset;
}

TextOffset LineStart(const TextModel& text, TextOffset offset) {
  // Records are read forwards, so go back in strides.
  constexpr std::size_t kStride = 256;
  for (TextOffset end = std::min(offset, text.size()); end > 0;) {
    // From 600, the ranges read are 344 to 600, 88 to 344 and 0 to 88, until one has a line end.
    // The last line end in a range wins, and its end is above 0, so 0 can mean none.
    const TextOffset begin = end - std::min(end, kStride);
    TextOffset start = 0;
    for (const TextRecord& record : text.Records({begin, end}))
      if (EndsLine(record.type)) start = record.end();
    if (start > 0) return start;
    end = begin;
  }
  return 0;
}

TextOffset NextLineStart(const TextModel& text, TextOffset offset) {
  for (const TextRecord& record : text.Records({offset, kTextEnd}))
    if (EndsLine(record.type)) return record.end();
  return text.size();
}

}  // namespace mailapp
