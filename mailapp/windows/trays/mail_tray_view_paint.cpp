// How a row of a tray is drawn: three glyphs, then the columns.
#include "mailapp/shell/lists/row_painter.h"
#include "mailapp/windows/boxes/doc_tray.h"
#include "mailapp/windows/boxes/frame_mail_box.h"
#include "mailapp/windows/trays/box_col_header.h"
#include "mailapp/windows/trays/mail_tray_view.h"
#include "mailapp/windows/trays/strings.h"
#include "mailapp/windows/trays/tray_list_model.h"
#include "mailapp/windows/trays/tray_row.h"
#include "platform/base/resources.h"

namespace mailapp {
namespace {

constexpr int kStateGlyphX = 8, kPlaceGlyphX = 20, kDirectionGlyphX = 43;
constexpr char kNotArrived[] = "------";

}  // namespace

// Until Reload() has filled the list there is no text, so a list that was not read yet is not
// called empty.
unsigned MailTrayView::EmptyTextId() { return filled_ ? tray().EmptyTextId(*this, model_->has_hidden()) : 0; }

void MailTrayView::PaintRow(RowPainter& painter, int number) {
  const items::MessageItem* item = model_->RowItem(number);
  const BoxColHeader* columns = Columns();
  if (!item || !columns) return;
  const TrayRow row = PrepareRow(*item, model_->listing().kind);
  painter.DrawGlyph(row.state, kStateGlyphX);
  painter.DrawGlyph(row.place, kPlaceGlyphX);
  painter.DrawGlyph(row.direction, kDirectionGlyphX);
  // The count shares its place with the direction glyph and is drawn after it, so that the glyph
  // cannot cover it.
  painter.DrawNumber(row.deliveries, kDirectionGlyphX);

  // `position` counts from left to right on the screen, and ColumnAt() tells which column stands
  // there. The drawing must not assume a fixed order of columns.
  for (int position = 0; position < BoxColHeader::kColumns; position++) {
    const int left = columns->GetListLeft(position) + BoxColHeader::kTextInset;
    const int right = std::min(columns->GetListLeft(position + 1), uikit::kFarthestDot);
    const BoxColHeader::TrayColumn column = columns->ColumnAt(position);
    // A date column also gets the subject here, which does no harm because the date branch below
    // does not use the text.
    const std::string& text = column == BoxColHeader::kAuthor      ? row.author
                              : column == BoxColHeader::kRecipient ? row.recipient
                                                                   : row.subject;
    // Text in the last position is drawn without a right limit, as no column follows it. A date
    // keeps its limit even there.
    if (column == BoxColHeader::kSent || column == BoxColHeader::kArrived)
      PaintDate(painter, *item, column == BoxColHeader::kSent, left, right);
    else if (position + 1 < BoxColHeader::kColumns)
      painter.DrawCellText(text, left, right);
    else
      painter.DrawText(text, left, painter.colors().text);
  }
}

void MailTrayView::PaintDate(RowPainter& painter, const items::MessageItem& item, bool is_sent, int left, int right) {
  // The inset may exceed a very narrow column: with edges at 100 and 102 and an inset of 4, left
  // is 104 and nothing is drawn.
  if (left >= right) return;
  if (!is_sent && model_->listing().kind == TrayKind::kOutTray) return painter.DrawCellText(kNotArrived, left, right);
  // The tabs between the fields match the stops from MeasureDateColumns(), which formats with the
  // same separator.
  const std::string date =
      is_sent ? tray().sent_dates().Format(item.sent, '\t') : tray().arrival_dates().Format(item.arrival, '\t');
  if (date.empty()) return painter.DrawCellText(LoadString(text::kUnknownDate), left, right);
  painter.DrawTabbedText(date, left, right, is_sent ? sent_stops_ : arrival_stops_);
}

// The fields of all dates stand below each other.
void MailTrayView::MeasureDateColumns() {
  const uikit::DrawContext context = GetDrawContext();
  const auto stops_of = [&](const uikit::DateDisplay& display) {
    // Each field gives two stops, its begin and its end, so three fields make six. PaintDate()
    // relies on this order.
    std::vector<int> stops;
    for (const Span& field :
         MeasureDateFields(context, [&](core::TimeValue time) { return display.Format(time, '\t'); }))
      stops.insert(stops.end(), {field.begin, field.end});
    return stops;
  };
  // Sent and arrival dates have displays of their own, so their fields may differ in width and
  // need separate stops.
  sent_stops_ = stops_of(tray().sent_dates());
  arrival_stops_ = stops_of(tray().arrival_dates());
}

void MailTrayView::OnDateFormatChanged() {
  // The stops must be measured before the rows are painted again, or new dates would be set at the
  // old places.
  MeasureDateColumns();
  Invalidate(false);
}

void MailTrayView::FitPaneToRows() {
  // A parent frame of another type has no pane to fit and is left alone.
  if (auto* box = dynamic_cast<FrameMailBox*>(GetParentFrame())) box->SetRowHeight(GetRowHeight());
}

void MailTrayView::OnViewFontChanged() {
  // The base class goes first, so that the row height and the date fields are then measured in the
  // new font.
  ItemListView::OnViewFontChanged();
  FitPaneToRows();
  MeasureDateColumns();
}

}  // namespace mailapp
