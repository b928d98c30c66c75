/*
 * Checks the edit rules on small sample texts, trying the places from 0 up to and including the
 * end of the text. In the samples {2} begins text of kind kQuotedInReply and {1} goes back to
 * kPlain.
 */
#include "mailapp/editor/model/edit_context.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/testing/sample_text.h"

namespace mailapp {
namespace {

// One letter for each place: 'y' where the edit is allowed, 'b' where a section blocks it.
std::string Allowed(const TextModel& text, EditMode mode) {
  std::string places;
  for (TextOffset offset = 0; offset <= text.size(); ++offset) {
    const EditContext context = GetEditContext(text, mode, offset);
    places += context.allowed ? 'y' : context.blocked ? 'b' : '-';
  }
  return places;
}

TEST(EditContext, QuotedTextCanBeTouchedOnlyFromOutside) {
  TextModel text;
  // The places are a 0, line end 1, mark 2, q 3, line end 4, b 5. Offset 2 has own text before it,
  // which is enough for inserting but not for deleting forward.
  InsertSample(text, "a\n{2}>q\n{1}b");
  EXPECT_EQ(Allowed(text, EditMode::kInsert), "yyy--yy");
  EXPECT_EQ(Allowed(text, EditMode::kDeleteForward), "yy---yy");
  EXPECT_EQ(Allowed(text, EditMode::kDeleteBackward), "yyy---y");
  EXPECT_TRUE(GetEditContext(text, EditMode::kInsert, 2).NeedsOwnLine());
}

TEST(EditContext, AnOpenSectionGoesWholeOrNotAtAll) {
  TextModel text;
  text.InsertText("a");
  const InlineObject& file = text.InsertObject(std::make_unique<SampleObject>(ObjectType::kFile));
  text.InsertText("xy");
  text.InsertObject(SampleObject::EndOf(file));
  text.InsertText("b");
  // The section covers places 1 to 4. At 5 nothing blocks, but deleting backward would take the
  // section end, hence '-'.
  EXPECT_EQ(Allowed(text, EditMode::kInsert), "yybbbyy");
  EXPECT_EQ(Allowed(text, EditMode::kDeleteForward), "ybbbbyy");
  EXPECT_EQ(Allowed(text, EditMode::kDeleteBackward), "yybbb-y");
  EXPECT_FALSE(InsideObjectRange(text, {1, 5}));
  EXPECT_TRUE(InsideObjectRange(text, {0, 4}));
}

TEST(EditContext, EveryQuotedLineGetsOneMark) {
  for (const auto& [before, after] : {
           std::pair{"own\n{2}one\n\n>three\n{3}x\n", "own\n{2}>one\n>\n>three\n{3}x\n"},
           std::pair{"{2}>joined >lines\n", "{2}>joined lines\n"},
           std::pair{"{2}>one\n>{1}own", "{2}>one\n{1}own"},
           std::pair{">unquoted>\n", ">unquoted>\n"},
       }) {
    TextModel text;
    InsertSample(text, before);
    RenewQuoteMarks(text, kWholeText);
    EXPECT_EQ(AsSample(text), after);
  }
}

TEST(EditContext, UnquotingStopsAtOwnText) {
  TextModel text;
  InsertSample(text, "{2}>a\n{1}b\n{2}>c\n>d\n{1}e");
  // Offset 9 is the d. The run goes from the mark at 5 to the line end at 10, and the own line b
  // keeps the first quotation out.
  EXPECT_EQ(UnquoteBlock(text, 9), (TextRange{5, 11}));
  EXPECT_EQ(AsSample(text), "{2}>a\n{1}b\n>c\n>d\ne");
}

}  // namespace
}  // namespace mailapp
