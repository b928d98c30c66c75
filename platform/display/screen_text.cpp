#include "platform/display/screen_text.h"

#include "platform/base/host_text.h"

QString FromScreenText(std::string_view text) { return QString::fromStdString(Utf8FromWindows1252(text)); }

// For a character that the screen lacks. What nobody sees, such as the joiners in text from web pages, goes.
static std::string_view StandInFor(QChar c) {
  if (c.category() == QChar::Other_Format || (c >= u'\uFE00' && c <= u'\uFE0F')) return "";
  if (c.isSpace()) return " ";
  return c.category() == QChar::Punctuation_Dash || c == u'\u2212' ? "-" : "?";
}

std::string ToScreenText(const QString& text) {
  std::string out;
  for (QChar c : text.normalized(QString::NormalizationForm_C)) {
    if (c.isLowSurrogate()) continue;      // counted with its first half
    if (c == QChar::SoftHyphen) continue;  // Windows-1252 has it, but it would be shown as a blank
    std::string one;
    out += Windows1252FromUtf8(QString(c).toStdString(), &one) ? one : StandInFor(c);
  }
  return out;
}
