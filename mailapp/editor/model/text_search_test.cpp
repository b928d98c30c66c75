/*
 * Checks the order of matches, what a match may span, and replacement, on small sample texts.
 * Expected places are offsets, in which the braced kind numbers of a sample count nothing.
 */
#include "mailapp/editor/model/text_search.h"

#include <gtest/gtest.h>

#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/model/undo_log.h"

namespace mailapp {
namespace {

using Offsets = std::vector<TextOffset>;

// Asks once more after the end, since a finished search must stay finished.
Offsets AllMatches(std::string_view sample, const SearchOptions& options, TextOffset start = 0) {
  TextModel text;
  InsertSample(text, sample);
  TextSearch search(text, options, start);
  Offsets starts;
  while (const auto match = search.FindNext()) starts.push_back(match->range.begin);
  EXPECT_FALSE(search.FindNext());
  return starts;
}

TEST(TextSearch, WrapsOnceInEitherDirection) {
  EXPECT_EQ(AllMatches("ab ab ab ab", {.find = "ab"}, 4), (Offsets{6, 9, 0, 3}));
  EXPECT_EQ(AllMatches("ab ab ab ab", {.find = "ab", .down = false}, 4), (Offsets{0, 9, 6, 3}));
  // The 5000 spaces put the two matches in different strides of the backward search.
  EXPECT_EQ(AllMatches("ab" + std::string(5000, ' ') + "ab", {.find = "ab", .down = false}), (Offsets{5002, 0}));
}

TEST(TextSearch, KnowsWhatAMatchMaySpan) {
  // Letters beyond ASCII are folded too: \xC9 and \xE9 are one letter in two cases.
  EXPECT_EQ(AllMatches("Caf\xC9 caf\xE9s", {.find = "caf\xE9"}), (Offsets{0, 5}));
  EXPECT_EQ(AllMatches("Caf\xC9 caf\xE9s", {.find = "caf\xE9", .match_case = true}), (Offsets{5}));
  EXPECT_EQ(AllMatches("the other then the", {.find = "the", .whole_word = true}), (Offsets{0, 15}));
  EXPECT_EQ(AllMatches("a{3}b a\nb a^b a\tb", {.find = "ab"}), (Offsets{0}));
  EXPECT_EQ(AllMatches("x\n{2}>quoted", {.find = ">quo"}), (Offsets{2}));
  EXPECT_EQ(AllMatches("text", {}), Offsets{});
}

// The eleven characters searched for cover seven offsets: one for the five of the link, six for
// "//moor".
TEST(TextSearch, ALinkCountsAsOneCharacterOfAMatch) {
  TextModel text;
  text.InsertText("at ");
  text.InsertObject(std::make_unique<SampleObject>(ObjectType::kLink, "http:"), RecordType::kLinkObject);
  text.InsertText("//moor.example");
  EXPECT_EQ(FindInModel(text, {.find = "http://moor"})->range, (TextRange{3, 10}));
}

// The replacement contains the search string, so a match visited twice would show as a longer run.
// The starts run through the sample in both directions, since a wrap next to a replacement is the
// delicate case. The log is made after the sample is inserted, so one Undo leads back to it.
TEST(TextSearch, ReplacesAllOwnTextOnceInOneStep) {
  const std::string sample = "a a\n{2}>a\n{1}a\n{5}|a";
  for (const bool down : {true, false}) {
    for (TextOffset start = 0; start <= 11; ++start) {
      TextModel text;
      InsertSample(text, sample);
      UndoLog log(text);
      TextSearch(text, {.find = "a", .replacement = "aaa", .down = down}, start).ReplaceAll();
      EXPECT_EQ(AsSample(text), "aaa aaa\n{2}>a\n{1}aaa\n{5}|aaa") << start << (down ? " down" : " up");
      log.Undo();
      EXPECT_EQ(AsSample(text), sample);
    }
  }
}

}  // namespace
}  // namespace mailapp
