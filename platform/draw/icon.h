// What stands behind an icon's handle: a picture file or pixels, with the sizes that were drawn.
#pragma once

#include <map>
#include <mutex>
#include <string_view>
#include <utility>

#include "platform/draw/picture.h"

struct IconObject {
 public:
  explicit IconObject(std::string_view file) : file_(file) {}
  explicit IconObject(Picture pixels) : own_(std::move(pixels)) {}

  const Picture& At(SIZE size);
  bool FromProgram() const { return !file_.empty(); }

 private:
  Picture Scale(SIZE size) const;

  std::string_view file_;
  Picture own_;
  std::mutex mutex_;
  std::map<std::pair<int, int>, Picture> sizes_;
};
