// The standard texts above a quotation or a forwarded message: "In message %m, %a writes".
//
// "%n" ends a line and "%%" is a percent sign. Any other letter stands for the value that begins with that letter (see
// MessageHeader::AttributionFields); one without a value stays as it is written.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace mailapp {

class TextModel;

struct TemplatePiece {
  enum Kind { kEndsLine, kText, kValue };
  Kind kind = kEndsLine;
  std::string text;

  bool operator==(const TemplatePiece&) const = default;
};

std::vector<TemplatePiece> ExpandTemplate(std::string_view pattern, std::span<const std::string> values);
std::vector<std::string> TemplateLines(std::span<const TemplatePiece> pieces);

// At the start of the text. The values are left out of the spelling check. An empty pattern inserts nothing.
void InsertTemplate(TextModel& text, std::string_view pattern, std::span<const std::string> values);

}  // namespace mailapp
