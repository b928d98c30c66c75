// All that a message shows, as plain text without its parts.
#pragma once

#include "message/mime/display_text.h"

namespace message {

class PlainDisplayText : public DisplayText {
 public:
  std::size_t Position() const override { return text_.size(); }
  void DropFrom(std::size_t position) override { text_.resize(position); }
  std::size_t AddText(std::string_view text, int charset, CharsetConverter& converter) override;
  void AddRun(const HtmlRun& run) override;
  void AddHeaderLines(std::span<const std::string> lines, bool with_end_mark) override;

  const std::string& text() const { return text_; }

 private:
  std::string text_;
};

}  // namespace message
