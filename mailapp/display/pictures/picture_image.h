// One page of an attached picture, decoded, with the zoom and the rotation that the user gave it.
#pragma once

#include <memory>
#include <vector>

#include "core/base/prompts.h"
#include "message/body/content_sniffer.h"
#include "outside/pictures/picture_decoder.h"
#include "platform/draw/gdi.h"

namespace mailapp {

// GIF is none of them.
bool IsPictureKind(message::ContentKind kind);

class PictureImage {
 public:
  static constexpr std::size_t kMostPixels = 32 << 20;  // of all pages together: 128 MB
  static constexpr int kActualSize = 100, kSmallestZoom = 1, kLargestZoom = 3200;

  struct Source {
    std::shared_ptr<message::PartData> data;
    outside::PictureFormat format;
    int page = 0;
  };
  PictureImage(Source source, const outside::DecodedPicture& decoded);
  ~PictureImage();
  PictureImage(const PictureImage&) = delete;
  PictureImage& operator=(const PictureImage&) = delete;

  std::size_t pixel_count() const { return std::size_t(pixels_.cx) * std::size_t(pixels_.cy); }
  bool IsFax() const { return fax_screen_.cx != 0; }
  SIZE DisplaySize() const;
  // In the printer's dots, and no larger than the page.
  SIZE PrintSize(SIZE dots_per_inch, SIZE page) const;
  void Draw(HDC dc, POINT corner, SIZE size) const;

  void ZoomBy(int percent);
  void ZoomToWidth(int width);
  void RotateBy(int degrees);  // counter-clockwise, in steps of 90
  bool IsTransformed() const { return zoom_ != kActualSize || rotation_ != 0; }
  void ResetTransform();

 private:
  void SetZoom(std::int64_t zoom);
  SIZE Turned(SIZE size) const;
  SIZE Scaled(SIZE to, SIZE from) const;

  Source source_;
  HBITMAP bitmap_;     // as it is rotated
  SIZE pixels_;        // before any rotation, like the next two
  SIZE resolution_;    // 0: not given
  SIZE fax_screen_{};  // what the screen's resolution is taken for; 0 unless it is a fax
  int zoom_ = kActualSize, rotation_ = 0;
};

struct PicturePages {
  std::vector<std::shared_ptr<PictureImage>> pages;  // those that could be decoded within the limit
  int page_count = 0;
};
// No pages when the data is no picture, or the user cancelled.
PicturePages CreatePicture(const std::shared_ptr<message::PartData>& data, message::ContentKind kind,
                           std::size_t most_pixels = PictureImage::kMostPixels, core::Progress* progress = nullptr);

}  // namespace mailapp
