/*
 * Draws a page through a QPainter, in the context's units, which Start scales to the device.
 * Drawing calls take effect only between a successful Start and Finish; the clip is remembered
 * outside that span too and applied by Start. Paper can't be read back, so Fill leaves out
 * operations that need the target, and Copy works out its colours beforehand as if the paper were
 * white. Text is laid out with the glyph table's whole-pixel widths, so it takes the room that was
 * measured.
 */
#include "platform/draw/page_canvas.h"

#include "platform/draw/raster.h"

namespace {

QColor Color(COLORREF color) { return QColor::fromRgb(PixelFromColor(color)); }
QRect Rect(const RECT& r) { return {r.left, r.top, Width(r), Height(r)}; }

QImage Pixels(const std::vector<std::uint32_t>& pixels, int width, int height, QImage::Format format) {
  // The image only borrows the vector's memory, which may be gone before Qt draws, so copy() gives
  // it pixels of its own.
  return QImage(reinterpret_cast<const uchar*>(pixels.data()), width, height, width * 4, format).copy();
}

QBrush Brush(const Ink& ink, const TextColors& colors) {
  if (!ink.pattern) return Color(ink.color);
  const Surface& surface = *ink.pattern->surface;
  // A copy, since recolouring works in place and must not alter the bitmap that the brush shares.
  std::vector<std::uint32_t> pixels = surface.pixels;
  if (ink.pattern->monochrome) RecolorMonochrome(pixels, colors.text, colors.background);
  QBrush brush(Pixels(pixels, surface.FineWidth(), surface.FineHeight(), QImage::Format_RGB32));
  // Brings fine pixels back to units: with fineness 2, a pattern 16 pixels wide repeats every 8
  // units.
  brush.setTransform(QTransform::fromScale(1.0 / surface.fineness, 1.0 / surface.fineness));
  return brush;
}

}  // namespace

bool PageCanvas::Start(QPaintDevice* device, double scale) {
  if (!painter_.begin(device)) return false;
  painter_.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
  painter_.scale(scale, scale);
  // Applies a clip that was set before the painter began. It must follow the scaling, because the
  // painter reads clip coordinates through its current transform.
  SetClip(clip_);
  return true;
}

void PageCanvas::Finish() {
  if (painter_.isActive()) painter_.end();
}

void PageCanvas::SetClip(const std::optional<Region>& clip) {
  clip_ = clip;
  if (!painter_.isActive()) return;
  // No clip means the whole page, so clipping is switched off instead of being set to an empty
  // region.
  if (!clip) return painter_.setClipping(false);
  QRegion shown;
  for (const RECT& r : clip->Parts())
    if (RECT part = IntersectRect(r, Page()); !IsRectEmpty(part)) shown += Rect(part);
  painter_.setClipRegion(shown);
}

RECT PageCanvas::ClipBox() { return clip_ ? IntersectRect(clip_->Bounds(), Page()) : Page(); }

bool PageCanvas::Touches(const RECT& area) {
  RECT shown = IntersectRect(area, Page());
  return !IsRectEmpty(shown) && (!clip_ || clip_->Touches(shown));
}

void PageCanvas::Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) {
  if (!painter_.isActive()) return;
  if (table == 0xF0) {
    // Anchors the pattern at the ink's origin and not at the rectangle, so that neighbouring fills
    // join without a seam.
    painter_.setBrushOrigin(ink.origin.x, ink.origin.y);
    painter_.fillRect(Rect(area), Brush(ink, colors));
  } else if (table == 0x00 || table == 0xFF) {
    painter_.fillRect(Rect(area), table ? Qt::white : Qt::black);
  }
  // Operations that read the target have no meaning on paper.
}

void PageCanvas::Line(POINT from, POINT to, const LOGPEN& pen) {
  if (!painter_.isActive() || pen.style == PS_NULL) return;
  QPen drawn(Color(pen.color), pen.width,
             pen.style == PS_DASH  ? Qt::DashLine
             : pen.style == PS_DOT ? Qt::DotLine
                                   : Qt::SolidLine);
  // Qt's default square cap would lengthen both ends by half the pen's width.
  drawn.setCapStyle(Qt::FlatCap);
  painter_.setPen(drawn);
  // The middle of the pixels, as far as the last one that is drawn.
  const double half = pen.width % 2 ? 0.5 : 0;
  // A pen of odd width is centred on the middle of a pixel: at y = 5 and width 1, the line runs
  // along 5.5 and covers 5 to 6. With width 2 it runs along 5 and covers 4 to 6.
  painter_.drawLine(QPointF(from.x + half, from.y + half), QPointF(to.x + half, to.y + half));
}

void PageCanvas::FillPolygon(std::span<const POINT> points, const Ink& ink, const TextColors& colors) {
  if (!painter_.isActive()) return;
  QPolygon polygon;
  for (POINT p : points) polygon << QPoint(p.x, p.y);
  // The painter keeps the pen of the last line or text, which would otherwise outline the polygon.
  painter_.setPen(Qt::NoPen);
  painter_.setBrush(Brush(ink, colors));
  painter_.drawPolygon(polygon, Qt::OddEvenFill);
}

