// The columns of a list's header, and what a user does with them: drags their edges and, where they are buttons, clicks
// them.
//
//     | Subject      | From         |   Size |
//   left(0)        left(1)        left(2)    the header's right end
//
// Everything counts in the units of the list's document. The header's window, the list and the mouse are reached
// through the virtual functions only.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "platform/draw/gdi.h"
#include "uikit/namespace.h"

namespace uikit {

class ColumnSet {
 public:
  static constexpr int kHidden = std::numeric_limits<int>::max();  // the left edge of a hidden column

  struct Column {
    int left = 0;
    bool left_aligned = true;  // else its text ends at the right edge
    int order = 0;             // for derived headers whose columns change places
    int saved = 0;             // the left edge before the drag
  };
  struct Options {
    int minimum = 0;  // how near an edge may come to the header's left end
    int text_margin = 4;
    bool scrolls = false;  // with the list; edges may then go beyond the right end
    bool buttons = false;
  };

  ColumnSet(int count, const Options& options) : columns_(count), options_(options), pressed_(count) {}
  virtual ~ColumnSet();
  ColumnSet(const ColumnSet&) = delete;

  int count() const { return int(columns_.size()); }
  Column& column(int i) { return columns_[i]; }
  const Column& column(int i) const { return columns_[i]; }
  int GetColumnLeft(int i) const { return i < count() ? columns_[i].left : kHidden; }
  // Where the list draws the column: while an edge is dragged, as before.
  int GetListLeft(int i) const { return i < count() && dragging_ ? columns_[i].saved : GetColumnLeft(i); }
  RECT GetColumnRect(int i) const;              // For count() it returns the area left of the first column.
  virtual std::string GetCaption(int i) const;  // the text that GetCaptionId names
  int text_margin() const { return options_.text_margin; }
  bool scrolls() const { return options_.scrolls; }
  bool has_buttons() const { return options_.buttons; }

  // Creates the font and returns the header's height.
  int CreateHeaderFont(int fallback);
  HFONT header_font() const { return font_; }

  // These return count() if nothing is hit.
  virtual int HitColumn(POINT point) const;
  int HitSeparator(POINT point) const;

  void OnButtonDown(POINT point);
  void OnMouseMove(POINT point, bool button_down);
  void OnButtonUp(POINT point);
  bool IsDragging() const { return dragging_; }
  int GetDragPosition() const { return columns_[dragged_].left; }

  void Paint(HDC dc);

 protected:
  virtual void OnColumnClick(int) {}
  virtual void OnColumnMoved(int, int) {}           // Called during a drag with the edge's old and new position.
  virtual void OnColumnsChanged(const RECT&) {}     // Called after a drag with the area of the list that changed.
  virtual void DrawExtra(HDC) {}                    // above the columns
  virtual int MapColumn(int i) const { return i; }  // which one looks pressed
  virtual unsigned GetCaptionId(int i) const = 0;

  virtual RECT GetDragLine() const = 0;  // in the list
  virtual void InvalidateView(const RECT& rect) = 0;
  virtual void InvalidateHeader(const RECT& rect) = 0;
  virtual RECT GetViewRect() const = 0;
  virtual RECT GetHeaderRect() const = 0;
  virtual int GetFullWidth() const;                                // The last button reaches at least to here.
  virtual RECT ToBarRect(const RECT& rect) const { return rect; }  // where it is drawn
  virtual void HoldMouse(bool hold) = 0;
  virtual void ShowSizeCursor(bool size) = 0;

 private:
  void DragTo(POINT point);
  void EndDrag(POINT point);
  void CancelDrag();
  void FinishDrag(const RECT& line);
  RECT ChangedRange(RECT rect) const;
  int RepaintStart(int edge) const;
  void DrawColumn(HDC dc, int i);

  std::vector<Column> columns_;
  const Options options_;
  int pressed_;
  bool shown_pressed_ = false;  // the mouse is over it
  bool dragging_ = false;
  int dragged_ = 0;  // the column whose left edge is being dragged
  HFONT font_ = nullptr;
};

}  // namespace uikit
