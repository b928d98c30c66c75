#include "platform/draw/glyph_table.h"

#include <QFont>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <tuple>

namespace {

constexpr char16_t kUpperControls[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                         0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0,      0x017D, 0,
                                         0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                         0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

// The classic screen face had taller lines than its substitute.
bool IsScreenFace(const std::string& face) { return face == "MS Sans Serif" || face == "System"; }

QString InstalledFace(const std::string& face) {
  if (face == "Courier New" || face == "Courier" || face == "Fixedsys" || face == "Terminal")
    return QStringLiteral("Liberation Mono");
  if (face == "Times New Roman" || face == "MS Serif" || face == "Times") return QStringLiteral("Liberation Serif");
  return QStringLiteral("Liberation Sans");
}

}  // namespace

char16_t UnicodeOf(unsigned char character) {
  return character >= 0x80 && character < 0xA0 ? kUpperControls[character - 0x80] : character;
}

const GlyphTable& GlyphTable::For(const LOGFONT& font) {
  static std::mutex mutex;
  static auto& tables = *new std::map<std::tuple<std::string, int, int, int, int>, std::unique_ptr<GlyphTable>>;
  std::lock_guard lock(mutex);
  int style = font.lfItalic | font.lfUnderline << 1 | font.lfStrikeOut << 2;
  auto& table = tables[{font.lfFaceName, font.lfHeight, font.lfWidth, font.lfWeight, style}];
  if (!table) table.reset(new GlyphTable(font));
  return *table;
}

GlyphTable::GlyphTable(const LOGFONT& asked) : font(asked) {
  // Ascent and descent of the faces are 0.905 and 0.212 of the character height.
  pixel_size = asked.lfHeight < 0 ? -asked.lfHeight : int(std::lround(asked.lfHeight / 1.15));
  if (pixel_size == 0) pixel_size = 13;
  QFontMetrics measured(Font());
  for (int c = 0; c < 256; ++c) {
    char16_t shown = c < 32 ? u' ' : UnicodeOf(c);
    widths[c] = shown ? std::max(measured.horizontalAdvance(QChar(shown)), 0) : 0;
  }

  metrics.tmAscent = int(std::ceil(pixel_size * 0.905));
  metrics.tmDescent = int(std::ceil(pixel_size * 0.212));
  metrics.tmHeight = metrics.tmAscent + metrics.tmDescent;
  if (int height = int(std::lround(pixel_size * 1.2)); IsScreenFace(font.lfFaceName) && height > metrics.tmHeight) {
    metrics.tmAscent += height - metrics.tmHeight;
    metrics.tmHeight = height;
  }
  metrics.tmInternalLeading = metrics.tmHeight - pixel_size;
  metrics.tmMaxCharWidth = *std::ranges::max_element(widths);
  metrics.tmAveCharWidth = widths['x'];
  metrics.tmWeight = font.lfWeight ? font.lfWeight : int(FW_NORMAL);
  metrics.tmItalic = font.lfItalic;
  metrics.tmPitchAndFamily = widths['i'] == widths['W'] ? 0 : TMPF_FIXED_PITCH;
  line_width = std::max(pixel_size / 14, 1);
  underline = metrics.tmAscent + std::max(pixel_size / 10, 1);
  strike_out = metrics.tmAscent - pixel_size * 3 / 10;
}

QFont GlyphTable::Font() const {
  QFont made(InstalledFace(font.lfFaceName));
  made.setPixelSize(pixel_size);
  made.setBold(font.lfWeight >= 600);
  made.setItalic(font.lfItalic);
  made.setStyleStrategy(QFont::StyleStrategy(QFont::NoSubpixelAntialias | QFont::PreferAntialias));
  made.setHintingPreference(QFont::PreferFullHinting);
  made.setKerning(false);
  if (font.lfWidth > 0) {
    int natural = QFontMetrics(made).horizontalAdvance(QLatin1Char('x'));
    made.setStretch(std::clamp(font.lfWidth * 100 / std::max(natural, 1), 50, 200));
  }
  return made;
}

const GlyphTable::Pictures& GlyphTable::GetPictures() const {
  std::call_once(drawn_, [this] {
    const int margin = pixel_size;
    QImage cell(metrics.tmMaxCharWidth + 2 * margin, metrics.tmHeight, QImage::Format_ARGB32_Premultiplied);
    QFont drawn = Font();
    for (int c = 33; c < 256; ++c) {
      char16_t shown = UnicodeOf(c);
      if (!shown || shown == 0xA0) continue;
      cell.fill(Qt::transparent);
      {
        QPainter painter(&cell);
        painter.setFont(drawn);
        painter.setPen(Qt::black);
        painter.drawText(margin, metrics.tmAscent, QString(QChar(shown)));
      }
      auto coverage = [&](int x, int y) {
        return x < cell.width() ? qAlpha(reinterpret_cast<const QRgb*>(cell.constScanLine(y))[x]) : 0;
      };
      RECT ink;
      for (int y = 0; y < cell.height(); ++y)
        for (int x = 0; x < cell.width(); ++x)
          if (coverage(x, y)) ink = UnionRect(ink, {x, y, x + 1, y + 1});
      if (IsRectEmpty(ink)) continue;
      const int width = (::Width(ink) + 3) & ~3;
      pictures_.characters[c] = {short(ink.left - margin), short(ink.top), short(width), short(Height(ink)),
                                 std::uint32_t(pictures_.coverage.size())};
      for (int y = ink.top; y < ink.bottom; ++y)
        for (int x = ink.left; x < ink.left + width; ++x)
          pictures_.coverage.push_back((coverage(x, y) + (coverage(x, y) >> 7)) * 0x10001u);
      pictures_.before = std::max(pictures_.before, margin - ink.left);
      pictures_.after = std::max(pictures_.after, ink.right - margin - widths[c]);
    }
  });
  return pictures_;
}
