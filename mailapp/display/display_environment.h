// What the display of messages needs of the running program. The application fills it in after sign-on, and empties it
// before the user's settings go.
#pragma once

#include <functional>
#include <string>

namespace core {
class ProfileFile;
}

namespace mailapp {

struct DisplayEnvironment {
  core::ProfileFile* settings = nullptr;  // the user's
  std::string user_folder;                // with its slash
  bool shows_pictures = true;             // without being asked to
  std::function<bool()> is_online;        // whether the online program is connected
};

inline DisplayEnvironment& GetDisplayEnvironment() {
  static DisplayEnvironment environment;
  return environment;
}

}  // namespace mailapp
