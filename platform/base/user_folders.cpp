/*
 * Finds the user's folders from the environment, or from the password database when HOME is unset
 * or empty.
 */
#include "platform/base/user_folders.h"

#include <pwd.h>
#include <unistd.h>

#include <cstdlib>

#include "platform/base/host_text.h"

std::string GetHomeFolder() {
  if (const char* home = std::getenv("HOME"); home && *home) return FromHostPath(home);
  const passwd* user = getpwuid(geteuid());
  return user ? FromHostPath(user->pw_dir) : std::string();
}

std::string GetDataFolder() {
  const char* given = std::getenv("XDG_DATA_HOME");
  // A relative XDG_DATA_HOME is ignored in favour of the default below the home folder.
  return (given && *given == '/' ? FromHostPath(given) : GetHomeFolder() + "/.local/share") + "/larkmoor";
}
