// The settings file of a program or user.
//
// While it is held open nobody else can open it, so that a user can't sign on twice. It is written only when a setting
// changed, into a new file that then takes the old one's place: a crash or a full disk leaves the old settings.
#pragma once

#include <memory>
#include <string_view>

#include "core/file/profile_store.h"
#include "core/file/xfile.h"

namespace core {

class ProfileFile : public ProfileStore {
 public:
  enum class Access { kHoldOpen, kOpenForEachUse };
  enum class Missing { kCreate, kFail };  // kFail shows no message.

  ProfileFile() = default;
  explicit ProfileFile(std::string_view path, Access access = Access::kHoldOpen);
  ~ProfileFile();  // saves

  // False when the file could not be read whole; such settings are never saved.
  [[nodiscard]] bool Load(std::string_view path, Access access = Access::kHoldOpen, Missing missing = Missing::kCreate);
  // False when the settings are not on disk; they stay here, and the next call tries again.
  bool Save();

 private:
  std::unique_ptr<XFile> file_;  // null until the file has been read completely
  Access access_ = Access::kHoldOpen;
};

}  // namespace core
