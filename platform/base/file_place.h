// Where a path leads. Internal to platform/base.
//
// In a folder that several accounts may write, each of them can put a link in place of a file or a folder, and so lead
// the programs of the others to their private files. From such a folder on, a link is followed only if it belongs to
// the user, to root or to the folder's owner. Many systems have this rule for /tmp.
#pragma once

#include <string>
#include <string_view>

#include "platform/base/types.h"

class FilePlace {
 public:
  enum class LastLink { kKept, kFollowed };

  // Fails with the last error set. The file itself may be missing, its folder not.
  explicit FilePlace(std::string_view path, LastLink last_link = LastLink::kKept);
  FilePlace(const FilePlace&) = delete;
  FilePlace& operator=(const FilePlace&) = delete;
  ~FilePlace();

  explicit operator bool() const { return !path_.empty(); }
  // For calls of the host, as long as this object lives. It leads through the open folder, so that nobody can exchange
  // a part of it. What opens the file must still refuse a link.
  const std::string& path() const { return path_; }
  std::string RealPath() const;  // without links
  bool IsBeside(const FilePlace& other) const;

 private:
  // Who can exchange what lies in the folder that was reached.
  enum class Access { kOwner, kAddOnly, kShared };

  bool Find(std::string rest, LastLink last_link);
  bool Enter(const std::string& name);
  bool ReadLink(const std::string& name, std::string* target);

  int folder_ = -1;
  std::string name_, path_;
  Access access_ = Access::kOwner;
  uid_t owner_ = 0;  // of the folder; below a shared one, of that
};
