// Walks over the raw lines of a header, one per entry. A line that begins with a blank continues the one before it.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "message/namespace.h"

namespace message {

struct NameAndValue {
  std::string_view name;
  std::string_view value;
};

// Both are empty when the line has no colon.
NameAndValue SplitHeaderLine(std::string_view line);

class HeaderLines {
 public:
  explicit HeaderLines(std::span<const std::string> lines) : lines_(lines) {}

  void Rewind() { begin_ = end_ = 0; }
  // Goes on to the next header; false at the end of the lines and at an empty line, which is passed over.
  bool Next();

  // The current header, as physical lines and as one unfolded text. The text is valid until the next header is read.
  std::span<const std::string> lines() const { return lines_.subspan(begin_, end_ - begin_); }
  std::string_view text() const { return text_; }
  std::string_view name() const { return SplitHeaderLine(text_).name; }
  std::string_view value() const { return SplitHeaderLine(text_).value; }
  void CopyField(std::vector<std::string>& to) const { to.insert(to.end(), lines().begin(), lines().end()); }

  bool HasBlankContinuation() const { return blank_continuation_; }  // one was seen so far
  // After the last header, returns the empty line and everything behind it.
  std::span<const std::string> Remaining() const { return lines_.subspan(begin_); }

 private:
  std::span<const std::string> lines_;
  std::size_t begin_ = 0;
  std::size_t end_ = 0;
  std::string_view text_;
  std::string joined_;
  bool blank_continuation_ = false;
};

// Whether this header, as one text, was added when the message reached a mailbox or was fetched from it. It names the
// mailbox's server or login, so it must not reach other people.
bool IsFetchLine(std::string_view text);
std::vector<std::string> WithoutFetchLines(std::span<const std::string> lines);
// What others may read of the header when the message is forwarded inside another one. The blind recipients stay so.
std::vector<std::string> HeaderToForward(std::span<const std::string> lines);

// Takes out what must not travel with a message: blind recipients, the return path, lines that came with fetching it,
// and lines that are no headers. A message without visible recipients keeps an empty Bcc line; one without any gets it,
// unless it is an article.
void PrepareForSending(std::vector<std::string>& lines, bool is_article);

}  // namespace message
