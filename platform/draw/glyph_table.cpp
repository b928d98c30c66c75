/*
 * Turns a requested font into a table of character widths, line metrics and grey pictures. For
 * finds or builds the table under a lock; the constructor picks an installed face and measures it
 * at once, while the pictures wait for GetPictures. Measuring and drawing both start from Font(),
 * so they agree on face, weight and hinting. Finished tables are shared between threads and never
 * freed, and only their pictures are filled in later, behind a once flag.
 */
#include "platform/draw/glyph_table.h"

#include <QFont>
#include <QFontDatabase>
#include <QFontMetrics>
#include <QImage>
#include <QPainter>
#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <tuple>

#include "platform/base/host_text.h"

namespace {

// The classic screen face had taller lines than its substitute.
bool IsScreenFace(const std::string& face) { return face == "MS Sans Serif" || face == "System"; }

// The games programs' face, whose substitute's bold tails need a pixel more than its descent.
bool IsGamesFace(const std::string& face) { return face.starts_with("Tessaril"); }

// Known old names come first, then a face the host has under its own name, and last a substitute
// chosen by pitch.
QString InstalledFace(const LOGFONT& font) {
  static const std::map<std::string_view, const char*> substitutes{
      {"Arial", "Liberation Sans"},       {"MS Sans Serif", "Liberation Sans"},    {"System", "Liberation Sans"},
      {"Courier New", "Liberation Mono"}, {"Courier", "Liberation Mono"},          {"Fixedsys", "Liberation Mono"},
      {"Terminal", "Liberation Mono"},    {"Times New Roman", "Liberation Serif"}, {"MS Serif", "Liberation Serif"},
  };
  auto found = substitutes.find(font.lfFaceName);
  if (found != substitutes.end()) return QString::fromLatin1(found->second);
  QString face = QString::fromStdString(Utf8FromWindows1252(font.lfFaceName));
  if (!face.isEmpty() && QFontDatabase::hasFamily(face)) return face;
  // Only the two low bits hold the pitch. FF_MODERN alone is 0x30, leaves 0 after the mask and so
  // gets the proportional face.
  return QString::fromLatin1((font.lfPitchAndFamily & 3) == FIXED_PITCH ? "Liberation Mono" : "Liberation Sans");
}

}  // namespace

char16_t UnicodeOf(unsigned char character) {
  static const auto table = [] {
    std::array<char16_t, 256> made{};
    for (int c = 0; c < 256; ++c) {
      const char text = char(c);
      char16_t unicode = QString::fromStdString(Utf8FromWindows1252({&text, 1}))[0].unicode();
      // From 0x80 up, a result below U+00A0 is a control code and not a character, so it becomes
      // 0, which callers take as nothing to show.
      made[c] = c >= 0x80 && unicode < 0xA0 ? 0 : unicode;
    }
    made[0x7F] = u'\u25A1';  // The code of DEL stands for a character that the screen lacks: a small box.
    return made;
  }();
  return table[character];
}

const GlyphTable& GlyphTable::For(const LOGFONT& font) {
  static std::mutex mutex;
  // The map is never destroyed and holds pointers, so a returned reference stays good while other
  // tables are added. Fields outside the key, such as lfQuality, don't make a new table.
  static auto& tables = *new std::map<std::tuple<std::string, int, int, int, int, int>, std::unique_ptr<GlyphTable>>;
  std::lock_guard lock(mutex);
  // One bit for each style: italic and strike-out together give 1 + 4 = 5.
  int style = font.lfItalic | font.lfUnderline << 1 | font.lfStrikeOut << 2;
  auto& table = tables[{font.lfFaceName, font.lfHeight, font.lfWidth, font.lfWeight, font.lfPitchAndFamily, style}];
  if (!table) table.reset(new GlyphTable(font));
  return *table;
}

GlyphTable::GlyphTable(const LOGFONT& asked) : font(asked) {
  // A negative height is the character size itself: -13 gives 13. A positive one is the height of
  // the line, about 1.15 times the characters: 23 gives 20.
  pixel_size = asked.lfHeight < 0 ? -asked.lfHeight : int(std::lround(asked.lfHeight / 1.15));
  pixel_size = std::clamp(pixel_size, 1, 4000);
  QFontMetrics measured(Font());
  for (int c = 0; c < 256; ++c) {
    // Control characters take the width of a space, and DrawPictures starts at 33, so they advance
    // the pen without leaving ink. Codes without a character get width 0.
    char16_t shown = c < 32 ? u' ' : UnicodeOf(c);
    widths[c] = shown ? std::max(measured.horizontalAdvance(QChar(shown)), 0) : 0;
  }

  metrics.tmAscent = measured.ascent();
  metrics.tmDescent = measured.descent() + IsGamesFace(font.lfFaceName);
  metrics.tmHeight = metrics.tmAscent + metrics.tmDescent;
  // At 13 pixels the line becomes lround(15.6) = 16 high, if it was lower. The extra rows go to
  // the ascent, which moves the baseline down and leaves the descent as it was.
  if (int height = int(std::lround(pixel_size * 1.2)); IsScreenFace(font.lfFaceName) && height > metrics.tmHeight) {
    metrics.tmAscent += height - metrics.tmHeight;
    metrics.tmHeight = height;
  }
  metrics.tmInternalLeading = metrics.tmHeight - pixel_size;
  metrics.tmMaxCharWidth = *std::ranges::max_element(widths);
  metrics.tmAveCharWidth = widths['x'];
  metrics.tmWeight = font.lfWeight ? font.lfWeight : int(FW_NORMAL);
  metrics.tmItalic = font.lfItalic;
  // An i as wide as a W marks a fixed-pitch font.
  metrics.tmPitchAndFamily = widths['i'] == widths['W'] ? 0 : TMPF_FIXED_PITCH;
  line_width = std::max(pixel_size / 14, 1);
  underline = metrics.tmAscent + std::max(pixel_size / 10, 1);
  strike_out = metrics.tmAscent - pixel_size * 3 / 10;
}

