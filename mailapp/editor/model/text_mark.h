// A place in a text that follows the edits before it. The text must outlive it.
#pragma once

#include "mailapp/editor/model/text_model.h"

namespace mailapp {

class TextMark : private TextObserver {
 public:
  TextMark(TextModel& text, TextOffset offset) : text_(text), offset_(offset) { text_.AddObserver(*this); }
  ~TextMark() override { text_.RemoveObserver(*this); }
  TextMark(const TextMark&) = delete;
  TextMark& operator=(const TextMark&) = delete;

  TextOffset offset() const { return offset_; }

 private:
  void OnTextChanged(const TextChange& change) override { offset_ = change.Shift(offset_); }

  TextModel& text_;
  TextOffset offset_;
};

}  // namespace mailapp
