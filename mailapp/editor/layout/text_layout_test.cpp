/*
 * Checks how a text is divided into lines, where lines begin, how much an edit lays out again, how
 * quotations are wrapped for a reply and what a printed text contains. The fixture holds one text,
 * one layout that refers to it, and a device context with two fonts. With the fixed font the
 * expected breaks follow from counting twenty columns. The random test instead compares the
 * updated layout with one built from nothing. Options and ruler stay as a test has set them until
 * it ends, so its later checks build on its earlier ones.
 */
#include "mailapp/editor/layout/text_layout.h"

#include <gtest/gtest.h>

#include <random>

#include "mailapp/editor/layout/quote_wrapping.h"
#include "mailapp/editor/layout/text_print_job.h"
#include "mailapp/editor/model/format_marks.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "platform/draw/printing.h"
#include "testkit/test_folder.h"

namespace mailapp {
namespace {

// A text that is twenty characters wide, unless a test moves the margin.
class Layout : public testing::Test {
 protected:
  // The DC goes first, because GDI can't delete a font that is still selected into one.
  ~Layout() override {
    DeleteDC(dc);
    DeleteObject(fixed);
    DeleteObject(proportional);
  }

  void LayOut(TextLayout& some, HFONT font) {
    some.Measure(context, {.font = font});
    some.Update(context);
  }
  // With a slash where a line is wrapped.
  std::string Wrapped(std::string_view sample) {
    text.Erase(kWholeText);
    InsertSample(text, sample);
    LayOut(layout, fixed);
    std::string lines;
    // Line ends are part of the exported text, so a slash appears only where a paragraph goes on.
    for (std::size_t line = 0; line < layout.lines().size(); ++line)
      lines += (layout.lines()[line].starts_paragraph ? "" : "/") + text.ExportText(layout.RangeOf(line));
    return lines;
  }

