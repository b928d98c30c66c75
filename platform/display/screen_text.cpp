#include "platform/display/screen_text.h"

#include <map>

#include "platform/draw/glyph_table.h"

QString FromScreenText(std::string_view text) {
  QString out;
  out.reserve(qsizetype(text.size()));
  for (unsigned char c : text) out += QChar(c < 0x80 ? char16_t(c) : UnicodeOf(c) ? UnicodeOf(c) : u'?');
  return out;
}

std::string ToScreenText(const QString& text) {
  static const auto characters = [] {
    std::map<char16_t, char> all;
    for (int c = 0x80; c < 0x100; c++)
      if (char16_t u = UnicodeOf(BYTE(c))) all[u] = char(c);
    return all;
  }();
  std::string out;
  for (QChar c : text.normalized(QString::NormalizationForm_C)) {
    if (c.isLowSurrogate()) continue;  // counted with its first half
    auto found = characters.find(c.unicode());
    out += c.unicode() < 0x80 ? char(c.unicode()) : found != characters.end() ? found->second : '?';
  }
  return out;
}
