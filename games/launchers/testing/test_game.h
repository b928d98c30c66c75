// A program that notes how it was started, and runs until the test lets it end. Its path holds a blank.
#pragma once

#include <gtest/gtest.h>

#include "games/client/base/string_array.h"
#include "platform/base/registry_key.h"
#include "testkit/real_programs.h"

namespace games::testing_support {

inline void StoreClass(const std::string& path, const std::string& text) {
  RegistryKey(HKEY_CLASSES_ROOT, path, RegistryKey::Mode::kCreate).SetText("", text);
}

class TestGame {
 public:
  TestGame() {
    folder.Write("test game", R"sh(#!/bin/sh
here=$(dirname "$0")
printf '%s\n' "$(pwd)" "$@" >"$here/starting" && mv "$here/starting" "$here/started"
while [ -e "$here/started" ]; do sleep 0.02; done
)sh");
    std::filesystem::permissions(path(), std::filesystem::perms::owner_all);
  }

  std::string path() const { return folder.Path("test game"); }
  void OpensWorldFiles() const {
    StoreClass(".qvw", "WorldFile");
    StoreClass("WorldFile\\Shell\\open\\command", path() + " %1");
  }

  // Its working folder, then its arguments.
  CTSStringArray AwaitStart() const {
    EXPECT_TRUE(testkit::Eventually([&] { return std::filesystem::exists(folder.Path("started")); }));
    CTSStringArray lines = SplitFields(folder.Read("started"), '\n');
    lines.pop_back();
    return lines;
  }
  void End() const { std::filesystem::remove(folder.Path("started")); }

  TestFolder folder;
};

}  // namespace games::testing_support
