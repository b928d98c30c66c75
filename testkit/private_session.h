// Keeps a test program apart from the tests beside it and from the user's own programs: named objects, broadcasts and
// settings are its own. Programs that a test starts share them.
#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// Make it first in main. Its folder goes last, since some settings are stored only when the process exits.
class PrivateSession {
 public:
  PrivateSession() {
    // Without a session bus, its library forks to start one, and such a child can hang under the sanitizers.
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    if (std::getenv("LARKMOOR_SESSION")) return;
    const std::string name = "test" + std::to_string(getpid());
    static const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("larkmoor-" + name);
    const std::filesystem::path runtime = folder / "run";
    std::error_code ignored;
    std::filesystem::create_directories(runtime, ignored);
    std::filesystem::permissions(runtime, std::filesystem::perms::owner_all, ignored);
    setenv("LARKMOOR_SESSION", name.c_str(), 1);
    setenv("XDG_CONFIG_HOME", folder.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", runtime.c_str(), 1);
    std::atexit([] {
      std::error_code ignored;
      std::filesystem::remove_all(folder, ignored);
    });
  }
  PrivateSession(const PrivateSession&) = delete;
};
