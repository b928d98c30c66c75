/*
 * Tests the custom dictionaries with real files in a user's folder and a program folder. The tests
 * write files, change them through the process-wide CustomDictionaries, and compare the exact
 * bytes on disk. Start() stands for another start of the program, to show what survives in the
 * settings. Expected ids follow from the order in which dictionaries are made: the first has 1,
 * the next one 2.
 */
#include "mailapp/editor/spelling/custom_dictionaries.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>

#include "core/base/testing/scripted_prompts.h"
#include "mailapp/editor/spelling/testing/user_spelling.h"

namespace mailapp {
namespace {

constexpr DictionaryId kFirst = 1;
constexpr LanguageId kGerman = 1031;

// The instance behind known outlives a single test, so its tables must be loaded again for each.
struct Dictionaries : testing::Test, UserSpelling {
  core::ScriptedPrompts prompts;
  CustomDictionaries& known = GetCustomDictionaries();
};

// An empty file is a word list for any language, and so is one whose number is too large, such as
// 70000. A Control-Z makes a file unusable as text. In the compiled case the language code is one
// of the 0x10 bytes before the tag.
TEST_F(Dictionaries, TellsTheFormatsOfFilesApart) {
  using enum DictionaryFormat;
  for (const auto& [content, format, language] : std::initializer_list<std::tuple<std::string, DictionaryFormat, int>>{
           {"", kText, 0},
           {"#LID 2057\r\nword\r\n", kText, 2057},
           {"#LID\r\n", kText, 0},
           {"#LID 70000\r\n", kText, 0},
           {"word\r\n\x1A", kOther, kNoProofing},
           {"#HEADER START\r\n#6\r\n", kIpr, 7},
           {std::string(414, '\x10') + "#HEADER COMP START", kIprCompiled, 9},
       }) {
    folder.Write("probed", content);
    const std::optional<DictionaryProbe> probe = ProbeDictionaryFile(folder.Path("probed"));
    ASSERT_TRUE(probe);
    EXPECT_EQ(std::pair(probe->format, int(probe->language)), std::pair(format, language)) << content;
  }
}

TEST_F(Dictionaries, ReadsOneWordFromEachLine) {
  // The blank first line doesn't keep the tag behind it from counting. The second tag is only a
  // comment, and "colour" comes twice but is held once.
  folder.Write("own.dic", "\r\n#LID 2057\r\n colour  and more\r\n  \r\nColour\tx\n#LID 1033\ncolour");
  const std::optional<DictionaryFile> content = ReadWords(folder.Path("own.dic"));
  EXPECT_EQ(content->language, 2057);
  EXPECT_EQ(content->words, (WordList{"Colour", "colour"}));
}

TEST_F(Dictionaries, AnAddedWordIsOnDiskAtOnceAndCountsAtTheNextStart) {
  ASSERT_TRUE(known.AddWord("zorp", Options().AddToDictionaryFor(kBritishEnglish)));
  ASSERT_TRUE(known.AddWord("Zorp", kFirst));
  // Words are written in sorted order, capitals before small letters, and not in the order they
  // were added.
  EXPECT_EQ(folder.Read("qxcustom.dic"), "#LID 0000\r\nZorp\r\nzorp\r\n");
  Start();
  EXPECT_TRUE(Options().IsDictionaryEnabled(kFirst));
  EXPECT_TRUE(known.Contains(kFirst, "zorp"));
}

TEST_F(Dictionaries, WordsAreAddedToWordListsOnly) {
  // With the tag, the file is taken as a word list and "and more" is dropped. Without it, a second
  // word in a line or a comment shows that the file is something else, which is then left alone
  // with a prompt. That happens in the last two cases, hence two prompts.
  for (const auto& [before, after] : {std::pair{"zorp\nbread", "#LID 0000\r\nZorp\r\nbread\r\nzorp\r\n"},
                                      {"#LID 2057\nbread and more\n", "#LID 2057\r\nZorp\r\nbread\r\n"},
                                      {"My plan\nbuy bread", "My plan\nbuy bread"},
                                      {"# hosts\nbread", "# hosts\nbread"}}) {
    folder.Write("qxcustom.dic", before);
    EXPECT_EQ(known.AddWord("Zorp", kFirst), std::string(after) != before);
    EXPECT_EQ(folder.Read("qxcustom.dic"), after);
  }
  EXPECT_EQ(prompts.shown.size(), 2u);
}

TEST_F(Dictionaries, WhereOthersMayWriteADictionaryElsewhereStaysWithWhoeverChoseIt) {
  program.Write("others.dic", "#LID 2057\nbread\n");
  // The line goes straight into the settings, so the path was never noted as the user's own. It
  // must not be loaded, but must still be there after the save that ends the loading.
  settings.AddValue("SPELLING", "Dictionaries", "Dictionary", program.Path("others.dic") + ",7");
  settings.Save();
  std::filesystem::permissions(folder.Path("LARKMOOR.INI"), std::filesystem::perms::all);
  Start();
  EXPECT_EQ(known.Find(7), nullptr);
  EXPECT_THAT(settings.GetValues("SPELLING", "Dictionaries", "Dictionary"),
              testing::Contains(program.Path("others.dic") + ",7"));
}

TEST_F(Dictionaries, OneThatIsGoneIsMadeAnew) {
  std::filesystem::remove(folder.Path("qxcustom.dic"));
  EXPECT_TRUE(known.AddWord("zorp", kFirst));
  EXPECT_EQ(folder.Read("qxcustom.dic"), "#LID 0000\r\nzorp\r\n");
}

TEST_F(Dictionaries, TheShippedOneIsUsedButNeverWritten) {
  program.Write("larkmoor.qxd", "Duvariv\n");
  // With the first dictionary removed, the shipped one is the only default, at index 0, and no
  // editable one is left to add words to.
  known.RemoveDictionary(kFirst);
  Start();
  const DictionaryId shipped = known.defaults().at(0);
  EXPECT_TRUE(Options().IsDictionaryEnabled(shipped));
  EXPECT_TRUE(known.Contains(shipped, "Duvariv"));
  EXPECT_EQ(Options().AddToDictionaryFor(kBritishEnglish), kNoDictionary);
}

TEST_F(Dictionaries, ARemovedOneStaysAwayUntilItIsAddedByHand) {
  known.RemoveDictionary(kFirst);
  folder.Write("a,b.dic", "word\n");
  // The first start discovers the file and gives it the id 2. The second reads it back from the
  // settings, where its line has two commas.
  Start();
  Start();
  ASSERT_EQ(known.all().size(), 1u);
  EXPECT_EQ(known.Find(2)->name(), "a,b.dic");
  // The removed entry kept its id, so it comes back as 1.
  EXPECT_EQ(known.AddDictionary(folder.Path("qxcustom.dic")), kFirst);
}

TEST_F(Dictionaries, AMoveReplacesItsTargetOnlyWhenItSucceeds) {
  const DictionaryId other = *known.NewDictionary(folder.Path("other.dic"), kGerman);
  const DictionaryId lost = *known.NewDictionary(folder.Path("lost.dic"), kAnyLanguage);
  std::filesystem::remove(folder.Path("lost.dic"));
  // The source is gone, so both the rename and the copy fail before the target is touched.
  EXPECT_FALSE(known.MoveDictionary(lost, folder.Path("other.dic")));
  EXPECT_EQ(folder.Read("other.dic"), "#LID 1031\r\n");
  EXPECT_TRUE(known.Find(other));

  // Now the target is replaced, and the dictionary that had this path leaves the table.
  EXPECT_TRUE(known.MoveDictionary(kFirst, folder.Path("other.dic")));
  EXPECT_EQ(folder.Read("other.dic"), "#LID 0000\r\n");
  EXPECT_FALSE(known.Find(other));
  // The missing folders are made on the way.
  EXPECT_TRUE(known.MoveDictionary(kFirst, folder.Path("new/folder/Other.dic")));
}

TEST_F(Dictionaries, AFailedWriteKeepsTheOldWords) {
  ASSERT_TRUE(known.AddWord("zorp", kFirst));
  // A folder with the name of the temporary file keeps WriteWords from creating it.
  std::filesystem::create_directory(folder.Path("qxcustom.dic.new"));
  EXPECT_FALSE(known.Rewrite(kFirst, {kGerman, {"other"}}));
  EXPECT_FALSE(prompts.shown.empty());
  EXPECT_EQ(folder.Read("qxcustom.dic"), "#LID 0000\r\nzorp\r\n");
  EXPECT_TRUE(known.Contains(kFirst, "zorp"));
}

TEST_F(Dictionaries, OptionsKeepOnlyWhatDiffersFromTheirParent) {
  const DictionaryId german = *known.NewDictionary(folder.Path("de.dic"), kGerman);
  SpellOptions parent = Options(), child;
  parent.sig_check = true;
  child.Load(settings, "MAILBOX", "2", &parent);
  // With nothing stored for the child, it takes everything from its parent, and saving it writes
  // no line.
  EXPECT_EQ(child, parent);
  child.Save(settings, "MAILBOX", "2", &parent);
  EXPECT_TRUE(settings.GetLines("MAILBOX", "2").empty());

  child.sig_check = false;
  child.language = kGerman;
  child.add_to[kGerman] = german;
  child.Save(settings, "MAILBOX", "2", &parent);
  EXPECT_EQ(settings.GetLines("MAILBOX", "2"),
            (std::vector<std::string>{"SigCheck=NO", "Language=1031", "AddToDictionary=1031,2"}));
  SpellOptions loaded;
  loaded.Load(settings, "MAILBOX", "2", &parent);
  EXPECT_EQ(loaded, child);

  EXPECT_EQ(child.AddToDictionaryFor(kGerman), german);
  // The German dictionary doesn't serve British English, so the first one, which serves any
  // language, is used.
  EXPECT_EQ(child.AddToDictionaryFor(kBritishEnglish), kFirst);
  // A dictionary that is switched off takes no words, even when add_to names it.
  child.dictionaries[german] = false;
  EXPECT_EQ(child.AddToDictionaryFor(kGerman), kFirst);
}

}  // namespace
}  // namespace mailapp
