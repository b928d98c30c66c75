// Keeps a test program apart from the tests beside it and from the user's own programs: named objects, broadcasts and
// settings are its own. Programs that a test starts share them.
#pragma once

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

class PrivateSession {
 public:
  PrivateSession() {
    // Without a session bus, its library forks to start one, and such a child can hang under the sanitizers.
    setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    if (std::getenv("LARKMOOR_SESSION")) return;
    const std::string name = "test" + std::to_string(getpid());
    settings_ = std::filesystem::temp_directory_path() / ("larkmoor-" + name);
    setenv("LARKMOOR_SESSION", name.c_str(), 1);
    setenv("XDG_CONFIG_HOME", settings_.c_str(), 1);
  }
  ~PrivateSession() {
    std::error_code ignored;
    if (!settings_.empty()) std::filesystem::remove_all(settings_, ignored);
  }

 private:
  std::filesystem::path settings_;
};
