#include "platform/draw/device_context.h"

#include <mutex>
#include <utility>

#include "platform/draw/pixel_canvas.h"
#include "platform/draw/screen.h"

namespace {
std::mutex g_screen_mutex;
ScreenInfo g_screen;
}  // namespace

ScreenInfo GetScreen() {
  std::lock_guard lock(g_screen_mutex);
  return g_screen;
}

void SetScreen(const ScreenInfo& screen) {
  std::lock_guard lock(g_screen_mutex);
  g_screen = screen;
}

DeviceContext::DeviceContext(std::unique_ptr<Canvas> drawn_on) : canvas(std::move(drawn_on)) {
  state.pen = GetStockObject(BLACK_PEN)->shared_from_this();
  state.brush = GetStockObject(WHITE_BRUSH)->shared_from_this();
  state.font = GetStockObject(SYSTEM_FONT)->shared_from_this();
}

Ink DeviceContext::InkOf(const BrushObject& brush) const {
  return {brush.Color(), brush.pattern, ToCanvas(state.brush_origin)};
}

const GlyphTable& DeviceContext::Glyphs() const {
  if (state.font->font.lfHeight) return state.font->Glyphs();
  LOGFONT font = state.font->font;
  font.lfHeight = -PixelsOfPoints(10, canvas->Caps(LOGPIXELSY));
  return GlyphTable::For(font);
}

HDC CreateDC(std::shared_ptr<DrawTarget> target) {
  return new DeviceContext(std::make_unique<PixelCanvas>(std::move(target)));
}

HDC CreateCompatibleDC(HDC) {
  auto* dc = new DeviceContext(std::make_unique<PixelCanvas>(nullptr));
  dc->memory = true;
  return dc;
}

void DeleteDC(HDC dc) { delete dc; }

int SaveDC(HDC dc) {
  dc->saved.push_back(dc->state);
  return int(dc->saved.size());
}

bool RestoreDC(HDC dc, int saved) {
  int index = saved < 0 ? int(dc->saved.size()) + saved : saved - 1;
  if (index < 0 || index >= int(dc->saved.size())) return false;
  dc->state = std::move(dc->saved[index]);
  dc->saved.resize(index);
  dc->canvas->SetClip(dc->state.clip);
  return true;
}

int GetDeviceCaps(HDC dc, int which) { return dc->canvas->Caps(which); }

namespace {
template <class T>
T* Exchange(std::shared_ptr<T>& selected, T* next) {
  T* previous = selected.get();
  if (next && next != previous) selected = next->shared_from_this();
  return previous;
}
}  // namespace

HPEN SelectObject(HDC dc, HPEN pen) { return Exchange(dc->state.pen, pen); }
HBRUSH SelectObject(HDC dc, HBRUSH brush) { return Exchange(dc->state.brush, brush); }
HFONT SelectObject(HDC dc, HFONT font) { return Exchange(dc->state.font, font); }

HBITMAP SelectObject(HDC dc, HBITMAP bitmap) {
  if (!dc->memory) return nullptr;
  HBITMAP previous = dc->bitmap.get();
  dc->bitmap = bitmap ? bitmap->shared_from_this() : nullptr;
  dc->canvas = std::make_unique<PixelCanvas>(bitmap ? std::make_shared<BitmapTarget>(dc->bitmap) : nullptr,
                                             bitmap && bitmap->monochrome);
  dc->canvas->SetClip(dc->state.clip);
  return previous;
}

HFONT GetCurrentFont(HDC dc) { return dc->state.font.get(); }

COLORREF SetTextColor(HDC dc, COLORREF color) { return std::exchange(dc->state.colors.text, color); }
COLORREF GetTextColor(HDC dc) { return dc->state.colors.text; }
COLORREF SetBkColor(HDC dc, COLORREF color) { return std::exchange(dc->state.colors.background, color); }
int SetBkMode(HDC dc, int mode) { return std::exchange(dc->state.background_mode, mode); }
int SetTextAlign(HDC dc, int align) { return std::exchange(dc->state.text_align, align); }
POINT SetBrushOrg(HDC dc, int x, int y) { return std::exchange(dc->state.brush_origin, {x, y}); }
POINT SetViewportOrg(HDC dc, int x, int y) { return std::exchange(dc->state.viewport, {x, y}); }

void IntersectClipRect(HDC dc, const RECT& r) {
  auto& clip = dc->state.clip;
  if (clip)
    clip->Intersect(dc->ToCanvas(r));
  else
    clip = Region(dc->ToCanvas(r));
  dc->canvas->SetClip(clip);
}

void ExcludeClipRect(HDC dc, const RECT& r) {
  auto& clip = dc->state.clip;
  if (!clip) clip = Region({-kFar, -kFar, kFar, kFar});
  clip->Subtract(dc->ToCanvas(r));
  dc->canvas->SetClip(clip);
}

void SelectClipRgn(HDC dc, const Region* region) {
  auto& clip = dc->state.clip;
  clip.reset();
  if (region) {
    clip = *region;
    clip->Offset(dc->state.viewport.x, dc->state.viewport.y);
  }
  dc->canvas->SetClip(clip);
}

bool GetClipBox(HDC dc, RECT* out) {
  RECT box = dc->canvas->ClipBox();
  *out = IsRectEmpty(box) ? RECT{} : OffsetRect(box, -dc->state.viewport.x, -dc->state.viewport.y);
  return !IsRectEmpty(box);
}

bool RectVisible(HDC dc, const RECT& r) { return dc->canvas->Touches(dc->ToCanvas(r)); }
