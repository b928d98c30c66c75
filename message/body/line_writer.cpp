/*
 * Gathers bytes into lines of at most 998 bytes and lines into pieces for the caller's vector.
 * Begin sets the vector and the counts, Write splits text at line ends and passes it to Add, and
 * EndLine decides where a piece is cut. End delivers the last piece, so it has to be called and
 * the vector must live until then.
 */
#include "message/body/line_writer.h"

#include <algorithm>
#include <cstdint>

#include "core/base/text.h"

namespace message {
namespace {

// A piece is cut at the first line end behind its limit less this.
constexpr std::size_t kCutWithin = 1024;

constexpr bool IsUtf8Continuation(char c) { return (c & 0xC0) == 0x80; }

// Takes off the beginning of a character in UTF-8 that goes on with the next byte.
std::string TakeCutCharacter(std::string& line, char next) {
  constexpr std::size_t kLongestBeginning = 3;
  // If the line ends with E2 82 and AC comes next, E2 82 is taken off and begins the next line, so
  // the character stays whole.
  if (!IsUtf8Continuation(next)) return {};
  for (std::size_t length = 1; length <= std::min(kLongestBeginning, line.size()); ++length) {
    const std::size_t start = line.size() - length;
    if (IsUtf8Continuation(line[start])) continue;
    std::string begun = std::uint8_t(line[start]) >= 0xC0 ? line.substr(start) : "";
    line.resize(line.size() - begun.size());
    return begun;
  }
  return {};
}

}  // namespace

void LineWriter::Begin(std::vector<TextBlocks>& output, const Limits& limits) {
  output_ = &output;
  limits_ = limits;
  ahead_ = limits.start + limits.extra;
  text_.Clear();
  line_.clear();
}

std::size_t LineWriter::End() {
  if (!line_.empty()) EndLine();
  const std::size_t size = ahead_ + text_.counts().bytes;
  output_->push_back(std::move(text_));
  return size;
}

void LineWriter::EndLine() {
  const std::size_t size = ahead_ + text_.counts().bytes;
  const std::size_t next = size + line_.size() + 2;
  if (next > limits_.limit) {
    TextBlocks rest = text_.SplitAtMark();
    output_->push_back(std::move(text_));
    text_ = std::move(rest);
    // The start size counts only for the message that the first piece joins.
    ahead_ = limits_.extra;
  } else if (size + kCutWithin <= limits_.limit && next + kCutWithin > limits_.limit) {
    // With a limit of 59500, a line that takes the size from 58400 to 58480 passes 58476, so the
    // mark goes in front of it. A later overflow cuts there, and what follows the mark opens the
    // next piece.
    text_.SetMark();
  }
  text_.Append(line_);
  line_.clear();
}

void LineWriter::Add(std::string_view bytes) {
  while (line_.size() + bytes.size() > kLongestLine) {
    const std::string_view fits = bytes.substr(0, kLongestLine - line_.size());
    line_ += fits;
    bytes.remove_prefix(fits.size());
    const std::string begun = TakeCutCharacter(line_, bytes[0]);
    EndLine();
    line_ = begun;
  }
  line_ += bytes;
}

void LineWriter::Write(std::string_view bytes) {
  while (!bytes.empty()) {
    const std::size_t run = std::min(bytes.find_first_of("\r\n"), bytes.size());
    Add(bytes.substr(0, run));
    if (run == bytes.size()) return;
    // A CR is skipped without ending the line, so a CR LF split between two calls still ends just
    // one.
    if (bytes[run] == '\n') EndLine();
    bytes.remove_prefix(run + 1);
  }
}

}  // namespace message