QFont GlyphTable::Font() const {
  QFont made(InstalledFace(font));
  made.setPixelSize(pixel_size);
  made.setBold(font.lfWeight >= 600);
  made.setItalic(font.lfItalic);
  made.setStyleStrategy(QFont::StyleStrategy(QFont::NoSubpixelAntialias | QFont::PreferAntialias));
  made.setHintingPreference(QFont::PreferFullHinting);
  // Kerning would make a character's place depend on its neighbour, and widths could no longer
  // simply be added up.
  made.setKerning(false);
  // The stretch is a percentage of the natural width of an x: 6 asked where 8 is natural gives 75.
  // It is measured before the stretch is set, and kept from 50 to 200.
  if (font.lfWidth > 0) {
    int natural = QFontMetrics(made).horizontalAdvance(QLatin1Char('x'));
    made.setStretch(std::clamp(font.lfWidth * 100 / std::max(natural, 1), 50, 200));
  }
  return made;
}

GlyphTable::Pictures GlyphTable::DrawPictures(int fineness) const {
  Pictures pictures;
  // One character size of free space on either side catches ink that leans out of its width, as in
  // italics.
  const int margin = pixel_size * fineness;
  QImage cell(metrics.tmMaxCharWidth * fineness + 2 * margin, metrics.tmHeight * fineness,
              QImage::Format_ARGB32_Premultiplied);
  QFont drawn = Font();
  drawn.setPixelSize(pixel_size * fineness);
  const QFontMetrics measured(drawn);
  // The descent was rounded at the small size. Where the larger tails need more, the letters stand a little higher.
  const int tails = measured.tightBoundingRect(QStringLiteral("gjpqy")).bottom() + 1;
  // With fineness 3, an ascent of 12 and a descent of 3, tails of 10 fine rows exceed the 9
  // available by 1, so the baseline moves from 36 to 35. The shift stays below one whole pixel.
  const int baseline = metrics.tmAscent * fineness - std::clamp(tails - metrics.tmDescent * fineness, 0, fineness - 1);
  for (int c = 33; c < 256; ++c) {
    char16_t shown = UnicodeOf(c);
    if (!shown || shown == 0xA0) continue;
    // A larger glyph is not quite as many times as wide, so it stands in the middle of its room.
    const int room = widths[c] * fineness, indent = (room - measured.horizontalAdvance(QChar(shown))) / 2;
    cell.fill(Qt::transparent);
    {
      // The inner block ends the painter before the cell's pixels are read.
      QPainter painter(&cell);
      painter.setFont(drawn);
      painter.setPen(Qt::black);
      painter.drawText(margin + indent, baseline, QString(QChar(shown)));
    }
    // Rounding a picture's width up to a multiple of 4 can pass the cell's right edge; those
    // columns count as empty.
    auto coverage = [&](int x, int y) {
      return x < cell.width() ? qAlpha(reinterpret_cast<const QRgb*>(cell.constScanLine(y))[x]) : 0;
    };
    RECT ink;
    for (int y = 0; y < cell.height(); ++y)
      for (int x = 0; x < cell.width(); ++x)
        if (coverage(x, y)) ink = UnionRect(ink, {x, y, x + 1, y + 1});
    if (IsRectEmpty(ink)) continue;
    const int width = (::Width(ink) + 3) & ~3;
    // The picture starts where coverage ends now, so this must come before its pixels are
    // appended.
    pictures.characters[c] = {short(ink.left - margin), short(ink.top), short(width), short(Height(ink)),
                              std::uint32_t(pictures.coverage.size())};
    // Alpha 0 to 255 is spread to 0 to 256 by adding its top bit: 127 stays 127, 128 becomes 129,
    // 255 becomes 256. The factor 0x10001 then puts the same value in both halves.
    for (int y = ink.top; y < ink.bottom; ++y)
      for (int x = ink.left; x < ink.left + width; ++x)
        pictures.coverage.push_back((coverage(x, y) + (coverage(x, y) >> 7)) * 0x10001u);
    pictures.before = std::max(pictures.before, margin - ink.left);
    pictures.after = std::max(pictures.after, ink.right - margin - room);
  }
  return pictures;
}

const GlyphTable::Pictures& GlyphTable::GetPictures(int fineness) const {
  // There is one slot for fineness 1 and one for all larger values. The first larger value decides
  // what is drawn, so later calls must use the same one.
  const bool is_fine = fineness > 1;
  std::call_once(drawn_[is_fine], [&] { pictures_[is_fine] = DrawPictures(fineness); });
  return pictures_[is_fine];
}
