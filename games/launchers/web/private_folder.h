// A new temporary folder that only this user can enter. It is deleted with this object, unless it is kept.
#pragma once

#include <string>

namespace games {

class PrivateFolder {
 public:
  PrivateFolder() = default;
  PrivateFolder(const PrivateFolder&) = delete;
  ~PrivateFolder();

  // The path for a file, in a sub-folder of its own so that it replaces no file of the same name. Empty on failure.
  std::string NewPath(const std::string& name);
  void Keep() { kept_ = true; }

 private:
  std::string path_;  // empty until the first file
  int files_ = 0;
  bool kept_ = false;
};

}  // namespace games
