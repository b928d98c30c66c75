/*
 * Checks the tokenizer against literal expectations. One helper flattens the tokens of a text into
 * a string; the other runs a fixed grammar over a text and returns the message that the scripted
 * prompts recorded. Tests that set no title see errors only in the count. Each test makes its own
 * tokenizer, so error counts never carry over.
 */
#include "core/text/header_tokenizer.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"

namespace core {
namespace {

using Mode = HeaderTokenizer::Mode;

// The tokens as "kind:value", specials as themselves.
std::string Tokens(std::string_view text, Mode mode) {
  HeaderTokenizer tokens;
  std::string found;
  // BeginValue has already read the first token, so the loop tests before it calls Next. The end
  // token itself is not written.
  for (tokens.BeginValue(text, mode); !tokens.Is(tokens.kEnd); tokens.Next()) {
    // The named kinds are 0 to 8 and are printed as numbers. A special's kind is its character
    // code, which is higher, so only its value appears.
    if (tokens.kind() <= tokens.kNumber) found += std::to_string(tokens.kind()) + ":";
    found += std::string(tokens.value()) + "|";
  }
  return found + (tokens.errors() ? "errors" : "");
}

TEST(HeaderTokenizer, CutsByMode) {
  EXPECT_EQ(Tokens("a.b <c@d> (x (y) z)\t\"q\\\"r\" [1\\.2]", Mode::kNormal),
            "4:a|.|4:b|<|4:c|@|4:d|>|2:q\"r|3:[1.2]|");
  // Only the outer parentheses are removed. The escaped one neither closes the comment nor keeps
  // its backslash.
  EXPECT_EQ(Tokens("a \t(x (y) \\) z)", Mode::kRaw), "4:a|0: \t|1:x (y) ) z|");
  EXPECT_EQ(Tokens("text/plain; charset=us.ascii", Mode::kMime), "4:text|/|4:plain|;|4:charset|=|4:us.ascii|");
  EXPECT_EQ(Tokens("a=\"(b]\" c", Mode::kAssignments), "4:a|=|4:\"(b]\"|4:c|");
  EXPECT_EQ(Tokens("Mon 08 -0500", Mode::kNumbers), "7:Mon|8:08|8:-0500|");
  // Both lengths are given because the NUL would end the literals early: three tokens of four
  // characters make 12.
  EXPECT_EQ(Tokens(std::string_view("a\0b", 3), Mode::kNormal), std::string("4:a|5:\0|4:b|", 12));
}

TEST(HeaderTokenizer, EndsBrokenTokensWithTheText) {
  for (const auto& [text, tokens] : {std::pair{"\"ab", "2:ab|errors"},
                                     {"(a(b)", "1:a(b)|errors"},
                                     {"[a\\", "3:[a|errors"},
                                     {"\"a\rb", "2:a|5:\r|4:b|errors"},
                                     {"", "errors"}})
    EXPECT_EQ(Tokens(text, Mode::kRaw), tokens) << text;
}

TEST(HeaderTokenizer, NumbersLoseTheirSign) {
  HeaderTokenizer tokens;
  tokens.BeginValue("-0500 +1", Mode::kNumbers);
  EXPECT_EQ(tokens.number(), 500);
  EXPECT_TRUE(tokens.is_negative());
  tokens.Next();
  EXPECT_EQ(tokens.number(), 1);
  EXPECT_FALSE(tokens.is_negative());
}

// Reads "word word" out of the text; answers what the user saw.
std::vector<std::string> MessageFor(std::string_view text, int* errors = nullptr, Answer answer = kOk) {
  ScriptedPrompts prompts;
  prompts.answers = {answer, answer, answer};
  HeaderTokenizer tokens;
  tokens.SetReporting("Check");
  tokens.BeginText(text, "To", Mode::kNormal);
  // The grammar is word, "@", word, end. It goes on after a failure, which shows that later errors
  // stay silent.
  tokens.Expect(tokens.kWord);
  tokens.Expect('@');
  tokens.Expect(tokens.kWord);
  tokens.Expect(tokens.kEnd);
  if (errors) *errors = tokens.errors();
  EXPECT_LE(prompts.shown.size(), 1u) << text;
  return prompts.shown.empty() ? std::vector<std::string>{} : prompts.shown[0].lines;
}

TEST(HeaderTokenizer, SaysWhatIsWrongOnce) {
  using Lines = std::vector<std::string>;
  EXPECT_EQ(MessageFor("a@b"), Lines{});
  for (const auto& [text, message] : {
           std::pair{"a@b c", "Cannot have word \"c\" here"},
           {"a ; @b", "Cannot have character \";\" here"},
           {"a", "Missing character \"@\" before end of line"},
           {"a@", "Missing word before end of line"},
           {"a@b\xE9\xE8 c", "Do not use this character: \xE9"},
       })
    EXPECT_EQ(MessageFor(text), (Lines{"Error in To", "", "\"" + std::string(text) + "\"", "", message}));
  // BeginText strips the blanks, so nothing is left to quote and the message has only three lines.
  EXPECT_EQ(MessageFor("  "), (Lines{"Error in To", "", "Line must not be empty"}));
}

TEST(HeaderTokenizer, CountsErrorsSilently) {
  ScriptedPrompts prompts;
  HeaderTokenizer tokens;
  tokens.BeginValue("a ; b ; c", Mode::kNormal);
  tokens.Expect(tokens.kWord);
  tokens.Expect(tokens.kWord);  // fails, and stays at the first ";"
  EXPECT_TRUE(tokens.Is(';'));
  tokens.Expect(tokens.kWord);  // skips to b
  // Finding b ended the recovery, so this failure counts as the second error.
  tokens.Expect('<');
  EXPECT_EQ(tokens.errors(), 2);
  // Without a title this neither asks nor counts.
  tokens.Confirm(29141);
  EXPECT_EQ(tokens.errors(), 2);
  EXPECT_TRUE(prompts.shown.empty());
}

TEST(HeaderTokenizer, DoubtsCanBePassedOver) {
  for (const auto& [answer, errors] : {std::pair{kYes, 0}, {kNo, 1}}) {
    ScriptedPrompts prompts;
    prompts.answers = {answer};
    HeaderTokenizer tokens;
    tokens.SetReporting("Check");
    tokens.SetContext("Subject", "");
    tokens.Confirm(29141);
    EXPECT_EQ(tokens.errors(), errors);
    EXPECT_EQ(prompts.shown.at(0).lines.back(), "Continue anyway?");
  }
}

}  // namespace
}  // namespace core
