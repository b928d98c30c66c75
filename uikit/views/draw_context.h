// Drawing in the units of a document, wherever it is scrolled to.
//
//   DrawContext context = view.GetDrawContext();
//   context.TextOut(0, row * height, "Subject");
//
// A view's context must not outlive a scroll: use it for one drawing within one message.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "platform/frame/print_info.h"
#include "uikit/views/doc_units.h"

namespace uikit {

class DrawContext {
 public:
  // `origin` is the point of the document, in dots, that lies in the window's corner.
  DrawContext(HDC dc, const DocUnits& units, POINT origin = {}) : dc_(dc), units_(units), origin_(origin) {}
  // Uses the window's own device context and releases it in the destructor.
  DrawContext(HWND window, const DocUnits& units, POINT origin);
  // For a page; the mapping counts on the printer's dots.
  DrawContext(HDC printer, const Mapping& mapping);
  DrawContext(DrawContext&& other) noexcept;
  DrawContext& operator=(DrawContext&&) = delete;
  ~DrawContext() { ReleaseDC(); }

  HDC dc() const { return dc_; }
  const DocUnits& units() const { return units_; }
  bool IsPrinting() const { return printing_; }  // also a page in the preview
  bool IsPrintCancelled() const;
  void ReleaseDC();  // at once

  void SetOrigin(POINT point) { origin_ = units_.ToDevice(point); }
  void OffsetOrigin(SIZE by);  // what is drawn then moves by so much
  POINT origin() const { return origin_; }
  SIZE GetUnitsPerInch() const;

  // Between the document and the window.
  POINT ToWindow(POINT point) const { return ClampedOffset(units_.ToDevice(point), Negative(origin_)); }
  RECT ToWindow(const RECT& rect) const { return ClampedOffset(units_.ToDevice(rect), Negative(origin_)); }
  RECT FromWindow(const RECT& rect) const { return units_.ToDoc(OffsetRect(rect, origin_.x, origin_.y)); }

  void MoveTo(POINT point) { ::MoveTo(dc_, ToWindow(point).x, ToWindow(point).y); }
  void LineTo(POINT point) { ::LineTo(dc_, ToWindow(point).x, ToWindow(point).y); }
  void DrawFrameRect(const RECT& rect);  // with the pen
  COLORREF GetPixel(POINT point) const { return ::GetPixel(dc_, ToWindow(point).x, ToWindow(point).y); }
  void SetPixel(POINT point, COLORREF color) { ::SetPixel(dc_, ToWindow(point).x, ToWindow(point).y, color); }
  void PatBlt(const RECT& rect, DWORD code);
  bool FillPolygon(std::span<const POINT> points, HBRUSH brush);

  void TextOut(int x, int y, std::string_view text);
  int DrawText(std::string_view text, const RECT& rect, unsigned format);
  // Tabs at the end are left out. Returns the size; stops are in dots or, for the second, in the document's units.
  SIZE TabbedTextOut(int x, int y, std::string_view text, std::span<const int> stops, int tab_origin);
  SIZE TabbedTextOutStops(int x, int y, std::string_view text, std::span<const int> stops, int tab_origin);
  SIZE GetTextExtent(std::string_view text) const { return units_.ToDoc(::GetTextExtent(dc_, text)); }
  std::optional<TEXTMETRIC> GetTextMetrics() const;

  void IntersectClip(const RECT& rect) { IntersectClipRect(dc_, ToWindow(rect)); }
  void ExcludeClip(const RECT& rect) { ExcludeClipRect(dc_, ToWindow(rect)); }
  bool RectVisible(const RECT& rect) const { return ::RectVisible(dc_, ToWindow(rect)); }
  std::optional<RECT> GetClipBox() const;  // none: nothing can be drawn

  HFONT SelectObject(HFONT font) { return ::SelectObject(dc_, font); }
  HBRUSH SelectBrush(HBRUSH brush);  // its pattern stays with the document when it scrolls

 private:
  void AlignBrush(HBRUSH brush);

  HDC dc_;
  DocUnits units_;
  POINT origin_;
  HWND window_ = 0;  // the window to release the context to
  const bool printing_ = dc_ && ::IsPrinting(dc_);
};

}  // namespace uikit