void PageCanvas::Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
                      const TextColors& colors) {
  if (!painter_.isActive() || IsRectEmpty(to)) return;
  // The origin is added in units, and only then is the result scaled to fine pixels: 0 to 10 with
  // origin 5 and fineness 2 becomes 10 to 30.
  const RECT asked = ScaleRect(OffsetRect(from, source.origin.x, source.origin.y), source.surface->fineness);
  PixelBlock block = ReadPixels(*source.surface, asked);
  if (block.pixels.empty()) return;
  // Must come before the combining, which needs the source in its final colours.
  if (source.monochrome) RecolorMonochrome(block.pixels, colors.text, colors.background);
  // The paper under it counts as white.
  std::vector<std::uint32_t> page(block.pixels.size(), kWhitePixel);
  std::vector<std::uint32_t> pattern(block.pixels.size(), PixelFromColor(ink.color));
  // The whole block is handled as one long row. With white as the target, SRCAND leaves the source
  // as it is, SRCINVERT gives its inverse and SRCPAINT gives plain white.
  CombineRow(table, page.data(), pattern.data(), block.pixels.data(), int(page.size()));
  // Only that part of the target whose source exists.
  const double across = double(Width(to)) / Width(asked), down = double(Height(to)) / Height(asked);
  // If 100 pixels are asked for 50 units, across is 0.5; a block that begins 20 pixels into the
  // request is then placed 10 units from the left, so the rest keeps its scale.
  QRectF place(to.left + (block.place.left - asked.left) * across, to.top + (block.place.top - asked.top) * down,
               Width(block.place) * across, Height(block.place) * down);
  painter_.drawImage(place, Pixels(page, Width(block.place), Height(block.place), QImage::Format_RGB32));
}

void PageCanvas::Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) {
  if (!painter_.isActive()) return;
  painter_.drawImage(Rect(to), Pixels({argb.begin(), argb.end()}, width, height, QImage::Format_ARGB32));
}

const PageCanvas::Face& PageCanvas::FaceOf(const GlyphTable& glyphs) {
  // The table's address can serve as the key because GlyphTable::For never frees a table. The face
  // is built only when the entry is new.
  auto [found, added] = faces_.try_emplace(&glyphs);
  if (added) {
    found->second.font = QRawFont::fromFont(glyphs.Font());
    for (int c = 0; c < 256; ++c) {
      char16_t shown = c < 32 ? 0 : UnicodeOf(c);
      // Control characters and codes without a character borrow the glyph of the space. A lookup
      // that finds nothing falls back to index 0.
      QList<quint32> indexes = found->second.font.glyphIndexesForString(QString(QChar(shown ? shown : u' ')));
      found->second.indexes[c] = indexes.isEmpty() ? 0 : indexes[0];
    }
  }
  return found->second;
}

void PageCanvas::Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
                      std::optional<COLORREF> background) {
  if (!painter_.isActive()) return;
  const int width = glyphs.Width(text);
  if (background) painter_.fillRect(at.x, at.y, width, glyphs.metrics.tmHeight, Color(*background));
  const Face& face = FaceOf(glyphs);
  QList<quint32> indexes;
  QList<QPointF> places;
  int x = 0;
  // Each glyph is placed at the sum of the widths before it, not at Qt's own advances, so the text
  // ends exactly at the width used for the background and the underline.
  for (unsigned char c : text) {
    indexes.append(face.indexes[c]);
    places.append(QPointF(x, 0));
    x += glyphs.widths[c];
  }
  QGlyphRun run;
  run.setRawFont(face.font);
  run.setGlyphIndexes(indexes);
  run.setPositions(places);
  painter_.setPen(Color(color));
  // The given point is the top of the line, while a glyph run hangs on its baseline, so the ascent
  // is added.
  painter_.drawGlyphRun(QPointF(at.x, at.y + glyphs.metrics.tmAscent), run);
  for (auto [on, from_top] :
       {std::pair{glyphs.font.lfUnderline, glyphs.underline}, std::pair{glyphs.font.lfStrikeOut, glyphs.strike_out}})
    if (on) painter_.fillRect(at.x, at.y + from_top, width, glyphs.line_width, Color(color));
}

int PageCanvas::Caps(int which) const {
  switch (which) {
    case TECHNOLOGY:
      return 2;  // a raster printer
    case LOGPIXELSX:
    case LOGPIXELSY:
      return metrics_.dots_per_inch;
    case HORZRES:
    case PHYSICALWIDTH:
      return metrics_.pixels.cx;
    case VERTRES:
    case PHYSICALHEIGHT:
      return metrics_.pixels.cy;
    case BITSPIXEL:
      return 24;
    case PLANES:
      return 1;
    case NUMCOLORS:
      // By the convention of GetDeviceCaps, -1 says that the device has more colours than a
      // palette could list.
      return -1;
    case RASTERCAPS:
      return RC_BITBLT | RC_STRETCHBLT;
    default:
      return 0;
  }
}
