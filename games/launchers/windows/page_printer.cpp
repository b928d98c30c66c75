/*
 * Prints a page by laying it out for the printer's width and cutting the layout into sheets.
 * PrintPage owns the printer's device context and the document, and runs PrintSheets once for each
 * copy that it has to make itself.
 */
#include "games/launchers/windows/page_printer.h"

#include "outside/pages/page_layout.h"

namespace games {
namespace {

constexpr pages::PageLayout::Colors kInk{RGB(0, 0, 0), RGB(0, 0, 0), RGB(0, 0, 0xA0)};

void PrintSheets(const pages::Page& page, HDC dc, int first_sheet, int last_sheet) {
  // Half an inch on each side: 300 dots at 600 dots per inch.
  const POINT margin{GetDeviceCaps(dc, LOGPIXELSX) / 2, GetDeviceCaps(dc, LOGPIXELSY) / 2};
  const int room = GetDeviceCaps(dc, VERTRES) - 2 * margin.y;
  const pages::PageLayout layout(page, dc, GetDeviceCaps(dc, HORZRES) - 2 * margin.x);
  // The first sheet is printed even if the layout has no height. Sheets before first_sheet are
  // still measured, since each one starts where the last ended.
  for (int sheet = 1, top = 0; sheet <= last_sheet && (sheet == 1 || top < layout.height()); sheet++) {
    const int bottom = layout.End(top, room);
    if (sheet >= first_sheet) {
      StartPage(dc);
      layout.Paint(dc, margin, top, bottom, kInk);
      EndPage(dc);
    }
    top = bottom;
  }
}

}  // namespace

bool PrintPage(const pages::Page& page, const PrinterSettings& settings, int first_sheet, int last_sheet) {
  const HDC dc = CreatePrinterDC(settings);
  if (!dc) return false;
  bool printed = StartDoc(dc, page.title().empty() ? "QuorWgl" : page.title());
  if (printed) {
    const int copies = PrinterMakesCopies(settings) ? 1 : settings.copies;
    for (int i = 0; i < copies; i++) PrintSheets(page, dc, first_sheet, last_sheet);
    printed = EndDoc(dc);
  }
  DeleteDC(dc);
  return printed;
}

}  // namespace games
