/*
 * Cuts lines out of a growing buffer by moving a position forward. The used bytes are erased only
 * by the next Fill, so views stay valid until then. NextLine and NextTextLine share the cutting
 * but judge the kind of line end differently.
 */
#include "duvariv/net/session/pipe_line_reader.h"

#include <utility>

namespace duvariv {

std::string& PipeLineReader::Fill() {
  buffer_.erase(0, std::exchange(position_, 0));
  return buffer_;
}

PipeLineReader::Ending PipeLineReader::Cut(std::string_view& line) {
  // Two more than the longest line, so that 65535 bytes still fit with their CR LF.
  const std::string_view rest = std::string_view(buffer_).substr(position_, kLongestLine + 2);
  const std::size_t end = rest.find('\n');
  if (end == rest.npos) {
    if (rest.size() < kLongestLine + 2) return Ending::kNone;
    line = rest.substr(0, kLongestLine);
    position_ += kLongestLine;
    return Ending::kCut;
  }
  const bool has_return = end > 0 && rest[end - 1] == '\r';
  line = rest.substr(0, end - has_return);
  position_ += end + 1;
  return has_return ? Ending::kCrLf : Ending::kLf;
}

bool PipeLineReader::NextLine(std::string_view& line) {
  for (;;) {
    const std::size_t begin = position_;
    const Ending ending = Cut(line);
    reply_size_ += position_ - begin;
    if (ending == Ending::kNone) return false;
    at_line_start_ = true;
    // An overlong line yields its first 65535 bytes; the flag makes the loop skip its other
    // pieces.
    if (!std::exchange(is_dropping_, ending == Ending::kCut)) return true;
  }
}

PipeLineReader::Text PipeLineReader::NextTextLine(std::string_view& line) {
  const Ending ending = Cut(line);
  if (ending == Ending::kNone) return Text::kIncomplete;
  is_cut_ = ending == Ending::kCut;
  // Dots count only if the piece before ended with CR LF.
  if (!std::exchange(at_line_start_, ending == Ending::kCrLf)) return Text::kLine;
  if (line == "." && ending == Ending::kCrLf) return Text::kEnd;
  if (line.starts_with("..")) line.remove_prefix(1);
  // Some mail has two CRs in each line end. An empty line has to stay one, or the header would not end there.
  while (ending == Ending::kCrLf && line.ends_with('\r')) line.remove_suffix(1);
  return Text::kLine;
}

}  // namespace duvariv
