// What tests of the protocols begin with. Each has to leave the files sound.
#pragma once

#include <gmock/gmock.h>

#include "core/base/testing/scripted_prompts.h"
#include "duvariv/net/session/reporter.h"
#include "duvariv/net/testing/recording_host.h"
#include "duvariv/net/testing/scripted_channel.h"
#include "duvariv/net/testing/test_site.h"

namespace duvariv {

using testing::AllOf, testing::Contains, testing::ElementsAre, testing::EndsWith, testing::HasSubstr;
using testing::IsEmpty, testing::Not, testing::SizeIs, testing::StartsWith;

// The reporter is built on host, so it has to be declared after it.
class SiteFixture : public testing::Test, public TestSite {
 protected:
  // This runs before the members are destroyed, so pending work that refers to host or reporter
  // still finds them.
  ~SiteFixture() override { GetDispatcher().RunPending(); }
  // A test that expects a warning must fetch it with TakeWarnings, which empties the list. One
  // that is left over fails the test here.
  void TearDown() override {
    EXPECT_THAT(Check(), IsEmpty());
    EXPECT_THAT(prompts.shown, IsEmpty());
    EXPECT_THAT(TakeWarnings(), IsEmpty());
  }

  // Runs the waiting work first, so that what it logs is included.
  const std::string& Log() {
    GetDispatcher().RunPending();
    return host.log;
  }
  Texts TakeWarnings() {
    GetDispatcher().RunPending();
    return std::exchange(host.warnings, {});
  }
  std::string Failure(Service service) const { return reporter.status()[service].failure; }

  core::ScriptedPrompts prompts;
  RecordingHost host;
  Reporter reporter{host};
};

}  // namespace duvariv
