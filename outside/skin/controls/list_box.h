// A list of rows in columns; "outside/skin/markup.h" says how a row is written. It scrolls by itself.
//
// kChanged comes when the user selects another row. kClicked follows for the mouse and the space bar, and for Enter
// in a dialog without a default button. kDoubleClicked comes after the first click's events. The right button selects
// a row too, and then reports kRightClicked, as the menu key does. A click that had to wait means the row that the user
// saw, also if the list has scrolled since.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "outside/skin/controls/scroll_bar.h"

class CTSListBox : public skin::Control {
 public:
  static constexpr int kNone = -1;
  struct Heading {
    std::string title;
    int width = 0;  // in pixels; columns without one share the rest
  };

  void SetColumns(const std::vector<int>& widths);  // 0 shares the rest
  void SetHeadings(std::vector<Heading> columns);   // the same, with a line of titles above the rows

  int AddItem(std::string_view row) { return InsertItem(GetCount(), row); }  // Returns its index.
  int InsertItem(int index, std::string_view row);
  void ChangeItem(int index, std::string_view row);
  int DeleteItem(int index);  // how many are left
  void ResetContent();
  void SetItems(const std::vector<std::string>& rows);  // Those that stay as they were keep their selection.
  // Whether another row may lie now where the player clicked at that time. Rows that are added at the end move none.
  bool HaveRowsMovedSince(DWORD time) const { return rows_moved_ && int(time - *rows_moved_) <= 0; }
  int GetCount() const { return int(rows_.size()); }
  std::string GetText(int index) const;                        // as it was given; "" for no such row
  int FindStringExact(int after, std::string_view row) const;  // from the row behind `after` round; ignores case

  int GetListIndex() const { return selected_; }
  void SetListIndex(int index);  // Also scrolls to it.
  int GetTopIndex() const { return top_; }
  void SetTopIndex(int index);
  int GetPageRows() const;
  bool IsAtEnd() const { return top_ >= GetCount() - GetPageRows(); }
  void ScrollToEnd() { SetTopIndex(GetCount()); }
  RECT GetRowRect(int index) const;

  Fitting Fit() const override;
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override;

 private:
  void Paint(HDC dc) override;
  void Created() override { bar_.Create(m_hWnd, 0, false); }
  void PaintRow(HDC dc, int index, const std::vector<int>& edges) const;
  std::vector<int> ColumnEdges() const;
  RECT RowsArea() const;
  bool Has(int index) const { return index >= 0 && index < GetCount(); }
  int RowAt(POINT point) const;  // when the current message was made
  int TopThen() const;
  bool EnterClicks() const;

  void Choose(int index);
  bool OnKey(WPARAM key);
  void OnLetter(char letter);

  struct Row {
    std::string text;
    DWORD since;
  };
  std::vector<Row> rows_;
  std::vector<Heading> columns_;
  bool titled_ = false;
  int selected_ = kNone, top_ = 0;
  int pressed_ = kNone;  // the row on which the mouse went down
  struct Scroll {
    DWORD time;
    int from;
  };
  std::deque<Scroll> scrolls_;       // the last ones
  std::optional<DWORD> rows_moved_;  // the last time
  CTSScrollBar bar_{[this](int position) { SetTopIndex(position); }};
};
