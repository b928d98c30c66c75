// What stands behind the handles of pens, brushes, fonts and bitmaps.
#pragma once

#include <memory>
#include <mutex>

#include "platform/draw/gdi.h"
#include "platform/draw/glyph_table.h"
#include "platform/draw/surface.h"

// An object lives until it is deleted and no context has it selected. Stock objects are never freed.
template <class T>
struct Owned : std::enable_shared_from_this<T> {
  std::shared_ptr<T> maker;  // the creator's reference, cleared by DeleteObject
  bool permanent = false;
};

struct PenObject : Owned<PenObject> {
  LOGPEN pen;
};

struct BitmapObject : Owned<BitmapObject> {
  std::shared_ptr<Surface> surface = std::make_shared<Surface>();
  bool monochrome = false;  // its pixels are black or white
};

struct BrushObject : Owned<BrushObject> {
  LOGBRUSH brush;
  std::shared_ptr<BitmapObject> pattern;
  int system_color = -1;  // follows that colour of the desktop

  COLORREF Color() const { return system_color < 0 ? brush.color : GetSysColor(system_color); }
};

struct FontObject : Owned<FontObject> {
  LOGFONT font;
  const GlyphTable& Glyphs() {
    std::call_once(looked_up_, [this] { glyphs_ = &GlyphTable::For(font); });
    return *glyphs_;
  }

 private:
  std::once_flag looked_up_;
  const GlyphTable* glyphs_ = nullptr;
};

template <class T>
T* MakeObject(bool permanent = false) {
  auto object = std::make_shared<T>();
  object->maker = object;
  object->permanent = permanent;
  return object.get();
}
