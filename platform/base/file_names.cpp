// The calls that take a path: whole files, and folders.
#include <dirent.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "platform/base/file.h"
#include "platform/base/file_claim.h"
#include "platform/base/file_place.h"
#include "platform/base/file_trust.h"
#include "platform/base/handle.h"
#include "platform/base/host_text.h"
#include "platform/base/letters.h"

namespace {

// Owns one descriptor of the host and closes it at the end of the scope. Copying is ruled out
// because two owners would close the same number twice, and the second time it might already
// belong to another file. A failed open() leaves -1 in it, which tests as false.
class Descriptor {
 public:
  explicit Descriptor(int fd) : fd_(fd) {}
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  ~Descriptor() {
    if (fd_ >= 0) close(fd_);
  }
  int get() const { return fd_; }
  explicit operator bool() const { return fd_ >= 0; }

 private:
  int fd_;
};

// Slashes at the end don't count as a name: "/a/b/" gives "/a". "/a" and "/" both give "/", and a
// bare "name" gives ".".
std::string FolderOf(const std::string& path) {
  auto slash = path.find_last_not_of('/');
  slash = slash == std::string::npos ? slash : path.rfind('/', slash);
  if (slash == std::string::npos) return path.starts_with('/') ? "/" : ".";
  return slash == 0 ? "/" : path.substr(0, slash);
}

// A file is read-only when nobody at all has a write bit. FILE_ATTRIBUTE_NORMAL stands alone, only
// where no other attribute applies.
DWORD AttributesOf(const struct stat& info) {
  DWORD attributes = 0;
  if (S_ISDIR(info.st_mode)) attributes |= FILE_ATTRIBUTE_DIRECTORY;
  if (!S_ISDIR(info.st_mode) && !(info.st_mode & 0222)) attributes |= FILE_ATTRIBUTE_READONLY;
  return attributes ? attributes : FILE_ATTRIBUTE_NORMAL;
}

// Keeps others from opening a file while its name changes. A link or a folder needs no claim, and neither does a file
// that nobody may read.
class NameClaim {
 public:
  // O_NOFOLLOW makes the opening of a link fail, and O_NONBLOCK keeps a pipe from holding us up.
  // Whatever can't be opened counts as granted.
  NameClaim(const std::string& path, DWORD share)
      : file_(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW | O_NOCTTY)) {
    struct stat info {};
    // Access 0 sets no mark for reading or writing; the claim only denies what the share mode
    // leaves out. Share 0 therefore fails if anyone has the file open for reading or writing.
    // Being brief, the claim keeps its "undecided" mark, so others wait until file_ is closed.
    granted_ = !file_ || fstat(file_.get(), &info) != 0 || !S_ISREG(info.st_mode) ||
               ClaimFile(file_.get(), 0, share, ClaimTime::kBrief);
  }
  bool granted() const { return granted_ || Fail(ERROR_SHARING_VIOLATION); }

 private:
  Descriptor file_;
  bool granted_;
};

// "<folder>/<up to three letters><random>.tmp", created for us alone, or for all who share the folder.
int MakeTemporary(const std::string& folder, std::string_view prefix, std::string* path) {
  // The prefix ends before a slash, so that it can't lead into another folder: "ab/c" gives "ab".
  std::string letters = ToHostPath(prefix.substr(0, std::min<std::size_t>(3, prefix.find('/'))));
  *path = folder + (folder.ends_with('/') ? "" : "/");
  const FilePlace place(*path + ".");
  if (!place) return -1;
  std::string made = place.path() + "/" + letters + "XXXXXX.tmp";
  // The 4 is the length of ".tmp", which mkostemps must leave alone behind the six X it fills in.
  const int file = mkostemps(made.data(), 4, O_CLOEXEC);
  if (file >= 0) ShareAsItsFolder(file, made);
  // The caller gets the folder as it wrote it, with only the chosen name taken from the path that
  // was really opened.
  path->append(made, made.rfind('/') + 1);
  return file;
}

