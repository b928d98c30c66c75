#include "uikit/draw/draw_image.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "platform/base/resources.h"
#include "platform/draw/picture.h"
#include "uikit/draw/glyphs.h"
#include "uikit/draw/pictures.h"

namespace uikit {
namespace {

constexpr int kAcross = 0x0F, kUpright = 0xF0;  // the two halves of an alignment

Picture Cut(const Picture& from, const RECT& part) {
  Picture result{Width(part), Height(part), {}, from.fineness};
  for (int y = part.top; y < part.bottom; y++) {
    auto row = from.argb.begin() + std::ptrdiff_t(y) * from.width;
    result.argb.insert(result.argb.end(), row + part.left, row + part.right);
  }
  return result;
}

// What remains of a pixel when the picture is drawn in one colour: dark ones are ink, light ones are filling.
int Ink(std::uint32_t argb) {
  const int brightness = (int(argb >> 16 & 0xFF) * 3 + int(argb >> 8 & 0xFF) * 6 + int(argb & 0xFF)) / 10;
  return brightness < 0x80 ? int(argb >> 24) : 0;
}

void DrawInk(HDC dc, int x, int y, const Picture& picture, COLORREF color) {
  Picture ink = picture;
  const auto rgb = std::uint32_t(GetRValue(color) << 16 | GetGValue(color) << 8 | GetBValue(color));
  for (std::uint32_t& pixel : ink.argb) pixel = std::uint32_t(Ink(pixel)) << 24 | rgb;
  HICON icon = CreateIconFromPixels(ink.width, ink.height, ink.argb);
  DrawIcon(dc, x, y, icon, ink.width / ink.fineness, ink.height / ink.fineness);
  DestroyIcon(icon);
}

}  // namespace

DrawImage::DrawImage(Picture picture) {
  HICON icon = CreateIconFromPixels(picture.width, picture.height, picture.argb);
  if (!icon) return;
  icon_.reset(icon, DestroyIcon);
  picture_ = std::make_shared<const Picture>(std::move(picture));
}

bool DrawImage::LoadById(unsigned glyph) {
  static std::mutex mutex;
  static auto& images = *new std::map<unsigned, DrawImage>;
  const Glyph* found = FindGlyph(glyph);
  if (!found) return false;
  std::lock_guard lock(mutex);
  DrawImage& image = images[glyph];
  if (!image) {
    static const Picture& all = *new Picture(RenderFinePicture(LoadPicture(picture::kGlyphs)));
    const RECT place =
        ScaleRect({found->left, found->top, found->left + found->width, found->top + found->height}, all.fineness);
    if (place.right > all.width || place.bottom > all.height) return false;
    image = DrawImage(Cut(all, place));
  }
  *this = image;
  return true;
}

SIZE DrawImage::size() const {
  return picture_ ? SIZE{picture_->width / picture_->fineness, picture_->height / picture_->fineness} : SIZE{};
}

COLORREF DrawImage::BackColor() const {
  const std::uint32_t corner = picture_ ? picture_->argb.front() : 0;
  if (corner >> 24 < 0x80) return CLR_INVALID;
  return RGB(int(corner >> 16 & 0xFF), int(corner >> 8 & 0xFF), int(corner & 0xFF));
}

void DrawImage::Draw(HDC dc, int x, int y, bool disabled) const {
  if (!picture_) return;
  if (!disabled) return DrawIcon(dc, x, y, icon_.get(), size().cx, size().cy);
  DrawInk(dc, x + 1, y + 1, *picture_, GetSysColor(COLOR_BTNHIGHLIGHT));
  DrawInk(dc, x, y, *picture_, GetSysColor(COLOR_BTNSHADOW));
}

void DrawImage::DrawAligned(HDC dc, int x, int y, int alignment, bool disabled) const {
  const auto [width, height] = size();
  if ((alignment & kAcross) == kAlignRight) x -= width - 1;
  if ((alignment & kAcross) == kAlignCenter) x -= width / 2;
  if ((alignment & kUpright) == kAlignBottom) y -= height - 1;
  if ((alignment & kUpright) == kAlignMiddle) y -= height / 2;
  Draw(dc, x, y, disabled);
}

RECT DrawImage::PlaceIn(const RECT& area, int alignment) const {
  const auto [width, height] = size();
  int x = area.left, y = area.top;
  if ((alignment & kAcross) == kAlignRight) x = area.right - width;
  if ((alignment & kAcross) == kAlignCenter) x = (area.left + area.right - width) / 2;
  if ((alignment & kUpright) == kAlignBottom) y = area.bottom - height;
  if ((alignment & kUpright) == kAlignMiddle) y = (area.top + area.bottom - height) / 2;
  return {x, y, x + width, y + height};
}

RECT DrawImage::DrawInRect(HDC dc, const RECT& area, int alignment) const {
  const RECT place = PlaceIn(area, alignment);
  Draw(dc, place.left, place.top);
  return place;
}

void DrawImage::DrawRepeated(HDC dc, int x, int y, int length, const RECT& part, COLORREF color) const {
  if (!picture_ || length <= 0) return;
  const RECT source = ScaleRect(IntersectRect(part, {0, 0, size().cx, size().cy}), picture_->fineness);
  if (IsRectEmpty(source)) return;
  Picture strip{length * picture_->fineness, Height(source), {}, picture_->fineness};
  for (int row = source.top; row < source.bottom; row++)
    for (int i = 0; i < strip.width; i++)
      strip.argb.push_back(picture_->argb[size_t(row * picture_->width + source.left + i % Width(source))]);
  DrawInk(dc, x, y, strip, color);
}

bool DrawGlyphInRect(HDC dc, unsigned glyph, RECT* area, int alignment, COLORREF* back_color) {
  const DrawImage image(glyph);
  if (!image) return false;
  *area = image.DrawInRect(dc, *area, alignment);
  if (back_color) *back_color = image.BackColor();
  return true;
}

}  // namespace uikit
