// Where the words and paragraphs of a text begin, for the keyboard, double clicks, searching and spelling.
// Every code and inline object separates words.
#pragma once

#include "core/text/word_break.h"
#include "mailapp/editor/model/text_record.h"

namespace mailapp {

class TextModel;

using core::IsWordBreak;
bool IsWordBreakAt(const TextModel& text, TextOffset offset);  // True at the end of the text.

// Whether a line that is broken at the offset cuts what stands between two blanks, such as a long address.
bool CutsWord(const TextModel& text, TextOffset offset);

TextOffset NextWord(const TextModel& text, TextOffset offset);  // The start of the next word, or the end of the text.
TextOffset PrevWord(const TextModel& text, TextOffset offset);  // The last start of a word before the offset, or 0.
// The word that the offset is in or at the end of; an empty range at the offset when there is none.
TextRange WordAt(const TextModel& text, TextOffset offset);

TextOffset ParagraphDown(const TextModel& text, TextOffset offset);  // Behind the next code that follows text.
TextOffset ParagraphUp(const TextModel& text, TextOffset offset);    // To the start of the last text before the offset.
// Behind the last record before the offset that ends a line, or 0.
TextOffset LineStart(const TextModel& text, TextOffset offset);
// Behind the first record from the offset on that ends a line, or the end of the text.
TextOffset NextLineStart(const TextModel& text, TextOffset offset);

}  // namespace mailapp