// Copies into a temporary file beside the target, finished and on disk; its name, or "".
std::string CopyBeside(const std::string& from, const std::string& to) {
  // Going through CreateFile respects the share modes of others: a source that someone holds
  // without shared reading isn't copied.
  HANDLE source = CreateFile(from, GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (source == INVALID_HANDLE_VALUE) return {};
  std::string name;
  Descriptor target(MakeTemporary(FolderOf(to), "cpy", &name));
  bool done = bool(target) || FailForPath(to);
  std::vector<char> block(256 * 1024);
  // The 1 only lets the loop start; a read of 0 bytes ends it. A file of 600 KB takes blocks of
  // 256, 256 and 88 KB and then the empty read. The inner loop is needed because write() may take
  // less than it was given.
  for (DWORD count = 1; done && count > 0;) {
    done = ReadFile(source, block.data(), DWORD(block.size()), &count);
    for (DWORD written = 0; done && written < count;) {
      ssize_t step = write(target.get(), block.data() + written, count - written);
      if (step >= 0)
        written += DWORD(step);
      else if (errno != EINTR)
        done = FailWithErrno();
    }
  }
  struct stat info {};
  if (done && stat(from.c_str(), &info) == 0) {
    // Must follow the last write, which would set a new modification time. The first entry, the
    // time of access, is left as it is.
    const timespec times[2] = {{0, UTIME_OMIT}, info.st_mtim};
    futimens(target.get(), times);
    struct stat made {};
    // A read-only source makes a read-only copy: 0600 becomes 0400, and 0660 in a shared folder
    // becomes 0440.
    if (!(info.st_mode & 0222) && fstat(target.get(), &made) == 0) fchmod(target.get(), made.st_mode & 0444);
  }
  if (done && fdatasync(target.get()) != 0) done = FailWithErrno();
  // Keeps the reason of the failure, since the cleaning up may set another error.
  DWORD error = GetLastError();
  CloseHandle(source);
  if (!done && target) unlink(name.c_str());
  if (!done) SetLastError(error);
  return done ? name : std::string();
}

// Gives the file its new name unless that is taken.
bool RenameToFree(const std::string& from, const std::string& to) {
  // On failure the reason stays in errno and the last error isn't set, because MoveFile has to
  // tell EXDEV from the rest. Only EINVAL and ENOSYS lead on to the substitutes below.
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // The file system lacks that call. A hard link never replaces a file either, but doesn't work for folders.
  if (link(from.c_str(), to.c_str()) == 0) return unlink(from.c_str()) == 0;
  struct stat info {};
  if (errno != EPERM) return false;
  // A plain rename would replace the target, so it is looked for first. lstat also sees a link
  // that leads nowhere, whose name is taken as well.
  if (lstat(to.c_str(), &info) != 0) return rename(from.c_str(), to.c_str()) == 0;
  errno = EEXIST;
  return false;
}

// To another file system.
bool MoveAcross(const std::string& from, const std::string& to) {
  // Reading must stay shared, since CopyBeside opens the source through CreateFile and our own
  // claim would refuse it otherwise.
  NameClaim claim(from, FILE_SHARE_READ);  // what someone wrote after the copying would be lost
  if (!claim.granted()) return false;
  std::string copy = CopyBeside(from, to);
  if (copy.empty()) return false;
  // The copy lies in the target's folder, so this rename stays within one file system.
  if (!RenameToFree(copy, to)) {
    // Comes before unlink, which may change errno.
    FailWithErrno();
    unlink(copy.c_str());
    return false;
  }
  // The order matters: the new name is on disk before the old one goes, so a crash between the
  // steps leaves the file under at least one of them. If a step fails, the copy stays.
  return (SyncFolderOf(to) && unlink(from.c_str()) == 0 && SyncFolderOf(from)) || FailWithErrno();
}

// When a letter doesn't fit, the last star takes one letter more and the comparison starts again
// behind it. With "*.txt" and "a.b.txt" the first dot fits but "b" isn't "t", so the star grows
// until it covers "a.b". Earlier stars never need another try.
bool Matches(std::string_view pattern, std::string_view name) {
  std::size_t p = 0, n = 0, star = std::string_view::npos, resume = 0;
  while (n < name.size()) {
    if (p < pattern.size() && pattern[p] == '*') {
      star = p++;
      resume = n;
    } else if (p < pattern.size() && (pattern[p] == '?' || ToLower(pattern[p]) == ToLower(name[n]))) {
      ++p, ++n;
    } else if (star != std::string_view::npos) {
      p = star + 1;
      n = ++resume;
    } else {
      return false;
    }
  }
  // The name is used up, so only stars may be left, as they also stand for nothing: "a*" finds
  // "a", but "a?" doesn't.
  return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

// False here means that the rename is done but may not be on disk yet.
bool SyncRename(const FilePlace& from, const FilePlace& to) {
  return (SyncFolderOf(to.path()) && (to.IsBeside(from) || SyncFolderOf(from.path()))) || FailWithErrno();
}

// Whoever could use the old file can use the one in its place.
void TakeRights(const std::string& path, const std::string& model) {
  struct stat info {};
  // Without an old file the new one keeps the rights it has.
  if (stat(model.c_str(), &info) != 0) return;
  Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW | O_NOCTTY));
  if (!file) return;
  mode_t mode = info.st_mode & 0777;
  // If the group can't be taken over, its rights would go to a different group, so they are
  // dropped: 0664 becomes 0604.
  if (fchown(file.get(), uid_t(-1), info.st_gid) != 0) mode &= ~mode_t{070};
  fchmod(file.get(), mode);
}

}  // namespace

