// For tests: a window that breaks the lines of a text at given offsets.
#pragma once

#include "mailapp/editor/model/document_text.h"

namespace mailapp {

class FixedBreaks : public TextPresenter {
 public:
  FixedBreaks(DocumentText& text, std::vector<TextOffset> breaks) : breaks_(std::move(breaks)) {
    text.set_presenter(this);
  }

  std::vector<TextOffset> SoftBreaks(TextRange range) override {
    std::vector<TextOffset> inside = breaks_;
    std::erase_if(inside, [&](TextOffset offset) { return offset <= range.begin || offset > range.end; });
    return inside;
  }

 private:
  std::vector<TextOffset> breaks_;
};

}  // namespace mailapp
