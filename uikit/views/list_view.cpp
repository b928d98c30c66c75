/*
 * Draws numbered rows on the screen and on paper, and gathers many changes into one repaint.
 * PostRefresh queues a single message, whose handler has the layout apply the changes and repaints
 * only the dirty rectangle. Painting finds the first row that meets the bounds, loads the rows
 * through SelectRow, then draws them with DrawRow. For printing, PreparePage sets the first row of
 * the page, and row heights come from the page instead of the layout.
 */
#include "uikit/views/list_view.h"

#include <algorithm>

#include "core/app/window_messages.h"
#include "platform/frame/frame_wnd.h"
#include "uikit/views/column_bar.h"

namespace uikit {

const MessageMap& ListView::Messages() {
  static const MessageMap map{LScrollView::Messages(),
                              {On(wm::kRefreshList, &ListView::OnRefresh), On(WM_SETCURSOR, &ListView::OnSetCursor)}};
  return map;
}

bool ListView::OnSetCursor(HWND window, UINT hit, UINT message) {
  SetClassCursor(m_hWnd, LoadCursor(mouse_options.single_click ? IDC_HAND : IDC_ARROW));
  return LScrollView::OnSetCursor(window, hit, message);
}

// ---- Changes

void ListView::PostRefresh() {
  // The flag takes the result of posting, so after a failed post the next call tries again.
  if (!refresh_pending_) refresh_pending_ = PostMessage(wm::kRefreshList);
}

LRESULT ListView::OnRefresh(WPARAM, LPARAM) {
  // RefreshRows may have been called directly while the message was queued; then there is nothing
  // left to do.
  if (refresh_pending_) RefreshRows();
  return 0;
}

void ListView::RefreshRows() {
  // Cleared before the work, so that a change reported during it posts a new message.
  refresh_pending_ = false;
  if (!layout_) return;
  layout_->Apply(layout_->GetApplyFlags());
  const RECT dirty = DocToClient(layout_->TakeDirtyRect());
  if (!IsRectEmpty(dirty)) InvalidateRect(&dirty, false);
  UpdateWindow();
}

bool ListView::ChangeFont(std::string_view name, const std::function<void(const LOGFONT&)>& store) {
  if (!ChooseViewFont(name)) return false;
  LOGFONT font;
  GetObject(GetViewFont(), &font);
  store(font);
  DrawContext context = GetDrawContext();
  Remeasure(context, true);
  if (ColumnBar* bar = GetHeaderBar()) bar->OnViewFontChanged(context);
  return true;
}

// ---- Drawing

int ListView::TextMargin(const DrawContext& context) {
  const auto metrics = context.GetTextMetrics();
  return metrics ? metrics->tmAveCharWidth / 2 : 0;
}

int ListView::RowStep(const PaintContext& context) const {
  return context.IsPrinting() ? page().body_line : GetRowHeight();
}

// The first row that is to be drawn, with its place in context.row.
int ListView::FirstRow(PaintContext& context) {
  const int height = RowStep(context);
  if (context.IsPrinting()) {
    // On paper context.row starts at the page's first row. With its top at 100, bounds from 250
    // and a height of 40, three rows are skipped and the top moves to 220.
    const int skipped = std::max(context.bounds.top - context.row.top, 0) / height;
    context.row.top += skipped * height;
    context.row.bottom = context.row.top + height;
    return first_printed_row_ + skipped;
  }
  // On the screen row 0 lies at document y 0, so the division alone finds the row: 250 / 20 is 12.
  const int row = std::max(context.bounds.top, 0) / height;
  context.row = {context.bounds.left, row * height, context.bounds.right, (row + 1) * height};
  return row;
}

// Two passes: all rows are loaded first, so that drawing isn't held up by reading.
void ListView::DrawContent(PaintContext& context) {
  if (std::exchange(drawing_, true)) {  // from a message that came while a page was printed
    missed_ = true;
    return;
  }
  // FirstRow moves context.row when printing, so the second pass needs the original to begin at
  // the same row.
  const RECT whole = context.row;
  const int height = RowStep(context);
  const auto to_do = [&] {
    // A preview isn't stopped by a cancelled print job.
    return context.row.top < context.bounds.bottom && (context.preview || !context.IsPrintCancelled());
  };
  const auto next = [&] { context.row = OffsetRect(context.row, 0, height); };

  // Loading ends at the first missing row, while the drawing pass goes on to the bottom of the
  // bounds.
  for (int row = FirstRow(context); to_do() && SelectRow(row); row++) next();
  context.row = whole;
  int row = FirstRow(context);
  if (!IsRectEmpty(IntersectRect(context.row, context.bounds))) BeginRowPaint(context);
  const int margin = TextMargin(context);
  for (; to_do(); row++, next()) DrawRow(context, row, margin);
  EndRowPaint(context);
  drawing_ = false;
  // A paint that was turned away drew nothing, so the window is invalidated to get it again.
  if (std::exchange(missed_, false)) Invalidate(false);
}

void ListView::DrawDragLine(PaintContext& context, COLORREF background) {
  const ColumnBar* bar = GetHeaderBar();
  const RECT line = bar ? bar->GetDragLine() : RECT{};
  if (!IsRectEmpty(line)) {
    context.SetFillColor(0);
    context.Fill(line);
    // The new line is drawn first and cut out of the clip region, so that erasing the old one
    // can't wipe it where the two overlap.
    context.ExcludeRect(line);
  }
  if (!IsRectEmpty(drag_line_)) {
    context.SetFillColor(background);
    context.Fill(drag_line_);
  }
  // Remembered so that the next call knows what to erase.
  drag_line_ = line;
}

std::vector<ListView::Span> ListView::MeasureDateFields(const DrawContext& context,
                                                        const std::function<std::string(TimeValue)>& format) {
  if (!context.dc()) return {};
  std::vector<TimeValue> samples;
  for (int month = 1; month <= 12; month++) samples.push_back(TimeValue::FromFields(1996, month, 11, 10, 0, 0));
  // With 11 January from the loop above, these make seven days in a row, so every weekday's name
  // is measured as well as every month's.
  for (int day = 12; day <= 17; day++) samples.push_back(TimeValue::FromFields(1996, 1, day, 10, 0, 0));
  samples.push_back(TimeValue::FromFields(1996, 1, 11, 22, 0, 0));

  const int margin = TextMargin(context), digit = context.GetTextExtent("0").cx - context.GetTextMetrics()->tmOverhang;
  std::vector<int> widths;
  for (const TimeValue sample : samples) {
    const std::string text = format(sample);
    size_t field = 0;
    // Skipping all tabs up to the next text makes a run of them count as one separator.
    for (size_t at = 0; (at = text.find_first_not_of('\t', at)) != text.npos; field++) {
      const size_t end = std::min(text.find('\t', at), text.size());
      const int width = context.GetTextExtent(std::string_view(text).substr(at, end - at)).cx;
      // The first sample decides how many fields there are; further fields in later samples are
      // ignored.
      if (field == widths.size() && sample == samples[0]) widths.push_back(0);
      if (field < widths.size()) widths[field] = std::max(widths[field], width);
      at = end;
    }
  }
  std::vector<Span> spans;
  int at = 0;
  for (const int width : widths) {
    // With a digit of 7, a margin of 3 and widths of 30 and 14, the spans are {7, 33} and {40,
    // 50}.
    spans.push_back({at + digit, at + width + margin});
    at = spans.back().end;
  }
  return spans;
}

// ---- Printing

bool ListView::PreparePage(HDC dc, CPrintInfo* info) {
  const bool answer = LScrollView::PreparePage(dc, info);
  // Pages count from 1: at 60 lines a page, page 2 begins with row 60.
  first_printed_row_ = (info->m_nCurPage - 1) * page().lines;
  return answer;
}

int ListView::GetPageCount() {
  const int rows = GetRowCount(), lines = page().lines;
  // Rounds up: 100 rows at 60 lines give 99 / 60 + 1 = 2 pages. No rows or no lines give 0, which
  // also avoids dividing by zero.
  return rows && lines ? (rows - 1) / lines + 1 : 0;
}

int ListView::GetPreviewStartPage() {
  // The page that holds the top visible row: y 1300 at height 20 is row 65, which at 60 lines lies
  // on page 2.
  return page().lines ? GetScrollPosition().y / GetRowHeight() / page().lines + 1 : 1;
}

// The extra line is the one by which DrawPrintHeaderExtra advances y for the captions.
int ListView::GetHeaderLineCount() { return LScrollView::GetHeaderLineCount() + (GetHeaderBar() ? 1 : 0); }

void ListView::DrawPrintHeaderExtra(PaintContext& context, int& y, int line_height) {
  const ColumnBar* bar = GetHeaderBar();
  if (!bar) return;
  const int margin = TextMargin(context);
  const auto on_paper = [&](int x) {
    // kHidden is a mark and not a place, so it must not be scaled. Others count from the first
    // column: 230 at 50 percent becomes 115.
    return x == ColumnSet::kHidden ? x : (x - bar->GetColumnLeft(0)) * print_column_scale_ / 100;
  };
  for (int i = 0; i < bar->count(); i++) {
    RECT cell{on_paper(bar->GetColumnLeft(i)), y, on_paper(bar->GetColumnLeft(i + 1)), y + line_height};
    const bool left_aligned = bar->column(i).left_aligned;
    // The margin comes off the side where the text starts. A cell narrower than the margin becomes
    // empty instead of inverted, and is skipped below.
    if (left_aligned)
      cell.left = cell.left > cell.right - margin ? cell.right : cell.left + margin;
    else
      cell.right = std::max(cell.right - margin, cell.left);
    cell = IntersectRect(cell, context.row);
    if (IsRectEmpty(cell)) continue;
    const std::string caption = bar->GetCaption(i);
    const bool fits = context.GetTextExtent(caption).cx < Width(cell);
    // A caption too wide for its cell is set from the left even in a right-aligned column, so that
    // its beginning stays visible.
    context.DrawText(caption, cell, DT_SINGLELINE | DT_VCENTER | (!left_aligned && fits ? DT_RIGHT : DT_LEFT));
  }
  y += line_height;
}

void ActivateViewFocus(CView& view) {
  if (CFrameWnd* frame = view.GetParentFrame()) frame->ActivateFrame();
  // Activating the frame may already have given the view the focus.
  if (GetFocus() != view.m_hWnd) view.SetFocus();
}

}  // namespace uikit
