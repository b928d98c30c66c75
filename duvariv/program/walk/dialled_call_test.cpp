// The real program dials the modem on its pseudo-terminal. This process plays the provider.
#include "core/app/user_rights.h"
#include "duvariv/dial/ras/testing/dialled_connection.h"
#include "platform/lines/serial_port.h"
#include "platform/lines/testing/test_modem.h"
#include "samples/installation/sample_installation.h"
#include "store/setup/user_files.h"
#include "testkit/real_programs.h"

namespace duvariv {
namespace {

// The program dials, logs in and empties the mailbox, and ends with the inner block. What follows
// checks that the line is free again and that the call was recorded.
TEST(DialledCall, FetchesMailAndEndsWithTheKilledProgram) {
  const TestFolder folder;
  // Set before anything asks for a folder. The program started below inherits these variables, so
  // it works on the same installation as the test.
  for (const char* variable : {"HOME", "XDG_CONFIG_HOME"}) setenv(variable, folder.path().c_str(), 1);
  setenv("XDG_DATA_HOME", folder.Path("data").c_str(), 1);
  samples::Provider provider(folder.Path("provider"));
  const testkit::TestModem modem({.user = kDialLogin, .password = kDialPassword, .link = true});
  ASSERT_TRUE(samples::MakeSampleInstallation(provider.ports()));
  // Opens the files for one action and closes them on return, so the test doesn't hold them while
  // the program runs. A failed ASSERT in here leaves only this lambda, not the test.
  const auto signed_on = [](const std::function<void(Configuration&)>& action) {
    store::UserFiles files;
    Configuration configuration(GetConfigFolder(), files);
    ASSERT_EQ(files.SignOn(store::DataPaths::Usual(), "ann", ""), store::UserFiles::SignedOn::kDone);
    ASSERT_TRUE(files.OpenShared() && configuration.Load());
    action(configuration);
  };
  signed_on([&](Configuration& configuration) { AddDialledConnection(configuration, provider.ports()); });
  {
    const testkit::Program program({"duvariv"});
    // An empty mailbox is the sign that the mail has been fetched.
    ASSERT_TRUE(testkit::Await([&] { return provider.mailbox().Read().empty(); })) << modem.Log();
    // Nothing may follow the login in the log yet: the call is still up.
    EXPECT_TRUE(modem.Log().ends_with("logged in\n") && modem.LinkRuns());
  }
  EXPECT_TRUE(modem.AwaitLog("on hook"));
  EXPECT_FALSE(modem.LinkRuns());
  // The port may take a moment to come free. Each successful open is closed at once, so the test
  // leaves no handle behind.
  EXPECT_TRUE(testkit::Await([&] { return CloseHandle(OpenCommPort(modem.port())); }));

  signed_on([](Configuration& configuration) {
    CallLog calls(configuration.folder(), configuration.settings());
    std::vector<CallRecord> records;
    GetUserRights().SetAdministrator(true);  // who sees all calls
    ASSERT_TRUE(calls.Load(&records));
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records[0].state, CallRecord::State::kConnected);
    EXPECT_EQ(records[0].number, "0845 496 0000");
  });
}

}  // namespace
}  // namespace duvariv
