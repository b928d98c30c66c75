/*
 * Draws shapes, pictures and text into a surface whose stored pixels can be finer than the
 * program's: at fineness 2, one program pixel is 2 x 2 stored ones. Drawing goes through Draw,
 * which locks the surface, has Refresh bring the visible region and the origin up to date, and
 * hands each visible part to the calling method's paint function. Those functions, not the code
 * ahead of Draw, call Stored, because Refresh may move origin_. Copy and FillPolygon call ClipBox,
 * which takes the same lock, before they call Draw.
 */
#include "platform/draw/pixel_canvas.h"

#include <cmath>

#include "platform/draw/raster.h"
#include "platform/draw/screen.h"
#include "platform/draw/stretch.h"

// The order of the fields matters: surface_ is taken from target_, and fineness_ from surface_.
// The fineness is read once, so the surface must keep it, while Refresh reads width and height
// anew. Without a target, surface_ is null and drawing does nothing.
PixelCanvas::PixelCanvas(std::shared_ptr<DrawTarget> target, bool monochrome)
    : target_(std::move(target)),
      surface_(target_ ? target_->GetSurface() : nullptr),
      monochrome_(monochrome),
      fineness_(surface_ ? surface_->fineness : 1) {}

// Needs a surface, already locked. The region is worked out again only after SetClip or when the
// surface's generation has changed.
void PixelCanvas::Refresh() {
  if (!stale_ && generation_ == surface_->generation) return;
  stale_ = false;
  generation_ = surface_->generation;
  // Zeroed first, because a target such as BitmapTarget leaves the origin as it is.
  origin_ = {};
  visible_ = target_->Visible(origin_);
  visible_.Intersect(RECT{0, 0, surface_->width, surface_->height});
  if (clip_) {
    // The clip is kept in the program's coordinates, so a copy is moved to where the origin is
    // now.
    Region clip = *clip_;
    clip.Offset(origin_.x, origin_.y);
    visible_.Intersect(clip);
  }
  bounds_ = visible_.Bounds();
}

// A wholly hidden area ends without a call to Drawn. The dirty rectangle grows around all that was
// touched and counts in program pixels, while paint gets stored ones. Drawn is called once the
// lock is released, so the target can lock the surface itself.
template <class Paint>
void PixelCanvas::Draw(const RECT& area, Paint paint) {
  if (!surface_) return;
  {
    std::lock_guard lock(surface_->mutex);
    Refresh();
    RECT place = OffsetRect(area, origin_.x, origin_.y);
    RECT touched = IntersectRect(place, bounds_);
    if (IsRectEmpty(touched)) return;
    for (const RECT& part : visible_.Parts())
      if (RECT r = IntersectRect(part, place); !IsRectEmpty(r)) paint(ScaleRect(r, fineness_));
    surface_->dirty = UnionRect(surface_->dirty, touched);
  }
  target_->Drawn();
}

void PixelCanvas::SetClip(const std::optional<Region>& clip) {
  clip_ = clip;
  stale_ = true;
}

RECT PixelCanvas::ClipBox() {
  if (!surface_) return {};
  std::lock_guard lock(surface_->mutex);
  Refresh();
  // An empty region gives an all-zero rectangle, not an empty one shifted by the origin.
  return IsRectEmpty(bounds_) ? RECT{} : OffsetRect(bounds_, -origin_.x, -origin_.y);
}

bool PixelCanvas::Touches(const RECT& area) {
  if (!surface_) return false;
  std::lock_guard lock(surface_->mutex);
  Refresh();
  return visible_.Touches(OffsetRect(area, origin_.x, origin_.y));
}

std::uint32_t PixelCanvas::PixelOf(COLORREF color) const {
  const std::uint32_t pixel = PixelFromColor(color);
  return monochrome_ ? BlackOrWhite(pixel) : pixel;
}

void PixelCanvas::FillStored(const RECT& r, std::uint32_t pixel) {
  for (int y = r.top; y < r.bottom; ++y) std::fill_n(Row(y) + r.left, Width(r), pixel);
}

