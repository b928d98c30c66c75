/*
 * Tests the marking, the corrections and the walk of the spelling dialog on a real text model with
 * dictionaries loaded for a new user. The fixture joins text, checker and undo log, and its
 * helpers either check a whole text, type it one character at a time or walk through its errors.
 * Results are mostly compared as strings in which WithMarks shows the marks as brackets.
 */
#include "mailapp/editor/spelling/text_spell_checker.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "mailapp/editor/model/testing/sample_text.h"
#include "mailapp/editor/model/undo_log.h"
#include "mailapp/editor/spelling/spell_walk.h"
#include "mailapp/editor/spelling/testing/user_spelling.h"
#include "platform/base/letters.h"

namespace mailapp {
namespace {

// UserSpelling is a base, so the dictionaries are loaded before the checker is made and freed
// after it has gone. The members end in reverse order: first the log, then the checker, and the
// text after both.
struct Spelling : testing::Test, UserSpelling {
  Spelling() { checker.options() = Options(); }

  // Replaces the text but keeps the options, so a test can change them between two calls.
  std::string Marked(std::string_view characters) {
    text.Erase(kWholeText);
    text.InsertConverted(characters);
    checker.MarkWholeText();
    return WithMarks(text);
  }
  // At the end of the text, as the editor does it.
  void Type(std::string_view characters) {
    for (const char character : characters) {
      // Each character shares an undo step with the correction that it sets off.
      const UndoLog::Group group(&log);
      text.Seek(kTextEnd);
      text.InsertText({&character, 1});
      // A letter never completes a word. The offset is that of the character just typed.
      if (!IsLetter(character) && checker.AutocorrectBefore(text.size() - 1, caps_lock)) caps_lock = false;
      checker.CheckSpanNow(text.size());
    }
  }
  std::string Walk(SpellWalk::Plan plan) {
    SpellWalk walk(checker, std::move(plan));
    std::string words;
    while (const std::optional<TextError> error = walk.FindNextWalkError()) words += error->word + " ";
    return words;
  }

