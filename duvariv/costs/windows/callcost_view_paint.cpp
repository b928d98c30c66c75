// How the list of calls is drawn, on the screen and on paper.
#include <algorithm>

#include "core/base/text.h"
#include "duvariv/costs/windows/call_columns.h"
#include "duvariv/costs/windows/callcost_view.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr int kPercent = 100;
constexpr unsigned kOneLine = DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX;

// Each field adds two stops, its beginning and then its end, so fields from 0 to 20 and from 26 to
// 50 give 0, 20, 26, 50. The dates are formatted with tabs, which is what the stops act on when
// DrawCells writes them.
std::vector<int> MeasureStops(const DrawContext& context, const DateDisplay& dates) {
  std::vector<int> stops;
  for (const ListView::Span& field :
       ListView::MeasureDateFields(context, [&](TimeValue time) { return dates.Format(time, '\t', 0); }))
    stops.insert(stops.end(), {field.begin, field.end});
  return stops;
}

}  // namespace

void CallcostView::Remeasure(DrawContext& context, bool) {
  DateStops& stops = context.IsPrinting() ? paper_stops_ : screen_stops_;
  stops.of_calls = MeasureStops(context, dates_);
  stops.of_sums = MeasureStops(context, DateOnly(dates_));
  // The layout of rows below belongs to the screen, so measuring for paper stops here.
  if (context.IsPrinting()) return;
  // Must be read before the layout is measured again. If the row height changes, the same scroll
  // position means another row: 400 is row 20 when rows are 20 high, but row 16 when they are 25
  // high.
  const int top_row = RowFromY(GetScrollPosition().y);
  layout_->Remeasure();
  LayOutRows(top_row);
}

void CallcostView::BeginRowPaint(PaintContext& context) {
  SetBkMode(context.dc(), TRANSPARENT);
  if (!context.IsPrinting()) DrawDragLine(context, document().colors().background());
}

void CallcostView::DrawRow(PaintContext& context, int row, int margin) {
  // Rows past the last call are drawn too, as plain background in the colours of an empty record.
  // If there are no calls at all, the first of these rows carries the message that says so.
  const CallRecord* record = row < GetRowCount() ? rows()[row] : nullptr;
  const RowColors colors = document().colors().Of(record ? *record : CallRecord{.start_zone = 0}, row == hot_row_);
  context.SetFillColor(colors.back);
  context.Fill(context.row);
  context.SetTextColor(colors.text);
  if (record) {
    DrawCells(context, *record, margin);
    DrawRowLines(context, row, colors.text);
  } else if (row == 0) {
    context.DrawText(LoadString(text::kNoCallRecords), {margin, context.row.top, context.row.right, context.row.bottom},
                     kOneLine);
  }
}

void CallcostView::DrawCells(PaintContext& context, const CallRecord& record, int margin) {
  const CallTexts texts = Texts();
  const DateStops& stops = context.IsPrinting() ? paper_stops_ : screen_stops_;
  const auto left_of = [&](int column) {
    // The index after the last column stands for the right edge of the row. The margin added here
    // cancels the one that the cell takes off, so the last cell reaches the edge itself.
    if (column == kCallColumnCount) return int{context.row.right} + margin;
    if (!context.IsPrinting()) return header_->GetListLeft(column);
    // On paper, positions count from the first column and are scaled in percent: a column 150 from
    // the first lands at 120 when the scale is 80.
    return (header_->GetListLeft(column) - header_->GetListLeft(0)) * print_column_scale_ / kPercent;
  };
  for (int column = 0; column < kCallColumnCount; ++column) {
    const RECT cell{left_of(column) + margin, context.row.top, left_of(column + 1) - margin, context.row.bottom};
    // Columns outside the area being painted are skipped before their text is made.
    if (IsRectEmpty(IntersectRect(cell, context.bounds))) continue;
    const CellStyle style = kCallColumns[column].style;
    const std::string text = (texts.*kCallColumns[column].text)(record);
    if (style != CellStyle::kDate) {
      context.DrawText(text, cell, kOneLine | (style == CellStyle::kRight ? unsigned{DT_RIGHT} : unsigned{DT_LEFT}));
      continue;
    }
    // Writing text with tabs does not clip it to a rectangle as DrawText does, so the cell is set
    // as the clip region. The saved state must be restored, or the next cells would be clipped to
    // this one.
    const int saved = SaveDC(context.dc());
    context.IntersectClip(cell);
    // Centres the text by hand: 14 high in a cell of 20, it starts 3 below the top. The tab stops
    // count from the left of the cell, the last argument.
    context.TabbedTextOutStops(cell.left, cell.top + (Height(cell) - context.GetTextExtent(text).cy) / 2, text,
                               record.IsCall() ? stops.of_calls : stops.of_sums, cell.left);
    RestoreDC(context.dc(), saved);
  }
}

void CallcostView::DrawRowLines(PaintContext& context, int row, COLORREF color) {
  const int width = context.IsPrinting() ? page().rule : 1;
  const auto draw_at = [&](int y) {
    context.DrawRule({context.row.left, y}, {context.row.right, y}, PS_SOLID, width, color);
  };
  const bool has_focus = row == focus_row_ && !context.IsPrinting();
  if (has_focus) draw_at(context.row.top);
  // The width is taken off so that the line stays inside the row, where repainting the row also
  // removes it. The focused row has a line at the top and the bottom, a group end just the lower
  // one, and paper shows no focus.
  if (has_focus || EndsGroup(row)) draw_at(context.row.bottom - width);
}

// Whether this row and the next are sums that belong to different groups.
bool CallcostView::EndsGroup(int row) const {
  // The last row has no next one to compare with.
  if (row + 1 >= std::ssize(rows())) return false;
  const CallRecord &above = *rows()[row], &below = *rows()[row + 1];
  if (above.IsCall() || below.IsCall()) return false;
  switch (document().ledger().settings().sort) {
    case SortKey::kDate:
      // Compares whole local days, so two sums of the same day get no line between them even if
      // their times differ.
      return StartOfDay(above.LocalStart()) != StartOfDay(below.LocalStart());
    case SortKey::kNumber:
      return !EqualsNoCase(above.number, below.number);
    case SortKey::kUser:
      return above.seat != below.seat;
    case SortKey::kCarrier:
      return above.carrier != below.carrier;
    default:
      return false;
  }
}

bool CallcostView::OnPreparePrinting(CPrintInfo* info) {
  header_lines_ = {LoadString(text::kPrintedCallsTitle), document().GetTitle(), "\2"};
  footer_lines_ = {"\2", "", "\3\1"};
  return ListView::OnPreparePrinting(info);
}

void CallcostView::OnPrintFontsReady(PaintContext& context) {
  // Makes the columns fill the printable width: 1000 for columns of 750 gives 133 percent.
  // Rounding down keeps them within the page, and the lower limit of 1 prevents a division by zero
  // when the columns have no width. DrawCells uses the result for each cell on paper.
  print_column_scale_ = page().printable.cx * kPercent / std::max(ColumnsWidth() - header_->GetListLeft(0), 1);
  ListView::OnPrintFontsReady(context);
}

}  // namespace duvariv
