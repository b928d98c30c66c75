#include "uikit/views/column_set.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/base/resources.h"
#include "platform/window/window.h"
#include "uikit/draw/button_drawing.h"

namespace uikit {

ColumnSet::~ColumnSet() {
  if (font_) DeleteObject(font_);
}

int ColumnSet::CreateHeaderFont(int fallback) {
  HDC screen = GetDC(0);
  if (!screen) return fallback;
  if (!font_) {
    LOGFONT font;
    font.lfFaceName = "MS Sans Serif";
    font.lfHeight = -(10 * GetDeviceCaps(screen, LOGPIXELSY) + 36) / 72;
    font_ = CreateFontIndirect(font);
  }
  TEXTMETRIC metrics;
  SelectObject(screen, font_ ? font_ : GetStockObject(SYSTEM_FONT));
  const int height = GetTextMetrics(screen, &metrics) ? metrics.tmHeight : fallback;
  ReleaseDC(0, screen);
  for (Column& column : columns_) column.saved = column.left;
  return height;
}

std::string ColumnSet::GetCaption(int i) const { return LoadString(GetCaptionId(i)); }

int ColumnSet::GetFullWidth() const { return Width(GetHeaderRect()); }

// ---- Places

RECT ColumnSet::GetColumnRect(int i) const {
  RECT rect = GetHeaderRect();
  if (i == count()) {
    rect.right = count() ? columns_[0].left : rect.right;
    return rect;
  }
  const int next = GetColumnLeft(i + 1);
  if (columns_[i].left == kHidden) {
    rect.left = rect.right;
    return rect;
  }
  rect.left = columns_[i].left;
  if (next != kHidden)
    rect.right = next;
  else if (i == count() - 1 && options_.buttons)
    rect.right = std::max(rect.right, GetFullWidth());
  return rect;
}

int ColumnSet::HitColumn(POINT point) const {
  const RECT header = GetHeaderRect();
  if (point.y < header.top || point.y >= header.bottom || point.x <= 0) return count();
  for (int i = 0; i < count(); i++)
    if (columns_[i].left < point.x && (i == count() - 1 || point.x < columns_[i + 1].left)) return i;
  return count();
}

// Edges that were pushed against the right end lie on one spot: the first of them is taken, so that they can be pulled
// out one by one.
int ColumnSet::HitSeparator(POINT point) const {
  constexpr int kReach = 4;
  const int end = GetHeaderRect().right - kReach;
  int best = kReach, hit = count();
  for (int i = count() - 1; i > 0; i--) {
    int at = columns_[i].left;
    if (at == kHidden) continue;
    if (!options_.scrolls && at >= end) at = end, best = kReach;
    const int distance = std::abs(at - point.x);
    if (distance < best) hit = i, best = distance;
  }
  return hit;
}

// ---- The mouse

void ColumnSet::OnButtonDown(POINT point) {
  if (dragging_) return DragTo(point);
  const int edge = HitSeparator(point);
  if (edge < count()) {
    dragging_ = true;
    dragged_ = edge;
    for (Column& column : columns_) column.saved = column.left;
    HoldMouse(true);
  } else if (options_.buttons) {
    pressed_ = HitColumn(point);
    if (pressed_ == count()) return;
    shown_pressed_ = true;
    HoldMouse(true);
    InvalidateHeader(GetColumnRect(MapColumn(pressed_)));
  }
}

void ColumnSet::OnMouseMove(POINT point, bool button_down) {
  if (dragging_) {
    if (button_down)
      DragTo(point);
    else
      CancelDrag();
  } else if (pressed_ < count()) {
    const bool over = HitColumn(point) == pressed_;
    if (over != std::exchange(shown_pressed_, over)) InvalidateHeader(GetColumnRect(MapColumn(pressed_)));
  }
  ShowSizeCursor(dragging_ || (pressed_ == count() && HitSeparator(point) < count()));
}

void ColumnSet::OnButtonUp(POINT point) {
  if (dragging_) return EndDrag(point);
  if (pressed_ == count()) return;
  HoldMouse(false);
  const int column = std::exchange(pressed_, count());
  const bool was_shown = std::exchange(shown_pressed_, false);
  const bool clicked = HitColumn(point) == column;
  if (was_shown) InvalidateHeader(GetColumnRect(MapColumn(column)));
  if (clicked) OnColumnClick(column);
}

// ---- Dragging an edge

// Returns the x from which the header changes when this edge moves. The text in front of it moves, or is cut elsewhere.
int ColumnSet::RepaintStart(int edge) const {
  int before = edge - 1;
  while (before > 0 && columns_[before].left == kHidden) before--;
  return std::max(GetHeaderRect().left, columns_[before].left);
}

void ColumnSet::DragTo(POINT point) {
  const RECT header = GetHeaderRect();
  const int to = options_.scrolls ? std::max(point.x, options_.minimum)
                                  : std::max(std::min(point.x, header.right), header.left + options_.minimum);
  const int from = std::exchange(columns_[dragged_].left, to);
  if (to == from) return;
  int start = RepaintStart(dragged_);
  for (int i = dragged_ - 1; i > 0; i--) {  // columns in the way shrink to nothing
    if (columns_[i].left == kHidden || columns_[i].left <= to) continue;
    columns_[i].left = to;
    start = std::min(start, RepaintStart(i));
  }
  for (int i = dragged_ + 1; i < count(); i++)  // those behind keep their width
    if (columns_[i].left != kHidden) columns_[i].left += to - from;
  if (options_.buttons) start = std::max(start - 2, 0);
  InvalidateHeader({start, header.top, header.right, header.bottom});
  OnColumnMoved(from, to);
}

void ColumnSet::EndDrag(POINT point) {
  DragTo(point);
  const RECT line = GetDragLine(), changed = UnionRect(ChangedRange(GetViewRect()), line);
  for (Column& column : columns_) column.saved = column.left;
  OnColumnsChanged(changed);
  if (options_.scrolls && options_.buttons) InvalidateHeader(GetColumnRect(count() - 1));
  FinishDrag(line);
}

// The button was released without our getting the message.
void ColumnSet::CancelDrag() {
  const RECT changed = ChangedRange(GetHeaderRect()), line = GetDragLine();
  for (Column& column : columns_) column.left = column.saved;
  InvalidateHeader(changed);
  FinishDrag(line);
}

void ColumnSet::FinishDrag(const RECT& line) {
  dragging_ = false;
  HoldMouse(false);
  InvalidateView(line);
}

RECT ColumnSet::ChangedRange(RECT rect) const {
  int from = kHidden, to = kHidden;
  for (int i = 0; i < count(); i++) {
    const Column& column = columns_[i];
    if (column.left == column.saved) continue;
    int before = i;  // the column whose texts now have more or less room
    while (before > 0 && columns_[--before].saved == kHidden) continue;
    from = std::min({from, column.left, column.saved, columns_[before].saved});
    to = i == count() - 1      ? rect.right
         : column.left_aligned ? std::min(rect.right, columns_[i + 1].saved)
                               : std::min(rect.right, std::max(column.left, column.saved));
  }
  rect.left = from;
  rect.right = to;
  return rect;
}

// ---- Drawing

void ColumnSet::Paint(HDC dc) {
  const int saved = SaveDC(dc);
  SetBkMode(dc, TRANSPARENT);
  SelectObject(dc, GetStockObject(BLACK_PEN));
  SelectObject(dc, font_ ? font_ : GetStockObject(SYSTEM_FONT));
  const RECT lead = ToBarRect(GetColumnRect(count()));
  if (!IsRectEmpty(lead)) FillButtonFace(dc, lead);
  for (int i = 0; i < count(); i++) DrawColumn(dc, i);
  DrawExtra(dc);
  RestoreDC(dc, saved);
}

void ColumnSet::DrawColumn(HDC dc, int i) {
  RECT rect = ToBarRect(GetColumnRect(i));
  if (IsRectEmpty(rect) || !RectVisible(dc, rect)) return;
  const bool pressed = pressed_ < count() && i == MapColumn(pressed_) && shown_pressed_;
  if (options_.buttons) {
    const bool last = GetColumnLeft(i + 1) == kHidden;
    const RECT frame{rect.left, rect.top, rect.right + !last, rect.bottom + 1};  // neighbours share a line
    DrawButtonFrame(dc, frame, pressed ? UINT{ODS_SELECTED} : 0, true);
  } else {
    FillButtonFace(dc, rect);
    if (i > 0 || columns_[0].left > 0) {
      MoveTo(dc, rect.left, rect.top);
      LineTo(dc, rect.left, rect.bottom);
    }
  }

  if (columns_[i].left_aligned)
    rect.left = std::min(rect.left + options_.text_margin, rect.right);
  else
    rect.right = std::max(rect.right - options_.text_margin, rect.left);
  if (pressed) {
    (columns_[i].left_aligned ? rect.left : rect.right) += 2;
    rect.top += 2;
  }
  if (IsRectEmpty(rect)) return;
  DrawText(dc, GetCaption(i), &rect,
           DT_SINGLELINE | DT_VCENTER | DT_END_ELLIPSIS |
               (columns_[i].left_aligned ? unsigned{DT_LEFT} : unsigned{DT_RIGHT}));
}

}  // namespace uikit
