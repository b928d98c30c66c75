/*
 * Writes a rule file, loads it and scores made-up articles, comparing the marks left in their
 * state. TestArticle supplies subject and sender from memory, so that no spool is needed. The
 * scripted prompts exist before Load runs and catch its alert about faulty lines.
 */
#include "items/score_rules.h"

#include <gtest/gtest.h>

#include <fstream>

#include "core/base/testing/scripted_prompts.h"
#include "testkit/test_folder.h"

namespace items {
namespace {

class TestArticle : public StoredItem {
 public:
  TestArticle(std::string subject, TextPair sender)
      : StoredItem(false), subject_(std::move(subject)), sender_(std::move(sender)) {}
  std::optional<std::string> GetSubject() const override { return subject_; }
  std::optional<TextPair> GetSender() const override { return sender_; }
  std::optional<std::string> GetMessageId() const override { return ""; }
  bool SetRead(bool, bool, std::uint32_t) override { return false; }
  bool MarkNew(bool) override { return false; }
  bool ClearNew(bool) override { return false; }

 private:
  // Ends the test at once if scoring reaches for stored text.
  SpoolFile& Spool() const override { std::abort(); }
  std::string subject_;
  TextPair sender_;
};

TEST(ScoreRules, MarksWhatMatches) {
  ScriptedPrompts prompts;
  TestFolder folder;
  ScoreRules rules;
  // The file isn't there yet, which must count as success.
  EXPECT_TRUE(rules.Load(folder.Path("SCORE")));

  // The temporary stream closes at the end of this statement, so the text is written before Load
  // reads it.
  std::ofstream(folder.Path("SCORE")) << "# mine\n"
                                         "   \n"
                                         "; later\n"
                                         "/urgent/g : S:b ; its threads\n"
                                         "/[unclosed\n"
                                         "Score: -100\n"
                                         "/faq/\n"
                                         "/caf\xC3\xA9/ :s\n"
                                         "/eve@/a & !/archive/s :x :U\n";
  EXPECT_TRUE(rules.Load(folder.Path("SCORE")));
  EXPECT_EQ(prompts.shown.size(), 1u);

  const TextPair ann{"Ann", "ann@example.com"}, eve{"Eve", "eve@example.net"};
  // For Eve's "FAQ", /faq/ sets 1 and the last rule clears it again; with "archive" that rule
  // doesn't match, and 1 stays. In urgent.test "b" stops before /faq/, so the result is 2 and not
  // 3.
  for (const auto& [group, subject, sender, before, marks] : {
           std::tuple{"misc.test", "FAQ", ann, 0, 1},
           {"misc.test", "FAQ", eve, 0, 0},
           {"misc.test", "FAQ", eve, 1, 1},  // what was marked before stays
           {"misc.test", "FAQ archive", eve, 0, 1},
           {"urgent.test", "FAQ", ann, 0, 2},
           {"misc.test", "Other", ann, 0, 0},
           {"misc.test", "Caf\xE9", ann, 0, 2},
       }) {
    TestArticle article(subject, sender);
    article.state = static_cast<std::uint16_t>(before);
    rules.Score(group, article);
    EXPECT_EQ(article.state, marks) << group << " " << subject << " " << sender.first;
  }
}

}  // namespace
}  // namespace items
