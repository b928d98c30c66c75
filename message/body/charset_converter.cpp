#include "message/body/charset_converter.h"

#include <cstdint>

#include "core/base/text.h"

namespace message {

CharsetConverter::Converted CharsetConverter::Convert(std::string_view text, std::string_view charset, int) {
  charset = charset.substr(0, charset.find('*'));
  if (EqualsNoCase(charset, "us-ascii") || EqualsNoCase(charset, "iso-8859-1")) return {std::string(text)};
  if (!EqualsNoCase(charset, "utf-8")) return {std::string(text), false};
  Converted converted;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto lead = std::uint8_t(text[i]);
    if (lead < 0x80) {
      converted.text += text[i];
    } else if ((lead == 0xC2 || lead == 0xC3) && i + 1 < text.size() && (text[i + 1] & 0xC0) == 0x80) {
      converted.text += char((lead & 3) << 6 | (text[++i] & 0x3F));
    } else {
      converted.text += '\x01';
      converted.clean = false;
      while (i + 1 < text.size() && (text[i + 1] & 0xC0) == 0x80) ++i;
    }
  }
  return converted;
}

}  // namespace message
