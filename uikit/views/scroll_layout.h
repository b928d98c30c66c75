// How large a list or text is, where it is scrolled to, and what of it is to be drawn again.
//
// Changes gather here first; Apply passes them to the view in one go. All lengths are in the document's units.
#pragma once

#include <optional>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

// The scrolled surface: a view, or a fake in tests.
class ScrollSurface {
 public:
  virtual ~ScrollSurface() = default;
  virtual POINT GetScrollPosition() const = 0;
  virtual void ScrollToPoint(POINT point) = 0;  // The point is clamped to the document.
  virtual void SetScrollSizes(SIZE total, SIZE page, SIZE line) = 0;
  virtual RECT GetClientRectDoc() const = 0;
  virtual std::optional<TEXTMETRIC> MeasureFont() = 0;
  virtual int RowHeightFor(int line_height) const { return line_height; }
};

class ScrollLayout {
 public:
  enum ApplyFlags { kSizes = 1, kPosition = 2 };

  // `fixed_width`: it never scrolls sideways because of its rows alone.
  explicit ScrollLayout(ScrollSurface& surface, bool fixed_width = false)
      : surface_(surface), fixed_width_(fixed_width) {}
  virtual ~ScrollLayout() = default;
  ScrollLayout(const ScrollLayout&) = delete;

  void Attach();     // measures, and begins at the top
  void Remeasure();  // after a new font

  void Reset(int rows);  // Starts over with new rows, at the top.
  void SetRowCount(int rows);
  void SetRowCountKeep(int rows, bool apply);  // It stays scrolled to the same place.
  void SetViewSize(SIZE size);
  // Notes a drawn row's width. Returns true if the view needs a refresh because it can scroll further.
  bool NoteWidth(int width);

  void SetExtent(SIZE size) { content_ = applied_ = size; }  // of a text, whose lines differ in height

  void InvalidateRect(const RECT& rect) { dirty_ = UnionRect(dirty_, rect); }
  void InvalidateRows(int first, int count);
  RECT TakeDirtyRect();

  POINT TargetForRow(int row) const;  // where it can be seen whole with the least scrolling
  bool EnsureRowVisible(int row);     // Returns true if the view needs a refresh.
  bool IsRowVisible(int row) const { return surface_.GetScrollPosition() == TargetForRow(row); }
  void SetTarget(POINT target) { target_ = target; }
  void SaveScrollPosition() { target_ = surface_.GetScrollPosition(); }

  virtual int GetApplyFlags();
  void Apply(int flags);

  int row_height() const { return row_height_; }
  int char_width() const { return char_width_; }
  SIZE page() const { return page_; }  // how far a click beside the thumb scrolls
  SIZE visible() const { return visible_; }
  SIZE content() const { return content_; }
  POINT target() const { return target_; }

 protected:
  virtual void OnMetricsChanged(SIZE, SIZE) {}  // Takes the new and the old character width and row height.
  SIZE Beyond() const;                          // the content's size where it is to be scrolled, else 0

  ScrollSurface& surface_;
  SIZE content_, applied_, visible_;
  POINT target_;

 private:
  bool Measure();
  void RecomputePage();

  const bool fixed_width_;
  RECT dirty_;
  SIZE applied_beyond_, page_;
  int char_width_ = 0, row_height_ = 1;
};

// For lists of rows: when the last ones go, the others stay where they are for as long as they fill the view.
class RowScrollLayout : public ScrollLayout {
 public:
  using ScrollLayout::ScrollLayout;
  int GetApplyFlags() override;
};

}  // namespace uikit