bool HostPath(std::string_view path, std::string* out) {
  if (path.empty()) return Fail(ERROR_PATH_NOT_FOUND);
  // The host's calls would end the name at the null character and reach another file.
  if (path.find('\0') != std::string_view::npos) return Fail(ERROR_INVALID_NAME);
  *out = ToHostPath(path);
  // A name from an older file system may be no UTF-8 on disk either.
  struct stat info {};
  // The bytes as given are used only if they name something and the converted name doesn't. New
  // files thus get the converted name.
  if (*out != path && lstat(out->c_str(), &info) != 0 && lstat(std::string(path).c_str(), &info) == 0) *out = path;
  return true;
}

// Must be called before anything else changes errno. For "a/b.txt" and ENOENT it looks whether "a"
// exists; if not, the error is ERROR_PATH_NOT_FOUND.
bool FailForPath(const std::string& path) {
  const int error = errno;
  struct stat info {};
  if (error == ENOENT && stat(FolderOf(path).c_str(), &info) != 0) return Fail(ERROR_PATH_NOT_FOUND);
  return Fail(ErrorOfErrno(error));
}

// Doesn't set the last error itself; callers add FailWithErrno.
bool SyncFolderOf(const std::string& path) {
  Descriptor folder(open(FolderOf(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  // A folder that may be written but not listed can't be opened; some file systems can't sync one.
  return !folder || fsync(folder.get()) == 0 || errno == EINVAL || errno == EROFS;
}

void ShareAsItsFolder(int fd, const std::string& path) {
  constexpr mode_t kOfGroup = S_ISGID | S_IWGRP;
  struct stat folder {
  }, made{};
  if (stat(FolderOf(path).c_str(), &folder) != 0 || (folder.st_mode & kOfGroup) != kOfGroup) return;
  // Copies the owner's rights to the group: 0600 becomes 0660. The mask 07777 keeps the set-group
  // bit of a new folder, so what is made in there is shared, too.
  if (fstat(fd, &made) == 0) fchmod(fd, (made.st_mode & 07777) | (made.st_mode & S_IRWXU) >> 3);
}

DWORD GetFileAttributes(std::string_view path) {
  std::string name;
  struct stat info {};
  if (!HostPath(path, &name)) return INVALID_FILE_ATTRIBUTES;
  // Follows links, so a link that leads nowhere counts as missing.
  if (stat(name.c_str(), &info) != 0) return FailForPath(name), INVALID_FILE_ATTRIBUTES;
  return AttributesOf(info);
}

bool DeleteFile(std::string_view path) {
  const FilePlace place(path);
  const std::string& name = place.path();
  struct stat info {};
  if (!place) return false;
  if (lstat(name.c_str(), &info) != 0) return FailForPath(name);
  // The host asks only for rights to the folder when a name is removed, so a read-only file has to
  // be refused here.
  if (S_ISDIR(info.st_mode) || (S_ISREG(info.st_mode) && !(info.st_mode & 0222))) return Fail(ERROR_ACCESS_DENIED);
  NameClaim claim(name, 0);
  return claim.granted() && (unlink(name.c_str()) == 0 || FailForPath(name));
}

bool MoveFile(std::string_view from, std::string_view to) {
  const FilePlace source_place(from), target_place(to);
  const std::string &source = source_place.path(), &target = target_place.path();
  if (!source_place || !target_place) return false;
  int error = 0;
  {
    // The block ends this claim before MoveAcross makes its own. Locks belong to the open file, so
    // even our own claim would stand in the way of the copying.
    NameClaim claim(source, 0);
    if (!claim.granted()) return false;
    if (!RenameToFree(source, target)) error = errno;
  }
  struct stat info {};
  bool there = lstat(source.c_str(), &info) == 0;
  // lstat and the closing of the claim may have changed errno, which FailForPath reads.
  errno = error;
  if (error == EXDEV && there && S_ISREG(info.st_mode)) return MoveAcross(source, target);
  // If the source is still there, a missing folder must be the target's: moving "a.txt" to
  // "gone/a.txt" reports ERROR_PATH_NOT_FOUND for the target.
  if (error != 0) return FailForPath(there ? target : source);
  return SyncRename(source_place, target_place);
}

bool ReplaceFile(std::string_view from, std::string_view to) {
  // A link stays a link; what it leads to is replaced.
  const FilePlace source_place(from), target_place(to, FilePlace::LastLink::kFollowed);
  const std::string &source = source_place.path(), &target = target_place.path();
  if (!source_place || !target_place) return false;
  struct stat info {};
  // rename() wouldn't mind a read-only target, as it asks only for rights to the folders.
  if (stat(target.c_str(), &info) == 0 && S_ISREG(info.st_mode) && !(info.st_mode & 0222))
    return Fail(ERROR_ACCESS_DENIED);
  {
    // The content goes to disk before the name does, or a crash could leave the target's name on
    // unfinished data.
    Descriptor content(open(source.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    if (!content) return FailForPath(source);
    if (fdatasync(content.get()) != 0 && errno != EINVAL) return FailWithErrno();
  }
  {
    // Readers keep the old file intact, but a writer's changes would be lost.
    NameClaim source_claim(source, 0), target_claim(target, FILE_SHARE_READ);
    if (!source_claim.granted() || !target_claim.granted()) return false;
    TakeRights(source, target);
    // Both claims still hold here. An opener that waited for the old target then finds another
    // file under the name, and CreateFile tries again.
    if (rename(source.c_str(), target.c_str()) != 0) return FailForPath(target);
  }
  return SyncRename(source_place, target_place);
}

// Takes no claims, as the caller's own openings would make them fail, and leaves flushing the
// content to the caller.
bool RenameOver(std::string_view from, std::string_view to) {
  const FilePlace source(from), target(to);
  if (!source || !target) return false;
  TakeRights(source.path(), target.path());
  if (rename(source.path().c_str(), target.path().c_str()) != 0) return FailForPath(target.path());
  return SyncRename(source, target);
}

bool CopyFile(std::string_view from, std::string_view to, bool fail_if_exists) {
  std::string source, target;
  struct stat info {};
  if (!HostPath(from, &source) || !HostPath(to, &target)) return false;
  // Only spares a useless copy. MoveFile below decides, should the target appear meanwhile.
  if (fail_if_exists && lstat(target.c_str(), &info) == 0) return Fail(ERROR_FILE_EXISTS);
  std::string copy = CopyBeside(source, target);
  if (copy.empty()) return false;
  bool done = fail_if_exists ? MoveFile(copy, target) : ReplaceFile(copy, target);
  if (done) return true;
  DWORD error = GetLastError();
  unlink(copy.c_str());
  return Fail(error == ERROR_ALREADY_EXISTS ? ERROR_FILE_EXISTS : error);
}

bool CreateDirectory(std::string_view path) {
  const FilePlace place(path);
  const std::string& name = place.path();
  if (!place) return false;
  if (mkdir(name.c_str(), 0700) != 0) return FailForPath(name);
  Descriptor folder(open(name.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC | O_NOFOLLOW));
  if (folder) ShareAsItsFolder(folder.get(), name);
  // False may also mean that the folder was made but its entry couldn't be synced.
  return SyncFolderOf(name) || FailWithErrno();
}

bool RemoveDirectory(std::string_view path) {
  const FilePlace place(path);
  const std::string& name = place.path();
  if (!place) return false;
  if (rmdir(name.c_str()) == 0) return true;
  struct stat info {};
  // ENOTDIR also comes when a parent is no folder; stat succeeds only if the last name itself is
  // the file.
  if (errno == ENOTDIR && stat(name.c_str(), &info) == 0) return Fail(ERROR_DIRECTORY);
  if (errno == EEXIST) return Fail(ERROR_DIR_NOT_EMPTY);
  return FailForPath(name);
}

// Works on the text alone: in "/home", "a/../b" gives "/home/b", whether or not "a" exists or is a
// link.
std::string GetFullPathName(std::string_view path) {
  std::string full(path);
  if (!full.starts_with('/')) full = GetCurrentDirectory() + "/" + full;
  return FromHostPath(std::filesystem::path(full).lexically_normal().string());
}

std::string GetFinalPathName(std::string_view path) {
  const FilePlace place(path, FilePlace::LastLink::kFollowed);
  return place ? FromHostPath(place.RealPath()) : std::string(path);
}

std::string GetCurrentDirectory() {
  char folder[PATH_MAX];
  return getcwd(folder, sizeof folder) ? FromHostPath(folder) : "/";
}

bool SetCurrentDirectory(std::string_view path) {
  std::string name;
  return HostPath(path, &name) && (chdir(name.c_str()) == 0 || FailForPath(name));
}

std::string GetTempPath() {
  const char* chosen = std::getenv("TMPDIR");
  // A relative TMPDIR is ignored, since its meaning would change with the current folder.
  std::string folder = chosen && *chosen == '/' ? chosen : "/tmp";
  return FromHostPath(folder.ends_with('/') ? folder : folder + "/");
}

std::string GetTempFileName(std::string_view folder, std::string_view prefix) {
  std::string place, path;
  if (!HostPath(folder, &place)) return {};
  Descriptor file(MakeTemporary(place, prefix, &path));
  // The file stays behind, closed and empty, and so keeps the name taken.
  if (file) return FromHostPath(path);
  return FailForPath(path), std::string();
}

std::string GetModuleFileName() {
  char path[PATH_MAX];
  // readlink adds no null at the end, so the length alone bounds the name; on failure it is "".
  ssize_t length = readlink("/proc/self/exe", path, sizeof path);
  std::string name(path, length > 0 ? std::size_t(length) : 0);
  constexpr std::string_view kReplaced = " (deleted)";  // by an update while the program runs
  if (name.ends_with(kReplaced)) name.resize(name.size() - kReplaced.size());
  return FromHostPath(name);
}

std::string GetConfigFolder() {
  std::string folder;
  if (const char* given = std::getenv("XDG_CONFIG_HOME"); given && *given == '/') {
    folder = given;
  } else {
    const char* home = std::getenv("HOME");
    const passwd* user = home && *home ? nullptr : getpwuid(geteuid());
    // The user database is asked only when HOME is unset or empty.
    folder = std::string(user ? user->pw_dir : home ? home : "") + "/.config";
  }
  // The outer folder comes first, as CreateDirectory makes one level only.
  for (const std::string& path : {folder, folder + "/larkmoor"})
    if (!CreateDirectory(path) && GetLastError() != ERROR_ALREADY_EXISTS) return {};
  return FromHostPath(folder + "/larkmoor");
}

std::vector<FoundFile> FindFiles(std::string_view pattern) {
  std::vector<FoundFile> found;
  std::string name;
  if (!HostPath(pattern, &name)) return found;
  const auto slash = name.rfind('/');
  // Only the part behind the last slash is a pattern; "*" in a folder's name is taken literally.
  const std::string folder = slash == std::string::npos ? "." : name.substr(0, slash + 1);
  const std::string wanted = slash == std::string::npos ? name : name.substr(slash + 1);
  DIR* entries = opendir(folder.c_str());
  if (!entries) return Fail(ERROR_PATH_NOT_FOUND), found;

  auto add = [&](const std::string& entry, std::string text) {
    struct stat info {
    }, target{};
    const int place = dirfd(entries);
    // An entry that vanished since it was listed is left out.
    if (fstatat(place, entry.c_str(), &info, AT_SYMLINK_NOFOLLOW) != 0) return false;
    const DWORD link = S_ISLNK(info.st_mode) ? DWORD{FILE_ATTRIBUTE_REPARSE_POINT} : 0;
    // A link that leads nowhere keeps its own size and time.
    if (link && fstatat(place, entry.c_str(), &target, 0) == 0) info = target;
    std::uint64_t size = S_ISDIR(info.st_mode) ? 0 : std::uint64_t(info.st_size);
    found.push_back({std::move(text), AttributesOf(info) | link, size, info.st_mtim.tv_sec});
    return true;
  };
  const std::string shown = FromHostPath(wanted);
  const bool plain = wanted.find_first_of("*?") == std::string::npos;
  // A name without wildcards is looked up directly. If that fails, the listing may still find it
  // in another case, such as "readme" for "README".
  if (!plain || wanted.empty() || wanted == "." || wanted == ".." || !add(wanted, shown)) {
    while (const dirent* entry = readdir(entries)) {
      std::string text = FromHostPath(entry->d_name);
      // Matches would want a dot for "*.*" and miss "Makefile".
      if (text != "." && text != ".." && (wanted == "*.*" || Matches(shown, text))) add(entry->d_name, std::move(text));
    }
  }
  closedir(entries);
  std::ranges::sort(found, [](const FoundFile& a, const FoundFile& b) {
    const int order = CompareNoCase(a.name, b.name);
    // Names that differ only in case still get a fixed order.
    return order != 0 ? order < 0 : a.name < b.name;
  });
  if (found.empty()) Fail(ERROR_FILE_NOT_FOUND);
  return found;
}