// One row of a pattern, from a stored pixel on.
void PixelCanvas::PatternRow(const Ink& ink, const TextColors& colors, int x, int y, std::uint32_t* out,
                             int count) const {
  Surface& pattern = *ink.pattern->surface;
  const RECT tile = Stored({ink.origin.x, ink.origin.y, ink.origin.x + pattern.width, ink.origin.y + pattern.height});
  // C++ remainders keep the sign: left of the tile's origin -1 % 8 is -1, and (-1 + 8) % 8 gives
  // 7, the last column.
  auto within = [](int value, int size) { return (value % size + size) % size; };
  // A tile row is turned into one of the pattern's own: with an 8-pixel pattern of fineness 1 on a
  // canvas of fineness 2, row 5 of 16 reads row 5 * 1 / 2 = 2.
  const std::uint32_t* row = pattern.FineRow(within(y - tile.top, Height(tile)) * pattern.fineness / fineness_);
  const bool is_alike = pattern.fineness == fineness_;
  for (int i = 0, at = within(x - tile.left, Width(tile)); i < count; ++i, at = at + 1 == Width(tile) ? 0 : at + 1)
    out[i] = row[is_alike ? at : at * pattern.fineness / fineness_];
  if (ink.pattern->monochrome && !monochrome_)
    RecolorMonochrome({out, std::size_t(count)}, colors.text, colors.background);
}

void PixelCanvas::Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) {
  Draw(area, [&](const RECT& r) { FillPart(r, table, ink, colors); });
}

void PixelCanvas::FillPart(const RECT& r, BYTE table, const Ink& ink, const TextColors& colors) {
  const int count = Width(r);
  const std::uint32_t color = PixelOf(ink.color);
  // 0xF0 takes the brush alone and ignores what is there, so a plain colour needs no combining.
  if (table == 0xF0 && !ink.pattern) return FillStored(r, color);
  std::vector<std::uint32_t> pattern(count, color);
  for (int y = r.top; y < r.bottom; ++y) {
    if (ink.pattern) PatternRow(ink, colors, r.left, y, pattern.data(), count);
    CombineRow(table, Row(y) + r.left, pattern.data(), pattern.data(), count);
  }
}

void PixelCanvas::Line(POINT from, POINT to, const LOGPEN& pen) {
  if (pen.style == PS_NULL || from == to) return;
  const std::uint32_t color = PixelOf(pen.color);
  const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y), steps = std::max(dx, dy);
  // Width 4 covers one pixel before the point, the point itself and two after it.
  const int before = (pen.width - 1) / 2, after = pen.width - before;
  const int dash = pen.style == PS_DASH ? 18 : pen.style == PS_DOT ? 3 : 0, gap = pen.style == PS_DASH ? 6 : 3;
  RECT area = InflateRect(
      RECT{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1},
      pen.width, pen.width);
  Draw(area, [&](const RECT& r) {
    auto stamp = [&](const RECT& stored) { FillStored(IntersectRect(r, stored), color); };
    const RECT tip = Stored({from.x - before, from.y - before, from.x + after, from.y + after});
    const int right = to.x < from.x ? -1 : 1, down = to.y < from.y ? -1 : 1;
    // A solid level or upright line is one rectangle, without the end point. At fineness 2 with
    // the origin at 0, a line from 10 to 15 starts with 20..22, which moved by 4 * 2 = 8 is
    // 28..30; together they cover 20..30, program pixels 10 to 14.
    if (!dash && (dy == 0 || dx == 0)) {
      const int length = (steps - 1) * fineness_;
      const int across = dx ? right * length : 0, along = dy ? down * length : 0;
      const int left = dx ? from.x : from.x - before, top = dy ? from.y : from.y - before;
      const RECT first = Stored({left, top, left + (dx ? 1 : pen.width), top + (dy ? 1 : pen.width)});
      return stamp(UnionRect(first, OffsetRect(first, across, along)));
    }
    // Other lines are stamped with the square tip at each stored pixel along the longer side. The
    // shorter side is rounded to the nearest: dx 4, dy 3 and i = 2 give (2 * 2 * 3 + 4) / 8 = 2.
    // The 64 bits of i keep the products of long lines from overflowing.
    for (std::int64_t i = 0; i <= std::int64_t(steps - 1) * fineness_; ++i) {
      // The last stamp of a dash is itself a program pixel long. At fineness 2 and pen width 1,
      // offsets 0 to 34 of each 48 are stamped and cover 36 stored pixels, which makes a dash of
      // 18.
      if (dash && i % ((dash + gap) * fineness_) > (dash - 1) * fineness_) continue;
      stamp(OffsetRect(tip, right * int((2 * i * dx + steps) / (2 * steps)),
                       down * int((2 * i * dy + steps) / (2 * steps))));
    }
  });
}

