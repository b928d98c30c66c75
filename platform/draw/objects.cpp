/*
 * Makes pens, brushes, fonts and bitmaps and hands them out as plain pointers. Each object starts
 * with a shared reference to itself, which DeleteObject drops; a reference held elsewhere, as by a
 * context, keeps it alive after that. Stock objects are built together at the first request for
 * their kind and marked permanent, so deleting them does nothing.
 */
#include "platform/draw/objects.h"

#include <utility>

#include "platform/draw/device_context.h"
#include "platform/draw/raster.h"
#include "platform/draw/screen.h"

namespace {

template <class T>
void Delete(T* object) {
  // The reference is moved out before it is released, because releasing it may destroy the object
  // that holds the member. Deleting again while a context still holds the object finds null and
  // changes nothing.
  if (object && !object->permanent) std::exchange(object->maker, nullptr).reset();
}

HBITMAP MakeBitmap(int width, int height, bool monochrome, int fineness) {
  auto* bitmap = MakeObject<BitmapObject>();
  bitmap->monochrome = monochrome;
  bitmap->surface->fineness = fineness;
  // A size of zero or less becomes 1, so there is at least one pixel. New bitmaps start black.
  bitmap->surface->Resize(std::max(width, 1), std::max(height, 1), kBlackPixel);
  return bitmap;
}

PenObject* KeptPen(int style, COLORREF color) {
  auto* pen = MakeObject<PenObject>(true);
  pen->pen = {style, 1, color};
  return pen;
}

BrushObject* KeptBrush(bool hollow, COLORREF color) {
  auto* brush = MakeObject<BrushObject>(true);
  brush->brush = {hollow, color};
  return brush;
}

FontObject* KeptFont(const char* face, int points) {
  auto* font = MakeObject<FontObject>(true);
  font->font = {.lfHeight = -PixelsOfPoints(points, kScreenDotsPerInch), .lfFaceName = face};
  return font;
}

}  // namespace

HPEN CreatePen(int style, int width, COLORREF color) {
  auto* pen = MakeObject<PenObject>();
  pen->pen = {style, std::max(width, 1), color};
  return pen;
}

HBRUSH CreateSolidBrush(COLORREF color) {
  auto* brush = MakeObject<BrushObject>();
  brush->brush.color = color;
  return brush;
}

HFONT CreateFontIndirect(const LOGFONT& font) {
  auto* made = MakeObject<FontObject>();
  made->font = font;
  return made;
}

HBITMAP CreateCompatibleBitmap(HDC dc, int width, int height) {
  // A null context gives a colour bitmap. Colour bitmaps take the screen's fineness, monochrome
  // ones stay at 1.
  return dc && dc->canvas->Monochrome() ? CreateMonochromeBitmap(width, height)
                                        : MakeBitmap(width, height, false, GetScreen().fineness);
}

HBITMAP CreateMonochromeBitmap(int width, int height) { return MakeBitmap(width, height, true, 1); }

HBITMAP CreateBitmapFromPixels(int width, int height, std::span<const std::uint32_t> argb) {
  HBITMAP bitmap = MakeBitmap(width, height, false, 1);
  auto& pixels = bitmap->surface->pixels;
  // Copies no more than both sides hold: missing pixels stay black, surplus ones are ignored. The
  // alpha byte is set to full, so transparency in the input is lost.
  std::transform(argb.begin(), argb.begin() + std::min(argb.size(), pixels.size()), pixels.begin(),
                 [](std::uint32_t pixel) { return pixel | 0xFF000000; });
  return bitmap;
}

void DeleteObject(HPEN pen) { Delete(pen); }
void DeleteObject(HBRUSH brush) { Delete(brush); }
void DeleteObject(HFONT font) { Delete(font); }
void DeleteObject(HBITMAP bitmap) { Delete(bitmap); }

HPEN GetStockObject(StockPen which) {
  // The order must match the StockPen values, which serve as the index without a check.
  static PenObject* const pens[] = {KeptPen(PS_SOLID, RGB(0, 0, 0)), KeptPen(PS_SOLID, RGB(255, 255, 255)),
                                    KeptPen(PS_NULL, 0)};
  return pens[which];
}

HBRUSH GetStockObject(StockBrush which) {
  // Same order as StockBrush. The last one is hollow, which FillRect and FillPolygon take as
  // nothing to draw.
  static BrushObject* const brushes[] = {KeptBrush(false, RGB(0, 0, 0)), KeptBrush(false, RGB(255, 255, 255)),
                                         KeptBrush(false, RGB(128, 128, 128)), KeptBrush(true, 0)};
  return brushes[which];
}

HFONT GetStockObject(StockFont which) {
  // Same order as StockFont.
  static FontObject* const fonts[] = {KeptFont("System", 10), KeptFont("Courier New", 10),
                                      KeptFont("MS Sans Serif", 8)};
  return fonts[which];
}

bool GetObject(HPEN pen, LOGPEN* out) {
  if (pen) *out = pen->pen;
  return pen;
}

bool GetObject(HBRUSH brush, LOGBRUSH* out) {
  // Color() is asked instead of copying the field, so a brush that follows the desktop reports the
  // present colour.
  if (brush) *out = {brush->brush.hollow, brush->Color(), brush->brush.pattern};
  return brush;
}

bool GetObject(HFONT font, LOGFONT* out) {
  if (font) *out = font->font;
  return font;
}

bool GetObject(HBITMAP bitmap, BITMAP* out) {
  // The size is in units, not fine pixels: a picture of 64 pixels with fineness 2 reports 32.
  if (bitmap) *out = {bitmap->surface->width, bitmap->surface->height, bitmap->monochrome ? 1 : 32};
  return bitmap;
}
