/*
 * Runs print jobs from CreatePrinterDC to EndDoc or AbortDoc and checks what they leave behind:
 * the text, permissions and size of a PDF, the words and the file that reach the print command,
 * and single pixels of a preview. The printer is a shell script called lp, which writes down its
 * arguments and ends with a status that the test sets. Reading the PDF's text back needs pdftotext
 * on the PATH.
 */
#include "platform/draw/printing.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "testkit/full_disk.h"
#include "testkit/test_folder.h"

namespace {

// Stands in for the program that takes print jobs.
void InstallPrinter(const TestFolder& folder, const std::string& script) {
  // The script first changes into the test's folder, so plain names such as job and fail mean
  // files there, whatever directory the job was started from.
  folder.Write("lp", "#!/bin/sh\ncd " + folder.path() + "\n" + script);
  std::filesystem::permissions(folder.Path("lp"), std::filesystem::perms::owner_all);
  // The folder stands in front, so a search for lp finds the script before an installed one. The
  // old PATH stays behind it, because the script itself needs cp and cat.
  setenv("PATH", (folder.path() + ":" + getenv("PATH")).c_str(), 1);
}

void PrintPages(HDC dc, std::initializer_list<const char*> pages) {
  for (const char* text : pages) {
    EXPECT_TRUE(StartPage(dc));
    TextOut(dc, 300, 300, text);
    EXPECT_TRUE(EndPage(dc));
  }
}

}  // namespace

TEST(Printing, APdfHoldsTheTextOfItsPages) {
  TestFolder folder;
  HDC dc = CreatePrinterDC({.file = folder.Path("letter.pdf"), .paper = "A4"});
  // 210 / 25.4 * 600 is 4960.6; the tolerance leaves room for rounding.
  EXPECT_NEAR(GetDeviceCaps(dc, HORZRES), 4960, 3);  // 210 mm at 600 dots per inch
  EXPECT_EQ(GetDeviceCaps(dc, LOGPIXELSY), 600);
  ASSERT_TRUE(StartDoc(dc, "Letter"));
  PrintPages(dc, {"Dear M\xFCller,", "page two"});
  EXPECT_TRUE(EndDoc(dc));
  ASSERT_EQ(std::system(("pdftotext " + folder.Path("letter.pdf") + " " + folder.Path("letter.txt")).c_str()), 0);
  // The byte FC comes back as the UTF-8 pair C3 BC, and pdftotext ends each page with a form feed.
  EXPECT_EQ(folder.Read("letter.txt"), "Dear M\xC3\xBCller,\n\n\fpage two\n\n\f");
  using std::filesystem::perms;
  EXPECT_EQ(std::filesystem::status(folder.Path("letter.pdf")).permissions(), perms::owner_read | perms::owner_write);

  // An aborted job leaves the earlier file alone.
  auto size = std::filesystem::file_size(folder.Path("letter.pdf"));
  // A context can take another job once EndDoc has finished the one before.
  ASSERT_TRUE(StartDoc(dc, "Letter"));
  PrintPages(dc, {"lost"});
  AbortDoc(dc);
  EXPECT_EQ(std::filesystem::file_size(folder.Path("letter.pdf")), size);
  DeleteDC(dc);

  // Neither does one for which the disk has no room.
  dc = CreatePrinterDC({.file = folder.Path("letter.pdf"), .paper = "A4"});
  ASSERT_TRUE(StartDoc(dc, "Letter"));
  PrintPages(dc, {"Dear M\xFCller,", "page two"});
  {
    // The disk is full only within this block, so the job has begun and its pages are drawn before
    // EndDoc meets the failure.
    const FullDisk disk(1000);
    EXPECT_FALSE(EndDoc(dc));
  }
  EXPECT_EQ(std::filesystem::file_size(folder.Path("letter.pdf")), size);
  DeleteDC(dc);

  // A missing folder is already reported by StartDoc, before a page is drawn.
  dc = CreatePrinterDC({.file = folder.Path("no/such/folder/letter.pdf")});
  EXPECT_FALSE(StartDoc(dc, "Letter"));
  DeleteDC(dc);
}

TEST(Printing, APrinterGetsTheJobWithItsCopies) {
  TestFolder folder;
  // Each argument is logged in brackets on a line of its own, which shows where one word ends and
  // the next begins. The last argument is taken as the path of the file to print and is copied.
  // The exit status is whatever the file fail holds, so that file must be written before EndDoc.
  InstallPrinter(
      folder,
      "for word in \"$@\"; do echo \"[$word]\" >>job; last=$word; done; cp \"$last\" job.pdf; exit $(cat fail)");
  // A printer name that looks like an option must still arrive as the value of -d.
  const PrinterSettings settings{.printer = "-o", .paper = "Letter", .copies = 3};
  EXPECT_TRUE(PrinterMakesCopies(settings));
  HDC dc = CreatePrinterDC(settings);
  folder.Write("fail", "0");
  ASSERT_TRUE(StartDoc(dc, "News; of `today`"));
  PrintPages(dc, {"one"});
  EXPECT_TRUE(EndDoc(dc));
  std::string job = folder.Read("job");
  // The semicolon and the backquotes in the title would split or change the command if a shell
  // read them, so the title has to arrive as one unchanged word.
  for (const char* word : {"[-d]\n[-o]", "[News; of `today`]", "[-n]\n[3]", "[media=Letter]"})
    EXPECT_NE(job.find(word), std::string::npos) << word << " in " << job;
  EXPECT_EQ(folder.Read("job.pdf").substr(0, 5), "%PDF-");

  // Now the script ends with status 1, which EndDoc has to report as false.
  folder.Write("fail", "1");
  ASSERT_TRUE(StartDoc(dc, "News"));
  PrintPages(dc, {"one"});
  EXPECT_FALSE(EndDoc(dc));
  DeleteDC(dc);
}

TEST(Printing, APreviewMeasuresLikeThePrinter) {
  HDC printer = CreatePrinterDC({.paper = "A4"});
  // One pixel stands for one millimetre of A4, so an inch of 600 printer dots covers 25.4 pixels.
  HBITMAP picture = CreateCompatibleBitmap(nullptr, 210, 297);
  HDC preview = CreatePreviewDC(printer, picture);
  ASSERT_NE(preview, nullptr);
  HFONT font = CreateFontIndirect({.lfHeight = -100, .lfFaceName = "Arial"});
  SelectObject(printer, font);
  SelectObject(preview, font);
  EXPECT_EQ(GetTextExtent(preview, "Preview"), GetTextExtent(printer, "Preview"));
  EXPECT_EQ(GetDeviceCaps(preview, VERTRES), GetDeviceCaps(printer, VERTRES));
  // In the picture the square runs from about 25.4 to 50.8 pixels. The samples below at 23, 38 and
  // 53 therefore lie before, inside and beyond it.
  FillSolidRect(preview, {600, 600, 1200, 1200}, RGB(255, 0, 0));  // the second inch each way
  DeleteDC(preview);

  HDC memory = CreateCompatibleDC(nullptr);
  SelectObject(memory, picture);
  EXPECT_EQ(GetPixel(memory, 23, 23), RGB(255, 255, 255));
  EXPECT_EQ(GetPixel(memory, 38, 38), RGB(255, 0, 0));
  EXPECT_EQ(GetPixel(memory, 53, 53), RGB(255, 255, 255));
  DeleteDC(memory);
  DeleteDC(printer);
  DeleteObject(picture);
  DeleteObject(font);
}
