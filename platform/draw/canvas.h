// Where the drawing of a device context ends up: pixels or a page. Places are the context's, moved by its viewport.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "platform/draw/gdi.h"
#include "platform/draw/objects.h"

// What fills an area: a colour, or a pattern that is laid side by side from an origin.
struct Ink {
  COLORREF color = 0;
  std::shared_ptr<BitmapObject> pattern;
  POINT origin;
};

// The colours between which black and white pictures, patterns and the gaps of text are drawn.
struct TextColors {
  COLORREF text = 0, background = 0xFFFFFF;
};

// Pixels that a blit reads.
struct PixelSource {
  std::shared_ptr<Surface> surface;
  POINT origin;  // of the context, in the surface
  bool monochrome = false;
  COLORREF background = 0xFFFFFF;  // becomes white on a black and white target
};

class Canvas {
 public:
  virtual ~Canvas() = default;

  virtual void SetClip(const std::optional<Region>& clip) = 0;
  virtual RECT ClipBox() = 0;
  virtual bool Touches(const RECT& area) = 0;

  // Fills by a truth table over pattern and target.
  virtual void Fill(const RECT& area, BYTE table, const Ink& ink, const TextColors& colors) = 0;
  virtual void Line(POINT from, POINT to, const LOGPEN& pen) = 0;  // The last pixel is left out.
  virtual void FillPolygon(std::span<const POINT> points, const Ink& ink, const TextColors& colors) = 0;
  virtual void Copy(const RECT& to, const PixelSource& source, const RECT& from, BYTE table, const Ink& ink,
                    const TextColors& colors) = 0;
  // A picture with transparent parts.
  virtual void Blend(const RECT& to, int width, int height, std::span<const std::uint32_t> argb) = 0;
  // at: the left end of the line's top. The background fills the whole line where it is given.
  virtual void Text(POINT at, std::string_view text, const GlyphTable& glyphs, COLORREF color,
                    std::optional<COLORREF> background) = 0;

  virtual std::optional<COLORREF> Pixel(POINT) { return std::nullopt; }
  virtual std::optional<PixelSource> Source() { return std::nullopt; }
  virtual bool Monochrome() const { return false; }
  virtual int Fineness() const { return 1; }
  virtual int Caps(int which) const = 0;
};
