/*
 * Checks text models and word movement by building small texts, changing them and comparing the
 * result with a compact sample notation. In that notation '@' stands for an object, '|' for a list
 * end, a number in braces for a kind and a number in brackets for a literal code. The expected
 * offsets count each code and object as one place. Tests that need links or page objects install a
 * factory of their own, which must outlive the insertions that call it.
 */
#include "mailapp/editor/model/text_model.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/object_factory.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/model/words.h"
#include "message/body/part_data.h"

namespace mailapp {
namespace {

using message::CharsetConverter;

// Installs itself as the object factory for its lifetime and puts the former one back, so that one
// test doesn't affect the next.
class SampleFactory : public ObjectFactory {
 public:
  SampleFactory() : former_(SetObjectFactory(this)) {}
  ~SampleFactory() override { SetObjectFactory(former_); }

  std::optional<FoundLink> FindLink(TextModel&, std::string_view characters) override {
    const std::size_t start = characters.find("http:");
    if (start == characters.npos) return {};
    // The link covers the five characters of "http:" alone, so the rest of the address shows up as
    // text behind the object.
    return FoundLink{start, 5, std::make_unique<SampleObject>(ObjectType::kLink, "http:")};
  }
  std::unique_ptr<InlineObject> MakePageBreak(TextModel&) override {
    return std::make_unique<SampleObject>(ObjectType::kFormfeed, "hidden");
  }

