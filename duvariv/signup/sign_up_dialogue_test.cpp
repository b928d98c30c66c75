#include "duvariv/signup/sign_up_dialogue.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <deque>
#include <functional>
#include <regex>

#include "duvariv/shell/text/log.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

using enum SignUpOutcome;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

class SignUpDialogueTest : public testing::Test, public SignUpHost {
 public:
  void Send(std::string_view bytes) override { sent = bytes; }
  void OnEnded() override {}
  void ShowStatus(std::string_view, std::string_view text) override { status = text; }
  SignUpOutcome ShowMessage(const std::string& text, const MessageChoices& offered) override {
    choices = offered;
    return Ask(text);
  }
  SignUpOutcome ChooseHostname(const std::vector<HostnameEntry>& entries, std::string& chosen) override {
    for (const HostnameEntry& entry : entries) shown += (entry.is_available ? "+" : "-") + entry.name + " ";
    chosen = entries.back().name;
    return Ask("");
  }
  bool ShowProblems(const std::vector<SignUpProblem>& found) override {
    problems = found;
    return Ask("problems ") == kContinue;
  }
  bool RedoHostnames() override { return Ask("redo ") == kContinue; }
  bool ConfirmAbandon() override { return Ask("abandon? ") == kContinue; }

  SignUpOutcome Ask(const std::string& text) {
    shown += text;
    if (meanwhile) meanwhile();
    if (answers.empty()) return kContinue;
    const SignUpOutcome answer = answers.front();
    answers.pop_front();
    return answer;
  }
  // A byte at a time.
  void Reply(std::string_view lines) {
    for (const char c : lines) dialogue->Receive(received += c, false);
  }
  void StartAndGoTo(std::string_view request) {
    shown.clear();
    dialogue.emplace(*this, details, folder.Path(""));
    for (dialogue->Start(); sent.substr(10, 4) != request;) Reply(".\r\n");
  }

  TestFolder folder;
  SignUpDetails details{.product_code = "LM1",
                        .subscriber = {"Ms", " Ann ", "Example", {"1 High St", "Leeds"}, "LS1 4AP"},
                        .card_number = "4111 1111 1111 1111",
                        .expiry_month = 3,
                        .expiry_year = 1,
                        .evening = {"(0113) 496-0000", "+1 2"},
                        .security_phrase = "blue moon",
                        .password = "sesame1",
                        .suggestions = {"", "ann", "", "daisy"}};
  std::optional<SignUpDialogue> dialogue;
  std::string received, sent, shown, status;
  MessageChoices choices;  // of the last message
  std::vector<SignUpProblem> problems;
  std::deque<SignUpOutcome> answers;
  std::function<void()> meanwhile;
};

TEST_F(SignUpDialogueTest, SendsTheDetailsAndLetsTheUserChooseAName) {
  details.organisation = "Ours\r\n.";
  StartAndGoTo("CHEK");
  EXPECT_EQ(sent,
            "INFO ENGB CHEK\r\nCPYN Ours.\r\nCTTL Ms\r\nCFOR Ann\r\nCSUR Example\r\nCAD1 1 High St\r\nCAD2 Leeds\r\n"
            "CPCO LS1 4AP\r\nCISS\r\nCISD\r\nCISI\r\nTN1T Home/Evening\r\nTN1N 0113 4960000\r\nTN1X 12\r\n"
            "CCNU 4111111111111111\r\nCCEX 2001-03\r\nCCOW PERS\r\nPAYF MNTH\r\nSECR blue moon\r\nPWDP sesame1\r\n"
            "SVCT LM1\r\n.\r\n");
  Reply("~Checking\r");
  EXPECT_EQ(status, "Checking");
  Reply("200 fine\n.\n");
  EXPECT_EQ(status, "Waiting for registration server");
  EXPECT_EQ(sent, "INFO ENGB HSTN\r\nHOST ann 3 3\r\nHOST daisy 3 3\r\n.\r\n");

  answers = {kRedo};
  Reply("HINF - ann\n.\n");
  EXPECT_THAT(sent, StartsWith("INFO ENGB HSTN"));
  Reply("HINF + daisy\nHADD + daisy1\nhinf - ann\nHADD + ann1\n.\n");
  EXPECT_EQ(shown, "-ann redo +daisy -ann +ann1 ");
  EXPECT_THAT(sent, StartsWith("INFO ENGB REGC"));
  EXPECT_THAT(sent, EndsWith("SVCT LM1\r\nHOST ann1 3 3\r\n.\r\n"));
  Reply("200 done\n.\n.\n");
  EXPECT_EQ(dialogue->outcome(), kContinue);
}

