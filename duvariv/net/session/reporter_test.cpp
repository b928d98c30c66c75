/*
 * Checks which failure the status shows once the settings have changed, and that an alert raised
 * inside a conversation reaches the host as a warning instead of stopping the task with a box.
 */
#include "duvariv/net/session/reporter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "duvariv/net/session/two_task.h"
#include "duvariv/net/testing/recording_host.h"

namespace duvariv {
namespace {

TEST(Reporter, ShowsTheFailureOfTheCorrectedSettingsUntilTheySucceed) {
  RecordingHost host;
  Reporter reporter(host);
  const auto failure = [&] { return reporter.status()[Service::kMailIn].failure; };
  // The old server's name sorts first, so the order of the sources alone would go on showing its
  // failure.
  StatusLine before(reporter, Service::kMailIn, "a.example"), after(reporter, Service::kMailIn, "b.example");

  before.Fail("wrong password");
  reporter.OutdateFailures();
  EXPECT_THAT(failure(), testing::HasSubstr("wrong password"));
  after.Fail("closed port");
  EXPECT_THAT(failure(), testing::HasSubstr("closed port"));
  // This clears both failures: its own, and that of "a.example" because it is outdated.
  after.Succeed();
  EXPECT_EQ(failure(), "");
}

struct Complaint : Conversation {
  explicit Complaint(bool is_damaged) : is_damaged(is_damaged) {}
  void Talk(Channel&) override {
    if (is_damaged) core::GetPrompts().Show({.title = "Error in file", .lines = {"damaged"}});
  }
  const bool is_damaged;
};

// At night, nobody presses OK.
TEST(Reporter, NoConversationWaitsUntilTheUserHasReadOfAFault) {
  core::ScriptedPrompts prompts;
  RecordingHost host;
  Reporter reporter(host);
  TwoTaskList tasks(reporter);
  const auto count_warnings = [&](bool is_damaged) {
    tasks.Connect({.task_name = "[TEST]"}, SocketTarget::Parse("127.0.0.1", "9", 0),
                  std::make_shared<Complaint>(is_damaged));
    EXPECT_TRUE(RunUntil([&] { return tasks.size() == 0; }));
    return host.warnings.size();
  };
  // The host is shared by the four runs, so the numbers add up. The third run warns of nothing,
  // but makes the reporter forget the fault.
  EXPECT_EQ(count_warnings(true), 1u);
  EXPECT_EQ(count_warnings(true), 1u) << "told again";
  EXPECT_EQ(count_warnings(false), 1u);
  EXPECT_EQ(count_warnings(true), 2u) << "It had worked meanwhile.";
  EXPECT_THAT(host.warnings, testing::Each("Error in file\ndamaged"));
  // No box was opened on the task's thread either.
  EXPECT_THAT(prompts.shown, testing::IsEmpty());
}

}  // namespace
}  // namespace duvariv
