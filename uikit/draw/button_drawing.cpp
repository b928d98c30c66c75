#include "uikit/draw/button_drawing.h"

#include <string>
#include <vector>

#include "core/base/text.h"

namespace uikit {
namespace {

// The lines that lead from the lower left corner to the upper right one, over the given corner.
void DrawAngle(HDC dc, const RECT& r, int color, bool lower) {
  const COLORREF value = GetSysColor(color);
  const int x = lower ? r.right : r.left, y = lower ? r.bottom : r.top;
  FillSolidRect(dc, {r.left, y, r.right + (lower ? 1 : 0), y + 1}, value);
  FillSolidRect(dc, {x, r.top, x + 1, r.bottom}, value);
}

std::vector<std::string> CaptionLines(std::string_view caption) {
  if (const size_t last = caption.find_last_not_of("\r\n"); last == caption.npos)
    return {};
  else
    caption = caption.substr(0, last + 1);
  size_t end = caption.find('\n');
  if (end == caption.npos) end = caption.find('\r');
  if (end == caption.npos) return {std::string(caption)};
  const size_t first_end = end && caption[end - 1] == '\r' ? end - 1 : end;
  return {std::string(caption.substr(0, first_end)), std::string(caption.substr(end + 1))};
}

}  // namespace

void FillButtonFace(HDC dc, const RECT& area) { FillRect(dc, area, GetSysColorBrush(COLOR_BTNFACE)); }

void DrawButtonFrame(HDC dc, const RECT& area, UINT state, bool thick) {
  FillButtonFace(dc, area);
  RECT edge{area.left, area.top, area.right - 1, area.bottom - 1};
  if (state & (ODS_SELECTED | ODS_FOCUS)) {
    FrameRect(dc, area, GetSysColorBrush(COLOR_WINDOWFRAME));
    edge = InflateRect(edge, -1, -1);
  }
  if (state & ODS_SELECTED) {
    FrameRect(dc, {edge.left, edge.top, edge.right + 1, edge.bottom + 1}, GetSysColorBrush(COLOR_BTNSHADOW));
    return;
  }
  DrawAngle(dc, edge, COLOR_3DDKSHADOW, true);
  DrawAngle(dc, edge, COLOR_BTNHIGHLIGHT, false);
  edge = InflateRect(edge, -1, -1);
  DrawAngle(dc, edge, COLOR_BTNSHADOW, true);
  DrawAngle(dc, edge, COLOR_3DLIGHT, false);
  if (thick) DrawAngle(dc, InflateRect(edge, -1, -1), COLOR_BTNSHADOW, true);
}

void DrawButtonCaption(HDC dc, const RECT& area, UINT state, std::string_view caption, const RECT& content) {
  const int saved = SaveDC(dc);
  if (!IsRectEmpty(content)) IntersectClipRect(dc, Width(area) > 6 ? InflateRect(area, -3, 0) : area);
  SetBkMode(dc, TRANSPARENT);

  const int pressed = state & ODS_SELECTED ? 1 : 0;
  const std::vector<std::string> lines = CaptionLines(caption);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  int y = area.top + (Height(area) - int(lines.size()) * metrics.tmHeight) / 2 + pressed;
  for (const std::string& line : lines) {
    const int width = GetTextExtent(dc, StripAmpersands(line)).cx;
    const int x = area.left + (Width(area) - width) / 2 + pressed;
    auto draw = [&](int offset, int color) {
      SetTextColor(dc, GetSysColor(color));
      RECT place{x + offset, y + offset, x + offset + width, y + offset + metrics.tmHeight};
      DrawText(dc, line, &place, DT_NOCLIP);
    };
    if (state & ODS_DISABLED) {
      draw(1, COLOR_BTNHIGHLIGHT);
      draw(0, GetSysColor(COLOR_GRAYTEXT) == GetSysColor(COLOR_BTNFACE) ? COLOR_BTNSHADOW : COLOR_GRAYTEXT);
    } else {
      draw(0, COLOR_BTNTEXT);
    }
    y += metrics.tmHeight;
  }
  RestoreDC(dc, saved);

  if (state & ODS_FOCUS) DrawFocusRect(dc, UnionRect(InflateRect(area, -4, -4), content));
}

void DrawOwnerButton(const DRAWITEMSTRUCT& item, bool thick) {
  DrawButtonFrame(item.hDC, item.rcItem, item.itemState, thick);
  DrawButtonCaption(item.hDC, item.rcItem, item.itemState, GetWindowText(item.hwndItem));
}

}  // namespace uikit
