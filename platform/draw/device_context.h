// A device context: the tools and colours in use, and the canvas they draw on.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "platform/draw/canvas.h"

class DeviceContext {
 public:
  struct State {  // what SaveDC keeps
    std::shared_ptr<PenObject> pen;
    std::shared_ptr<BrushObject> brush;
    std::shared_ptr<FontObject> font;
    TextColors colors;
    int background_mode = OPAQUE, text_align = TA_LEFT | TA_TOP;
    POINT position, brush_origin, viewport;
    std::optional<Region> clip;  // with the viewport's shift
  };

  explicit DeviceContext(std::unique_ptr<Canvas> drawn_on);

  POINT ToCanvas(POINT p) const { return {p.x + state.viewport.x, p.y + state.viewport.y}; }
  RECT ToCanvas(const RECT& r) const { return OffsetRect(r, state.viewport.x, state.viewport.y); }
  Ink InkOf(const BrushObject& brush) const;
  const GlyphTable& Glyphs() const;

  std::unique_ptr<Canvas> canvas;
  State state;
  std::vector<State> saved;
  std::shared_ptr<BitmapObject> bitmap;  // of a memory context
  bool memory = false;
};
