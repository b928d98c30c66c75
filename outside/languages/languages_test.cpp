/*
 * Checks the language lists against each other, and the built modules against the English texts in
 * the program. NamesIn reads the id and name of each text from the lists in a folder. The fixture
 * loads the four modules and holds the English names, by which the tests find their way through
 * the others.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>

#include "outside/languages/english/common.h"
#include "outside/languages/language.h"
#include "platform/base/module.h"

namespace {

using Names = std::map<unsigned, std::string>;

// All lists of a folder go into one map, so an id that occurs twice keeps the name read last.
Names NamesIn(const char* language) {
  Names names;
  for (const auto& list : std::filesystem::directory_iterator(std::filesystem::path(LISTS_FOLDER) / language)) {
    std::ifstream lines(list.path());
    for (std::string line; std::getline(lines, line);) {
      if (line.empty() || line[0] == '#') continue;
      // The name stands between the first two tabs: in "12", tab, "kNo", tab it starts at 3 and is
      // 3 long. The number is read up to the first tab.
      const size_t name = line.find('\t') + 1;
      names[unsigned(std::stoul(line))] = line.substr(name, line.find('\t', name) - name);
    }
  }
  return names;
}

// The inserts of a template, and the tokens of the lists' mark-up.
std::multiset<std::string> Placeholders(const std::string& text) {
  // Finds inserts such as %1 or %1!d!, words such as %name, and tokens such as {A1}. As a
  // multiset, they may change their order in a translation, but not how often each occurs.
  static const std::regex placeholder(R"(%\d(![^!]*!)?|%[a-z]+|\{[A-Za-z]\d+\})");
  return {std::sregex_token_iterator(text.begin(), text.end(), placeholder), {}};
}

class Languages : public testing::Test {
 protected:
  void SetUp() override {
    // A module that can't be loaded ends the test before its body runs.
    for (const char* name : {"TSREN", "TSRENAU", "TSRENUS", "TSRNL"}) ASSERT_TRUE(modules[name] = LoadLibrary(name));
  }
  void TearDown() override {
    for (const auto& [name, module] : modules) FreeLibrary(module);
  }
  std::map<std::string, HANDLE> modules;
  const Names english = NamesIn("english");
};

TEST_F(Languages, DutchHasEveryTextAndNoListHasAStrayOne) {
  const Names dutch = NamesIn("dutch");
  for (const auto& [id, name] : english) EXPECT_TRUE(dutch.contains(id)) << "dutch/ lacks " << id << " " << name;
  // The American list may leave out texts, so it is only searched for strays.
  for (const Names& other : {dutch, NamesIn("american")})
    for (const auto& [id, name] : other)
      EXPECT_TRUE(english.contains(id) && english.at(id) == name) << "english/ has no " << id << " " << name;
  EXPECT_EQ(LoadLanguageString(modules["TSRNL"], text::kNo), "NEE");
  EXPECT_EQ(LoadLanguageString(nullptr, text::kNo), "NO");
}

TEST_F(Languages, EveryModuleTakesTheSameInserts) {
  for (const auto& [language, module] : modules)
    for (const auto& [id, name] : english) {
      // LoadLanguageString would fall back on the English text and hide a missing one.
      const std::string text = LoadString(module, id);
      EXPECT_EQ(text.empty(), LoadString(id).empty()) << language << " " << name;
      EXPECT_EQ(Placeholders(text), Placeholders(LoadString(id))) << language << " " << name;
    }
}

// These stand in the squelch file, or are sent to other players and recognised there.
TEST_F(Languages, WhatIsComparedIsTheSameInAll) {
  for (const auto& [language, module] : modules)
    for (const unsigned id : {26527, 26529, 26530, 26531, 26533})
      EXPECT_EQ(LoadString(module, id), LoadString(id)) << language << " " << id;
}

}  // namespace
