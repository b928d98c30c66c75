// How the rows of an item list look, apart from what they show.
#include <algorithm>

#include "mailapp/shell/lists/item_list_view.h"
#include "mailapp/shell/lists/row_painter.h"
#include "mailapp/shell/settings/doc_stand.h"
#include "platform/base/resources.h"
#include "uikit/views/column_bar.h"

namespace mailapp {
namespace {

constexpr int kRoomBehindText = 30, kEmptyTextLeft = 5;

}  // namespace

ListRowColors ItemListView::ColorsOf(int row) {
  const Colors& own = place().identity().colors;
  const bool of_system = uikit::mouse_options.system_colors;
  const COLORREF highlight = of_system ? GetSysColor(COLOR_HIGHLIGHT) : own[kListSelectedBackground];
  if (IsRowSelected(row)) {
    const COLORREF text = of_system ? GetSysColor(COLOR_HIGHLIGHTTEXT) : own[kListSelectedText];
    return {text, text, highlight};
  }
  // Selected rows have returned already, so being selected wins over being hot. If the highlight
  // equals the background, hot text would vanish, and the row keeps its usual colours.
  if (row == hot_row_ && highlight != own[kListBackground]) return {highlight, highlight, own[kListBackground]};
  return {own[kListText], own[kListAuthorText], own[kListBackground]};
}

void ItemListView::DrawContent(uikit::PaintContext& context) {
  // DrawRow raises this to the right edge of the widest row painted in this pass, so it starts
  // again at 0.
  text_edge_ = 0;
  SetBkMode(context.dc(), TRANSPARENT);
  if (!layout_) {
    context.SetFillColor(ColorsOf(0).background);
    return context.Fill(context.bounds);
  }
  ListView::DrawContent(context);
  if (const uikit::ColumnBar* bar = GetHeaderBar(); bar && bar->view() == this && bar->IsDragging()) {
    context.SetLineColor(place().identity().colors[kListText]);
    context.Fill(bar->GetDragLine());
  }
  // If the widest text reached 400, NoteWidth gets 430. When it returns true, a refresh is posted
  // instead of drawing again inside this painting.
  if (text_edge_ && layout_->NoteWidth(text_edge_ + kRoomBehindText)) PostRefresh();
}

// Rows past the end are filled with the background as well. Only row 0 of an empty list can carry
// a text there, and it stays blank if EmptyTextId() is 0.
void ItemListView::DrawRow(uikit::PaintContext& context, int row, int) {
  RowPainter painter(context, ColorsOf(row));
  context.SetFillColor(painter.colors().background);
  context.Fill(context.row);
  if (row < row_count_) {
    PaintRow(painter, row);
    if (row == current_row_) painter.DrawRowFocus();
    text_edge_ = std::max(text_edge_, painter.text_edge());
  } else if (const unsigned empty = row == 0 ? EmptyTextId() : 0) {
    painter.DrawText(LoadString(empty), kEmptyTextLeft, painter.colors().text);
  }
}

}  // namespace mailapp
