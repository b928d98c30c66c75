// What readers and writers ask about the parts in a text that shows a message.
#pragma once

#include <cstddef>

#include "mailapp/editor/model/format_marks.h"
#include "message/mime/mime_message.h"

namespace mailapp {

class TextModel;

// A stretch of a reader's text, to be quoted in place of the stored message. The text must outlive it, unchanged.
class ShownText : public message::ShownMessage {
 public:
  ShownText(const TextModel& text, TextRange range) : text_(text), rest_(range), marks_(text, range.begin) {}
  std::optional<Part> NextPart() override;

 private:
  const TextModel& text_;
  TextRange rest_;
  FormatMarks marks_;
};

// The files that stood encoded within the text.
struct DecodedFiles {
  std::size_t complete = 0, incomplete = 0;
};
DecodedFiles CountDecodedFiles(const TextModel& text);

}  // namespace mailapp
