#include "platform/draw/pixel_canvas.h"

#include <cmath>

#include "platform/draw/raster.h"
#include "platform/draw/screen.h"
#include "platform/draw/stretch.h"

PixelCanvas::PixelCanvas(std::shared_ptr<DrawTarget> target, bool monochrome)
    : target_(std::move(target)), surface_(target_ ? target_->GetSurface() : nullptr), monochrome_(monochrome) {}

void PixelCanvas::Refresh() {
  if (!stale_ && generation_ == surface_->generation) return;
  stale_ = false;
  generation_ = surface_->generation;
  origin_ = {};
  visible_ = target_->Visible(origin_);
  visible_.Intersect(RECT{0, 0, surface_->width, surface_->height});
  if (clip_) {
    Region clip = *clip_;
    clip.Offset(origin_.x, origin_.y);
    visible_.Intersect(clip);
  }
  bounds_ = visible_.Bounds();
}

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
      if (RECT r = IntersectRect(part, place); !IsRectEmpty(r)) paint(r);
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

// One row of a pattern as it lies between two places of the context.
void PixelCanvas::PatternRow(const Ink& ink, const TextColors& colors, int x, int y, std::uint32_t* out,
                             int count) const {
  const Surface& pattern = *ink.pattern->surface;
  auto within = [](int value, int size) { return (value % size + size) % size; };
  const std::uint32_t* row =
      pattern.pixels.data() + std::size_t(within(y - ink.origin.y, pattern.height)) * pattern.width;
  for (int i = 0, at = within(x - ink.origin.x, pattern.width); i < count;
       ++i, at = at + 1 == pattern.width ? 0 : at + 1)
    out[i] = row[at];
  if (ink.pattern->monochrome && !monochrome_)
    RecolorMonochrome({out, std::size_t(count)}, colors.text, colors.background);
}

void PixelCanvas::Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) {
  Draw(area, [&](const RECT& r) { FillPart(r, table, ink, colors); });
}

void PixelCanvas::FillPart(const RECT& r, BYTE table, const Ink& ink, const TextColors& colors) {
  const int count = Width(r);
  const std::uint32_t color = PixelOf(ink.color);
  if (table == 0xF0 && !ink.pattern) {
    for (int y = r.top; y < r.bottom; ++y) std::fill_n(Row(y) + r.left, count, color);
    return;
  }
  std::vector<std::uint32_t> pattern(count, color);
  for (int y = r.top; y < r.bottom; ++y) {
    if (ink.pattern) PatternRow(ink, colors, r.left - origin_.x, y - origin_.y, pattern.data(), count);
    CombineRow(table, Row(y) + r.left, pattern.data(), pattern.data(), count);
  }
}

