/*
 * Selects pens, brushes and text colours into a device context, and skips the call when the wanted
 * one is already there. Colours pass through TextColourFor or FillColourFor first, so the
 * comparison is made with what the device really gets. The first pen and brush found are
 * remembered and put back at the end. The clip rectangle is remembered too, so that excluded areas
 * can be undone without losing it.
 */
#include "uikit/views/paint_context.h"

#include <utility>

namespace uikit {

constexpr COLORREF kBlack = RGB(0, 0, 0), kWhite = RGB(255, 255, 255);

PaintContext::PaintContext(DrawContext context) : DrawContext(std::move(context)), text_color_(GetTextColor(dc())) {
  SetBkMode(dc(), TRANSPARENT);
}

PaintContext::~PaintContext() {
  // GDI doesn't delete an object that is still selected, so the old ones go back first.
  if (pen_before_) ::SelectObject(dc(), pen_before_);
  if (brush_before_) ::SelectObject(dc(), brush_before_);
  ResetClip(true);
  if (pen_) DeleteObject(pen_);
  if (brush_) DeleteObject(brush_);
}

COLORREF PaintContext::TextColourFor(COLORREF color) const { return !IsPrinting() ? color : inverse ? kWhite : kBlack; }

COLORREF PaintContext::FillColourFor(COLORREF color) const { return !IsPrinting() ? color : inverse ? kBlack : kWhite; }

void PaintContext::SetTextColor(COLORREF color) {
  color = TextColourFor(color);
  if (color != std::exchange(text_color_, color)) ::SetTextColor(dc(), color);
}

void PaintContext::SelectSolidBrush(COLORREF color) {
  if (color == std::exchange(fill_color_, color)) return;
  const HBRUSH brush = CreateSolidBrush(color), before = SelectBrush(brush);
  // Only the first brush replaced is foreign; later ones are this object's own and are deleted.
  if (!brush_before_) brush_before_ = before;
  if (brush_) DeleteObject(brush_);
  brush_ = brush;
}

bool PaintContext::SetPen(int style, int width, COLORREF color) {
  color = TextColourFor(color);
  LOGPEN now;
  if (pen_ && GetObject(pen_, &now) && now.style == style && now.width == width && now.color == color) return true;
  const HPEN pen = CreatePen(style, width, color);
  // The pen selected before stays in use.
  if (!pen) return false;
  const HPEN before = ::SelectObject(dc(), pen);
  if (!pen_before_) pen_before_ = before;
  if (pen_) DeleteObject(pen_);
  pen_ = pen;
  return true;
}

void PaintContext::FrameRect(const RECT& rect, int style, int width, COLORREF color) {
  SetPen(style, width, color);
  DrawFrameRect(rect);
}

void PaintContext::DrawRule(POINT from, POINT to, int style, int width, COLORREF color) {
  const bool upright = from.x == to.x;
  if (IsPrinting() || style != PS_SOLID || (!upright && from.y != to.y)) {
    MoveTo(from);
    DrawRuleTo(to, style, width, color);
    return;
  }
  // This changes the fill colour as well, so call SetFillColor again before the next Fill.
  SetLineColor(color);
  Fill(upright ? RECT{from.x, from.y, from.x + width, to.y} : RECT{from.x, from.y, to.x, from.y + width});
  // Leaves the current point where a drawn line would, for DrawRuleTo to go on from.
  MoveTo(to);
}

void PaintContext::DrawRuleTo(POINT to, int style, int width, COLORREF color) {
  SetPen(style, width, color);
  LineTo(to);
}

void PaintContext::SetClipRect(const RECT& rect) {
  // Intersecting can only shrink the clip region, so it is removed first unless the new rectangle
  // lies within the old one.
  if (IntersectRect(rect, clip_) != rect) SelectClipRgn(dc(), nullptr);
  clip_ = rect;
  ApplyClip();
}

void PaintContext::ApplyClip() {
  if (!IsRectEmpty(clip_)) IntersectClip(clip_);
}

void PaintContext::ExcludeRect(const RECT& rect) {
  ExcludeClip(rect);
  excluded_ = true;
}

void PaintContext::ResetClip(bool all) {
  if (!all && !excluded_) return;
  SelectClipRgn(dc(), nullptr);
  if (!all) ApplyClip();
  excluded_ = false;
}

}  // namespace uikit
