// Printing: a context whose unit is one dot of the printer. A job ends on a printer, or in a PDF file where none is
// chosen.
//
//   HDC dc = CreatePrinterDC(settings);
//   StartDoc(dc, "Letter");
//   for each page: StartPage(dc), draw, EndPage(dc)
//   EndDoc(dc) or AbortDoc(dc)
//   DeleteDC(dc);
#pragma once

#include <string>
#include <vector>

#include "platform/draw/gdi.h"

struct PrinterSettings {
  std::string printer;  // If it is empty, the job goes to a PDF file.
  std::string file;     // The PDF's path. If it is empty, the file is named after the job, in the user's documents.
  std::string paper;    // "A4", "Letter" and the like. If it is empty, the country's usual size is used.
  bool landscape = false;
  int copies = 1;
  bool collate = true;
  bool operator==(const PrinterSettings&) const = default;
};

std::vector<std::string> GetPrinters();
std::vector<std::string> GetPapers();
std::string GetPaper(const PrinterSettings& settings);  // Returns the default if no paper is set.
PrinterSettings GetDefaultPrinter();                    // Without a printer it selects a PDF file.

// The file that printing would write or replace; empty for a printer, and when the name is left to the system.
std::string GetNamedPdfPath(const PrinterSettings& settings);
// Returns whether the printer makes the copies. If not, the program prints the pages again.
bool PrinterMakesCopies(const PrinterSettings& settings);

// Page metrics are known at once; what is drawn outside a page is lost. Margins are the program's own.
HDC CreatePrinterDC(const PrinterSettings& settings);
[[nodiscard]] bool StartDoc(HDC dc, const std::string& title);
bool StartPage(HDC dc);
bool EndPage(HDC dc);
[[nodiscard]] bool EndDoc(HDC dc);  // false when the job could not be written or handed over
void AbortDoc(HDC dc);              // nothing is printed, and no file stays

// One page as the printer would print it, shrunk to fill a picture. The context measures like the printer's.
HDC CreatePreviewDC(HDC printer, HBITMAP picture);
