// The text that a message is shown in: that of a reader or writer window, of one part, or of a search.
//
// Everything is inserted at the text's cursor. Positions count characters from the start of the text; a line end and a
// part view are one character each.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "message/body/charset_converter.h"

namespace message {

struct HtmlRun;

class DisplayText {
 public:
  enum Kind { kPlain = 1, kQuotedInReply = 2, kQuoted = 3, kHeaderLines = 4 };

  virtual ~DisplayText() = default;

  virtual std::size_t Position() const = 0;
  // Removes everything that was inserted since Position returned that value.
  virtual void DropFrom(std::size_t position) = 0;
  // Sets the kind of the text that is inserted from now on.
  virtual void SetKind(Kind) {}

  // Text of that character set, with CR LF for a line end. The converter keeps what isn't complete yet. Returns how
  // many characters can't be shown.
  virtual std::size_t AddText(std::string_view text, int charset, CharsetConverter& converter) = 0;
  // Formatted text comes as runs between these two.
  virtual void BeginRuns() {}
  virtual void AddRun(const HtmlRun& run) = 0;
  virtual void EndRuns() {}
  // Inserts each on a line of its own. With `with_end_mark`, the mark that ends a header follows.
  virtual void AddHeaderLines(std::span<const std::string> lines, bool with_end_mark) = 0;

  // Whether the text can contain part views. Quoted text can't.
  virtual bool TakesViews() const { return true; }

  struct Filling {
    bool for_reading = false;  // links in it can be followed
    bool is_article = false;   // form feeds hide what comes behind them
  };
  virtual void BeginFilling(const Filling&) {}
  virtual void SetMime(bool) {}  // the message is one of MIME
  virtual void EndFilling() {}
};

}  // namespace message
