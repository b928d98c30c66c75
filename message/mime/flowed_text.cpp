/*
 * Collects pieces into whole lines and joins those that go on. Convert hands each finished line to
 * TakeLine, which sets is_open_, and then writes a line end only if that is false. Flush treats
 * the rest as a last line and closes what is open.
 */
#include "message/mime/flowed_text.h"

#include <algorithm>
#include <utility>

namespace message {

std::string FlowedText::Convert(std::string_view text) {
  std::string shown;
  for (std::size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1)) {
    line_ += text.substr(0, end);
    if (line_.ends_with('\r')) line_.pop_back();
    shown += TakeLine(std::exchange(line_, {}));
    if (!is_open_) shown += "\r\n";
  }
  line_ += text;
  return shown;
}

std::string FlowedText::Flush() {
  std::string shown = line_.empty() ? "" : TakeLine(std::exchange(line_, {}));
  if (std::exchange(is_open_, false) && shown.empty()) shown = "\r\n";
  return shown;
}

// "> a " followed by "> b" gives "> ab": the second line has the same number of marks, so these
// aren't repeated.
std::string FlowedText::TakeLine(std::string_view line) {
  const std::size_t quotes = std::min(line.find_first_not_of('>'), line.size());
  std::string_view content = line.substr(quotes);
  // A blank in front keeps the line from being taken for a quotation. One behind the marks is there to be seen.
  if (content.starts_with(' ')) content.remove_prefix(1);
  const bool is_signature = content == "-- ";
  const bool goes_on = is_open_ && quotes == quotes_ && !is_signature;
  // Convert held back the line end of an open line, so it must be made up for when this line
  // doesn't go on with it.
  std::string shown = is_open_ && !goes_on ? "\r\n" : "";
  if (!goes_on && quotes > 0) shown += line.substr(0, line.size() - content.size());
  quotes_ = quotes;
  is_open_ = content.ends_with(' ') && !is_signature;
  if (is_open_) content.remove_suffix(1);
  return shown += content;
}

}  // namespace message
