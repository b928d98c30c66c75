/*
 * Turns formats into plain characters: quote marks, indentation and item signs. WriteOutFormats
 * walks the records once and asks FormatMarks what stands before each, which takes it from
 * PlainPrefix; then it inserts these characters and removes the formats. QuoteMarksAt works the
 * other way and reads marks that already stand in the text as characters.
 */
#include "mailapp/editor/model/format_marks.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "mailapp/editor/model/text_mark.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/model/words.h"

namespace mailapp {

// The level is a depth of indentation or, from kRight upwards, an alignment.
bool IsAligned(const TextFormat& format) { return format.level >= TextFormat::kRight; }
bool StartsItem(const TextFormat& format) { return format.flags & TextFormat::kStartsItem && !IsAligned(format); }

std::string ItemSign(const TextFormat& format, std::string_view bullet) {
  return format.item && format.item != TextFormat().item ? std::to_string(format.item) + "." : std::string(bullet);
}

std::string PlainPrefix(const TextFormat& format, bool starts_paragraph) {
  constexpr std::size_t kIndentCharsPerLevel = 3;
  constexpr std::size_t kDeepestLevel = 8;  // or a nested list would become hundreds of blanks for each line
  std::string prefix(std::size_t(format.quote_depth()), '>');
  if (format.kind() == TextFormat::kLineEnd) return prefix;
  const std::string sign = starts_paragraph && StartsItem(format) ? ItemSign(format, "*") + " " : "";
  const std::size_t level = std::min<std::size_t>(format.level, kDeepestLevel);
  const std::size_t indent = IsAligned(format) ? 0 : level * kIndentCharsPerLevel;
  // The sign takes its room from the indentation: a "* " item at level 2 with quote depth 1 gives
  // ">   * ", six characters in all. A sign too long for that directly follows the quote marks.
  if (indent > prefix.size() + sign.size()) prefix.resize(indent - sign.size(), ' ');
  return prefix + sign;
}

std::string QuoteMarksAt(const TextModel& text, TextOffset start) {
  // Each line of a wrapped paragraph repeats the marks, so most of it must be left for the text.
  constexpr std::size_t kMost = 40;
  const std::string line = text.ExportText({start, std::min(start + kMost + 1, text.size())});
  const std::size_t last = line.substr(0, line.find_first_not_of("> ")).rfind('>');
  if (last == line.npos || last >= kMost) return {};
  // One blank at most is kept behind the last mark: ">  a" gives "> ".
  return line.substr(0, last + 1) + (line.substr(last + 1).starts_with(' ') ? " " : "");
}

FormatMarks::FormatMarks(const TextModel& text, TextOffset start) : at_line_start_(LineStart(text, start) == start) {}

std::string FormatMarks::Before(const TextRecord& record) {
  // Both flags advance with each call, so the records must come in order and without gaps. A start
  // within a line gets quote marks and indentation but no item sign.
  const bool begins = std::exchange(at_start_, false) || at_line_start_;
  const bool starts_paragraph = std::exchange(at_line_start_, EndsLine(record.type));
  return begins && record.attributes.format ? PlainPrefix(*record.attributes.format, starts_paragraph) : "";
}

void WriteOutFormats(TextModel& text, TextRange range) {
  if (!text.has_formats()) return;
  struct Mark {
    TextOffset offset;
    std::string characters;
    TextAttributes attributes;
  };
  std::vector<Mark> marks;
  FormatMarks before(text, range.begin);
  for (const TextRecord& record : text.Records(range))
    if (std::string characters = before.Before(record); !characters.empty())
      marks.push_back({record.offset, std::move(characters), record.attributes});

  const UndoLog::Group group(UndoLog::Of(text));
  // The end is a mark because the range grows with each insertion; RemoveFormats must also reach
  // the inserted characters, which carry the formats of their records.
  const TextMark cursor(text, text.cursor()), end(text, std::min(range.end, text.size()));
  // Back to front, so that the offsets still to be used stay right.
  for (auto mark = marks.rbegin(); mark != marks.rend(); ++mark) {
    text.Seek(mark->offset);
    text.InsertRecord(RecordType::kText, mark->characters, mark->attributes);
  }
  text.RemoveFormats({range.begin, end.offset()});
  text.Seek(cursor.offset());
}

}  // namespace mailapp
