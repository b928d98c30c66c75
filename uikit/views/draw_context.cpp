/*
 * Converts document units to dots before calling GDI, and converts measured sizes back to document
 * units. A point is scaled by units_ and then has origin_ subtracted, so scrolling changes origin_
 * and leaves the callers' coordinates alone. window_ is set only when the context was fetched from
 * a window here, and it decides whether ReleaseDC has anything to give back.
 */
#include "uikit/views/draw_context.h"

#include <utility>
#include <vector>

namespace uikit {

DrawContext::DrawContext(HWND window, const DocUnits& units, POINT origin)
    : dc_(GetDC(window)), units_(units), origin_(origin), window_(window) {}

// window_ stays 0 here, so the destructor leaves the printer's context to whoever passed it in.
DrawContext::DrawContext(HDC printer, const Mapping& mapping)
    : dc_(printer), units_(mapping, {GetDeviceCaps(printer, LOGPIXELSX), GetDeviceCaps(printer, LOGPIXELSY)}) {}

// The source loses both handles, so its destructor releases nothing. printing_ isn't taken over
// but worked out again from dc_, which is why dc_ must be declared before it.
DrawContext::DrawContext(DrawContext&& other) noexcept
    : dc_(std::exchange(other.dc_, nullptr)),
      units_(other.units_),
      origin_(other.origin_),
      window_(std::exchange(other.window_, 0)) {}

// Both handles are cleared as they are used, so the destructor does nothing after an explicit
// call. A borrowed context has no window_ and keeps its dc_.
void DrawContext::ReleaseDC() {
  if (window_) ::ReleaseDC(std::exchange(window_, 0), std::exchange(dc_, nullptr));
}

bool DrawContext::IsPrintCancelled() const { return printing_ && !AfxAbortProc(); }

// ToWindow subtracts the origin, so it must shrink for drawing to move right or down: with origin
// 100 and an offset of 30 dots it becomes 70, and the point at 100 lands on 30 instead of 0.
void DrawContext::OffsetOrigin(SIZE by) {
  const SIZE dots = units_.ToDevice(by);
  origin_ = {origin_.x - dots.cx, origin_.y - dots.cy};
}

SIZE DrawContext::GetUnitsPerInch() const {
  return units_.ToDoc(SIZE{GetDeviceCaps(dc_, LOGPIXELSX), GetDeviceCaps(dc_, LOGPIXELSY)});
}

void DrawContext::DrawFrameRect(const RECT& rect) {
  const RECT r = ToWindow(rect);
  ::MoveTo(dc_, r.left, r.top);
  ::LineTo(dc_, r.right, r.top);
  ::LineTo(dc_, r.right, r.bottom);
  ::LineTo(dc_, r.left, r.bottom);
  ::LineTo(dc_, r.left, r.top);
}

void DrawContext::PatBlt(const RECT& rect, DWORD code) {
  const RECT r = ToWindow(rect);
  ::PatBlt(dc_, r.left, r.top, Width(r), Height(r), code);
}

bool DrawContext::FillPolygon(std::span<const POINT> points, HBRUSH brush) {
  if (points.size() < 3) return false;
  std::vector<POINT> dots;
  for (const POINT& point : points) dots.push_back(ToWindow(point));
  // The brush origin has to be set before the fill, which takes the pattern's position from it.
  AlignBrush(brush);
  ::FillPolygon(dc_, dots, brush);
  return true;
}

void DrawContext::TextOut(int x, int y, std::string_view text) {
  const POINT at = ToWindow(POINT{x, y});
  ::TextOut(dc_, at.x, at.y, text);
}

int DrawContext::DrawText(std::string_view text, const RECT& rect, unsigned format) {
  RECT r = ToWindow(rect);
  // DT_CALCRECT would make the call measure without drawing, so it is masked out.
  return units_.YToDoc(::DrawText(dc_, text, &r, format & ~DT_CALCRECT));
}

SIZE DrawContext::TabbedTextOut(int x, int y, std::string_view text, std::span<const int> stops, int tab_origin) {
  // For text of tabs alone the search gives npos, and npos + 1 wraps to 0, which leaves an empty
  // text and a zero size.
  text = text.substr(0, text.find_last_not_of('\t') + 1);
  if (text.empty()) return {};
  const POINT at = ToWindow(POINT{x, y});
  // The tab origin is a place and goes through ToWindow like the text's start; only its x is used.
  return units_.ToDoc(::TabbedTextOut(dc_, at.x, at.y, text, stops, ToWindow(POINT{tab_origin, 0}).x));
}

SIZE DrawContext::TabbedTextOutStops(int x, int y, std::string_view text, std::span<const int> stops, int tab_origin) {
  std::vector<int> dots;
  // Stops are distances, so they are scaled but not shifted by the origin.
  for (const int stop : stops) dots.push_back(ClampDot(units_.XToDevice(stop)));
  return TabbedTextOut(x, y, text, dots, tab_origin);
}

std::optional<TEXTMETRIC> DrawContext::GetTextMetrics() const {
  TEXTMETRIC metrics;
  if (!dc_ || !::GetTextMetrics(dc_, &metrics)) return {};
  if (units_.AreDots()) return metrics;
  // Heights and widths are converted separately because the two axes may have different scales.
  for (int* y : {&metrics.tmHeight, &metrics.tmAscent, &metrics.tmDescent, &metrics.tmInternalLeading,
                 &metrics.tmExternalLeading})
    *y = units_.YToDoc(*y);
  for (int* x : {&metrics.tmAveCharWidth, &metrics.tmMaxCharWidth, &metrics.tmOverhang}) *x = units_.XToDoc(*x);
  return metrics;
}

std::optional<RECT> DrawContext::GetClipBox() const {
  RECT box;
  if (!dc_ || !::GetClipBox(dc_, &box)) return {};
  return FromWindow(box);
}

HBRUSH DrawContext::SelectBrush(HBRUSH brush) {
  AlignBrush(brush);
  return ::SelectObject(dc_, brush);
}

// Starts the pattern where the scrolled document would have it: with origin_.y at 19, -19 % 8 is
// -3, and dot 16 of the document, a multiple of 8, lies 3 dots above the window's corner.
void DrawContext::AlignBrush(HBRUSH brush) {
  LOGBRUSH description;
  if (!printing_ && GetObject(brush, &description) && description.pattern)
    SetBrushOrg(dc_, -origin_.x % 8, -origin_.y % 8);
}

}  // namespace uikit
