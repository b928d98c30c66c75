// Copies between contexts. The code's third byte is the truth table.
#include "platform/draw/device_context.h"

void PatBlt(HDC dc, int x, int y, int width, int height, DWORD code) {
  RECT r{x, y, x + width, y + height};
  if (!IsRectEmpty(r))
    dc->canvas->Fill(dc->ToCanvas(r), BYTE(code >> 16), dc->InkOf(*dc->state.brush), dc->state.colors);
}

void BitBlt(HDC dc, int x, int y, int width, int height, HDC from, int from_x, int from_y, DWORD code) {
  StretchBlt(dc, x, y, width, height, from, from_x, from_y, width, height, code);
}

void StretchBlt(HDC dc, int x, int y, int width, int height, HDC from, int from_x, int from_y, int from_width,
                int from_height, DWORD code) {
  if (!from) return PatBlt(dc, x, y, width, height, code);
  auto source = from->canvas->Source();
  if (!source) return;
  source->background = from->state.colors.background;
  dc->canvas->Copy(dc->ToCanvas(RECT{x, y, x + width, y + height}), *source,
                   from->ToCanvas(RECT{from_x, from_y, from_x + from_width, from_y + from_height}), BYTE(code >> 16),
                   dc->InkOf(*dc->state.brush), dc->state.colors);
}
