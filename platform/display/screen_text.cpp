#include "platform/display/screen_text.h"

#include "platform/base/host_text.h"

QString FromScreenText(std::string_view text) { return QString::fromStdString(Utf8FromWindows1252(text)); }

std::string ToScreenText(const QString& text) {
  std::string out;
  for (QChar c : text.normalized(QString::NormalizationForm_C)) {
    if (c.isLowSurrogate()) continue;  // counted with its first half
    std::string one;
    out += Windows1252FromUtf8(QString(c).toStdString(), &one) ? one : "?";
  }
  return out;
}
