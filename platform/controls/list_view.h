// Rows of texts under column headings.
#pragma once

#include <string>
#include <vector>

#include "platform/controls/control.h"
#include "platform/controls/type_ahead.h"

// Keeps the rows, columns, selection and scroll position of a list and reports changes to its
// parent. Messages enter through Handle, and the helpers below it share the indexes focus_,
// anchor_ and top_, which must be adjusted whenever rows come or go.
class ListViewControl : public Control {
 public:
  using Control::Control;
  LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam) override;

 protected:
  void Paint(HDC dc) override;
  void Arrange() override;
  void FontChanged() override { Redraw(); }

 private:
  struct Row {
    // May be shorter than the list of columns; Text gives an empty string for the rest.
    std::vector<std::string> texts;
    // The parent's own value, handed back with the notices about this row.
    LPARAM param = 0;
    bool selected = false;
  };
  struct Column {
    std::string text;
    int width = 0, format = LVCFMT_LEFT;
  };

  int Count() const { return int(rows_.size()); }
  bool Valid(int row) const { return row >= 0 && row < Count(); }
  const std::string& Text(int row, int column) const;
  // The row must be valid, as for Text and Get.
  UINT State(int row) const;
  LRESULT Insert(const LVITEM& item);
  bool Set(const LVITEM& item);
  void Get(LVITEM& item) const;
  bool Delete(int row);
  LRESULT Columns(UINT message, WPARAM wparam, LPARAM lparam);
  int FittingWidth(int column, bool with_heading);

  // Follows the font, so it is worked out on each call and not stored.
  int RowHeight() { return Sizes().line + 2; }
  int HeadHeight();
  int PageRows();
  int ColumnLeft(int column) const;
  int RowAt(POINT point);
  // Pass nullptr to ignore the borders.
  int ColumnAt(int x, bool* on_border);
  bool IsOnColumnBorder(POINT point);
  RECT RowRect(int row);
  void ScrollTo(int top, int left);
  void ShowRow(int row);

  // Each tells the parent what changed.
  void Select(int row, bool on);
  // -1 clears the selection.
  void SelectOnly(int row);
  // An invalid row is ignored.
  void MoveTo(int row, bool extend, bool focus_only);
  void Tell(int row, UINT old_state);

  bool Key(int key);
  void Press(UINT message, POINT point);
  void PressHead(UINT message, POINT point);
  void PaintHead(HDC dc);

  // Messages that Handle doesn't take go here.
  LRESULT HandleItems(UINT message, WPARAM wparam, LPARAM lparam);  // rows and columns

  // Each of these returns its message's result.
  LRESULT OnFocus(bool gained);
  LRESULT OnChar(WPARAM character);
  LRESULT OnButtonDown(UINT message, POINT point);
  LRESULT OnMouseMove(POINT point);
  LRESULT OnLButtonUp(POINT point);
  LRESULT OnGetItem(LVITEM& item);
  LRESULT OnDeleteAllItems();
  LRESULT OnGetNextItem(int after, LPARAM which);
  LRESULT OnSetItemState(int index, LVITEM item);

  std::vector<Row> rows_;
  std::vector<Column> columns_;
  // focus_ is -1 without a focused row. anchor_ is the fixed end of a Shift selection, top_ counts
  // rows and left_ counts pixels.
  int focus_ = -1, anchor_ = 0, top_ = 0, left_ = 0;
  int sizing_ = -1, sizing_from_ = 0;  // the column whose border the mouse drags
  // The heading held down by the mouse, or -1.
  int pressed_head_ = -1;
  TypeAhead type_ahead_;
};
