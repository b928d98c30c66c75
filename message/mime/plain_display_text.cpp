#include "message/mime/plain_display_text.h"

#include <array>
#include <cstdint>
#include <optional>

#include "message/html/html_reader.h"

namespace message {

namespace {

// What each code of a character set becomes on the screen. The codes of the last set are kept: a search through all
// texts would spend half of its time on finding them anew for every byte.
const std::array<char, 256>& ScreenCodes(int charset) {
  thread_local std::optional<int> last;
  thread_local std::array<char, 256> codes;
  if (last == charset) return codes;
  for (std::size_t code = 0; code < codes.size(); ++code) {
    codes[code] = static_cast<char>(code);
    CharsetConverter::MapChar(codes[code], charset, CharsetConverter::kScreen);
  }
  last = charset;
  return codes;
}

}  // namespace

std::size_t PlainDisplayText::AddText(std::string_view text, int charset, CharsetConverter& converter) {
  const std::array<char, 256>& screen_codes = ScreenCodes(charset);
  CharsetConverter::Converted converted;
  converted.text.reserve(text.size());
  for (char c : text)
    if (!converter.Step(c, charset, CharsetConverter::kScreen, converted))
      converted.text += screen_codes[static_cast<std::uint8_t>(c)];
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
