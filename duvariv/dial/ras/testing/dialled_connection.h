// Sets up the connection "Dialled" as a user would: the shipped script for any provider, over the test's modem.
#pragma once

#include <gtest/gtest.h>

#include "duvariv/dial/connections/bundle_install.h"
#include "duvariv/dial/connections/provider_setup.h"
#include "duvariv/dial/ras/ras_dialler.h"
#include "samples/provider/provider.h"

namespace duvariv {

// The quote, the backslash and the semicolon in the password put any quoting on its way to the
// modem to the test.
inline constexpr char kDialled[] = "Dialled", kDialLogin[] = "ann", kDialPassword[] = R"(a"b\;c)";

inline void AddDialledConnection(Configuration& configuration, const samples::ProviderPorts& ports) {
  struct User : ScriptUser {
    // Answers are given strictly in the order of the script's questions. One question too many
    // makes at() throw.
    std::optional<std::string> Ask(const ScriptQuestion&) override { return answers.at(asked++); }
    std::vector<std::string> answers;
    std::size_t asked = 0;
  } user;
  const auto server = [](std::uint16_t port) { return "127.0.0.1:" + std::to_string(port); };
  user.answers = {kDialLogin, kDialPassword,      "YES", "example.com", server(ports.pop3), "ann",
                  "secret",   server(ports.smtp), "",    "NO"};

  CallLog calls(configuration.folder(), configuration.settings());
  RasDialler dialler(configuration, calls);
  // Start makes this local dialler the configuration's own, because the wizard call below has to
  // create a phone book entry.
  dialler.Start();
  BundleFile scripts;
  // The script must be in the configuration's folder before the wizard can run it by name.
  ASSERT_TRUE(scripts.Load(kAccessBundle) && UpdateFromBundle(configuration.folder(), 0, "ANYMODEM.ACC", scripts));
  EXPECT_TRUE(ApplyWizardConnection(
      configuration, user,
      {.script = "ANYMODEM.ACC", .connection = kDialled, .dial_up = DialUpEntry{"Test Modem", "0845 496 0000"}}));
  // The dialler is destroyed on return, so the pointer to it must not stay behind.
  configuration.dialler = nullptr;
}

}  // namespace duvariv
