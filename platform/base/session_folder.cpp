#include "platform/base/session_folder.h"

#include <dirent.h>
#include <limits.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <vector>

#include "platform/base/file.h"
#include "platform/base/file_lock.h"
#include "platform/base/host_text.h"

namespace {

constexpr int kGateByte = 0;
constexpr char kPrograms[] = "programs";

// A folder that is ours alone.
bool IsPrivate(const std::string& path) {
  struct stat info {};
  return lstat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == geteuid() && !(info.st_mode & 077);
}

// Some remote sessions have no folder of their own for this. Anybody could take a name in /tmp first, and so keep the
// programs from starting. The home folder may be shared by several computers.
std::string FolderForSessions() {
  const char* given = std::getenv("XDG_RUNTIME_DIR");
  for (const std::string& path :
       {std::string(given && *given == '/' ? given : ""), "/run/user/" + std::to_string(geteuid())})
    if (!path.empty() && IsPrivate(path)) return path + "/larkmoor";
  char host[HOST_NAME_MAX + 1] = "";
  gethostname(host, HOST_NAME_MAX);
  return ToHostPath(GetConfigFolder()) + "/session-" + host;
}

std::string SessionPath() {
  std::string path = FolderForSessions();
  if (const char* session = std::getenv("LARKMOOR_SESSION"); session && *session) {
    path += '.';
    for (const char* c = session; *c; ++c) path += *c == '/' ? '_' : *c;
  }
  return path;
}

void TakeGate(int programs) {
  struct flock lock = MakeLock(F_WRLCK, kGateByte, 1);
  while (fcntl(programs, F_OFD_SETLKW, &lock) != 0 && errno == EINTR) {
  }
}

// A program that starts meanwhile waits at the gate in "programs", so that goes last.
void RemoveContents(int folder) {
  DIR* entries = fdopendir(dup(folder));
  if (!entries) return;
  rewinddir(entries);
  std::vector<std::string> names;
  while (const dirent* entry = readdir(entries))
    if (entry->d_name != std::string_view(kPrograms)) names.push_back(entry->d_name);
  closedir(entries);
  names.push_back(kPrograms);
  for (const std::string& name : names) unlinkat(folder, name.c_str(), 0);
}

}  // namespace

SessionFolder& SessionFolder::Get() {
  static auto* folder = new SessionFolder;
  return *folder;
}

SessionFolder::SessionFolder() {
  path_ = SessionPath();
  // The last program of a session removes the folder. A program that was joining then starts over.
  for (int attempt = 0; attempt < 100 && !Join(path_); ++attempt) {
    if (folder_ >= 0) close(folder_);
    if (programs_ >= 0) close(programs_);
    folder_ = programs_ = -1;
    if (errno != ENOENT) break;
  }
  if (joined()) std::atexit([] { Get().Leave(); });
}

bool SessionFolder::Join(const std::string& path) {
  if (mkdir(path.c_str(), 0700) != 0 && errno != EEXIST) return false;
  if (!IsPrivate(path)) {
    errno = EACCES;
    return false;
  }
  folder_ = open(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  programs_ = folder_ < 0 ? -1 : openat(folder_, kPrograms, O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  if (programs_ < 0) return false;
  TakeGate(programs_);
  struct stat open_file {
  }, named{};
  if (fstatat(folder_, kPrograms, &named, 0) != 0) return false;
  if (fstat(programs_, &open_file) != 0 || open_file.st_ino != named.st_ino) {
    errno = ENOENT;
    return false;
  }
  // The file holds the number that was given last; a number comes again only after all others.
  std::uint16_t last = 0;
  if (pread(programs_, &last, sizeof last, 0) != sizeof last || last > kLastProgram) last = 0;
  program_ = last;
  for (int tries = 0; tries < kLastProgram; ++tries) {
    program_ = program_ % kLastProgram + 1;
    if (!SetLock(programs_, F_WRLCK, std::uint64_t(program_), 1)) continue;
    last = std::uint16_t(program_);
    bool stored = pwrite(programs_, &last, sizeof last, 0) == sizeof last;
    for (const char* entry : {"post.", "windows."}) unlinkat(folder_, (entry + std::to_string(program_)).c_str(), 0);
    SetLock(programs_, F_UNLCK, kGateByte, 1);
    return stored;
  }
  errno = ENOSPC;
  return false;
}

void SessionFolder::Leave() {
  Gate gate(*this);
  for (const char* entry : {"post.", "windows."}) unlinkat(folder_, (entry + std::to_string(program_)).c_str(), 0);
  if (IsObstructed(programs_, F_WRLCK, 1, kLastProgram)) return;
  RemoveContents(folder_);
  rmdir(path_.c_str());
}

bool SessionFolder::IsRunning(int program) const {
  if (program == program_) return true;
  return joined() && program >= 1 && program <= kLastProgram &&
         IsObstructed(programs_, F_WRLCK, std::uint64_t(program), 1);
}

std::vector<int> SessionFolder::Others() const {
  std::vector<int> programs;
  // Each query returns the first lock after the position, and never our own.
  for (struct flock lock = MakeLock(F_WRLCK, 1, kLastProgram);
       joined() && lock.l_len > 0 && fcntl(programs_, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
       lock = MakeLock(F_WRLCK, std::uint64_t(programs.back()) + 1, std::uint64_t(kLastProgram - programs.back())))
    programs.push_back(int(lock.l_start));
  return programs;
}

std::string SessionFolder::PathOf(std::string_view entry) const {
  return "/proc/self/fd/" + std::to_string(folder_) + "/" + std::string(entry);
}

SessionFolder::Gate::Gate(SessionFolder& folder) : folder_(folder), threads_(folder.mutex_) {
  if (folder_.joined()) TakeGate(folder_.programs_);
}

SessionFolder::Gate::~Gate() {
  if (folder_.joined()) SetLock(folder_.programs_, F_UNLCK, kGateByte, 1);
}
