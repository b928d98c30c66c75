// The real program as a process of its own, on the sample installation. This process plays the provider.
#include <gtest/gtest.h>

#include "platform/base/file.h"
#include "platform/base/sync.h"
#include "samples/installation/sample_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/user_files.h"
#include "testkit/real_programs.h"

namespace {

// The parameter is one of the window managers from testkit, and the test runs once for each.
class MainRoad : public testing::TestWithParam<std::string> {};

TEST_P(MainRoad, CollectsByItselfRunsOnlyOnceAndLeavesSoundFiles) {
  const TestFolder folder;
  testkit::VirtualScreen screen;
  ASSERT_TRUE(screen.Start(folder, GetParam()));
  for (const char* variable : {"HOME", "XDG_CONFIG_HOME"}) setenv(variable, folder.path().c_str(), 1);
  setenv("XDG_DATA_HOME", folder.Path("data").c_str(), 1);
  samples::Provider provider(folder.Path("provider"));
  ASSERT_TRUE(samples::MakeSampleInstallation(provider.ports()));
  // There has to be mail at first, or the wait for an empty mailbox below would succeed at once
  // and prove nothing.
  ASSERT_FALSE(provider.mailbox().Read().empty());
  {
    const testkit::Program first({"duvariv"});
    ASSERT_TRUE(testkit::Eventually([&] { return provider.mailbox().Read().empty(); }));
    ASSERT_TRUE(screen.Keys("Duvariv$", {"shift"}));
    EXPECT_TRUE(screen.IsDrawnAfterRestoring("alt+f"));
    // Started while the first still runs, it has to end by itself. Its exit code doesn't matter,
    // as long as it has one.
    testkit::Program second({"duvariv"});
    EXPECT_NE(second.Wait(), DWORD{STILL_ACTIVE});
    // A named mutex can be opened only while somebody has it, so the first program is still there
    // after the second has gone.
    const HANDLE online = OpenMutex("LarkmoorDuvarivOnline");
    EXPECT_TRUE(online && CloseHandle(online));
  }
  // The files are opened only after the block has ended the first program, so the check sees them
  // as it left them.
  store::UserFiles files;
  ASSERT_EQ(files.SignOn(store::DataPaths::Usual(), "ann", ""), store::UserFiles::SignedOn::kDone);
  ASSERT_TRUE(files.OpenShared());
  EXPECT_EQ(store::CheckStore(files.installation()), std::vector<std::string>());
}

INSTANTIATE_TEST_SUITE_P(Desktops, MainRoad, testing::ValuesIn(testkit::WindowManagers()));

}  // namespace
