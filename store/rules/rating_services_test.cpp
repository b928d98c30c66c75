/*
 * Runs descriptions of rating services through a real file, the parser and a map that stands in
 * for the news base, then checks the list, the stored texts and the alerts. The helpers Label,
 * Category and Service build a description from the inside out, and the fixture's Load writes it
 * to disk and loads it. Record ids count up from 1 in each test, so the expected ids follow from
 * the number of successful loads and deletions before them. The last test compares rating lists
 * directly, without any service.
 */
#include "store/rules/rating_services.h"

#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "core/base/testing/scripted_prompts.h"
#include "testkit/test_folder.h"

namespace store {
namespace {

struct TestRecords : RatingRecords {
  std::optional<std::uint32_t> ReplaceRating(std::uint32_t old_id, std::string_view text) override {
    // Ids start at 1, so an old id of 0 erases nothing. An id is not used twice, which lets the
    // tests tell a replaced record from a kept one.
    texts.erase(old_id);
    texts[++last] = text;
    return last;
  }
  std::vector<RatingServices::Record> All() const {
    std::vector<RatingServices::Record> all;
    for (const auto& [id, text] : texts) all.push_back({id, text});
    return all;
  }
  std::map<std::uint32_t, std::string> texts;
  std::uint32_t last = 0;
};

// The line break inside the quoted name checks that it is dropped: the name for -1 is read as
// "L-1".
std::string Label(int value) {
  return "(label (name \"L\n" + std::to_string(value) + "\") (value " + std::to_string(value) + "))";
}

// Mixed case, blanks, a default clause and an optional extension surround the categories, and the
// parser has to accept them all.
std::string Service(const std::string& categories) {
  return "((PICS-version 1.1)\n (Rating-System \"http://example.com/\") (rating-service \"http://example.com/v1\")\n"
         " (name \"Example\") (default (label-only true)) (extension (optional \"x\" (a b) 2))\n" +
         categories + ")";
}

std::string Category(const std::string& name, const std::string& items) {
  return "(category (transmit-as \"" + name + "\") " + items + ")\n";
}

class RatingServicesTest : public testing::Test {
 protected:
  bool Load(const std::string& text) {
    std::string path = folder.Path("service.rat");
    // The temporary stream closes the file at the end of this statement, before LoadFile opens it.
    std::ofstream(path) << text;
    return services.LoadFile(path, records);
  }
  ScriptedPrompts prompts;
  TestFolder folder;
  TestRecords records;
  RatingServices services;
};

TEST_F(RatingServicesTest, KeepWhatAFileDescribes) {
  ASSERT_TRUE(Load(
      Service(Category("v", Label(3) + Label(-1) + Label(2)) +
              Category("l", "(suggest-value 1)(limit-value 2.5)(min 0)" + Label(0) + Label(1) + Label(2) + Label(3)))));
  RatingService service = services.Find(1).value();
  // The file has "v" before "l" and the labels 3, -1, 2; afterwards "l" comes first and the labels
  // of "v" are -1, 2, 3.
  ASSERT_EQ(service.categories.size(), 2u);
  EXPECT_EQ(service.categories[0].transmit_name, "l");
  EXPECT_EQ(service.categories[1].labels[0].value, -1);
  EXPECT_EQ(service.categories[1].labels[0].name, "L-1");
  EXPECT_TRUE(records.texts[1].starts_with("((PICS-version 1.1)(Rating-System \"http://example.com/\")(rating-"));
  EXPECT_NE(records.texts[1].find("(value -1)"), std::string::npos);
  // What was stored says the same.
  EXPECT_EQ(ParseRatingService(records.texts[1]).text, records.texts[1]);

  RatingList list;
  EXPECT_EQ(services.Describe(list, 1), "__");
  // No service has the id 9, so Prune drops this rating and adds one for service 1.
  list.Add({.service = 9, .values = "\1", .limits = {}});
  services.Prune(list);
  ASSERT_EQ(list.ratings().size(), 1u);
  // In "l" the limit 2.5 allows label 2, at index 2. "v" has no limit, so its last label counts,
  // the 3 at index 2.
  EXPECT_EQ(list.ratings()[0].limits, "\2\2");
  // The length is given because the second value is a zero byte, which would end the literal. It
  // is the index of label -1, which has no digit and so shows as "?" below.
  EXPECT_EQ(list.ratings()[0].values, std::string("\1\0", 2));
  EXPECT_EQ(services.Describe(list, 1), "1?");
}

TEST_F(RatingServicesTest, ReplaceAndDelete) {
  std::string text = Service(Category("v", Label(1)));
  ASSERT_TRUE(Load(text));
  ASSERT_TRUE(Load(text));
  EXPECT_EQ(records.texts.size(), 1u);
  // The second load replaced record 1 by record 2. Deleting that writes record 3, and the last
  // load replaces this one by record 4.
  ASSERT_TRUE(services.Delete(2, records));
  EXPECT_EQ(records.texts[3], "-(rating-service \"http://example.com/v1\")");
  services.Load(records.All());
  EXPECT_FALSE(services.Find(3));
  ASSERT_TRUE(Load(text));
  EXPECT_EQ(records.texts.size(), 1u);
  EXPECT_TRUE(services.Find(4));
}

TEST_F(RatingServicesTest, RefuseOtherFiles) {
  std::string eleven, deep;
  // Eleven labels are one more than a category may have.
  for (int i = 0; i < 11; ++i) eleven += Label(i);
  // These categories are never closed, so the parser must give up on the nesting itself without
  // exhausting the stack.
  for (int i = 0; i < 5000; ++i) deep += "(category (transmit-as \"v\")\n";
  for (const auto& [text, fault] : {
           std::pair{Service(Category("v", eleven)), "Too many labels"},
           std::pair{Service(Category("v", "")), "Need at least 1 label"},
           std::pair{Service(Category("v", Label(1) + Category("w", Label(1)))), "Nested categories"},
           std::pair{Service(Category("v", "(extension (mandatory \"x\"))" + Label(1))), "Mandatory extension"},
           std::pair{Service(""), "Invalid ratings file"},
           std::pair{Service(Category("v", Label(1))) + "x", "Invalid ratings file"},
           std::pair{Service(Category("v", "(name \"open)")), "Invalid ratings file"},
           std::pair{Service(deep), "Invalid ratings file"},
           std::pair{std::string(), "Invalid ratings file"},
       }) {
    prompts.shown.clear();
    EXPECT_FALSE(Load(text)) << fault;
    ASSERT_EQ(prompts.shown.size(), 1u) << fault;
    std::string shown;
    for (const std::string& line : prompts.shown[0].lines) shown += line + "\n";
    EXPECT_NE(shown.find(fault), shown.npos) << shown;
  }
  EXPECT_EQ(records.texts.size(), 0u);
}

TEST(RatingList, ComparesWithLimits) {
  RatingList group, user;
  // The first value equals the user's and passes. The \xFF passes against 1, so it isn't compared
  // as the number 255.
  group.Add({.service = 1, .values = "\2\xFF", .limits = {}});
  user.Add({.service = 1, .values = "\2\1", .limits = {}, .has_limits = true});
  EXPECT_TRUE(group.Passes(user));
  user.ratings()[0].values = "\1\1";
  EXPECT_FALSE(group.Passes(user));
  // An empty list passes a user who has limits, but not one whose rating has none.
  EXPECT_TRUE(RatingList().Passes(user));
  user.ratings()[0].has_limits = false;
  EXPECT_FALSE(RatingList().Passes(user));
}

}  // namespace
}  // namespace store
