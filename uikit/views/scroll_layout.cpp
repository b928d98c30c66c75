/*
 * Keeps the sizes and scroll target of a document and passes them to its surface in batches.
 * Changes to rows, widths, target or dirty area alter fields alone; GetApplyFlags then compares
 * these with what the surface has, and Apply sends the sizes first and the position after them. A
 * changed view size or font reaches the surface at once, through RecomputePage. The dirty
 * rectangle is gathered apart from this and handed out once.
 */
#include "uikit/views/scroll_layout.h"

#include <limits>
#include <utility>

#include "platform/window/window.h"

namespace uikit {

constexpr int kEnd = std::numeric_limits<int>::max();

bool ScrollLayout::Measure() {
  const auto metrics = surface_.MeasureFont();
  if (!metrics) return false;
  const SIZE before{char_width_, row_height_};
  char_width_ = metrics->tmMaxCharWidth;
  // At least 1, so that two rows never share the same top.
  row_height_ = std::max(surface_.RowHeightFor(metrics->tmHeight + metrics->tmExternalLeading), 1);
  return before != SIZE{char_width_, row_height_};
}

void ScrollLayout::Attach() {
  Measure();
  applied_ = {};
  target_ = {};
  dirty_ = {};
  const RECT client = surface_.GetClientRectDoc();
  SetViewSize({Width(client), Height(client)});
}

void ScrollLayout::Remeasure() {
  const SIZE before{char_width_, row_height_};
  if (!Measure()) return;
  OnMetricsChanged({char_width_, row_height_}, before);
  RecomputePage();
}

void ScrollLayout::Reset(int rows) {
  Remeasure();
  SetRowCount(rows);
  target_ = {};
  dirty_ = UnionRect(dirty_, surface_.GetClientRectDoc());
}

void ScrollLayout::SetRowCount(int rows) {
  content_ = {0, rows * row_height_};
  // One unit wider than the view makes Beyond report an overflow sideways as soon as the rows
  // overflow downwards.
  if (!fixed_width_ && content_.cy > visible_.cy) content_.cx = visible_.cx + 1;
  applied_ = content_;
}

void ScrollLayout::SetRowCountKeep(int rows, bool apply) {
  content_ = {rows ? applied_.cx : 0, rows * row_height_};
  if (apply) applied_ = content_;
}

void ScrollLayout::SetViewSize(SIZE size) {
  visible_ = {std::max(size.cx, 0), std::max(size.cy, 0)};
  RecomputePage();
}

void ScrollLayout::RecomputePage() {
  page_ = {std::max(visible_.cx - char_width_, 0), std::max(visible_.cy - row_height_, 0)};
  Apply(kSizes);
}

SIZE ScrollLayout::Beyond() const {
  return {content_.cx > visible_.cx ? content_.cx : 0, content_.cy > visible_.cy ? content_.cy : 0};
}

bool ScrollLayout::NoteWidth(int width) {
  content_.cx = std::max(content_.cx, width);
  // Beyond holds the size itself, not a flag, so once the content is wider than the view, each
  // wider row returns true here.
  if (Beyond() != applied_beyond_) return true;
  applied_ = content_;
  return false;
}

void ScrollLayout::InvalidateRows(int first, int count) {
  dirty_ = UnionRect(dirty_, {0, first * row_height_, kEnd, (first + count) * row_height_});
}

RECT ScrollLayout::TakeDirtyRect() { return std::exchange(dirty_, {}); }

POINT ScrollLayout::TargetForRow(int row) const {
  const POINT now = surface_.GetScrollPosition();
  const int top = row * row_height_;
  int visible = visible_.cy;
  // The bar that is about to appear below takes its room.
  if (!fixed_width_ && Beyond().cx && !applied_beyond_.cx) visible -= GetSystemMetrics(SM_CYHSCROLL);
  if (now.y > top) return {now.x, top};
  // With rows of 10 in a view of 100, row 12 has its top at 120 and lowest is 30: from 0 the view
  // moves to 30, from 50 it stays.
  const int lowest = top - visible + row_height_;
  return {now.x, now.y >= lowest ? now.y : std::max(lowest, 0)};
}

bool ScrollLayout::EnsureRowVisible(int row) {
  target_ = TargetForRow(row);
  if (target_ == surface_.GetScrollPosition()) return false;
  InvalidateRows(row, 1);
  return true;
}

int ScrollLayout::GetApplyFlags() {
  return (Beyond() != applied_beyond_ ? kSizes : 0) | (surface_.GetScrollPosition() != target_ ? kPosition : 0);
}

void ScrollLayout::Apply(int flags) {
  if (flags & kSizes) {
    applied_beyond_ = Beyond();
    surface_.SetScrollSizes(applied_, page_, {char_width_, row_height_});
  }
  if (flags & kPosition) {
    surface_.ScrollToPoint(target_);
    // The surface may have clamped the point. Without reading it back, target_ would go on
    // differing and GetApplyFlags would ask for kPosition each time.
    SaveScrollPosition();
  }
}

int RowScrollLayout::GetApplyFlags() {
  if (content_.cy >= applied_.cy) {
    applied_ = content_;
  } else {
    // Rows of 10 in a view of 100 scrolled to 400 are shown down to 500. With 47 rows left, 470
    // lies between 400 and 500, so the height stays 500 and nothing moves; with 20 left it becomes
    // 200.
    const int shown_to = target_.y + visible_.cy;
    const bool fills_part = content_.cy > visible_.cy && content_.cy > target_.y && content_.cy < shown_to;
    applied_ = {content_.cx, fills_part ? shown_to : content_.cy};
  }
  return ScrollLayout::GetApplyFlags();
}

}  // namespace uikit
