#include "message/mime/plain_display_text.h"

namespace message {

std::size_t PlainDisplayText::AddText(std::string_view text, int charset, CharsetConverter& converter) {
  CharsetConverter::Converted converted;
  for (char c : text) {
    if (converter.Step(c, charset, CharsetConverter::kScreen, converted)) continue;
    CharsetConverter::MapChar(c, charset, CharsetConverter::kScreen);
    converted.text += c;
  }
  converter.FlushWhole(converted);
  text_ += converted.text;
  return 0;
}

void PlainDisplayText::AddRun(const HtmlRun& run) {
  text_ += run.format.kind() == TextFormat::kLineEnd ? "\r\n" : run.text;
}

void PlainDisplayText::AddHeaderLines(std::span<const std::string> lines, bool) {
  for (const std::string& line : lines) text_ += line + "\r\n";
}

}  // namespace message
