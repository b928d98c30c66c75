// The list in the call cost window. Drawing and printing are in callcost_view_paint.cpp, mouse and keys in
// callcost_view_input.cpp.
#pragma once

#include <optional>
#include <vector>

#include "duvariv/costs/windows/call_col_header.h"
#include "duvariv/costs/windows/call_texts.h"
#include "duvariv/costs/windows/callcost_doc.h"
#include "duvariv/costs/windows/row_bookmark.h"
#include "uikit/views/list_view.h"

namespace duvariv {

// The rows belong to the document's ledger, and a row is known here just by its index. Which calls
// are selected is not kept in the view either: MoveFocus writes it into the records themselves.
class CallcostView : public ListView {
 public:
  const MessageMap& Messages() override;
  void OnInitialUpdate() override;
  void OnDocumentChanged(CView* sender, LPARAM hint, void* object) override;
  LRESULT DoContextMenu(HWND window, POINT screen) override;

  int GetRowCount() override { return static_cast<int>(rows().size()); }
  // Null as long as header_ is empty.
  ColumnBar* GetHeaderBar() override { return header_ ? &*header_ : nullptr; }

 private:
  // Where the fields of dates stand, so that they line up.
  struct DateStops {
    // Rows that are calls use the first list, measured with the full date format; sums use the
    // second, measured with the date alone.
    std::vector<int> of_calls, of_sums;
  };

  CallcostDoc& document() const { return static_cast<CallcostDoc&>(*GetDocument()); }
  const CallRows& rows() const { return document().ledger().rows(); }
  CallTexts Texts() const;

  void KeepPlace();
  void RestorePlace();
  void LayOutRows(int top_row);
  void LayOutAgain() { LayOutRows(RowFromY(GetScrollPosition().y)); }
  int ColumnsWidth();
  void ShowTotals();
  void OnViewSized(UINT kind, SIZE size) override;
  int RowHeightFor(int line_height) const override;
  void OnDestroy();

  void OnCopy();
  void OnUpdateCopy(CCmdUI& ui) { ui.Enable(document().ledger().EarliestSelected()); }
  void OnDateFormat();
  void OnFont();
  void OnPrintFont();

  // ---- Drawing

  void Remeasure(DrawContext& context, bool font_changed) override;
  void BeginRowPaint(PaintContext& context) override;
  void DrawRow(PaintContext& context, int row, int margin) override;
  void DrawCells(PaintContext& context, const CallRecord& record, int margin);
  void DrawRowLines(PaintContext& context, int row, COLORREF color);
  bool EndsGroup(int row) const;
  bool OnPreparePrinting(CPrintInfo* info) override;
  void OnPrintFontsReady(PaintContext& context) override;

  // ---- Mouse and keys

  void OnDocLButtonDown(UINT flags, POINT point) override;
  // Windows sends this message in place of the second button press, so it is handed on. Otherwise
  // two quick clicks with Ctrl would toggle a row once instead of twice.
  void OnDocLButtonDblClk(UINT flags, POINT point) override { OnDocLButtonDown(flags, point); }
  void OnDocMouseMove(UINT flags, POINT point) override;
  void OnDocLButtonUp(UINT flags, POINT point) override;
  void OnDocRButtonDown(UINT flags, POINT point) override;
  void OnTimer(UINT timer);
  void OnKeyDown(UINT key, UINT repeat, UINT flags);
  void DragTo(int y);
  void SetHotRow(int row);
  // kAlone selects one row and moves the anchor there, kRange selects from the anchor to the row,
  // and kToggle flips one row and leaves the others as they are.
  enum class Selecting { kAlone, kRange, kToggle };
  void MoveFocus(int row, Selecting selecting);

  static constexpr int kNoRow = -1;

  std::optional<CallColHeader> header_;
  DateDisplay dates_;
  // Kept apart because the fonts are measured separately for each; printing must not move the
  // dates on the screen.
  DateStops screen_stops_, paper_stops_;
  // Indexes into rows(). The anchor is the fixed end of a range and may lie above or below the
  // focus.
  int focus_row_ = 0, anchor_row_ = 0, hot_row_ = kNoRow;
  RowBookmark kept_focus_, kept_anchor_, kept_top_;
};

}  // namespace duvariv
