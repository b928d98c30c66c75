#include "duvariv/net/session/reporter.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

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

}  // namespace
}  // namespace duvariv