TEST_F(SignUpDialogueTest, ProblemsLeadToTheirFieldsAndThenToAnotherCheck) {
  StartAndGoTo("REGC");
  Reply("4DAT\nCAD2 Where?\nXXXX Unknown\nTN1N No\nHINF + ann\n.\n");
  ASSERT_EQ(problems.size(), 2u);
  EXPECT_EQ(problems[0].page, DataPage::kUser);
  EXPECT_EQ(problems[0].control, trial_ac::kAddress);
  EXPECT_EQ(problems[0].text, "Where?");
  EXPECT_EQ(problems[1].control, trial_ac::kEveningNumber);
  EXPECT_THAT(sent, StartsWith("INFO ENGB CHEK"));

  details.has_other_card_holder = true;
  details.other_card_holder.postcode = "M1 1AA";
  Reply("CPCO\n.\n");
  EXPECT_EQ(problems.at(0).page, DataPage::kCardAddress);
  EXPECT_THAT(sent, HasSubstr("CPCO M1 1AA\r\nSISD\r\nSISI\r\nSTTL Ms\r\n"));
}

TEST_F(SignUpDialogueTest, UpdatesFilesWholeOrAroundTheOldText) {
  folder.Write("PUBKEY.TXT", " <!-- 7 -->\r\nold\r\n");
  folder.Write("TERMS&C.HTM", "<!--1-->\r\nold\r\n");
  StartAndGoTo("TNCS");
  EXPECT_EQ(sent, "UPDT ENGB TNCS\r\nVRSN 1\r\n.\r\n");
  Reply("VRSN 2\n=<P>New &amp; better\n'CONT\n'Read this\n.\n");
  EXPECT_EQ(folder.Read("TERMS&C.HTM"), "<!--2-->\r\n<P>New &amp; better\r\n");
  EXPECT_THAT(shown, StartsWith("Read this\r\nNew & better"));
  EXPECT_TRUE(choices.may_cancel) << "Only the old ones have been accepted.";
  EXPECT_EQ(sent, "UPDT ENGB PKEY\r\nVRSN 7\r\n.\r\n");
  Reply("VRSN 8\n<head\n>tail\n.\n");
  EXPECT_EQ(folder.Read("PUBKEY.TXT"), "<!--8-->\r\nhead\r\nold\r\ntail\r\n");
  Reply("VRSN 9\n<only a head\n.\n");
  EXPECT_FALSE(std::filesystem::exists(folder.Path("INIFILE.TXT")));
}

