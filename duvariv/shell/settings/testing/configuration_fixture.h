// For tests without windows: a new installation that Ann has signed on to, and an empty configuration.
#pragma once

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/base/testing/scripted_prompts.h"
#include "duvariv/shell/settings/configuration.h"
#include "store/setup/create_installation.h"
#include "store/setup/user_files.h"
#include "testkit/test_folder.h"

namespace duvariv {

// Creates an installation inside the test's own folder, signs on to it, opens the shared files and
// loads the configuration, in that order, before the test body runs. A step that fails stops the
// ones after it and is fatal, so GoogleTest does not go on to the body.
class ConfigurationFixture : public testing::Test {
 protected:
  void SetUp() override {
    ProfileStore paths;
    ASSERT_TRUE(store::CreateInstallation({.folder = folder.Path("data"),
                                           .full_name = "Ann Example",
                                           .email_name = "ann",
                                           .domain = std::string(store::kPrivateDomain)},
                                          paths));
    ASSERT_TRUE(files.SignOnAlone(paths) && files.OpenShared() && configuration.Load());
  }

  ProfileFile& settings() { return configuration.settings(); }
  std::string SettingsFile() const { return folder.Read("duvariv.INI"); }

  ScriptedPrompts prompts;
  TestFolder folder;
  store::UserFiles files;
  // Must stay below folder and files, because members are constructed in the order of their
  // declaration and this one takes both.
  Configuration configuration{folder.path(), files};
};

}  // namespace duvariv
