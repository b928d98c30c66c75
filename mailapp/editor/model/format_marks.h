// A reader shows by formats which words are quoted and which are items of a list. Plain text needs characters for that.
#pragma once

#include <string>
#include <string_view>

#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class TextModel;

bool IsAligned(const TextFormat& format);  // rather than indented
bool StartsItem(const TextFormat& format);
std::string ItemSign(const TextFormat& format, std::string_view bullet);  // The bullet, or the item's number.

// What a line of formatted text begins with when it becomes plain: its quotation marks, indentation and bullet.
std::string PlainPrefix(const TextFormat& format, bool starts_paragraph);
// The marks, such as "> > ", that the text at this place begins with when it quotes somebody else.
std::string QuoteMarksAt(const TextModel& text, TextOffset start);

// For copying a formatted text record by record.
class FormatMarks {
 public:
  FormatMarks(const TextModel& text, TextOffset start);  // The start may lie within a line.
  // What stands before the record. Within a line that is empty, but for the first record.
  std::string Before(const TextRecord& record);

 private:
  bool at_start_ = true, at_line_start_;
};

// Makes the formatted text in the range plain, with its marks.
void WriteOutFormats(TextModel& text, TextRange range);

}  // namespace mailapp
