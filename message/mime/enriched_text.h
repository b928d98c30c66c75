// Turns text/enriched (RFC 1896) and the older text/richtext (RFC 1341) into plain text. Both mark formats as
// "<bold>word</bold>"; a line end is no more than a blank, except where enriched text has empty lines.
#pragma once

#include <string>
#include <string_view>

#include "message/namespace.h"

namespace message {

class EnrichedText {
 public:
  explicit EnrichedText(bool is_richtext) : is_richtext_(is_richtext) {}

  // Converts the next piece of the text. Input and output use CR LF as line ends.
  std::string Convert(std::string_view text);
  // Call this at the end. It returns a line end, and any text that an unterminated command or parameter had swallowed.
  std::string Finish();

 private:
  void EndLine(std::string& output);
  void Write(std::string& output, std::string_view text);
  void HandleCommand(std::string& output);

  bool is_richtext_;
  bool in_command_ = false;
  std::string command_;
  int parameters_ = 0;        // open "param" commands
  std::string hidden_;        // in them
  bool has_content_ = false;  // in the current line of the source
  bool owes_blank_ = false;
  bool owes_line_ = false;
  bool at_line_start_ = true;
};

}  // namespace message
