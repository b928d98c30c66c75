// A list of rows over the columns of a header bar.
//
// Rows are known by their number only: a derived view counts them, finds one (SelectRow) and draws it. It makes the
// layout, tells it what changed, and calls PostRefresh; many changes are drawn at once.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "core/base/time_value.h"
#include "uikit/views/lscroll_view.h"

namespace uikit {

class ColumnBar;

class ListView : public LScrollView {
 public:
  const MessageMap& Messages() override;

  void PostRefresh();
  void RefreshRows();  // at once

  virtual int GetRowCount() { return 0; }
  int GetRowHeight() const { return layout_ ? layout_->row_height() : 1; }  // RowHeightFor decides it
  int RowFromY(int y) const { return y / GetRowHeight(); }
  virtual ColumnBar* GetHeaderBar() { return nullptr; }

  // Lets the user choose a font, which `store` saves in the settings. Returns whether one was chosen.
  bool ChangeFont(std::string_view name, const std::function<void(const LOGFONT&)>& store);

  // Where the fields of a date begin and end at most, in a row whose dates are written by `format`, with tabs between
  // the fields: {begin, end} of each.
  struct Span {
    int begin = 0, end = 0;
  };
  static std::vector<Span> MeasureDateFields(const DrawContext& context,
                                             const std::function<std::string(TimeValue)>& format);

 protected:
  virtual void Remeasure(DrawContext&, bool) {}  // The flag says that the font has changed.
  virtual void BeginRowPaint(PaintContext&) {}
  virtual void EndRowPaint(PaintContext&) {}
  // Takes the row and the text margin. Also called for places after the last row.
  virtual void DrawRow(PaintContext&, int, int) {}
  virtual bool SelectRow(int) { return false; }  // Loads the row for drawing. Returns false if there is none.

  void DrawContent(PaintContext& context) override;
  bool PreparePage(HDC dc, CPrintInfo* info) override;
  int GetPageCount() override;
  int GetPreviewStartPage() override;
  void OnPrintFontsReady(PaintContext& context) override { Remeasure(context, false); }
  void DrawPrintHeaderExtra(PaintContext& context, int& y, int line_height) override;
  int GetHeaderLineCount() override;

  // The line that shows where a dragged column edge would come to lie.
  void DrawDragLine(PaintContext& context, COLORREF background);
  static int TextMargin(const DrawContext& context);

  std::unique_ptr<ScrollLayout> layout_;
  int print_column_scale_ = 100;  // percent of the columns' places on the screen

 private:
  LRESULT OnRefresh(WPARAM, LPARAM);
  bool OnSetCursor(HWND window, UINT hit, UINT message);
  int FirstRow(PaintContext& context);
  int RowStep(const PaintContext& context) const;

  bool drawing_ = false, missed_ = false, refresh_pending_ = false;
  int first_printed_row_ = 0;
  RECT drag_line_;
};

// Brings the view's frame to the front and gives the view the focus.
void ActivateViewFocus(CView& view);

}  // namespace uikit