void PixelCanvas::FillPolygon(std::span<const POINT> points, const Ink& ink, const TextColors& colors) {
  if (points.size() < 3) return;
  RECT area{points[0].x, points[0].y, points[0].x, points[0].y};
  for (POINT p : points)
    area = {std::min(area.left, p.x), std::min(area.top, p.y), std::max(area.right, p.x), std::max(area.bottom, p.y)};
  // Runs of pixels whose centres lie inside, by the alternate rule.
  std::vector<RECT> runs;
  std::vector<double> crossings;
  // Only rows that can be seen are worked out. Draw clips again, as the region may have changed by
  // then.
  area = IntersectRect(area, ClipBox());
  for (int y = area.top * fineness_; y < area.bottom * fineness_; ++y) {
    crossings.clear();
    for (std::size_t i = 0; i < points.size(); ++i) {
      const POINT from = points[i], to = points[(i + 1) % points.size()];
      const POINT a{from.x * fineness_, from.y * fineness_}, b{to.x * fineness_, to.y * fineness_};
      // An edge counts when just one of its ends lies above the row's centre. So a corner where
      // the outline passes through counts once, level edges drop out before the division by their
      // height, and the crossings come in pairs.
      if ((a.y <= y) == (b.y <= y)) continue;
      crossings.push_back(a.x + (y + 0.5 - a.y) * (b.x - a.x) / (b.y - a.y));
    }
    std::ranges::sort(crossings);
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
      // A pixel belongs to the run if its centre is at or past the left crossing and before the
      // right one: 2.3 and 5.5 give 2 and 5, so pixels 2, 3 and 4. Shapes that share an edge don't
      // both paint it.
      int left = int(std::ceil(crossings[i] - 0.5)), right = int(std::ceil(crossings[i + 1] - 0.5));
      if (right > left) runs.push_back({left, y, right, y + 1});
    }
  }
  Draw(area, [&](const RECT& r) {
    for (const RECT& run : runs)
      if (RECT part = IntersectRect(r, OffsetRect(run, origin_.x * fineness_, origin_.y * fineness_));
          !IsRectEmpty(part))
        FillPart(part, 0xF0, ink, colors);
  });
}

void PixelCanvas::Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
                       const TextColors& colors) {
  if (!surface_ || IsRectEmpty(to) || IsRectEmpty(from)) return;
  const SIZE size{Width(to) * fineness_, Height(to) * fineness_};
  const RECT read = OffsetRect(from, source.origin.x, source.origin.y);
  const RECT all = ScaleRect(read, source.surface->fineness);
  // Read before the target is locked: it may be the same surface.
  RECT area = IntersectRect(to, ClipBox());
  // Only the source pixels that the visible area needs are read; for this the area is counted from
  // the target's corner.
  const PixelBlock block = ReadPixels(
      *source.surface, StretchedRows::Needed(ScaleRect(OffsetRect(area, -to.left, -to.top), fineness_), all, size));
  if (block.pixels.empty()) return;
  if (Width(to) == Width(from) && Height(to) == Height(from)) {  // Nothing is drawn where the source has no pixels.
    const int coarser = source.surface->fineness;
    const RECT& have = block.place;
    // The block's place goes back to program pixels and is moved to the target: if a source 40
    // wide is read from 0 to 60 and copied to x = 100, drawing stops at x = 140.
    area = IntersectRect(
        area, OffsetRect({have.left / coarser, have.top / coarser, have.right / coarser, have.bottom / coarser},
                         to.left - read.left, to.top - read.top));
  }

  StretchedRows rows(block, all, size, source.monochrome);
  // Each part lies inside the area, so a row of its width is enough. Without a pattern, the ink's
  // colour set here serves for all rows.
  std::vector<std::uint32_t> line(Width(area) * fineness_), pattern(line.size(), PixelOf(ink.color));
  Draw(area, [&](const RECT& r) {
    const RECT place = Stored(to);
    const int count = Width(r);
    for (int y = r.top; y < r.bottom; ++y) {
      // Counted from the corner of the whole target, so that the parts of a split area fit
      // together.
      const std::uint32_t* pixels = rows.Row(r.left - place.left, y - place.top, count);
      if (monochrome_ != source.monochrome) {
        std::copy_n(pixels, count, line.begin());
        pixels = line.data();
        if (monochrome_)
          MakeMonochrome({line.data(), std::size_t(count)}, source.background);
        else
          RecolorMonochrome({line.data(), std::size_t(count)}, colors.text, colors.background);
      }
      if (table == 0xCC) {
        std::copy_n(pixels, count, Row(y) + r.left);
        continue;
      }
      if (ink.pattern) PatternRow(ink, colors, r.left, y, pattern.data(), count);
      CombineRow(table, Row(y) + r.left, pattern.data(), pixels, count);
    }
  });
}

