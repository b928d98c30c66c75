// How a scrolling view comes onto paper:
//
//     left margin
//     |  header lines, DrawPrintHeaderExtra    header_block
//     |  DrawContent, `lines` lines high
//     |  footer lines                          footer_block
//
// The copies that the printer doesn't make are printed here, as NextCopyPage says; the loop is the class library's
// (platform/frame/print_info.h).
#include <utility>

#include "core/base/busy_cursor.h"
#include "core/base/format.h"
#include "platform/base/resources.h"
#include "platform/frame/strings.h"
#include "platform/frame/win_app.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/views/lscroll_view.h"
#include "uikit/views/strings.h"
#include "uikit/views/xpreview_view.h"

namespace uikit {

namespace {

// At 600 units per inch the left margin is 450 units and the others are 300.
constexpr int kLeftMargin = 75, kOtherMargins = 50;  // in hundredths of an inch
constexpr int kRulesPerInch = 127;                   // a rule is 0.2 mm wide

// A negative height asks GDI for the height of the characters without internal leading: 10 points
// at 600 dots per inch give -83. The font is the caller's to delete.
HFONT PrinterFont(LOGFONT font, HDC printer) {  // from points
  font.lfHeight = -font.lfHeight * GetDeviceCaps(printer, LOGPIXELSY) / 72;
  font.lfWidth = font.lfWidth * GetDeviceCaps(printer, LOGPIXELSX) / 72;
  return CreateFontIndirect(font);
}

}  // namespace

void LScrollView::OnFilePrintPreview() {
  if (!DoPrintPreview(new XPreviewView)) AfxMessageBox(LoadString(text::kNoPreview));
}

bool LScrollView::PreparePrinting(CPrintInfo* info) {
  {
    // The block ends this object's life before the copies are read. If the user cancels, the copy
    // counters keep their values.
    const PrintJobDialog dialog(*info);
    if (!DoPreparePrinting(info)) return false;
  }
  copies_ = copies_left_ = info->GetCopies();
  return true;
}

// Measures the page once for the whole job. Each step needs the one before: the fonts give the
// line heights, these give the blocks and the number of lines, and a derived view can use all of
// that in OnPrintFontsReady and GetPageCount.
void LScrollView::OnBeginPrinting(HDC dc, CPrintInfo* info) {
  BusyCursor busy;
  const Mapping mapping = GetPrintMapping();
  PaintContext context{DrawContext(dc, mapping)};
  const DocUnits& units = context.units();

  DeletePrintFonts();
  page_.body_font = PrinterFont(print_font_, dc);
  LOGFONT header = print_font_;
  header.lfWeight = FW_BOLD;
  page_.header_font = PrinterFont(header, dc);
  const HFONT before = context.SelectObject(page_.header_font);
  page_.header = *context.GetTextMetrics();
  context.SelectObject(page_.body_font);
  page_.body = *context.GetTextMetrics();

  const SIZE per_inch = context.GetUnitsPerInch();
  // 600 units per inch give a rule of 4; at 200 the division gives 1, which is raised to 2.
  page_.rule = std::max(per_inch.cy / kRulesPerInch, 2);
  page_.left = per_inch.cx * kLeftMargin / 100;
  page_.top = per_inch.cy * kOtherMargins / 100;
  page_.printable = {units.XToDoc(GetDeviceCaps(dc, HORZRES)) - page_.left - per_inch.cx * kOtherMargins / 100,
                     units.YToDoc(GetDeviceCaps(dc, VERTRES)) - page_.top - per_inch.cy * kOtherMargins / 100};
  // At least 1, because the number of lines is found by dividing by it.
  page_.body_line = std::max(page_.body.tmHeight + page_.body.tmExternalLeading, 1);
  page_.header_line = page_.header.tmHeight + page_.header.tmExternalLeading;
  page_.header_block = GetHeaderLineCount() * page_.header_line;
  page_.footer_block = GetFooterLineCount() * page_.header_line;
  // Only whole lines count: 5750 units with lines of 95 hold 60. Where the blocks leave no room
  // the result is 0, and PreparePage then ends the job.
  page_.lines = std::max((page_.printable.cy - page_.header_block - page_.footer_block) / page_.body_line, 0);
  OnPrintFontsReady(context);

  // Asked only after OnPrintFontsReady, so that a view can lay out its pages there.
  info->SetMaxPage(GetPageCount());
  if (info->m_bPreview) info->m_nCurPage = std::max(GetPreviewStartPage(), 1);
  // The print fonts live on in page_ and are deleted later, so none may stay selected.
  context.SelectObject(before);
}

// On the screen there is no `info` and the base call runs once. On paper it runs again when
// PreparePage has gone back to the first page for another copy, since the page number has changed.
void LScrollView::OnPrepareDC(HDC dc, CPrintInfo* info) {
  do XMDIView::OnPrepareDC(dc, info);
  while (info && !PreparePage(dc, info));
}

bool LScrollView::PreparePage(HDC, CPrintInfo* info) {
  info->m_bContinuePrinting = false;
  // No room for a line, or the user has cancelled: the page doesn't exist and the job ends.
  if (page_.lines < 1 || !AfxAbortProc()) return true;
  info->m_bContinuePrinting = info->m_nCurPage <= GetPageCount();
  // Past the last page, a collated job may start again. The preview shows one copy only.
  if (info->m_bContinuePrinting || info->m_bPreview || !NextCopy(info)) return true;
  info->m_bContinuePrinting = true;
  return false;
}

void LScrollView::OnPrint(HDC dc, CPrintInfo* info) {
  const auto context = CreatePaintContext(DrawContext(dc, GetPrintMapping()));
  context->preview = info->m_bPreview;
  const HFONT before = context->SelectObject(page_.header_font);
  const auto [width, height] = page_.printable;

  // From here on, 0, 0 is the corner inside the margins.
  context->OffsetOrigin({page_.left, page_.top});
  context->row = {0, 0, width, height};
  context->SetClipRect(context->row);
  int y = 0;
  for (const std::string& line : header_lines_) {
    DrawPageLine(*context, line, y, info->m_nCurPage);
    y += page_.header_line;
  }
  // The body starts at header_block whatever is drawn here, so a view that adds lines must count
  // them in GetHeaderLineCount.
  DrawPrintHeaderExtra(*context, y, page_.header_line);
  y = height - page_.footer_block;
  for (const std::string& line : footer_lines_) {
    DrawPageLine(*context, line, y, info->m_nCurPage);
    y += page_.header_line;
  }

  context->SelectObject(page_.body_font);
  // The header's clip goes before the origin moves down to the body, which gets a clip of its own.
  context->ResetClip(true);
  context->OffsetOrigin({0, page_.header_block});
  context->row = {0, 0, width, page_.lines * page_.body_line};
  context->SetClipRect(context->row);
  if (const auto box = context->GetClipBox()) {
    context->bounds = *box;
    DrawContent(*context);
  }
  context->SelectObject(before);
  // Comes last because it may change m_nCurPage, which the header and footer lines print.
  NextCopyPage(info);
}

void LScrollView::DrawPageLine(PaintContext& context, std::string_view line, int y, int page) {
  if (line.empty()) return;
  enum Code : char { kPageNumber = 1, kRule, kCentre, kRight };
  std::string text;
  int x = 0, align = TA_LEFT;
  const int width = page_.printable.cx;
  // Takes codes off the front until the text begins. Without the cast, bytes from 128 up could
  // count as negative and be taken for codes.
  for (; !line.empty() && static_cast<unsigned char>(line[0]) < ' '; line.remove_prefix(1)) {
    switch (line[0]) {
      case kPageNumber:
        text = FormatRes(text::kPrintedPageNumber, page);
        break;
      case kRule: {
        const int middle = y + page_.body_line / 2;
        context.DrawRule({0, middle}, {width, middle}, PS_SOLID, page_.rule, 0);
        break;
      }
      case kCentre:
        x = width / 2, align = TA_CENTER;
        break;
      case kRight:
        x = width, align = TA_RIGHT;
        break;
    }
  }
  // The text goes before the page number, although the number's code stood in front of it. A line
  // with nothing but a rule ends up empty here.
  text.insert(0, line);
  if (text.empty()) return;
  const int before = SetTextAlign(context.dc(), align);
  context.TextOut(x, y, text);
  SetTextAlign(context.dc(), before);
}

void LScrollView::OnEndPrinting(HDC, CPrintInfo*) { DeletePrintFonts(); }

void LScrollView::DeletePrintFonts() {
  for (HFONT* font : {&page_.body_font, &page_.header_font})
    if (*font) DeleteObject(std::exchange(*font, nullptr));
}

// ---- Copies: 1 2 1 2 when they are collated, else 1 1 2 2

void LScrollView::NextCopyPage(CPrintInfo* info) {
  // The class library's loop adds `step` after each page, so the page set here is one step before
  // the one wanted. With two collated copies of pages 1 to 2, page 2 sets 0 and the loop goes on
  // with 1. Uncollated, page 1 sets 0 once, and the second time the counter is refilled for page
  // 2.
  if (copies_ <= 1 || info->m_bPreview) return;
  const auto [from, to, step] = info->GetPages();
  if (info->m_pPD->settings.collate) {
    if (info->m_nCurPage == to && --copies_left_ > 0) info->m_nCurPage = from - step;
  } else if (--copies_left_ > 0) {
    info->m_nCurPage -= step;
  } else {
    copies_left_ = copies_;
  }
}

// For collated jobs whose pages run out before the last page asked for, so that NextCopyPage never
// sees that page. It is called before a page is printed, so it sets the first page itself, not one
// step before.
bool LScrollView::NextCopy(CPrintInfo* info) {
  if (copies_ <= 1 || !info->m_pPD->settings.collate || --copies_left_ <= 0) return false;
  info->m_nCurPage = info->GetPages().from;
  return true;
}

}  // namespace uikit
