// The registry as a new installation has it. The test program's registry is its own (see PrivateSession).
#pragma once

#include <gtest/gtest.h>

#include <filesystem>

#include "games/client/base/folder.h"
#include "games/client/base/product_key.h"

namespace games::testing_support {

// Forgets all that the client has stored, and imports the shipped "OEM.REG". The test needs the target tessaril_files.
inline void InstallFreshSettings() {
  RegDeleteKey(HKEY_LOCAL_MACHINE, kMakerKey);
  RegDeleteKey(HKEY_LOCAL_MACHINE, kStubKey);
  std::filesystem::remove_all(UserFile(""));
  ASSERT_EQ(ImportRegistry(ShippedFile("OEM.REG")), ERROR_SUCCESS);
}

}  // namespace games::testing_support
