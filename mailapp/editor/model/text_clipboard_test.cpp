/*
 * Checks the two directions of the clipboard without the system's own: what Store and Render give
 * to other programs, and what TextFromClipboard and PasteFrom put into a text. Texts are written
 * and compared in the sample notation, and FixedBreaks plays the window that wraps lines.
 */
#include "mailapp/editor/model/text_clipboard.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/testing/fixed_breaks.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "message/html/html_reader.h"

namespace mailapp {
namespace {

TEST(TextClipboard, OtherProgramsGetTheLinesAsTheyAreShown) {
  DocumentText text;
  InsertSample(text, "xone two  three\t4\n{2}>q\n{1}a\f{5}|-- \nAnn");
  // Offset 10 is the start of "three"; offset 12 falls after its "th" and must have no effect.
  FixedBreaks window(text, {10, 12});  // The second one cuts a word.
  TextClipboard clipboard;
  clipboard.Store(text, {1, text.size() - 1});
  // The two blanks before the wrap are gone, while the one after "--" stays. The range leaves out
  // the "x" and the last "n".
  EXPECT_EQ(clipboard.Render(), "one two\r\nthree\t4\r\n>q\r\na\f\r\n-- \r\nAn");
}

TEST(TextClipboard, TellsWhoIsQuoted) {
  message::HtmlReader html;
  html.ReadText("No.<blockquote>Sell the <b>house</b><ul><li>now</ul></blockquote>");
  DocumentText text;
  for (const message::HtmlRun& run : html.runs()) text.AddRun(run);
  // An index into the exported text is an offset only while no list end comes before it, as
  // ExportText leaves those out.
  const TextOffset house = text.ExportText().find("house");
  FixedBreaks window(text, {house});
  TextClipboard clipboard;
  clipboard.Store(text, kWholeText);
  EXPECT_EQ(clipboard.Render(), "No.\r\n>  Sell the\r\n>  house\r\n>   * now\r\n");
  clipboard.Store(text, {house, house + 5});
  // Words from within one line come without quotation marks.
  EXPECT_EQ(clipboard.Render(), "house");
}

TEST(TextClipboard, ReadsTheTextOfOtherPrograms) {
  EXPECT_EQ(AsSample(*TextFromClipboard("a\r\nb\nc\td\re\f")), "a\nbc\td\ne\f");
}

TEST(TextClipboard, PastingKeepsQuotedAndOwnTextOnSeparateLines) {
  struct Case {
    const char *target, *pasted;
    TextOffset at;
    const char* result;
  };
  for (const Case& c : {
           Case{"", "word", 0, "word"},
           Case{"ab", "word", 1, "awordb"},
           Case{"{2}>q\n", "word", 3, "{2}>q\n{1}word"},
           Case{"ab", "{2}quote", 1, "a\n{2}>quote\n{1}b"},
           Case{"{2}>ab\n", "own", 2, "{2}>a\n{1}own\n{2}b\n"},
           Case{"a\n{5}|Ann", "own", 2, "a\nown\n{5}|Ann"},
           Case{"{5}|Ann", "{2}>q", 4, "{5}|Ann>q"},
           Case{"", "{4}To: x\n|{5}Ann@", 0, "To: x\n\nAnn@"},
       }) {
    TextModel target, source;
    InsertSample(target, c.target);
    InsertSample(source, c.pasted);
    const std::size_t before = target.size();
    target.Seek(c.at);
    const std::size_t count = PasteFrom(target, source);
    EXPECT_EQ(AsSample(target), c.result);
    // The count includes added line ends and marks: "quote" pasted into "ab" gives 5 + 3 = 8.
    EXPECT_EQ(count, target.size() - before);
  }
}

}  // namespace
}  // namespace mailapp
