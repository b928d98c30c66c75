#include "platform/base/file_trust.h"

#include <grp.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "platform/base/host_text.h"

namespace {

// Many systems give each user a group of the same name, which has no other members.
bool IsUsersOwnGroup(gid_t id) {
  constexpr std::size_t kRoom = 4096;
  char user_texts[kRoom], group_texts[kRoom];
  passwd user_entry, *user = nullptr;
  group group_entry, *found = nullptr;
  getpwuid_r(geteuid(), &user_entry, user_texts, kRoom, &user);
  getgrgid_r(id, &group_entry, group_texts, kRoom, &found);
  return user && found && user->pw_gid == id && std::string_view(user->pw_name) == found->gr_name && !*found->gr_mem;
}

bool IsTrustedEntry(const std::filesystem::path& path) {
  struct stat status;
  if (lstat(path.c_str(), &status) != 0 || (status.st_uid != 0 && status.st_uid != geteuid())) return false;
  // In a sticky folder, such as the temporary one, others can add entries but not replace ours.
  if (S_ISLNK(status.st_mode) || (S_ISDIR(status.st_mode) && status.st_mode & S_ISVTX)) return true;
  return !(status.st_mode & S_IWOTH) && (!(status.st_mode & S_IWGRP) || IsUsersOwnGroup(status.st_gid));
}

bool IsTrustedChain(std::filesystem::path path) {
  for (; path.has_relative_path(); path = path.parent_path())
    if (!IsTrustedEntry(path)) return false;
  return IsTrustedEntry(path);
}

}  // namespace

bool IsTrustedFile(std::string_view path) {
  std::error_code error;
  const std::filesystem::path named = std::filesystem::absolute(ToHostPath(path), error);
  const std::filesystem::path real = std::filesystem::canonical(named, error);
  return !error && IsTrustedChain(named) && IsTrustedChain(real);
}
