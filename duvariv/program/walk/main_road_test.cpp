// The real program as a process of its own, on the sample installation. This process plays the provider.
#include <gtest/gtest.h>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"
#include "samples/installation/sample_installation.h"
#include "store/setup/store_check.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace {

constexpr DWORD kPatience = 60'000;

// Nothing tells this process of changes in another, so it looks again and again.
bool Eventually(const std::function<bool()>& holds) {
  for (const DWORD start = GetTickCount(); GetTickCount() - start < kPatience; Sleep(20))
    if (holds()) return true;
  return false;
}

struct Duvariv {
  ~Duvariv() {
    TerminateProcess(process);
    WaitForSingleObject(process, kPatience);
    CloseHandle(process);
  }
  const HANDLE process = CreateProcess(std::vector<std::string>{"duvariv"});
};

TEST(MainRoad, CollectsByItselfRunsOnlyOnceAndLeavesSoundFiles) {
  const TestFolder folder;
  for (const char* variable : {"HOME", "XDG_CONFIG_HOME"}) setenv(variable, folder.path().c_str(), 1);
  setenv("XDG_DATA_HOME", folder.Path("data").c_str(), 1);
  samples::Provider provider(folder.Path("provider"));
  ASSERT_TRUE(samples::MakeSampleInstallation(provider.ports()));
  ASSERT_FALSE(provider.mailbox().Read().empty());
  {
    const Duvariv first;
    ASSERT_TRUE(Eventually([&] { return provider.mailbox().Read().empty(); }));
    const Duvariv second;
    EXPECT_EQ(WaitForSingleObject(second.process, kPatience), WAIT_OBJECT_0);
    const HANDLE online = OpenMutex("LarkmoorDuvarivOnline");
    EXPECT_TRUE(online && CloseHandle(online));
  }
  store::UserFiles files;
  ASSERT_EQ(files.SignOn(store::DataPaths::Usual(), "ann", ""), store::UserFiles::SignedOn::kDone);
  ASSERT_TRUE(files.OpenShared());
  EXPECT_EQ(store::CheckStore(files.installation()), std::vector<std::string>());
}

}  // namespace
