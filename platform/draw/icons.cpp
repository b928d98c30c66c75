// Icons and bitmaps from the program's pictures.
#include <map>
#include <utility>

#include "platform/base/resources.h"
#include "platform/draw/device_context.h"
#include "platform/draw/icon.h"
#include "platform/draw/picture.h"

// The lock covers drawing as well, so two threads don't fill the same entry. Map entries don't
// move, so the returned picture stays in place while other sizes are added.
const Picture& IconObject::At(SIZE size) {
  std::lock_guard lock(mutex_);
  Picture& picture = sizes_[{size.cx, size.cy}];
  if (picture.argb.empty()) picture = file_.empty() ? Scale(size) : RenderPicture(file_, size);
  return picture;
}

Picture IconObject::Scale(SIZE size) const {
  Picture scaled{size.cx, size.cy, {}};
  // Takes the nearest source pixel by whole-number division: from 32 to 16 wide, column 5 reads
  // column 10. The source row must be divided out before it is multiplied by the row length.
  for (int y = 0; y < size.cy; ++y)
    for (int x = 0; x < size.cx; ++x)
      scaled.argb.push_back(
          own_.argb[std::size_t(y) * own_.height / size.cy * own_.width + std::size_t(x) * own_.width / size.cx]);
  return scaled;
}

HICON LoadIcon(unsigned number) {
  // Kept: the same icon is asked for again and again.
  static std::mutex mutex;
  static auto& icons = *new std::map<unsigned, IconObject*>;
  std::lock_guard lock(mutex);
  auto found = icons.find(number);
  if (found != icons.end()) return found->second;
  std::string_view file = LoadPicture(number);
  // An unknown number is not stored, so it is looked up again the next time.
  if (file.empty()) return nullptr;
  return icons[number] = new IconObject(file);
}

HICON CreateIconFromPixels(int width, int height, std::span<const std::uint32_t> argb) {
  if (width <= 0 || height <= 0 || argb.size() < std::size_t(width) * height) return nullptr;
  return new IconObject(Picture{width, height, {argb.begin(), argb.end()}});
}

// Icons from the program stay in LoadIcon's map and are shared by its callers; only those made
// from pixels are freed.
void DestroyIcon(HICON icon) {
  if (icon && !icon->FromProgram()) delete icon;
}

void DrawIcon(HDC dc, int x, int y, HICON icon, int width, int height) {
  if (!icon || width <= 0 || height <= 0) return;
  const int fineness = dc->canvas->Fineness();
  const Picture& picture = icon->At({width * fineness, height * fineness});
  dc->canvas->Blend(dc->ToCanvas(RECT{x, y, x + width, y + height}), picture.width, picture.height, picture.argb);
}

HBITMAP LoadBitmap(unsigned number) {
  const Picture picture = RenderFinePicture(LoadPicture(number));
  if (picture.argb.empty()) return nullptr;
  const HBITMAP bitmap = CreateBitmapFromPixels(picture.width, picture.height, picture.argb);
  Surface& surface = *bitmap->surface;
  // The bitmap was made with one unit per pixel. A picture 64 pixels wide with fineness 2 becomes
  // 32 units wide, and the pixels themselves stay untouched.
  surface.fineness = picture.fineness;
  surface.width /= picture.fineness;
  surface.height /= picture.fineness;
  return bitmap;
}
