/*
 * Runs short texts through a proofreader and compares all the errors it finds, written out as one
 * string, with the expected string. Errors dereferences what Speller::Get returns, so British and
 * American dictionaries must be installed, while the German checks skip themselves. The last test
 * builds a dictionary of its own in a temporary folder and clears the spellers' shared state at
 * its end.
 */
#include "outside/speller/proofreader.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "testkit/test_folder.h"

namespace outside {
namespace {

constexpr Speller::Language kBritish = 2057, kAmerican = 1033, kGerman = 1031, kFinnish = 1035;

// Each error as its kind's number, its text and its correction.
std::string Errors(std::string_view text, Speller::Language language = kBritish) {
  // The text's own words are compared exactly, so "larkmoor" and "ZORP" show how the reader treats
  // other capitals.
  const Proofreader reader(*Speller::Get(language),
                           [](std::string_view word) { return word == "Larkmoor" || word == "zorp"; });
  std::string errors;
  Stretch stretch{.report_sentence_starts = true};
  // Each search goes on behind the error just found; without that step the loop would find the
  // same one for ever.
  while (const std::optional<SpellError> error = reader.FindNextError(text, stretch)) {
    errors += "[" + std::to_string(int(error->kind)) + " " + std::string(text.substr(error->start, error->length)) +
              (error->correction.empty() ? "" : ">" + error->correction) + "]";
    stretch.from = error->end();
  }
  return errors;
}

TEST(Proofreader, FindsEachKindOfError) {
  for (const auto& [text, errors] : {
           std::pair{"I recieve the the post in london", "[1 recieve][2 the][3 london>London]"},
           std::pair{"THe end.Next one,two", "[3 THe>The][4 end.Next>end. Next][4 one,two>one, two]"},
           std::pair{"So i think i'm right", "[3 i>I][3 i'm>I'm]"},
           std::pair{"An pear, a apple, a hour, an user", "[5 An>A][5 a>an][5 a>an][5 an>a]"},
           std::pair{"one. two! \"three\" four", "[6 one>One][6 two>Two][6 three>Three]"},
           std::pair{"The well-knwon larkmoor", "[1 knwon][3 larkmoor>Larkmoor]"},
           std::pair{"A *blorpp* in the col\xB7legi", "[1 blorpp][1 col\xB7legi]"},
       })
    EXPECT_EQ(Errors(text), errors);
}

TEST(Proofreader, LeavesGoodTextAlone) {
  // A word repeated across "\r" counts as no repetition. The bytes \x92 and \xE9 are an apostrophe
  // and an accented e in Windows-1252.
  for (const char* text : {
           "Don't worry, it\x92s 'quoted' and well-known: 1,000.50 of them.",
           "Apples, pears etc. are fruit, e.g. these, i.e. not those... and so on.",
           "An hour, a unit, an FAQ, a 8, plan A is an idea for a one-off.",
           "He had, had he? b) Tell her\rher bus is here.",
           "Zorp, ZORP, zorp-like LARKMOOR and Larkmoor's caf\xE9.",
       })
    EXPECT_EQ(Errors(text), "") << text;
}

TEST(Speller, EachLanguageHasItsOwnWords) {
  EXPECT_EQ(Errors("The color"), "[1 color]");
  EXPECT_EQ(Errors("The color", kAmerican), "");
  EXPECT_EQ(Speller::Get(kBritish)->Suggest("recieve").front(), "receive");
  if (!Speller::Get(kGerman)) GTEST_SKIP() << "No German dictionary is installed.";
  // Split because a hex escape takes in every hex digit that follows: "\xDFe" would be one
  // character, out of range.
  EXPECT_EQ(Errors("Gr\xFC\xDF"
                   "e aus M\xFCnchen",
                   kGerman),
            "");
  EXPECT_EQ(std::ranges::count(Speller::Get(kGerman)->Suggest("Munchen"), "M\xFCnchen"), 1);
}

TEST(Speller, NeedsBothFilesOfADictionary) {
  const TestFolder folder;
  folder.Write("own.dic", "1\np\xE4iv\xE4\n");
  // 2059 is not in the speller's table, so only the path set here can supply a dictionary.
  constexpr Speller::Language kUnlisted = kFinnish + 1024;
  Speller::SetDictionaryPath(kUnlisted, folder.Path("own.dic"));
  EXPECT_FALSE(Speller::Get(kUnlisted));

  folder.Write("own.aff", "SET ISO8859-1\n");
  // Setting the same path again is needed, because the failed Get above is remembered as null.
  Speller::SetDictionaryPath(kUnlisted, folder.Path("own.dic"));
  EXPECT_EQ(std::ranges::count(Speller::AvailableLanguages(), kUnlisted), 1);
  EXPECT_TRUE(Speller::Get(kUnlisted)->Check("p\xE4iv\xE4"));
  Speller::UnloadAll();
}

}  // namespace
}  // namespace outside
