/*
 * Checks how templates are expanded and inserted, how a signature is replaced, and how a subject
 * keeps its reply prefix. The text tests work on a bare DocumentText without a window and compare
 * its exported text, record kinds and languages.
 */
#include "mailapp/windows/writers/standard_text.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/document_text.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/windows/writers/header/subject_line.h"
#include "mailapp/windows/writers/signature.h"

namespace mailapp {
namespace {

using Lines = std::vector<std::string>;

// The first character is the letter, the rest the value. The second holds an escape and a tab, to
// show that the one stays and the other becomes a blank.
const Lines kValues{"aann@example.com", "sA %n\tB"};

TEST(StandardText, ExpandsItsEscapes) {
  for (const auto& [pattern, lines] : {
           std::pair{"%a writes:%n", Lines{"ann@example.com writes:", ""}},
           {"%A%N 100%% %z%", {"ann@example.com%N 100% %z%"}},
           {"%%a", {"%a"}},
           {"on %s", {"on A %n B"}},  // A value is never expanded again.
       })
    EXPECT_EQ(TemplateLines(ExpandTemplate(pattern, kValues)), lines) << pattern;
}

TEST(StandardText, GoesAboveTheQuotationWithUncheckedValues) {
  DocumentText text;
  text.set_kind(BlockKind::kQuotedInReply);
  text.InsertLine("Hello");
  // The empty pattern must leave no line behind, or the export below would begin with one.
  InsertTemplate(text, "", kValues);
  InsertTemplate(text, "So %a writes", kValues);
  EXPECT_EQ(text.ExportText(), "So ann@example.com writes\nHello\n");
  EXPECT_EQ(text.At(0)->kind(), BlockKind::kPlain);
  // "So " takes offsets 0 to 2 and the address 3 to 17, so 5 lies within the value and 20 within "
  // writes".
  EXPECT_EQ(text.At(5)->attributes.language, kNoProofing);
  EXPECT_NE(text.At(20)->attributes.language, kNoProofing);
}

TEST(Signature, IsReplacedInOneStep) {
  DocumentText text;
  text.InsertText("Hello");
  ReplaceSignature(text, Lines{"-- ", "Ann"});
  const std::string first = text.ExportText();
  const TextOffset start = text.SignatureStart();
  // The log starts after the first signature, so a single Undo must take back the whole
  // replacement and nothing else.
  UndoLog log(text);
  ReplaceSignature(text, Lines{"-- ", "Ann at work"});
  EXPECT_EQ(text.SignatureStart(), start);
  // The mark stands at start itself, and the lines begin one behind it.
  EXPECT_EQ(text.ExportText({start + 1, kTextEnd}), "-- \nAnn at work\n");
  log.Undo();
  EXPECT_EQ(text.ExportText(), first);
}

TEST(Signature, AnAttachmentThatFollowsItOutlivesItsReplacement) {
  DocumentText text;
  text.InsertText("Hello");
  ReplaceSignature(text, Lines{"-- ", "Ann"});
  text.Seek(text.size());
  text.set_kind(BlockKind::kSignature);  // as all that is put there gets it
  text.InsertObject(std::make_unique<SampleObject>());
  text.InsertLine("See above");
  ReplaceSignature(text, Lines{"-- ", "Ann at work"});
  EXPECT_EQ(text.ExportText(), "Hello\n-- \nAnn at work\nobject\nSee above\n");

  // As it is when the letter was saved meanwhile.
  text.ChangeKind({text.objects().front()->offset(), text.objects().front()->offset() + 1}, BlockKind::kPlain);
  // The attachment no longer counts as signature, but the line behind it may. It has no mark and
  // must not be taken for the old signature.
  ReplaceSignature(text, Lines{"-- ", "Ann"});
  EXPECT_THAT(text.ExportText(), testing::HasSubstr("See above"));
}

TEST(SubjectLine, KeepsThePrefixWhileTheSubjectIsUnchanged) {
  const SubjectLine reply = SubjectLine::Of("Re: Lunch");
  EXPECT_EQ(reply.base, "Lunch");
  EXPECT_EQ(reply.Label("Lunch"), "S&ubject: Re: ");
  EXPECT_EQ(reply.SubjectForBuilder("Lunch"), "Re: Lunch");
  EXPECT_EQ(reply.Label("Tea"), "S&ubject:");
  EXPECT_EQ(reply.SubjectForBuilder("Tea"), "Tea");
  // Another case or a missing blank makes it no reply.
  for (const char* other : {"RE: Lunch", "Re:Lunch"}) EXPECT_FALSE(SubjectLine::Of(other).is_reply);
}

}  // namespace
}  // namespace mailapp
