// One text laid out for a printer, with a box of header lines before it and a number at the foot of each page.
//
//   TextPrintJob job(printer, text, settings);
//   for (int page = job.pages().first_page(); page <= job.pages().last_page(); ++page) job.PrintPage(dc, page);
//
// Several texts can share pages: each begins at NextStart() of the one before. The text must outlive its job, and its
// inline objects are measured for the printer meanwhile.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "mailapp/editor/layout/page_table.h"
#include "mailapp/editor/model/document_text.h"
#include "platform/draw/gdi.h"

namespace mailapp {

class HeaderBand;
class TextLayout;

struct PrintSettings {
  LOGFONT font;                // Its height and width count points.
  std::string formatted_face;  // The face for formatted text; empty for that of `font`.
  std::string title;
  std::vector<std::string> header_lines;  // Such as "Subject: Hello".
};

struct PrintStart {
  int page = 1;
  int height = 0;  // How much of that page is used already.
};

class TextPrintJob : private TextPresenter {
 public:
  // The view is passed on to the inline objects.
  TextPrintJob(HDC printer, DocumentText& text, PrintSettings settings, PrintStart start = {}, EView* view = nullptr);
  ~TextPrintJob() override;
  TextPrintJob(const TextPrintJob&) = delete;
  TextPrintJob& operator=(const TextPrintJob&) = delete;

  // The first page is the one after start.page when the header box has no room on that.
  const PageTable& pages() const { return pages_; }
  PrintStart NextStart() const;

  enum class Footer { kPageNumber, kNone };  // Only one of the texts on a page prints the number.
  void PrintPage(HDC dc, int page, Footer footer = Footer::kPageNumber);

 private:
  std::vector<TextOffset> SoftBreaks(TextRange range) override;
  SIZE PrintPageSize() const override { return printable_; }

  DocumentText& text_;
  EView* const view_;
  TextPresenter* const screen_presenter_;
  POINT margin_;
  SIZE printable_;
  int rule_width_ = 1;
  int header_top_ = 0, footer_top_ = 0;
  HFONT font_ = nullptr, formatted_font_ = nullptr;
  std::unique_ptr<HeaderBand> band_;
  std::unique_ptr<TextLayout> layout_;
  PageTable pages_;
};

}  // namespace mailapp
