/*
 * Checks what a document text reports and hands over for posting: content, long lines, characters
 * that can't be sent, line breaks, tab stops and hanging tabs. Samples are inserted from a short
 * notation, and FixedBreaks stands in for a window that wraps lines at given offsets.
 */
#include "mailapp/editor/model/document_text.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/testing/fixed_breaks.h"
#include "mailapp/editor/model/testing/sample_text.h"

namespace mailapp {
namespace {

TEST(DocumentText, BlanksAreNoContent) {
  DocumentText text;
  InsertSample(text, "  \n\t\n{5}|");
  EXPECT_FALSE(text.HasContent());
  text.InsertText("x");
  EXPECT_TRUE(text.HasContent());
}

TEST(DocumentText, ReportsTheFirstLongLineOfOwnText) {
  const std::string full(80, 'x');
  DocumentText text;
  // The first line is 80 characters wide, exactly the limit, as blanks at its end don't count. The
  // second has 81 but is quoted. The third has 160, which the break at 246 halves. In the last,
  // the tab reaches column 8 and 73 more characters make 81; it begins at 84 + 82 + 161 = 327.
  InsertSample(text, full + "   \n{2}" + full + "q\n{1}" + full + full + "\n\t" + full.substr(7));
  FixedBreaks window(text, {246});
  const auto line = text.ScanForSending(true).long_line;
  ASSERT_TRUE(line);
  EXPECT_EQ(std::pair(line->begin, line->end), std::pair(TextOffset{327}, text.size()));
}

TEST(DocumentText, AnAccentIsOddOnlyWithoutMime) {
  DocumentText text;
  text.InsertText("caf\xE9");
  EXPECT_TRUE(text.ScanForSending(true).has_eight_bit);
  EXPECT_FALSE(text.ScanForSending(true).odd_place);
  EXPECT_EQ(text.ScanForSending(false).odd_place->begin, 3u);
}

TEST(DocumentText, PostsItsLinesAsShownButNotTheTextOfAnOpenAttachment) {
  DocumentText text({.left_margin = 4, .quote_mark = "> "});
  InsertSample(text, "{2}>q\n{1}one two\n");
  const InlineObject& file = text.InsertObject(std::make_unique<SampleObject>(ObjectType::kFile));
  InsertSample(text, "in \xE9 file\n");
  text.InsertObject(SampleObject::EndOf(file));
  InsertSample(text, "{5}|Ann");
  // The break at 7 falls between words and is posted; the one at 15 lies inside the attachment and
  // is passed over with it.
  FixedBreaks window(text, {4, 7, 15});  // The first one cuts a word, which is posted whole.

  const message::WrittenText written = text.GetWrittenText();
  std::string elements;
  // Elements without text appear as one character for their kind, such as P for a paragraph's end
  // and / for a wrap.
  for (const auto& element : written.elements)
    elements += element.text.empty() ? std::string(1, "?P/??\fS@"[element.kind]) : element.text;
  EXPECT_EQ(elements, "> qPone /twoP@SAnn");
  EXPECT_EQ(written.first_indent, 0u);
  EXPECT_TRUE(written.elements.front().is_flush);
  // The accent is in the attachment's shown content, which the scan skips too.
  EXPECT_FALSE(text.ScanForSending(false).has_eight_bit);
}

TEST(DocumentText, PostsTheTabStopsOfItsRuler) {
  DocumentText text({.left_margin = 8, .right_margin = 80});
  text.mutable_ruler().AddTab(15 * text.ruler().grid(), MarkerKind::kLeftTab);
  // The margin isn't posted, and the usual stop at 16 gives way to the one at 15.
  EXPECT_EQ(text.GetWrittenText().tab_stops, (std::vector<std::size_t>{11, 20, 28}));
}

TEST(DocumentText, OnlyATabWithRoomBelowItHangs) {
  DocumentText text({.right_margin = 60});
  // The right margin is at 30 characters. The first tab reaches 8, and 8 + 10 fits, so it hangs.
  // The second follows 20 characters and reaches 24; 24 + 10 is too far, so it is posted as a
  // plain tab.
  InsertSample(text, "a^list\nsome twenty letters ^more");
  std::vector<message::WrittenText::Element::Kind> tabs;
  for (const auto& element : text.GetWrittenText().elements)
    if (element.text.empty()) tabs.push_back(element.kind);
  using Element = message::WrittenText::Element;
  EXPECT_EQ(tabs, (std::vector{Element::kHangingTab, Element::kParagraphEnd, Element::kTab}));
}

}  // namespace
}  // namespace mailapp
