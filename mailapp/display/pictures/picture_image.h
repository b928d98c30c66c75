// One page of an attached picture, with the zoom and the rotation that the user gave it.
//
// Only the pages that were drawn last stay decoded, since a long fax has more than fit into memory.
#pragma once

#include <list>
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
  static constexpr std::size_t kMostDecoded = 32 << 20;  // pixels of all pages together: 128 MB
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
  void Keep(const outside::DecodedPicture& decoded) const;
  void Drop() const;

  Source source_;
  mutable HBITMAP bitmap_ = nullptr;                        // as it is rotated; null while the page isn't decoded
  mutable SIZE bitmap_size_{};                              // smaller than the page if that is huge
  mutable std::list<const PictureImage*>::iterator place_;  // among the decoded pages, while it is one of them
  SIZE pixels_;                                             // before any rotation, like the next two
  SIZE resolution_;                                         // 0: not given
  SIZE fax_screen_{};  // what the screen's resolution is taken for; 0 unless it is a fax
  int zoom_ = kActualSize, rotation_ = 0;
};

struct PicturePages {
  std::vector<std::shared_ptr<PictureImage>> pages;  // those that could be decoded
  int page_count = 0;
  std::size_t pixels = 0;  // that were decoded, or tried
};
// No pages when the data is no picture, or the user cancelled, or all pages together have more pixels than that.
constexpr std::size_t kAnyPixels = std::size_t(-1);
PicturePages CreatePicture(const std::shared_ptr<message::PartData>& data, message::ContentKind kind,
                           std::size_t most_pixels = kAnyPixels, core::Progress* progress = nullptr);

}  // namespace mailapp
