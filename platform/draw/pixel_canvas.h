// Draws into the pixels of a window or a bitmap, clipped by what its target gives.
#pragma once

#include "platform/draw/canvas.h"

class PixelCanvas : public Canvas {
 public:
  explicit PixelCanvas(std::shared_ptr<DrawTarget> target, bool monochrome = false);

  void SetClip(const std::optional<Region>& clip) override;
  RECT ClipBox() override;
  bool Touches(const RECT& area) override;
  void Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) override;
  void Line(POINT from, POINT to, const LOGPEN& pen) override;
  void FillPolygon(std::span<const POINT> points, const Ink& ink, const TextColors& colors) override;
  void Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
            const TextColors& colors) override;
  void Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) override;
  void Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
            std::optional<COLORREF> background) override;
  std::optional<COLORREF> Pixel(POINT at) override;
  std::optional<PixelSource> Source() override;
  bool Monochrome() const override { return monochrome_; }
  int Fineness() const override { return fineness_; }
  int Caps(int which) const override;

 private:
  // Calls paint(part) for each part of the area that may be drawn, in the surface's stored pixels, with the surface
  // locked.
  template <class Paint>
  void Draw(const RECT& area, Paint paint);
  // These are called with the surface locked, and count in its stored pixels.
  void Refresh();
  void FillPart(const RECT& r, BYTE table, const Ink& ink, const TextColors& colors);
  std::uint32_t* Row(int y) { return surface_->FineRow(y); }
  RECT Stored(const RECT& area) const { return ScaleRect(OffsetRect(area, origin_.x, origin_.y), fineness_); }
  void FillStored(const RECT& r, std::uint32_t pixel);
  std::uint32_t PixelOf(COLORREF color) const;
  void PatternRow(const Ink& ink, const TextColors& colors, int x, int y, std::uint32_t* out, int count) const;

  std::shared_ptr<DrawTarget> target_;  // none: only for measuring
  std::shared_ptr<Surface> surface_;
  const bool monochrome_;
  const int fineness_;

  std::optional<Region> clip_;
  bool stale_ = true;
  std::uint64_t generation_ = 0;
  POINT origin_;
  Region visible_;  // within the clip, in the surface's pixels
  RECT bounds_;
};

// A bitmap as the target of a context.
class BitmapTarget : public DrawTarget {
 public:
  explicit BitmapTarget(std::shared_ptr<BitmapObject> bitmap) : bitmap_(std::move(bitmap)) {}
  std::shared_ptr<Surface> GetSurface() override { return bitmap_->surface; }
  Region Visible(POINT&) override { return Region({0, 0, bitmap_->surface->width, bitmap_->surface->height}); }
  void Drawn() override {}

 private:
  std::shared_ptr<BitmapObject> bitmap_;
};
