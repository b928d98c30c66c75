// A drawing context for one drawing of a view, on the screen or on paper. It changes pens, brushes and colours only
// where they differ, and makes paper black and white.
#pragma once

#include "uikit/views/draw_context.h"

namespace uikit {

class PaintContext : public DrawContext {
 public:
  explicit PaintContext(DrawContext context);
  virtual ~PaintContext();
  PaintContext(const PaintContext&) = delete;

  RECT bounds;           // what is to be drawn
  RECT row;              // the row that is being drawn
  bool preview = false;  // on a page of the preview
  bool inverse = false;  // paper is black

  // On paper text and lines are black, fills white.
  COLORREF TextColourFor(COLORREF color) const;
  COLORREF FillColourFor(COLORREF color) const;
  void SetTextColor(COLORREF color);
  void SetFillColor(COLORREF color) { SelectSolidBrush(FillColourFor(color)); }
  void SetLineColor(COLORREF color) { SelectSolidBrush(TextColourFor(color)); }
  bool SetPen(int style, int width, COLORREF color);

  void Fill(const RECT& rect) { PatBlt(rect, PATCOPY); }  // with the fill colour
  void FrameRect(const RECT& rect, int style, int width, COLORREF color);
  // On the screen, solid vertical and horizontal lines are exactly `width` wide, from `from` to the right or downwards.
  void DrawRule(POINT from, POINT to, int style, int width, COLORREF color);
  void DrawRuleTo(POINT to, int style, int width, COLORREF color);  // from where the last one ended

  void SetClipRect(const RECT& rect);
  void ExcludeRect(const RECT& rect);
  void ResetClip(bool all);  // Undoes ExcludeRect; with `all` it also removes the clip rectangle.

 private:
  void SelectSolidBrush(COLORREF color);
  void ApplyClip();

  HBRUSH brush_ = nullptr, brush_before_ = nullptr;
  HPEN pen_ = nullptr, pen_before_ = nullptr;
  COLORREF fill_color_ = CLR_INVALID, text_color_;
  RECT clip_;
  bool excluded_ = false;
};

}  // namespace uikit