  core::ScriptedPrompts prompts;
  TextModel text;
  TextSpellChecker checker{text};
  UndoLog log{text};
  bool caps_lock = false;
};

TEST_F(Spelling, SkipsWhatIsNoWord) {
  for (const char* good :
       {"Ask fredd@exampel.zz or <http://exampel/zz>", "C:\\zorp /usr/zorp zorp.txt, zorp.uk and zz.zorp.zz",
        "Ask jim_zorpp@moor.example about https://moor.example/a_teh_b/Zorpp_[blorpp]_page",
        "A *very* good test test_file lies in /home/zorpp_[blorpp]/[xyzzy]_zork.txt", "R2D2 has 10 10 and i) one",
        "This is a\tapple"})
    EXPECT_EQ(Marked(good), good);
  // The second "zorp.txt" is an error only because it repeats the first.
  EXPECT_EQ(Marked("zorp.txt zorp.txt ZORP mcmxc Mcmxc zorp.zorp"),
            "zorp.txt [zorp.txt] [ZORP] [mcmxc] [Mcmxc] [zorp].[zorp]");
  checker.options().ignore_upper = checker.options().ignore_roman = true;
  checker.options().ignore_numbers = checker.options().ignore_urls = false;
  // With addresses no longer ignored, "zorp.doc" is checked in parts. Roman numerals are ignored
  // in small letters, but not with an initial capital.
  EXPECT_EQ(Marked("ZORP mcmxc Mcmxc i zo2rp zorp.doc"), "ZORP mcmxc [Mcmxc] [i] [zo2rp] [zorp].doc");
}

TEST_F(Spelling, MarksAWordOnceTheCaretHasLeftIt) {
  Type("I recieve");
  // The word is {2, 9} and the caret is at 9, so it waits. The space typed next lets it be marked.
  EXPECT_EQ(WithMarks(text), "I recieve");
  Type(" the the post in londo");
  EXPECT_EQ(WithMarks(text), "I [recieve] the [the] post in londo");
  // Without a caret no word counts as being typed, so "londo" is marked too.
  checker.CheckSpanNow({});
  EXPECT_EQ(WithMarks(text), "I [recieve] the [the] post in [londo]");
  Type("n a egg");
  EXPECT_EQ(WithMarks(text), "I [recieve] the [the] post in [london] [a] egg");
  // This takes out the first "the" with its space. The change is empty, but widening it by a word
  // each way reaches the second "the", which loses its mark.
  text.Erase({10, 14});
  checker.CheckSpanNow(10);
  EXPECT_EQ(WithMarks(text), "I [recieve] the post in [london] [a] egg");
}

TEST_F(Spelling, ChecksOnlyOwnTextEachInItsLanguage) {
  InsertSample(text, "color color zorp\n{2}>zorp\n{1}");
  const InlineObject& file = text.InsertObject(std::make_unique<SampleObject>(ObjectType::kFile, ""));
  text.InsertText("zorp");
  text.InsertObject(SampleObject::EndOf(file));
  InsertSample(text, "zorp\n{5}|zorp");
  // The second "color" gets a language in which it is right. It isn't a doubled word either, since
  // the context of a run stops where the language changes.
  text.ApplyLanguageRange({6, 11}, 1033);
  text.ApplyLanguageRange({12, 16}, kNoProofing);
  checker.MarkWholeText();
  // The "zorp" between the file object and its end lies in a guarded section and gets no mark.
  EXPECT_EQ(WithMarks(text), "[color] color zorp\n>zorp\n\nzorpobject\n[zorp]\nzorp");
  checker.options().sig_check = true;
  checker.MarkWholeText();
  EXPECT_TRUE(WithMarks(text).ends_with("\n[zorp]"));
  checker.options().auto_spell = false;
  checker.MarkWholeText();
  EXPECT_EQ(WithMarks(text), text.ExportText());
}

// The 17,500 characters need several runs. A cut may fall between "big" and "big", and then only
// the context shows that the word is doubled.
TEST_F(Spelling, ALongTextIsCutBetweenWords) {
  std::string characters, marked;
  for (int line = 0; line < 700; ++line) {
    characters += "Seventeen big big zorps. ";
    marked += "Seventeen big [big] [zorps]. ";
  }
  EXPECT_TRUE(Marked(characters) == marked);
}

TEST_F(Spelling, CorrectsCapitalsWhileTyping) {
  checker.options().correct_initial = checker.options().correct_double = true;
  caps_lock = true;
  Type("hELLO, ");
  EXPECT_FALSE(caps_lock);
  Type("TWo CDs, e.g. these. www.moor.example is it. yes ");
  EXPECT_EQ(WithMarks(text), "Hello, Two CDs, e.g. these. www.moor.example is it. Yes ");
}

TEST_F(Spelling, ACorrectionThatWasUndoneIsNotMadeAgain) {
  checker.options().correct_initial = true;
  Type("Ten oz. of ");
  EXPECT_EQ(text.ExportText(), "Ten oz. Of ");
  // Takes back the last space together with the capital. The space before "tea" completes "of"
  // again, and this time it stays small, as does the later one after "oz.".
  log.Undo();
  Type(" tea, one oz. of rum ");
  EXPECT_EQ(text.ExportText(), "Ten oz. of tea, one oz. of rum ");
}

TEST_F(Spelling, IgnoringAndAddingCanBeUndone) {
  TextModel other_text;
  TextSpellChecker other(other_text);
  other.options() = Options();
  other_text.InsertText("A blorp");
  other.MarkWholeText();
  Marked("A zorp, zorp, Zorp, blorp");

  checker.Ignore({2, 6});
  checker.MarkWholeText();
  EXPECT_EQ(WithMarks(text), "A (zorp), [zorp], [Zorp], [blorp]");
  checker.IgnoreAll("zorp");
  EXPECT_TRUE(checker.AddToDictionary("blorp", 1));
  // Once "zorp" is in the list it is no error at all, so even the round brackets of the first one
  // go.
  EXPECT_EQ(WithMarks(text) + WithMarks(other_text), "A zorp, zorp, Zorp, blorpA blorp");

  // Undoes the dictionary, the list and the single word, in that order. The other text is checked
  // again too.
  for (int step = 0; step < 3; ++step) log.Undo();
  EXPECT_EQ(WithMarks(text) + WithMarks(other_text), "A [zorp], [zorp], [Zorp], [blorp]A [blorp]");
  EXPECT_EQ(folder.Read("qxcustom.dic"), "#LID 0000\r\n");
}

TEST_F(Spelling, ChangeAllTakesWholeWordsAndKeepsTheirCapitals) {
  const std::string sample = "Ther other ther, THER ther's ther.txt\n{2}>ther\n";
  InsertSample(text, sample);
  // "other", "ther's", "ther.txt" and the quoted line must stay as they are.
  checker.ChangeAll({.language = kBritishEnglish, .word = "Ther"}, "There");
  EXPECT_EQ(AsSample(text), "There other there, THERE ther's ther.txt\n{2}>ther\n");
  log.Undo();
  EXPECT_EQ(AsSample(text), sample);
}

TEST_F(Spelling, TheWalkGoesRoundOnceByWayOfTheSubject) {
  InsertSample(text, "Aaxq bbxq ccxq ddxq\n{5}|Eexq");
  const auto subject = [] { return std::string("re ssxq"); };
  // Offset 12 lies inside "ccxq", and the walk still begins with that whole word.
  EXPECT_EQ(Walk({.start = 12, .subject = subject}), "ccxq ddxq ssxq Aaxq bbxq ");
  EXPECT_EQ(Walk({.start = kTextEnd, .subject = subject}), "ssxq Aaxq bbxq ccxq ddxq ");
  EXPECT_EQ(Walk({.subject_only = true, .subject = subject}), "ssxq ");
  // The selection begins inside "bbxq", which counts, and ends just where "ddxq" begins, which
  // doesn't.
  EXPECT_EQ(Walk({.selection = TextRange{7, 15}}), "bbxq ccxq ");
  EXPECT_EQ(Walk({.selection = TextRange{21, 23}}), "Eexq ");
  checker.Ignore({5, 9});
  EXPECT_EQ(Walk({}), "Aaxq ccxq ddxq ");
  EXPECT_EQ(Walk({.show_ignored = true}), "Aaxq bbxq ccxq ddxq ");
}

TEST_F(Spelling, TheWalkFollowsItsOwnChanges) {
  text.InsertText("Aaxq is is bbxq ccxq");
  // The walk begins at "bbxq", goes on to "ccxq" and comes round to "Aaxq" and the second "is".
  // The "zorp" in the first replacement is not stopped at, because the walk has already passed it.
  SpellWalk walk(checker, {.start = 11});
  for (const char* replacement : {"a much longer zorp", "b", "This", ""})
    checker.Change(walk.FindNextWalkError()->range, replacement);
  EXPECT_FALSE(walk.FindNextWalkError());
  EXPECT_EQ(text.ExportText(), "This is a much longer zorp b");
}

TEST_F(Spelling, TheWalkSaysOnceThatADictionaryIsMissing) {
  constexpr LanguageId kJapanese = 1041;
  text.InsertText("One two three");
  text.ApplyLanguageRange({0, 3}, kJapanese);
  text.ApplyLanguageRange({8, 13}, kJapanese);
  EXPECT_EQ(Walk({}), "");
  // Two separate words lack a dictionary, but one walk reports the language only once.
  ASSERT_EQ(prompts.shown.size(), 1u);
  EXPECT_EQ(prompts.shown[0].lines[0], "A dictionary for spell checking Japanese could not be found");
  Walk({.before_posting = true});
  Walk({.before_posting = true});
  // The two walks before posting may add one message between them, or none if the session has
  // already had it.
  EXPECT_LE(prompts.shown.size(), 2u);
}

}  // namespace
}  // namespace mailapp
