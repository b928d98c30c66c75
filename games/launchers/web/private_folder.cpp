#include "games/launchers/web/private_folder.h"

#include <random>

#include "games/client/base/folder.h"
#include "platform/base/file.h"

namespace games {

PrivateFolder::~PrivateFolder() {
  if (path_.empty() || kept_) return;
  CFolder::DelTree(path_);
  RemoveDirectory(path_);
}

std::string PrivateFolder::NewPath(const std::string& name) {
  if (path_.empty()) {
    // CreateDirectory fails for a name that is taken, so the folder is never somebody else's.
    const std::string path = GetTempPath() + "quorwgl-" + std::to_string(std::random_device()());
    if (!CreateDirectory(path)) return {};
    path_ = path;
  }
  const std::string folder = path_ + "/" + std::to_string(++files_);
  return CreateDirectory(folder) ? folder + "/" + name : "";
}

}  // namespace games
