// Draws the ruler: a scale of inches above its base line, the characters' grid and the markers below it.
#pragma once

#include "mailapp/editor/view/ruler/ruler_drag.h"
#include "uikit/views/draw_context.h"

namespace mailapp {

class RulerPainter {
 public:
  static int Height();
  static int IndentTop() { return Height() / 2 + 7; }  // Where the lower one of the two left markers begins.

  // The ruler's zero lies at `origin`.
  RulerPainter(uikit::DrawContext& context, const RulerFormat& format, int origin)
      : context_(context), format_(format), origin_(origin) {}
  void Paint(const RulerDrag* drag);

 private:
  void Fill(const RECT& rect, int system_colour);
  void DrawScale(const RECT& clip);
  void DrawMarker(RulerMarker marker, bool is_ghost);

  uikit::DrawContext& context_;
  const RulerFormat& format_;
  const int origin_;
};

}  // namespace mailapp
