/*
 * Draws rounded areas, single lines of text and pictures. Windows' plain fills have no soft edges,
 * so corners come from discs written as SVG and turned into icons. KeptIcon holds these, and the
 * recoloured pictures, for the life of the process, so a repaint only looks them up.
 */
#include "outside/skin/drawing.h"

#include <charconv>
#include <cstdio>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>

#include "platform/base/resources.h"
#include "platform/draw/icon.h"

namespace skin {

namespace {

constexpr size_t kHexDigits = 6;

std::string Hex(COLORREF color) {
  char text[kHexDigits + 1];
  std::snprintf(text, sizeof text, "%02X%02X%02X", GetRValue(color), GetGValue(color), GetBValue(color));
  return text;
}

// The icon of a drawing that is made when it is first asked for.
template <class Key, class Make>
HICON KeptIcon(const Key& key, Make make) {
  // The icon is built from the drawing, so the drawing must stay declared first.
  struct Kept {
    std::string drawing;
    IconObject icon{drawing};
  };
  static std::mutex mutex;
  // Entries are never erased, so a returned handle stays valid after the lock is gone. Each
  // caller's lambda has its own type and thus its own map.
  static auto& icons = *new std::map<Key, std::unique_ptr<Kept>>;
  const std::lock_guard lock(mutex);
  std::unique_ptr<Kept>& kept = icons[key];
  if (!kept) kept.reset(new Kept{make()});
  return &kept->icon;
}

COLORREF Tinted(COLORREF color, Tint tint) {
  if (tint == Tint::kFaded) return color::Faded(color);
  if (color == color::kText || color == color::kAccent) return color::kField;
  return color == color::kField ? color::kAccent : color;
}

// The drawings name their colours as "#RRGGBB".
std::string Tinted(std::string drawing, Tint tint) {
  // A match is replaced by as many characters, so positions stay right. For kOnAccent "#E9E4F7"
  // becomes "#2A1A5C"; a short "#FFF" stops the parse early and is left alone.
  for (size_t at = 0; (at = drawing.find("\"#", at)) != std::string::npos && at + 2 + kHexDigits <= drawing.size();) {
    at += 2;
    unsigned rgb = 0;
    const char* end = drawing.data() + at + kHexDigits;
    if (std::from_chars(drawing.data() + at, end, rgb, 16).ptr != end) continue;
    drawing.replace(at, kHexDigits, Hex(Tinted(RGB(rgb >> 16, rgb >> 8 & 0xFF, rgb & 0xFF), tint)));
  }
  return drawing;
}

}  // namespace

void FillRounded(HDC dc, const RECT& area, COLORREF color, int radius) {
  // At most half the shorter side: an area of 10 by 6 with radius 4 gets 3, so two discs of 6
  // pixels, not four.
  radius = std::min({radius, Width(area) / 2, Height(area) / 2});
  if (radius <= 0) return FillSolidRect(dc, area, color);
  const HICON disc = KeptIcon(color, [=] {
    return R"(<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 2 2"><circle cx="1" cy="1" r="1" fill="#)" +
           Hex(color) + R"("/></svg>)";
  });
  const int across = 2 * radius;
  // Where two corners share a disc it is drawn once, or its soft edge would harden.
  for (const int x : std::set{area.left, area.right - across})
    for (const int y : std::set{area.top, area.bottom - across}) DrawIcon(dc, x, y, disc, across, across);
  // The two bands cross and cover all but the corners.
  FillSolidRect(dc, InflateRect(area, -radius, 0), color);
  FillSolidRect(dc, InflateRect(area, 0, -radius), color);
}

void FillFramed(HDC dc, const RECT& area, COLORREF inside, COLORREF edge, int edge_width, int radius) {
  FillRounded(dc, area, edge, radius);
  // The smaller radius keeps both curves concentric; at zero or below, FillRounded fills a plain
  // rectangle.
  if (inside != edge) FillRounded(dc, InflateRect(area, -edge_width, -edge_width), inside, radius - edge_width);
}

void DrawLine(HDC dc, RECT area, std::string_view text, Face face, COLORREF color, unsigned align) {
  SelectObject(dc, Font(face));
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, color);
  area.top += 1;  // A spare pixel goes above the line, which leaves capitals in the middle.
  DrawText(dc, text, &area, align | DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
}

void DrawPicture(HDC dc, const RECT& area, unsigned picture, Tint tint) {
  HICON icon = LoadIcon(picture);
  if (icon && tint != Tint::kPlain)
    icon = KeptIcon(std::pair{picture, tint}, [=] { return Tinted(std::string(LoadPicture(picture)), tint); });
  DrawIcon(dc, area.left, area.top, icon, Width(area), Height(area));
}

}  // namespace skin
