/*
 * Shows the ledger's rows beneath a header of columns and looks after the fonts, the date format
 * and copying. OnInitialUpdate loads the settings and makes the header before the layout, whose
 * width depends on it; until the layout exists, notices from the document and new sizes are passed
 * over. A change of rows comes as two notices: at the first the view bookmarks its top, focus and
 * anchor rows, and at the second it looks them up among the new rows and scrolls to match.
 */
#include "duvariv/costs/windows/callcost_view.h"

#include <algorithm>

#include "core/base/busy_cursor.h"
#include "duvariv/commands.h"
#include "duvariv/costs/windows/call_columns.h"
#include "duvariv/costs/windows/callcost_frame.h"
#include "duvariv/costs/windows/cost_dialogs.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/settings/configuration.h"
#include "platform/base/resources.h"
#include "platform/frame/standard_commands.h"
#include "platform/window/clipboard.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/settings/appearance_settings.h"

namespace duvariv {
namespace {

// The print preview hides all bars with such a number.
constexpr unsigned kHeaderBar = 0xE810;
constexpr std::string_view kScreenFontKey = "ScreenFont", kPrintFontKey = "PrintFont";
// The screen height is negative, which in a LOGFONT means the height of the characters without
// their leading. The print height is kept as a positive number of points, and OnPrintFont keeps to
// that.
constexpr int kUsualHeight = -12, kUsualPoints = 8;

// The kit's usual fonts are too wide for the columns.
LOGFONT LoadFont(std::string_view key, FontKind kind, const LOGFONT& usual) {
  const ProfileStore& settings = GetConfiguration().settings();
  return settings.GetString(kCostSection, "", key).empty() ? usual
                                                           : LoadFontSetting(settings, kCostSection, "", key, kind);
}

}  // namespace

const MessageMap& CallcostView::Messages() {
  static const MessageMap map{ListView::Messages(),
                              {
                                  On(WM_KEYDOWN, &CallcostView::OnKeyDown),
                                  On(WM_TIMER, &CallcostView::OnTimer),
                                  On(WM_DESTROY, &CallcostView::OnDestroy),
                                  OnCommand(ID_EDIT_COPY, &CallcostView::OnCopy),
                                  OnUpdate(ID_EDIT_COPY, &CallcostView::OnUpdateCopy),
                                  OnCommand(ID_FILE_PRINT, &CallcostView::OnFilePrint),
                                  OnCommand(ID_FILE_PRINT_PREVIEW, &CallcostView::OnFilePrintPreview),
                                  OnCommand(command::kCallDateFormat, &CallcostView::OnDateFormat),
                                  OnCommand(command::kWindowFont, &CallcostView::OnFont),
                                  OnCommand(command::kPrintFont, &CallcostView::OnPrintFont),
                              }};
  return map;
}

void CallcostView::OnInitialUpdate() {
  const ProfileStore& settings = GetConfiguration().settings();
  dates_.Load(settings, kCostSection, "", "");
  print_font_ = LoadFont(kPrintFontKey, FontKind::kPrinted, {.lfHeight = kUsualPoints, .lfFaceName = "Arial"});
  SetViewFont(LoadFont(kScreenFontKey, FontKind::kSystem, {.lfHeight = kUsualHeight, .lfFaceName = "MS Sans Serif"}));
  header_.emplace(document(), [this] { LayOutAgain(); });
  header_->LoadLayout(settings);
  header_->Create(*GetParentFrame(), *this, kHeaderBar);
  layout_ = std::make_unique<ScrollLayout>(*this, true);
  layout_->Attach();
  DrawContext context = GetDrawContext();
  Remeasure(context, true);
  ShowTotals();
}

void CallcostView::OnDestroy() {
  // The window may go before OnInitialUpdate has made the header, and then there is no layout to
  // save.
  if (header_) {
    header_->SaveLayout(GetConfiguration().settings());
    GetConfiguration().settings().Save();
  }
  ListView::OnDestroy();
}

CallTexts CallcostView::Texts() const {
  // The result refers to the carrier table but has its own copies of the date format and the sort
  // order, so it is made anew for each use and not kept.
  return {GetCallLog().carriers(), CallcostDoc::NameOfSeat, dates_, document().ledger().settings().sort};
}

// ---- Following the document

void CallcostView::OnDocumentChanged(CView*, LPARAM hint, void*) {
  if (!layout_) return;
  // Nothing is repainted yet, since the rows are about to change.
  if (hint == CallcostDoc::kRowsWillChange) return KeepPlace();
  // With kLooksChanged the rows are still in their places, so only the painting and the totals
  // follow.
  if (hint == CallcostDoc::kRowsChanged) RestorePlace();
  Invalidate(false);
  header_->Invalidate(false);
  ShowTotals();
}

// A list that shows its beginning goes on doing so, whatever comes to stand there.
void CallcostView::KeepPlace() {
  const int top_row = RowFromY(GetScrollPosition().y);
  kept_top_ = top_row ? RowBookmark(rows(), top_row) : RowBookmark();
  kept_focus_ = {rows(), focus_row_};
  kept_anchor_ = {rows(), anchor_row_};
}

void CallcostView::RestorePlace() {
  focus_row_ = kept_focus_.Find(rows());
  anchor_row_ = kept_anchor_.Find(rows());
  // The hot row is dropped and not looked up, since its number may now stand for another record.
  hot_row_ = kNoRow;
  LayOutRows(kept_top_.Find(rows()));
}

void CallcostView::ShowTotals() {
  // The cast isn't checked, so this view can only live in a CallcostFrame.
  static_cast<CallcostFrame*>(GetParentFrame())->status_bar().ShowTotals(document().ledger());
}

int CallcostView::ColumnsWidth() {
  // The last column is as wide as its contents ask. It takes the wider of the longest carrier name
  // with its slack and the caption: a name of 90 and a caption of 100 give 120.
  constexpr int kCarrierSlack = 30, kLast = kCallColumnCount - 1;
  const CarrierTable& carriers = GetCallLog().carriers();
  const DrawContext context = GetDrawContext();
  int widest = 0;
  for (const CarrierId id : {kFreeCarrier, kUnknownCarrier})
    widest = std::max<int>(widest, context.GetTextExtent(carriers.NameOf(id)).cx);
  for (const CarrierEntry& entry : carriers.entries())
    widest = std::max<int>(widest, context.GetTextExtent(entry.name).cx);
  return header_->GetListLeft(kLast) +
         std::max(widest + kCarrierSlack, header_->CaptionWidth(header_->GetCaption(kLast)));
}

void CallcostView::LayOutRows(int top_row) {
  layout_->SetExtent({ColumnsWidth(), GetRowCount() * GetRowHeight()});
  // The sideways position stays, and the wanted row goes to the top: row 12 with rows 15 high
  // gives 180.
  layout_->SetTarget({GetScrollPosition().x, top_row * GetRowHeight()});
  layout_->Apply(ScrollLayout::kSizes | ScrollLayout::kPosition);
  Invalidate(false);
}

int CallcostView::RowHeightFor(int line_height) const {
  // The focus mark gets two pixel lines beyond the text, so a line height of 13 makes rows of 15.
  constexpr int kFocusLines = 2;
  return line_height + kFocusLines;
}

void CallcostView::OnViewSized(UINT, SIZE size) {
  if (layout_) layout_->SetViewSize(size);
}

// ---- Commands

LRESULT CallcostView::DoContextMenu(HWND, POINT screen) {
  // Windows passes -1 when the menu is asked for by keyboard. It then opens at the lower edge of
  // the focus row: for row 4 with rows 15 high, at 75 in the document, turned into screen
  // coordinates.
  if (screen.x == -1)
    screen = ClientToScreen(DocToClient(POINT{GetScrollPosition().x, (focus_row_ + 1) * GetRowHeight()}));
  const HMENU menu = MakeCallCostPopup();
  TrackPopupMenu(menu, TPM_RIGHTBUTTON, screen, *GetParentFrame());
  DestroyMenu(menu);
  return 0;
}

void CallcostView::OnCopy() {
  const BusyCursor busy;
  const CallTexts texts = Texts();
  std::string lines;
  for (const CallRecord* row : rows())
    if (row->selected) lines += texts.CopiedLine(*row);
  // The text is ready before the clipboard is touched, so with nothing selected the clipboard
  // keeps what it had.
  if (lines.empty() || !OpenClipboard(m_hWnd)) return;
  // Emptying also makes this window the clipboard's owner, which has to come before new data is
  // set.
  EmptyClipboard();
  SetClipboardData(CF_TEXT, lines);
  CloseClipboard();
}

void CallcostView::OnDateFormat() {
  const std::optional<DateDisplay> chosen = RunDateFormatDialog(*GetParentFrame(), dates_);
  if (!chosen) return;
  dates_ = *chosen;
  dates_.Save(GetConfiguration().settings(), kCostSection, "", "");
  GetConfiguration().settings().Save();
  DrawContext context = GetDrawContext();
  // Dates in the new format may take another width, so the measures are taken again.
  Remeasure(context, true);
}

void CallcostView::OnFont() {
  ChangeFont(LoadString(text::kCallFontName), [](const LOGFONT& font) {
    WriteFontSetting(GetConfiguration().settings(), kCostSection, "", kScreenFontKey, font);
    GetConfiguration().settings().Save();
  });
}

void CallcostView::OnPrintFont() {
  constexpr int kPointsPerInch = 72;
  SystemDialog<CFontDialog> dialog;
  dialog.owner = *GetParentFrame();
  dialog.title = LoadString(text::kCallPrintFontTitle);
  // At 72 dots to the inch a dot is a point, so the dialog can work in points throughout. A stored
  // height of 8 goes in as -8, the sign for character height.
  dialog.dots_per_inch = kPointsPerInch;
  dialog.font = print_font_;
  dialog.font.lfHeight = -print_font_.lfHeight;
  if (dialog.DoModal() != IDOK) return;
  print_font_ = dialog.font;
  // Whichever sign the dialog returns, the stored height is positive again, as the next opening of
  // the dialog and the setting in points expect.
  print_font_.lfHeight = std::abs(print_font_.lfHeight);
  WriteFontSetting(GetConfiguration().settings(), kCostSection, "", kPrintFontKey, print_font_, FontHeight::kPoints);
  GetConfiguration().settings().Save();
}

}  // namespace duvariv