void PixelCanvas::Line(POINT from, POINT to, const LOGPEN& pen) {
  if (pen.style == PS_NULL || from == to) return;
  const std::uint32_t color = PixelOf(pen.color);
  const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y), steps = std::max(dx, dy);
  const int before = (pen.width - 1) / 2, after = pen.width - before;
  const int dash = pen.style == PS_DASH ? 18 : pen.style == PS_DOT ? 3 : 0, gap = pen.style == PS_DASH ? 6 : 3;
  RECT area = InflateRect(
      RECT{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x) + 1, std::max(from.y, to.y) + 1},
      pen.width, pen.width);
  Draw(area, [&](const RECT& r) {
    auto stamp = [&](int x, int y, int width, int height) {
      RECT s = IntersectRect(r, {x, y, x + width, y + height});
      for (int row = s.top; row < s.bottom; ++row) std::fill_n(Row(row) + s.left, Width(s), color);
    };
    const POINT start{from.x + origin_.x, from.y + origin_.y};
    const int right = to.x < from.x ? -1 : 1, down = to.y < from.y ? -1 : 1;
    if (dy == 0 && !dash) return stamp(right > 0 ? start.x : start.x - dx + 1, start.y - before, dx, pen.width);
    if (dx == 0 && !dash) return stamp(start.x - before, down > 0 ? start.y : start.y - dy + 1, pen.width, dy);
    for (std::int64_t i = 0; i < steps; ++i) {
      if (dash && i % (dash + gap) >= dash) continue;
      int x = start.x + right * int((2 * i * dx + steps) / (2 * steps));
      int y = start.y + down * int((2 * i * dy + steps) / (2 * steps));
      stamp(x - before, y - before, before + after, before + after);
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
  area = IntersectRect(area, ClipBox());
  for (int y = area.top; y < area.bottom; ++y) {
    crossings.clear();
    for (std::size_t i = 0; i < points.size(); ++i) {
      POINT a = points[i], b = points[(i + 1) % points.size()];
      if ((a.y <= y) == (b.y <= y)) continue;
      crossings.push_back(a.x + (y + 0.5 - a.y) * (b.x - a.x) / (b.y - a.y));
    }
    std::ranges::sort(crossings);
    for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
      int left = int(std::ceil(crossings[i] - 0.5)), right = int(std::ceil(crossings[i + 1] - 0.5));
      if (right > left) runs.push_back({left, y, right, y + 1});
    }
  }
  Draw(area, [&](const RECT& r) {
    for (const RECT& run : runs)
      if (RECT part = IntersectRect(r, OffsetRect(run, origin_.x, origin_.y)); !IsRectEmpty(part))
        FillPart(part, 0xF0, ink, colors);
  });
}

void PixelCanvas::Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
                       const TextColors& colors) {
  if (!surface_ || IsRectEmpty(to) || IsRectEmpty(from)) return;
  const SIZE size{Width(to), Height(to)};
  const bool same_size = size.cx == Width(from) && size.cy == Height(from);
  const RECT all = OffsetRect(from, source.origin.x, source.origin.y);
  // Read before the target is locked: it may be the same surface.
  RECT area = IntersectRect(to, ClipBox());
  const PixelBlock block =
      ReadPixels(*source.surface, StretchedRows::Needed(OffsetRect(area, -to.left, -to.top), all, size));
  if (block.pixels.empty()) return;
  if (same_size)  // nothing is drawn where the source has no pixels
    area = IntersectRect(area, OffsetRect(block.place, to.left - all.left, to.top - all.top));

  StretchedRows rows(block, all, size, source.monochrome);
  std::vector<std::uint32_t> line(Width(area)), pattern(Width(area), PixelOf(ink.color));
  Draw(area, [&](const RECT& r) {
    const int left = r.left - origin_.x, count = Width(r);
    for (int y = r.top; y < r.bottom; ++y) {
      const int row = y - origin_.y;
      const std::uint32_t* pixels = rows.Row(left - to.left, row - to.top, count);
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
      if (ink.pattern) PatternRow(ink, colors, left, row, pattern.data(), count);
      CombineRow(table, Row(y) + r.left, pattern.data(), pixels, count);
    }
  });
}

void PixelCanvas::Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) {
  if (width <= 0 || height <= 0 || argb.size() < std::size_t(width) * height) return;
  Draw(to, [&](const RECT& r) {
    for (int y = r.top; y < r.bottom; ++y) {
      auto from = argb.subspan(std::size_t(y - origin_.y - to.top) * height / Height(to) * width, width);
      std::uint32_t* row = Row(y);
      for (int x = r.left; x < r.right; ++x) {
        std::uint32_t pixel = from[std::size_t(x - origin_.x - to.left) * width / Width(to)];
        row[x] = BlendPixel(row[x], pixel, (pixel >> 24) + (pixel >> 31));
        if (monochrome_) row[x] = BlackOrWhite(row[x]);
      }
    }
  });
}

void PixelCanvas::Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
                       std::optional<COLORREF> background) {
  const GlyphTable::Pictures& pictures = glyphs.GetPictures();
  const std::uint32_t ink = PixelOf(color);
  const RECT line{at.x, at.y, at.x + glyphs.Width(text), at.y + glyphs.metrics.tmHeight};
  Draw({line.left - pictures.before, line.top, line.right + pictures.after, line.bottom}, [&](const RECT& r) {
    if (background) {
      RECT filled = IntersectRect(r, OffsetRect(line, origin_.x, origin_.y));
      const std::uint32_t paper = PixelOf(*background);
      for (int y = filled.top; y < filled.bottom; ++y) std::fill_n(Row(y) + filled.left, Width(filled), paper);
    }
    int pen = at.x + origin_.x;
    for (unsigned char c : text) {
      const GlyphTable::Picture& picture = pictures.characters[c];
      const RECT box{pen + picture.left, at.y + origin_.y + picture.top, pen + picture.left + picture.width,
                     at.y + origin_.y + picture.top + picture.height};
      const std::uint32_t* coverage = pictures.coverage.data() + picture.first;
      pen += glyphs.widths[c];
      const RECT shown = IntersectRect(box, r);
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
          Row(y)[x] = BlendPixel(Row(y)[x], ink, monochrome_ ? part & 256 : part);
        }
    }
    auto rule = [&](int from_top) {
      RECT s =
          IntersectRect(r, OffsetRect({line.left, at.y + from_top, line.right, at.y + from_top + glyphs.line_width},
                                      origin_.x, origin_.y));
      for (int y = s.top; y < s.bottom; ++y) std::fill_n(Row(y) + s.left, Width(s), ink);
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
  return ColorFromPixel(Row(p.y)[p.x]);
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
      return screen.dots_per_inch;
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
