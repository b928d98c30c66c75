/*
 * Compiles small rules and matches them against one made-up message, then checks the alert that
 * each faulty rule shows. The prompts are scripted, so an alert is recorded and can be compared
 * line by line. The last test covers the conversion of wildcards and exact texts into the regular
 * expressions that rules use.
 */
#include "store/rules/rule_compiler.h"

#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "message/body/text_blocks.h"
#include "message/body/wildcards.h"

namespace store {
namespace {

constexpr std::string_view kAllLetters = "usatfhb";

TEST(Rules, TryTheirFields) {
  ScriptedPrompts prompts;
  // The empty line ends the header, so the field after it must not be found.
  std::vector<std::string> header{"Subject: Lunch", "List-Id: Traders", "", "Not-A-Header: x"};
  // The table also covers precedence: "/a.b/a | /fred/u & /x/s" is true only if "&" binds tighter,
  // since "/x/s" fails. "/^$/t" matches because a field that the message lacks counts as empty.
  for (auto [text, expected] : {
           std::pair{"/fred/", true},
           std::pair{"/FRED/", true},
           std::pair{"/FRED/c", false},
           std::pair{"/\xDC.er [\xC0-\xDC]/a", true},  // letters with accents have two cases, too
           std::pair{"/Lunch/ S c", true},
           std::pair{"/lunch/", false},
           std::pair{"/lunch/as", true},
           std::pair{"/a\\/b/a", true},
           std::pair{"/^$/t", true},
           std::pair{"/^list-id:.*traders$/h", true},
           std::pair{"/fred/hu", false},  // the header alone decides
           std::pair{"/not-a-header/h", false},
           std::pair{"/second line/b", true},
           std::pair{"/first.*second/b", false},
           std::pair{"!/fred/u | /x/ & /lunch/s", false},
           std::pair{"/fred/u & /x/s | /a.b/a", true},
           std::pair{"/fred/u & (/x/s | /a.b/a)", true},
           std::pair{"/a.b/a | /fred/u & /x/s", true},
           std::pair{" ! ! ( /fred/u ) ", true},
       }) {
    TextBlocks body;
    // Each line follows its length, 10 and 11, in two bytes. The 25 is needed because the zero
    // bytes would end the literal.
    body.AppendChunk(std::string("\x0A\0First line\x0B\0Second line", 25));
    ChunkReader reader(body);
    RuleHeader lines(header);
    RuleFields fields(&lines, &reader);
    fields.Add('u', "Fred");
    fields.Add('s', "Lunch");
    fields.Add('a', "a/b@example.com \xFC+er \xE4");
    CompiledRule rule = CompileRuleText(text, kAllLetters, 'u');
    ASSERT_TRUE(rule) << text;
    EXPECT_EQ(rule->Matches(fields), expected) << text;
    // The second run gets header and body results from the RuleHeader's memory and must agree with
    // the first.
    EXPECT_EQ(rule->Matches(fields), expected) << text << " once more";
  }
  EXPECT_EQ(prompts.shown.size(), 0u);
}

TEST(Rules, ShowTheirFirstFault) {
  for (auto [text, fault] : {
           // In "/x/q)" both the letter and the bracket are wrong, but only the letter is
           // reported.
           std::pair{"/abc", "Missing /"},
           std::pair{"/abc\\/", "Missing /"},
           std::pair{"/x/q)", "Unknown letter q"},
           std::pair{"/x/u )", "Unexpected character )"},
           std::pair{"(/x/u", "Missing )"},
           std::pair{"/x/ & fred", "Unexpected character f"},
           std::pair{"", "Unexpected character  "},
       }) {
    ScriptedPrompts prompts;
    EXPECT_FALSE(CheckRuleText(text, "My rule")) << text;
    ASSERT_EQ(prompts.shown.size(), 1u) << text;
    EXPECT_EQ(prompts.shown[0].title, "My rule");
    EXPECT_EQ(prompts.shown[0].lines, (std::vector<std::string>{"Error in rule", "", text, "", fault}));
  }
  ScriptedPrompts prompts;
  EXPECT_FALSE(CheckRuleText("/a(b/u"));
  // The compiler stops at its limit for nesting, long before the brackets run out, and shows one
  // alert.
  EXPECT_FALSE(CheckRuleText(std::string(100000, '(')));
  EXPECT_EQ(prompts.shown.size(), 2u);
}

TEST(Wildcards, BecomeExpressions) {
  for (auto [pattern, expression] : {
           // Stars at the ends drop the anchor there instead of adding ".*", so "*" alone becomes
           // the empty expression, which matches everything.
           std::pair{"a*b.txt", "^a.*b\\.txt$"},
           std::pair{"*sales*", "sales"},
           std::pair{"a?c", "^a.c$"},
           std::pair{"a+b", "^a\\+b$"},
           std::pair{"50%", "^50%$"},
           std::pair{"*", ""},
       })
    EXPECT_EQ(WildcardToRegExp(pattern), expression);
  // The slash is escaped, so that the result can stand between the slashes of a rule.
  EXPECT_EQ(WildcardToRegExp("a/b", {.start = false, .end = false}), "a\\/b");
  EXPECT_EQ(ExactRegExp("Re: (x)"), "^Re: \\(x\\)$");
}

}  // namespace
}  // namespace store
