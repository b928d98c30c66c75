/*
 * Checks the pattern language from four sides: fixed patterns with their answers, refused patterns
 * with their error ids, random patterns compared with the system's regcomp and regexec, and long
 * inputs that would stall a backtracking search. The random test runs both ways of matching, as it
 * tries a pattern once as it is and once lengthened beyond 64 characters. The tests share no
 * state, so their order doesn't matter.
 */
#include "message/body/regexp.h"

#include <gtest/gtest.h>
#include <regex.h>

#include <random>

namespace message {
namespace {

TEST(RegExp, Matches) {
  // In "[]a-c-e-]" the first "]" belongs to the set. If it closed the set, the pattern would be
  // refused like "[]" below and match nothing.
  for (const auto& [pattern, text, matches] : {
           std::tuple{"abc", "xabcx", true},
           {"^abc$", "abc", true},
           {"^abc$", "abcx", false},
           {"a|bc|d", "xbx", false},
           {"a|bc|d", "xbc", true},
           {"ab*", "a", true},
           {"ab+", "a", false},
           {"^a.*b\\.txt$", "a1b.txt", true},
           {"^a.*b\\.txt$", "a1bxtxt", false},
           {"[\\d]x", "5x", true},
           {"\\W", "_", false},
           {"\\D", "5", false},
           {"[]a-c-e-]+$", "x]bd-", true},
           {"^[^a-z]$", "q", false},
           {"[-a]", "-", true},
           {"^(ab|c)*$", "abccab", true},
           {"^(ab|c)*$", "abcca", false},
           {"x(a|b)?y", "xy", true},
           {"\\t\\s\\/", "\t /", true},
           {"", "", true},
           {"^$", "a", false},
           {"(a|)b", "b", true},
           {"list.*example", "example list", false},
       })
    EXPECT_EQ(RegExp(pattern).Match(text), matches) << pattern << " in " << text;
  // Folding must spare the classes: if "\S" became "\s", the final "z" would not match.
  EXPECT_TRUE(RegExp("ABC[D-F]\\S", true).Match("abcez"));
  EXPECT_FALSE(RegExp("ABC", true).Match("ABC"));
  EXPECT_FALSE(RegExp().Match(""));
}

TEST(RegExp, RefusesPatterns) {
  // Both patterns with 28741 repeat a group that can match without taking a character. Nine groups
  // give 0, a tenth gives an error.
  for (const auto& [pattern, error] : {
           std::pair{"a**", 28742u},
           {"(a", 28739},
           {"a)", 28739},
           {"[z-a]", 28743},
           {"*a", 28747},
           {"(^)*", 28741},
           {"(a|b*)+", 28741},
           {"a\\", 28744},
           {"[a", 28745},
           {"[]", 28745},
           {"[\\", 28744},
           {"(a)(a)(a)(a)(a)(a)(a)(a)(a)", 0},
           {"(a)(a)(a)(a)(a)(a)(a)(a)(a)(a)", 28738},
       }) {
    const RegExp expression(pattern);
    EXPECT_EQ(expression.error(), error) << pattern;
    if (error) {
      EXPECT_FALSE(expression.Match("a"));
    }
  }
}

bool AskLibrary(const std::string& pattern, const std::string& text) {
  regex_t compiled;
  EXPECT_EQ(regcomp(&compiled, pattern.c_str(), REG_EXTENDED | REG_NOSUB), 0) << pattern;
  const bool matches = regexec(&compiled, text.c_str(), 0, nullptr, 0) == 0;
  regfree(&compiled);
  return matches;
}

TEST(RegExp, AgreesWithTheSystemLibrary) {
  std::mt19937 random(1);
  constexpr std::string_view kPieces[] = {"a", "b", "ab", "(", ")",    "|",    "*",  "+",
                                          "?", "^", "$",  ".", "[ab]", "[^a]", "\\w"};
  int compared = 0;
  for (int i = 0; i < 20'000; ++i) {
    std::string pattern, text;
    for (unsigned length = random() % 9; length > 0; --length) pattern += kPieces[random() % std::size(kPieces)];
    // No text contains a "z", so the 64 of them added below as another branch lengthen the pattern
    // without changing the answer.
    for (unsigned length = random() % 9; length > 0; --length) text += "abc"[random() % 3];
    const RegExp ours(pattern);
    const bool is_strange = pattern.find("^?") != pattern.npos || pattern.find("$?") != pattern.npos;
    if (ours.error() || is_strange) continue;  // the library refuses those
    ++compared;
    const bool matches = AskLibrary(pattern, text);
    ASSERT_EQ(ours.Match(text), matches) << pattern << " in " << text;
    // Long patterns are matched in another way.
    ASSERT_EQ(RegExp(pattern + "|" + std::string(64, 'z')).Match(text), matches) << pattern << " in " << text;
  }
  // Fails if the filter above leaves too few patterns to prove much.
  EXPECT_GT(compared, 5'000);
}

TEST(RegExp, EndsSoon) {
  // No time limit is set: a search that tried one division of the text among the stars after
  // another would just not come back.
  const std::string text(200'000, 'a');
  for (const char* pattern : {"(a|aa)*b", "a*a*a*a*a*a*b", "(a*b|a)*c", ".*.*.*x"})
    EXPECT_FALSE(RegExp(pattern).Match(text)) << pattern;
  EXPECT_TRUE(RegExp("^(a|aa)*$").Match(text));
  EXPECT_EQ(RegExp(std::string(65536, 'a')).error(), 28737u);
  std::string branches = "x";
  for (int i = 0; i < 20'000; ++i) branches += "|y";
  EXPECT_FALSE(RegExp(branches).Match("a"));
}

}  // namespace
}  // namespace message