TEST_F(SignUpDialogueTest, NothingIsOrderedAtPricesThatTheUserHasNotSeen) {
  const auto list = [](const std::string& monthly) {
    return "[OLR]\nJoinFree=YES\nTrialPeriod=30 day\nTrialPeriods=30 days\nExMonthly=10\nInMonthly=" + monthly +
           "\nExAnnual=100\nInAnnual=110";
  };
  struct Case {
    std::string reply;
    std::optional<SignUpOutcome> outcome;
    const char *stored, *asked_next;
  };
  for (const Case& one : {Case{"; Newer\n" + list("11"), {}, "; Newer", "CHEK"},
                          {list("9911"), kNewPrices, "9911", "INIF"},
                          {list("9911").substr(0, 100), kInterrupted, "=11", "INIF"},
                          {"<HTML>Not found", kInterrupted, "=11", "INIF"}}) {
    folder.Write("INIFILE.TXT", "<!--1-->\n" + list("11"));
    StartAndGoTo("INIF");
    Reply("VRSN 2\n=" + std::regex_replace(one.reply, std::regex("\n"), "\n=") + "\n.\n");
    EXPECT_EQ(dialogue->outcome(), one.outcome) << one.reply;
    EXPECT_THAT(folder.Read("INIFILE.TXT"), HasSubstr(one.stored));
    EXPECT_EQ(sent.substr(10, 4), one.asked_next);
  }
}

TEST_F(SignUpDialogueTest, OnlyAnAcceptedCommitIsASuccess) {
  struct Case {
    const char* reply;
    std::deque<SignUpOutcome> answers;
    SignUpOutcome outcome;
  };
  for (const Case& one : {Case{"200 done\n.\n", {}, kContinue},
                          {"200 done\n.\n?\n", {}, kContinue},
                          {"'CONT FAIL\n'Opened\n.\n", {kAbandon}, kContinue},
                          {"200 done\n", {}, kUnanswered},
                          {"", {}, kUnanswered},
                          {"4DAT refused\n", {}, kCancel},
                          {"000 what?\n", {}, kInterrupted},
                          {"4XYZ\n.\n.\n", {}, kInterrupted},
                          {"\"CHGO\n\"Not today\n.\n", {kCancel}, kCancel},
                          {"4BAR\n.\n", {kAbandon, kContinue}, kAbandon},
                          {"4ERR\n.\n", {kAbandon, kCancel}, kCancel},
                          {"CCNU Stolen\n.\n", {kCancel, kContinue}, kAbandon}}) {
    StartAndGoTo("REGC");
    answers = one.answers;
    Reply(one.reply);
    dialogue->End(kCancel);  // the line drops
    EXPECT_EQ(dialogue->outcome(), one.outcome) << one.reply;
    EXPECT_TRUE(answers.empty()) << one.reply;
  }
}

TEST_F(SignUpDialogueTest, NothingMoreIsAskedOrSentOnceTheLineDropsUnderAQuestion) {
  meanwhile = [&] { dialogue->End(kCancel); };
  for (const auto& [reply, outcome] :
       {std::pair{"CCNU No\n.\n", kCancel}, {"\"CONT\n\"Opened\n'CONT\n'More\n.\n", kContinue}}) {
    StartAndGoTo("REGC");
    sent.clear();
    answers = {kCancel};
    Reply(reply);
    EXPECT_EQ(dialogue->outcome(), outcome);
    EXPECT_EQ(shown + sent, outcome == kCancel ? "problems " : "Opened\r\n");
  }
}

TEST_F(SignUpDialogueTest, AReplyWithoutAnEndIsNoLongerGathered) {
  StartAndGoTo("TNCS");
  const std::string line = "=" + std::string(20'000, 'x') + "\n";
  for (int i = 0; i < 1000 && !dialogue->outcome(); ++i) dialogue->Receive(received = line, false);
  EXPECT_EQ(dialogue->outcome(), kInterrupted);
}

TEST_F(SignUpDialogueTest, ARejectionIsLoggedWithoutSecrets) {
  StartAndGoTo("CHEK");
  Reply("000 bad: 4111111111111111 2001-03 blue moon sesame1\n");
  EXPECT_EQ(dialogue->outcome(), kInterrupted);
  EXPECT_THAT(GetLog().GetText(), HasSubstr("000 bad: ***** ***** ***** *****"));
  EXPECT_THAT(GetLog().GetText(), Not(HasSubstr("sesame1")));
}

}  // namespace
}  // namespace duvariv