  // Members are initialised in this order. The context takes the DC and the layout refers to the
  // text, so those two must be declared before them.
  HDC dc = CreateDC(nullptr);
  uikit::DrawContext context{dc, uikit::DocUnits()};
  HFONT fixed = CreateFontIndirect({.lfHeight = -13, .lfFaceName = "Courier New"});
  HFONT proportional = CreateFontIndirect({.lfHeight = -13, .lfFaceName = "Arial"});
  // RightEdge counts wrap columns in half characters: 40 * char_width / 2 is twenty characters, as
  // wide as the margin allows.
  DocumentText text{{.right_margin = 40, .quoted_wrap_column = 40}};
  TextLayout layout{text};
};

TEST_F(Layout, BreaksLinesBetweenWordsWhereItCan) {
  // The first three words fill exactly twenty columns. The four blanks hang over the edge, and
  // only the next word moves down.
  EXPECT_EQ(Wrapped("twenty characters in    a line\nnext"), "twenty characters in    /a line\nnext");
  // The long word starts at column 3 and has 17 columns left. That is at least the ten BreakWord
  // asks for, and 25 wouldn't fit on any line, so it is split here.
  EXPECT_EQ(Wrapped("an " + std::string(25, 'x')), "an " + std::string(17, 'x') + "/" + std::string(8, 'x'));
  // Here only 3 columns are left behind the 17 characters, so even a word that must be split
  // starts on a new line.
  EXPECT_EQ(Wrapped("little room left " + std::string(21, 'x')), "little room left /" + std::string(20, 'x') + "/x");
  EXPECT_EQ(Wrapped("{3}a quoted line is never wrapped"), "a quoted line is never wrapped");
  // Sixty half characters are thirty columns. The second line has 23 characters before its last
  // word and would need 33.
  text.options().quoted_wrap_column = 60;
  EXPECT_EQ(Wrapped(">an edited quotation keeps\n>lines of up to thirty characters"),
            ">an edited quotation keeps\n>lines of up to thirty /characters");
  Wrapped("{3}forwarded text keeps them too");
  text.ChangeKind(kWholeText, BlockKind::kPlain);
  text.Seek(0);
  // With the hyphen the line has exactly thirty characters. It stays whole only while the wider
  // edge of former quotations applies; the margin alone would wrap it at twenty.
  text.InsertText("-");
  layout.Update(context);
  EXPECT_EQ(layout.lines().size(), 1u);
  // Now sixty columns are free. The 11 + 50 characters don't fit together, but the 50 fit on a
  // line of their own, so the address isn't split.
  text.mutable_ruler().SetRight(60 * text.ruler().grid());
  EXPECT_EQ(Wrapped("an address " + std::string(50, 'x')), "an address /" + std::string(50, 'x'));
}

TEST_F(Layout, NoLineIsFullOfTabs) {
  for (const char* kind : {"", "{3}"}) {
    Wrapped(kind + std::string(20'000, '\t') + "end");
    std::size_t longest = 0;
    for (std::size_t line = 0; line < layout.lines().size(); ++line)
      longest = std::max(longest, layout.Runs(line).size());
    // FitCode ends a line after 1000 codes. The quotation has no right edge, so its last thousand
    // tabs are followed by "end" as one more run.
    EXPECT_LE(longest, 1001u) << kind;
  }
}

TEST_F(Layout, AReaderWrapsQuotationsToo) {
  text.options().quoted_wrap_column = 0;  // Only writers have one.
  EXPECT_EQ(Wrapped(">an edited quotation goes on"), ">an edited quotation /goes on");
  text.Erase(kWholeText);
  text.set_kind(BlockKind::kQuoted);
  text.InsertText(">> Carl wants to sell the house");
  LayOut(layout, fixed);
  ASSERT_EQ(layout.lines().size(), 2u);
  std::string marks;
  // A wrapped line has no marks of its own in the text. LineMarker goes back to the start of the
  // paragraph for them, and the line begins three characters further right to leave them room.
  ASSERT_TRUE(layout.LineMarker(1, marks));
  EXPECT_EQ(marks, ">> ");
  EXPECT_EQ(layout.lines()[1].left - layout.lines()[0].left, 3 * layout.char_width());
}

TEST_F(Layout, LinesBeginAtTheMarginsOrBelowAHangingTab) {
  text.mutable_ruler().SetLeft(4 * text.ruler().grid());
  text.mutable_ruler().SetIndent(2 * text.ruler().grid());
  Wrapped("first line and its second\na^hangs here and here");
  std::vector<int> columns;
  for (const DisplayLine& line : layout.lines()) columns.push_back((line.left - layout.origin()) / layout.char_width());
  // A paragraph begins at the left margin, 4, and goes on at the indent, 2. Behind the hanging tab
  // the text starts at column 8, and its next line begins there too.
  EXPECT_EQ(columns, (std::vector{4, 2, 4, 8}));
}

TEST_F(Layout, EveryPlaceIsFoundAgainAtItsPoint) {
  InsertSample(text, "Words of several widths wrap here,\n\n\ttabs\ttoo\n{2}>and marks\n");
  LayOut(layout, proportional);
  // The place behind the last character counts as well, hence the "<=".
  for (TextOffset offset = 0; offset <= text.size(); ++offset)
    EXPECT_EQ(layout.PositionAt(layout.PointFor({offset})).offset, offset);
  // Far to the right of a wrapped line the offset is the one where the next line starts, since the
  // two lines share it.
  EXPECT_EQ(layout.PositionAt({5000, 0}), (LayoutPoint{layout.lines()[1].start, true}));
}

TEST_F(Layout, AfterRandomEditsItEqualsAFreshOne) {
  constexpr std::string_view kPieces[] = {"a",
                                          "word ",
                                          " ",
                                          "    ",
                                          "several short words ",
                                          "\n",
                                          "\t",
                                          "^",
                                          "@",
                                          "\f",
                                          "averyveryveryveryveryveryveryverylongword",
                                          "{2}>quoted\n",
                                          "{5}name "};
  // With a fixed seed and no library distribution, whose results may differ, the same edits come
  // on each run, and a reported step can be repeated.
  std::mt19937 random(3);
  for (const HFONT font : {fixed, proportional}) {
    UndoLog log(text);
    LayOut(layout, font);
    // The old layout is only updated, never measured again, so whatever an update fails to lay out
    // anew shows up as a difference.
    const auto equals_fresh = [&] {
      layout.Update(context);
      TextLayout fresh(text);
      LayOut(fresh, font);
      return layout.lines() == fresh.lines() && layout.Extent().cx == fresh.Extent().cx;
    };
    for (int step = 0; step < 600; ++step) {
      const UndoLog::Group group(&log);
      // One or two edits come before each update, so changes in two separate places must be
      // handled together. The group lets one Undo take back both.
      for (int edits = 1 + int(random() % 2); edits > 0; --edits) {
        text.Seek(random() % (text.size() + 1));
        if (random() % 3 == 0)
          text.Delete(1 + random() % 20);
        else
          InsertSample(text, kPieces[random() % std::size(kPieces)]);
      }
      ASSERT_TRUE(equals_fresh()) << "after step " << step;
    }
    while (log.CanUndo()) {
      log.Undo();
      ASSERT_TRUE(equals_fresh());
    }
    // The next font starts from this empty text with a log of its own.
    EXPECT_TRUE(text.empty());
  }
}

TEST_F(Layout, AKeyRedrawsOnlyItsLine) {
  Wrapped("one\ntwo\nthree\n");
  text.Seek(5);
  text.InsertText("x");
  // The line keeps its height, so those below it don't move and needn't be drawn again.
  const TextLayout::Band band = layout.Update(context);
  EXPECT_EQ(std::pair(band.top, band.bottom), std::pair(layout.lines()[1].top, layout.lines()[1].bottom()));
}

TEST_F(Layout, AQuotationIsWrappedOnceWithAMarkOnEachLine) {
  InsertSample(text, "Ann wrote a long line:\n{2}these words need more than one line\n\n");
  // The second pass finds lines that fit and have their marks, and must change nothing.
  for (int pass = 0; pass < 2; ++pass) {
    WrapQuotedText(text, context, fixed);
    EXPECT_EQ(AsSample(text), "Ann wrote a long line:\n{2}>these words need\n>more than one line\n>\n");
  }
  const std::string address(50, 'x');
  text.Erase(kWholeText);
  InsertSample(text, "{2}>see " + address + " *or*\n>" + address + " \n");
  WrapQuotedText(text, context, fixed);
  // The address is wider than a line but stays in one piece. The line is broken at the blank
  // behind it, which disappears there, while a blank before an existing line end is kept.
  EXPECT_EQ(AsSample(text), "{2}>see " + address + "\n>*or*\n>" + address + " \n");
}

// Each line of a list that is nested hundreds of times would begin with as many blanks.
TEST_F(Layout, ADeepListIsQuotedWithFewBlanks) {
  TextFormat deep;
  // At three blanks for each level, as level 2 has below, 250 levels would take 750.
  deep.level = 250;
  EXPECT_LE(PlainPrefix(deep, true).size(), 24u);
  deep.level = 2;
  EXPECT_EQ(PlainPrefix(deep, true), "      ");
}

TEST_F(Layout, ALineThatQuotesSomebodyElseKeepsHisMarks) {
  text.Erase(kWholeText);
  text.set_kind(BlockKind::kQuotedInReply);
  text.InsertText("> > Carl wants to sell the house");
  text.InsertCode(RecordType::kLineEnd);
  // A ">" inside a line is no quote mark, so the wrapped rest of this line gets only the reply's
  // own mark.
  text.InsertText(" 5 > 4 is true for all who can count");
  for (int pass = 0; pass < 2; ++pass) {
    WrapQuotedText(text, context, fixed);
    EXPECT_EQ(AsSample(text), "{2}>> > Carl wants to\n>> > sell the house\n> 5 > 4 is true for\n>all who can count");
  }
}

// Repeated on each new line, they would make the text many times as long.
TEST_F(Layout, ALineOfNothingButMarksQuotesNobody) {
  text.Erase(kWholeText);
  text.set_kind(BlockKind::kQuotedInReply);
  std::string marks;
  for (int i = 0; i < 2000; ++i) marks += "> ";
  text.InsertText(marks);
  WrapQuotedText(text, context, fixed);
  // The 4000 characters may not grow to 8000. That leaves room for a mark and a line end on each
  // new line, but not for repeating the old marks.
  EXPECT_LT(text.size(), 2 * marks.size());
}

TEST_F(Layout, PrintingNumbersThePagesAndLeavesTheTextAlone) {
  for (int line = 1; line <= 100; ++line)
    text.InsertLine("Line " + std::to_string(line) + " is wider than twenty columns");
  LayOut(layout, fixed);
  const RulerFormat ruler = text.ruler();
  // The log starts after the text is complete, so it stays empty only if printing records no edit.
  const UndoLog log(text);
  const TestFolder folder;
  const HDC printer = CreatePrinterDC({.file = folder.Path("text.pdf"), .paper = "A4"});
  {
    // The inner block destroys the job before its printer DC is deleted.
    TextPrintJob job(printer, text,
                     {.font = {.lfHeight = 10, .lfFaceName = "Courier New"}, .header_lines = {"Subject: Lines"}});
    ASSERT_TRUE(StartDoc(printer, "Lines"));
    for (int page = job.pages().first_page(); page <= job.pages().last_page(); ++page) {
      StartPage(printer);
      job.PrintPage(printer, page);
      EndPage(printer);
    }
    ASSERT_TRUE(EndDoc(printer));
  }
  DeleteDC(printer);
  EXPECT_TRUE(log.IsEmpty());
  EXPECT_EQ(text.ruler(), ruler);

  ASSERT_EQ(std::system(("pdftotext -layout " + folder.Path("text.pdf")).c_str()), 0);
  const std::string printed = folder.Read("text.txt");
  std::size_t place = printed.find("Subject:");
  // The header may appear once only. If it is missing, both searches return npos, and the search
  // for the first line then starts there and fails.
  EXPECT_EQ(place, printed.rfind("Subject:"));
  // Each search starts at the line before, so the order is checked too. A break at the ruler's
  // twenty columns would also make it fail.
  for (int line = 1; line <= 100; ++line)
    ASSERT_NE(place = printed.find("Line " + std::to_string(line) + " is wider than twenty columns", place),
              printed.npos)
        << line;
  EXPECT_NE(printed.find("Page 2", place), printed.npos);
}

}  // namespace
}  // namespace mailapp
