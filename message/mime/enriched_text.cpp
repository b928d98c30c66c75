/*
 * Works through the source as a small state machine whose state outlasts a call, so a command or a
 * parameter may be cut anywhere between two pieces. Convert splits the input into line ends,
 * commands and text. Blanks and line breaks that formatting asks for are first only owed, and
 * Write settles them when visible text follows. That way several of them in a row give one, and
 * none stands at the start of a line.
 */
#include "message/mime/enriched_text.h"

#include <utility>

#include "core/base/text.h"

namespace message {

void EnrichedText::Write(std::string& output, std::string_view text) {
  if (text.empty()) return;
  if (parameters_ > 0) {
    hidden_ += text;
    return;
  }
  // An owed line takes the place of an owed blank. At the start of a line both are dropped.
  if (std::exchange(owes_line_, false) && !at_line_start_)
    output += "\r\n";
  else if (owes_blank_ && !at_line_start_)
    output += ' ';
  owes_blank_ = false;
  at_line_start_ = false;
  output += text;
}

void EnrichedText::EndLine(std::string& output) {
  if (in_command_) return;
  // In enriched text the first line end after some content is a blank, and each further one a real
  // line end. "world", two line ends and "next" become two lines: the first owes a blank, the
  // second writes CR LF and cancels it.
  if (is_richtext_ || std::exchange(has_content_, false)) {
    owes_blank_ = true;
    return;
  }
  if (parameters_ > 0) return;
  output += "\r\n";
  owes_blank_ = owes_line_ = false;
  at_line_start_ = true;
}

void EnrichedText::HandleCommand(std::string& output) {
  std::string_view name = command_;
  const bool is_closing = name.starts_with('/');
  if (is_closing) name.remove_prefix(1);
  if (EqualsNoCase(name, "param")) {
    if (!is_closing)
      ++parameters_;
    else if (parameters_ > 0 && --parameters_ == 0)
      hidden_.clear();
  } else if (EqualsNoCase(name, "lt")) {
    Write(output, "<");
  } else if (EqualsNoCase(name, "nl")) {
    if (parameters_ > 0) return;
    output += "\r\n";
    owes_blank_ = owes_line_ = has_content_ = false;
    at_line_start_ = true;
  } else {
    // The opening and the closing command both ask for a new line, so "a<center>b</center>c" gives
    // three lines.
    for (const char* own_line : {"nofill", "center", "flushleft", "flushright", "flushboth", "excerpt"})
      if (EqualsNoCase(name, own_line)) owes_line_ = true;
  }
}

std::string EnrichedText::Convert(std::string_view text) {
  std::string output;
  while (!text.empty()) {
    // CR LF has to come within one piece; a CR alone is taken for text, or dropped inside a
    // command.
    if (text.starts_with("\r\n")) {
      EndLine(output);
      text.remove_prefix(2);
    } else if (in_command_ && command_.empty() && text[0] == '<') {  // "<<" stands for one
      in_command_ = false;
      Write(output, "<");
      text.remove_prefix(1);
    } else if (in_command_) {
      const std::size_t size = std::min(text.find_first_of(">\r"), text.size());
      command_ += text.substr(0, size);
      text.remove_prefix(size);
      if (text.empty() || text.starts_with("\r\n")) continue;
      if (text[0] == '>') {
        in_command_ = false;
        HandleCommand(output);
        command_.clear();
      }
      text.remove_prefix(1);
    } else if (text[0] == '<') {
      has_content_ = true;
      in_command_ = true;
      text.remove_prefix(1);
    } else {
      has_content_ = true;
      // At least one character is taken, since a lone CR in front would otherwise give a size of 0
      // and an endless loop.
      const std::size_t size = std::max<std::size_t>(std::min(text.find_first_of("<\r"), text.size()), 1);
      Write(output, text.substr(0, size));
      text.remove_prefix(size);
    }
  }
  return output;
}

std::string EnrichedText::Finish() {
  std::string output;
  // This must come first, or Write would put the text back into hidden_.
  parameters_ = 0;
  Write(output, std::exchange(hidden_, {}));
  if (std::exchange(in_command_, false)) Write(output, "<" + std::exchange(command_, {}));
  if (owes_blank_ || owes_line_) output += "\r\n";
  return output;
}

}  // namespace message
