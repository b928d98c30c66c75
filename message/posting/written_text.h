// The text of a writer window as it is posted: runs of characters, and what stands between them.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "message/body/line_writer.h"

namespace message {

class PostingConverter;

struct PostedSize {
  std::size_t bytes = 0, lines = 0;
};

// An attachment within the text. It writes itself.
class PostedPart {
 public:
  virtual ~PostedPart() = default;

  virtual PostedSize Size() const = 0;
  // As a MIME part (begin it with posting.WritePartHeader) or in lines of text; stops early once posting.IsStopped().
  // Returns the size of the last piece.
  virtual std::size_t Write(PostingConverter& posting, std::vector<TextBlocks>& pieces,
                            const LineWriter::Limits& limits) = 0;
  // Called when everything is written and it is known whether the pieces stay apart. Lines around each piece can be
  // added here.
  virtual void Finish(std::vector<TextBlocks>& /*pieces*/, bool /*stay_apart*/) {}
  // The file name that stands in the text of a message without MIME.
  virtual std::string NameInText() const { return {}; }
  // A stored message that is sent on unchanged.
  virtual TextBlocks StoredMessage() { return {}; }
};

struct WrittenText {
  struct Element {
    enum Kind {
      kText,
      kParagraphEnd,
      kWrap,  // the window breaks the line here
      kTab,
      kHangingTab,  // the paragraph's further lines begin below it
      kPageBreak,
      kSignature,  // begins here
      kPart,
    };
    Kind kind = kText;
    std::string text;
    PostedPart* part = nullptr;
    // Quotations and the signature begin at the left edge, whatever indents the paragraphs have.
    bool is_flush = false;
  };

  std::vector<Element> elements;
  std::size_t first_indent = 0, left_indent = 0;  // of paragraphs, in characters
  std::vector<std::size_t> tab_stops;             // columns; behind the last one every eighth is one
};

}  // namespace message
