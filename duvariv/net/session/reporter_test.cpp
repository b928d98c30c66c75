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
  StatusLine before(reporter, Service::kMailIn, "a.example"), after(reporter, Service::kMailIn, "b.example");

  before.Fail("wrong password");
  reporter.OutdateFailures();
  EXPECT_THAT(failure(), testing::HasSubstr("wrong password"));
  after.Fail("closed port");
  EXPECT_THAT(failure(), testing::HasSubstr("closed port"));
  after.Succeed();
  EXPECT_EQ(failure(), "");
}

class Complaint : public Conversation {
  void Talk(Channel&) override { core::GetPrompts().Show({.title = "Error in file", .lines = {"damaged"}}); }
};

// At night, nobody presses OK.
TEST(Reporter, NoConversationWaitsUntilTheUserHasReadOfAFault) {
  core::ScriptedPrompts prompts;
  RecordingHost host;
  Reporter reporter(host);
  TwoTaskList tasks(reporter);
  for (int i = 0; i < 2; ++i) {
    tasks.Connect({.task_name = "[TEST]"}, SocketTarget::Parse("127.0.0.1", "9", 0), std::make_shared<Complaint>());
    ASSERT_TRUE(RunUntil([&] { return tasks.size() == 0; }));
  }
  EXPECT_THAT(prompts.shown, testing::IsEmpty());
  EXPECT_THAT(host.warnings, testing::ElementsAre("Error in file\ndamaged"));
}

}  // namespace
}  // namespace duvariv