 private:
  ObjectFactory* former_;
};

TEST(TextModel, TurnsControlCharactersIntoCodes) {
  TextModel text;
  text.InsertConverted("a\r\nb\rc\nd\f\te\x01\r");
  EXPECT_EQ(AsSample(text), "a\nb[13]c[10]d\f\te[1][13]");
}

TEST(TextModel, ReadsACharacterThatComesInTwoPieces) {
  TextModel text;
  CharsetConverter converter;
  // The shared converter holds \xC3 until the next call brings \xA9.
  text.AddText("caf\xC3", CharsetConverter::kUtf8, converter);
  text.AddText("\xA9 au lait\r\n", CharsetConverter::kUtf8, converter);
  text.AddText("Cafe\xCC\x81", CharsetConverter::kUtf8, converter);  // with its accent behind it
  text.AddText("\r\n", CharsetConverter::kUtf8, converter);
  EXPECT_EQ(AsSample(text), "caf\xE9 au lait\nCaf\xE9\n");
}

TEST(TextModel, AReadersTextHasLinksAndHidesWhatFollowsAFormFeed) {
  const SampleFactory factory;
  TextModel text;
  text.BeginFilling({.for_reading = true, .is_article = true});
  text.InsertConverted("see http://a and http://b\fend\fmore");
  EXPECT_EQ(AsSample(text), "see [http:]//a and [http:]//b[hidden]end[hidden]more");
  // "see " takes 4 places, the first link 1, "//a and " 8, the second link 1 and "//b" 3; the form
  // feed at offset 17 is the 18th.
  EXPECT_EQ(text.LimitedTotal(), 18u);

  EXPECT_TRUE(text.PageObjectToRecord(kTextEnd));
  // With the first page converted, "end" fills offsets 18 to 20 and the next form feed object
  // stands at 21.
  EXPECT_EQ(text.LimitedTotal(), 22u);
  text.PageObjectsToRecords(0);
  EXPECT_EQ(AsSample(text), "see [http:]//a and [http:]//b\fend\fmore");
  EXPECT_FALSE(text.PageObjectToRecord(kTextEnd));
}

TEST(TextModel, TakesOutExactlyTheHeaderLinesThatItPutIn) {
  TextModel text;
  InsertSample(text, "{4}Enclosed: yes\n|{1}body\n");
  const std::string lines[] = {"From: Łé", "To: bob"};  // in UTF-8, with a character that the screen lacks
  // The first line has 8 characters and a line end, the second 7 and a line end, and the closing
  // list end makes 18.
  EXPECT_EQ(text.InsertLines(lines, 0, true), 18u);
  EXPECT_NE(AsSample(text).find("From: \x7F\xE9\nTo: bob"), std::string::npos);
  EXPECT_EQ(text.DeleteFrom(0), 18u);
  EXPECT_EQ(AsSample(text), "{4}Enclosed: yes\n|{1}body\n");
}

TEST(TextModel, ADeletionByTheUserLeavesTheSignatureMarker) {
  TextModel text;
  InsertSample(text, "hello\n{5}|Ann\n");
  EXPECT_EQ(text.SignatureStart(), 6u);
  text.Seek(0);
  // Six characters before the list end and four behind it are deleted; the list end is stepped
  // over but counts as well.
  EXPECT_EQ(text.Delete(kTextEnd, {.skip_list_ends = true}), 11u);
  EXPECT_EQ(AsSample(text), "{5}|");
}

TEST(TextModel, EscapesDashesOnlyAtTheStartOfALine) {
  TextModel text;
  text.PushDashEscape();
  text.PushDashEscape();
  // The second dash follows a tab, not a line end, and so gets no escape.
  text.InsertConverted("-a\t-b\r\n");
  text.PopDashEscape();
  text.InsertConverted("--\r\n");
  EXPECT_EQ(AsSample(text), "- - -a\t-b\n- --\n");
}

TEST(TextModel, MovedObjectsStayAliveAndKnowTheirPlace) {
  TextModel text, hidden;
  InsertSample(text, "a@b@c@");
  const InlineObject *const moved = text.ObjectAtOffset(3), *const last = text.ObjectAtOffset(5);
  // The range takes "b@c" and leaves "a@@", so the last object moves from offset 5 to 2.
  EXPECT_EQ(hidden.MoveFrom(text, {2, 5}), 3u);
  EXPECT_EQ(moved->model(), &hidden);
  EXPECT_EQ(moved->offset(), 1u);
  EXPECT_EQ(last->offset(), 2u);

  text.Seek(0);
  text.MoveFrom(hidden);
  // The moved text goes in front, which puts the last object back at offset 5.
  EXPECT_EQ(AsSample(text), "b@ca@@");
  EXPECT_EQ(text.objects()[0].get(), moved);
  EXPECT_EQ(text.ObjectAtOffset(5), last);
}

TEST(TextModel, TheSpellingCheckSeesRotatedTextAsItWasWritten) {
  TextModel text;
  InsertSample(text, "{4}To\n{1}*Hello* you");
  // The range ends behind the second '*'. The header line in it keeps its letters because
  // all_kinds is false.
  text.Rot13({0, 10});
  EXPECT_EQ(text.ExportText(), "To\n*Uryyb* you");
  EXPECT_EQ(text.GetString(kWholeText), "To\r*Hello* you");
}

TEST(TextModel, UncheckedTextDoesNotPassItsLanguageOn) {
  TextModel text;
  text.InsertText("ab");
  text.ApplyLanguageRange({0, 2}, 1031);
  text.InsertUnchecked("cd");
  text.InsertText("ef");
  EXPECT_EQ(text.At(2)->attributes.language, kNoProofing);
  // Offset 4 is the 'e', which takes the language of "ab" and not that of the unchecked text
  // directly before it.
  EXPECT_EQ(text.At(4)->attributes.language, 1031);
}

TEST(Words, AHyphenPartsWordsButNotASignFromItsNumber) {
  TextModel text;
  InsertSample(text, "well-known -5, x\tnext\n\nlast");
  std::vector<TextOffset> forwards, backwards;
  for (TextOffset at = 0; at < text.size(); at = NextWord(text, at)) forwards.push_back(at);
  // Walks back from the end and inserts at the front, so the starts come out ascending, with 0
  // found last.
  for (TextOffset at = text.size(); at > 0;) backwards.insert(backwards.begin(), at = PrevWord(text, at));
  // "known" starts at 5, behind its hyphen, while "-5" starts at 11 with its sign. The empty line
  // adds no start between 17 and 23.
  EXPECT_EQ(forwards, (std::vector<TextOffset>{0, 5, 11, 15, 17, 23}));
  EXPECT_EQ(backwards, forwards);
}

}  // namespace
}  // namespace mailapp
