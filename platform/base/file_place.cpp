/*
 * Walks a path from the root one folder at a time and keeps the last folder open, so that later
 * calls reach the file through that descriptor and not through a text whose meaning can change.
 * Find drives the walk: Enter moves folder_ on and notes who can exchange its entries. Where Enter
 * meets something other than a folder, ReadLink fetches the link's target, which goes in front of
 * the rest. Failures travel through errno.
 */
#include "platform/base/file_place.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>

#include "platform/base/file.h"
#include "platform/base/file_claim.h"
#include "platform/base/host_text.h"

namespace {

constexpr int kMostLinks = 40;  // as the system has it

}  // namespace

FilePlace::FilePlace(std::string_view path, LastLink last_link) {
  std::string whole;
  if (!HostPath(path, &whole)) return;
  if (!whole.starts_with('/')) whole = ToHostPath(GetCurrentDirectory()) + "/" + whole;
  if (Find(whole, last_link))
    path_ = "/proc/self/fd/" + std::to_string(folder_) + "/" + name_;
  else
    FailForPath(whole);
}

FilePlace::~FilePlace() {
  if (folder_ >= 0) close(folder_);
}

std::string FilePlace::RealPath() const {
  char folder[PATH_MAX];
  const ssize_t length = readlink(("/proc/self/fd/" + std::to_string(folder_)).c_str(), folder, sizeof folder);
  const std::string found(folder, length > 0 ? std::size_t(length) : 0);
  return found + (found.ends_with('/') ? "" : "/") + name_;
}

bool FilePlace::IsBeside(const FilePlace& other) const {
  return IsFileAt(folder_, "/proc/self/fd/" + std::to_string(other.folder_));
}

bool FilePlace::Find(std::string rest, LastLink last_link) {
  if (!Enter("/")) return false;
  for (int links = 0; links <= kMostLinks;) {
    rest.erase(0, rest.find_first_not_of('/'));
    name_ = rest.substr(0, rest.find('/'));
    rest.erase(0, name_.size());
    const bool is_last = rest.find_first_not_of('/') == std::string::npos;
    if (is_last && last_link == LastLink::kKept) return true;
    if (!is_last && Enter(name_)) continue;
    if (!is_last && errno != ENOTDIR && errno != ELOOP) return false;

    std::string target;
    // For the last part, ENOTDIR means that it is no link and ENOENT that the name is free; both
    // end the walk with success. In the middle of a path either is a failure.
    if (!ReadLink(name_, &target)) return is_last && (errno == ENOTDIR || errno == ENOENT);
    if (target.starts_with('/') && !Enter("/")) return false;
    // If l is a link to x/y, the path /l/c has /c left here, which becomes x/y/c. A relative
    // target goes on from the link's own folder.
    rest.insert(0, target);
    ++links;
  }
  errno = ELOOP;
  return false;
}

bool FilePlace::Enter(const std::string& name) {
  const int next = openat(folder_, name.c_str(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
  if (next < 0) return false;
  if (folder_ >= 0) close(folder_);
  folder_ = next;
  struct stat info {};
  if (fstat(folder_, &info) != 0) return false;
  // Below a shared folder, owner_ and access_ stay those of that folder until the walk starts
  // again at the root.
  if (access_ == Access::kShared && name != "/") return true;  // Anybody could have put this folder there.
  owner_ = info.st_uid;
  access_ = !(info.st_mode & (S_IWGRP | S_IWOTH)) ? Access::kOwner
            : info.st_mode & S_ISVTX              ? Access::kAddOnly
                                                  : Access::kShared;
  return true;
}

// Fails with ENOTDIR for what isn't a link.
bool FilePlace::ReadLink(const std::string& name, std::string* target) {
  // The owner check and the text must come from the same link, so both use this one descriptor.
  const int link = openat(folder_, name.c_str(), O_PATH | O_NOFOLLOW | O_CLOEXEC);
  if (link < 0) return false;
  struct stat info {};
  char text[PATH_MAX];
  ssize_t length = -1;
  if (fstat(link, &info) != 0 || !S_ISLNK(info.st_mode)) {
    errno = ENOTDIR;
  } else if (access_ != Access::kOwner && info.st_uid != owner_ && info.st_uid != geteuid() && info.st_uid != 0) {
    errno = EACCES;
  } else {
    length = readlinkat(link, "", text, sizeof text);
  }
  // close may change errno, which Find goes by.
  const int error = errno;
  close(link);
  errno = error;
  if (length > 0) target->assign(text, std::size_t(length));
  return length > 0;
}
