// A picture of a page.
#pragma once

#include <memory>
#include <string>

#include "platform/draw/gdi.h"

namespace pages {

class PagePicture {
 public:
  // PNG, JPEG and BMP from anywhere, and SVG from "file:" addresses only, since a drawing can name other files.
  // Null for anything else.
  static std::unique_ptr<PagePicture> Read(std::string_view address, std::string bytes);

  ~PagePicture();

  SIZE size() const { return size_; }
  IconObject* icon() const { return icon_.get(); }

 private:
  std::string drawing_;
  SIZE size_;
  std::unique_ptr<IconObject> icon_;
};

}  // namespace pages
