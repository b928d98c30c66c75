// A picture that is drawn many times: one of the glyphs, or an icon.
//
//   DrawImage image(1640);
//   image.DrawInRect(dc, kAlignCenter | kAlignMiddle, row);
#pragma once

#include <memory>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

struct Picture;

namespace uikit {

enum Alignment : BYTE {
  kAlignLeft = 0x01,
  kAlignRight = 0x02,
  kAlignCenter = 0x03,
  kAlignTop = 0x10,
  kAlignBottom = 0x20,
  kAlignMiddle = 0x30,
};

class DrawImage {
 public:
  DrawImage() = default;
  explicit DrawImage(unsigned glyph) { LoadById(glyph); }
  explicit DrawImage(Picture picture);

  bool LoadById(unsigned glyph);  // Returns false and keeps the picture if there is no such glyph.
  explicit operator bool() const { return picture_ != nullptr; }
  SIZE size() const;
  COLORREF BackColor() const;  // of the upper left corner; CLR_INVALID when nothing is drawn there

  void Draw(HDC dc, int x, int y, bool disabled = false) const;
  // The point is the corner, edge or middle that the alignment names.
  void DrawAligned(HDC dc, int x, int y, int alignment, bool disabled = false) const;
  RECT PlaceIn(const RECT& area, int alignment) const;
  RECT DrawInRect(HDC dc, const RECT& area, int alignment) const;  // where it was drawn
  // Repeats a part of the picture over `length`, drawing its opaque pixels in one colour. The last copy is clipped.
  void DrawRepeated(HDC dc, int x, int y, int length, const RECT& part, COLORREF color) const;

 private:
  std::shared_ptr<const Picture> picture_;
  std::shared_ptr<IconObject> icon_;
};

// Draws the glyph aligned in the area. Returns false if there is no glyph of that id.
bool DrawGlyphInRect(HDC dc, unsigned glyph, RECT* area, int alignment, COLORREF* back_color = nullptr);

}  // namespace uikit
