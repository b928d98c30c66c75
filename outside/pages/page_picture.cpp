/*
 * Turns the bytes of a picture into an icon with its size. The first bytes choose the decoder,
 * whatever the address says, except that a drawing is known by its address alone.
 */
#include "outside/pages/page_picture.h"

#include "outside/pictures/picture_decoder.h"
#include "platform/draw/icon.h"

namespace pages {

PagePicture::~PagePicture() = default;

std::unique_ptr<PagePicture> PagePicture::Read(std::string_view address, std::string bytes) {
  using outside::PictureFormat;
  constexpr size_t kMostPixels = 4'000'000;
  auto picture = std::make_unique<PagePicture>();
  if (address.starts_with("file:") && address.ends_with(".svg")) {
    picture->drawing_ = std::move(bytes);
    const Picture plain = RenderPicture(picture->drawing_);
    // A drawing that cannot be rendered gives no pixels and so counts as no picture.
    if (plain.argb.empty()) return nullptr;
    picture->size_ = {plain.width, plain.height};
    picture->icon_ = std::make_unique<IconObject>(picture->drawing_);
    return picture;
  }
  for (const auto& [mark, format] :
       {std::pair{"\x89PNG", PictureFormat::kPng}, {"\xFF\xD8", PictureFormat::kJpeg}, {"BM", PictureFormat::kBmp}}) {
    if (!bytes.starts_with(mark)) continue;
    outside::PictureReader reader(bytes, format);
    const std::optional<outside::PictureSize> size = reader.SizeOf(0);
    // The size is read before the pixels are decoded: 2000 by 2000 just pass, and a larger picture
    // ends up as null.
    const auto decoded = size && size->pixels() <= kMostPixels ? reader.Read(0, kMostPixels) : std::nullopt;
    if (!decoded) continue;
    picture->size_ = {decoded->width, decoded->height};
    picture->icon_ = std::make_unique<IconObject>(
        Picture{decoded->width, decoded->height, {decoded->pixels.begin(), decoded->pixels.end()}});
    return picture;
  }
  return nullptr;
}

}  // namespace pages