void PixelCanvas::Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) {
  if (width <= 0 || height <= 0 || argb.size() < std::size_t(width) * height) return;
  Draw(to, [&](const RECT& r) {
    const RECT place = Stored(to);
    for (int y = r.top; y < r.bottom; ++y) {
      // The division comes before the multiplication by width, so that the offset is the start of
      // a row: with 16 rows over a height of 32, row 5 gives 5 * 16 / 32 = 2, then 2 * width.
      auto from = argb.subspan(std::size_t(y - place.top) * height / Height(place) * width, width);
      std::uint32_t* row = Row(y);
      for (int x = r.left; x < r.right; ++x) {
        std::uint32_t pixel = from[std::size_t(x - place.left) * width / Width(place)];
        // Alpha 0 to 255 becomes a weight of 0 to 256, so that an opaque pixel replaces what is
        // there: 255 gives 256, 128 gives 129, and 127 stays.
        row[x] = BlendPixel(row[x], pixel, (pixel >> 24) + (pixel >> 31));
        if (monochrome_) row[x] = BlackOrWhite(row[x]);
      }
    }
  });
}

void PixelCanvas::Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
                       std::optional<COLORREF> background) {
  const GlyphTable::Pictures& pictures = glyphs.GetPictures(fineness_);
  const std::uint32_t ink = PixelOf(color);
  const RECT line{at.x, at.y, at.x + glyphs.Width(text), at.y + glyphs.metrics.tmHeight};
  // Characters may reach past the line's ends, so the area is wider than the line, but the
  // background fills only the line. It goes first, or it would cover the characters.
  Draw({line.left - pictures.before, line.top, line.right + pictures.after, line.bottom}, [&](const RECT& r) {
    const RECT stored = Stored(line);
    if (background) FillStored(IntersectRect(r, stored), PixelOf(*background));
    int pen = stored.left;
    for (unsigned char c : text) {
      const GlyphTable::Picture& picture = pictures.characters[c];
      const RECT box{pen + picture.left, stored.top + picture.top, pen + picture.left + picture.width,
                     stored.top + picture.top + picture.height};
      const std::uint32_t* coverage = pictures.coverage.data() + picture.first;
      pen += glyphs.widths[c] * fineness_;
      const RECT shown = IntersectRect(box, r);
      // A character that is wholly inside this part is laid four pixels at a time. The inner loop
      // stops only when pixel meets end exactly, so the picture's width must be a multiple of
      // four.
      if (shown == box && !monochrome_) {
        for (int y = box.top; y < box.bottom; ++y)
          for (std::uint32_t *pixel = Row(y) + box.left, *end = pixel + picture.width; pixel != end;
               pixel += 4, coverage += 4)
            LayFourPixels(pixel, ink, coverage);
        continue;
      }
      for (int y = shown.top; y < shown.bottom; ++y)
        for (int x = shown.left; x < shown.right; ++x) {
          std::uint32_t part = coverage[(y - box.top) * picture.width + x - box.left] & 0xFFFF;
          // Without shades, only full coverage counts: 200 & 256 is 0, and 256 stays 256.
          Row(y)[x] = BlendPixel(Row(y)[x], ink, monochrome_ ? part & 256 : part);
        }
    }
    auto rule = [&](int from_top) {
      FillStored(
          IntersectRect(r, Stored({line.left, at.y + from_top, line.right, at.y + from_top + glyphs.line_width})), ink);
    };
    if (glyphs.font.lfUnderline) rule(glyphs.underline);
    if (glyphs.font.lfStrikeOut) rule(glyphs.strike_out);
  });
}

std::optional<COLORREF> PixelCanvas::Pixel(POINT at) {
  if (!surface_) return std::nullopt;
  std::lock_guard lock(surface_->mutex);
  Refresh();
  POINT p{at.x + origin_.x, at.y + origin_.y};
  if (!visible_.Contains(p)) return std::nullopt;
  // The upper left of the stored pixels speaks for the whole program pixel: at fineness 2, (3, 4)
  // on the surface reads column 6 of row 8.
  return ColorFromPixel(Row(p.y * fineness_)[p.x * fineness_]);
}

std::optional<PixelSource> PixelCanvas::Source() {
  if (!surface_) return std::nullopt;
  std::lock_guard lock(surface_->mutex);
  Refresh();
  return PixelSource{surface_, origin_, monochrome_};
}

int PixelCanvas::Caps(int which) const {
  const ScreenInfo screen = GetScreen();
  switch (which) {
    case TECHNOLOGY:
      return 1;  // a raster display
    case LOGPIXELSX:
    case LOGPIXELSY:
      return kScreenDotsPerInch;
    case HORZRES:
    case PHYSICALWIDTH:
      return screen.size.cx;
    case VERTRES:
    case PHYSICALHEIGHT:
      return screen.size.cy;
    case BITSPIXEL:
      return monochrome_ ? 1 : 32;
    case PLANES:
      return 1;
    case NUMCOLORS:
      return monochrome_ ? 2 : -1;
    case RASTERCAPS:
      return RC_BITBLT | RC_STRETCHBLT;
    default:
      return 0;
  }
}
