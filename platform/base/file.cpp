// Open files. The share modes of an opening are lock bytes far behind any data, each held as a shared lock:
//
//   2^62  +0  the opener reads          +2  it lets nobody else read
//         +1  it writes                 +3  it lets nobody else write
//         +4  it hasn't decided yet, or holds the file for a moment only; others wait for it
//
// All locks belong to the open file and not to the process, so they hold between two handles of one program as well,
// and the system drops them when a program dies.
#include "platform/base/file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <mutex>
#include <random>
#include <thread>
#include <utility>

#include "platform/base/file_claim.h"
#include "platform/base/file_lock.h"
#include "platform/base/file_place.h"
#include "platform/base/handle.h"
#include "platform/base/host_text.h"

namespace {

constexpr std::uint64_t kShareBytes = std::uint64_t{1} << 62;
constexpr int kReads = 0, kWrites = 1, kDeniesReading = 2, kDeniesWriting = 3, kUndecided = 4, kMarks = 5;

bool LockRefused() { return errno == EAGAIN || errno == EACCES; }

bool SharesCollide(int fd, DWORD access, DWORD share) {
  auto taken = [&](int byte) { return IsObstructed(fd, F_WRLCK, kShareBytes + byte, 1); };
  return (access & GENERIC_READ && taken(kDeniesReading)) || (access & GENERIC_WRITE && taken(kDeniesWriting)) ||
         (!(share & FILE_SHARE_READ) && taken(kReads)) || (!(share & FILE_SHARE_WRITE) && taken(kWrites));
}

// Someone else's opening may be half done, or the file may have been exchanged meanwhile.
void WaitForOthers() {
  thread_local std::minstd_rand random{std::random_device{}()};
  std::this_thread::sleep_for(std::chrono::microseconds(100 + random() % 900));
}

class File : public SystemObject {
 public:
  File(int fd, DWORD access, std::string path, bool delete_on_close)
      : fd_(fd), access_(access), path_(std::move(path)), delete_on_close_(delete_on_close) {}
  ~File() override { File::Close(); }

  bool Close() override {
    if (fd_ < 0) return true;
    if (delete_on_close_) {
      const FilePlace place(path_);
      if (place && IsFileAt(fd_, place.path())) unlink(place.path().c_str());
    }
    // A child that is just being started may hold copies of the descriptor for a moment.
    SetLock(fd_, F_UNLCK, 0, 0);
    int result = close(std::exchange(fd_, -1));
    return result == 0 || errno == EINTR || FailWithErrno();
  }

  bool Lock(std::uint64_t offset, std::uint64_t length) {
    if (offset >= kShareBytes) return Fail(ERROR_INVALID_PARAMETER);
    std::lock_guard guard(mutex_);
    Range range{offset, std::min(length, kShareBytes - offset)};
    if (std::ranges::any_of(locks_, [&](const Range& held) { return held.Overlaps(range); }))
      return Fail(ERROR_LOCK_VIOLATION);
    if (range.length > 0) {
      bool writable = access_ & GENERIC_WRITE;
      if (!SetLock(fd_, writable ? F_WRLCK : F_RDLCK, range.offset, range.length))
        return LockRefused() ? Fail(ERROR_LOCK_VIOLATION) : FailWithErrno();
      if (!writable && IsObstructed(fd_, F_WRLCK, range.offset, range.length)) {  // by another reader's lock
        SetLock(fd_, F_UNLCK, range.offset, range.length);
        return Fail(ERROR_LOCK_VIOLATION);
      }
    }
    locks_.push_back(range);
    return true;
  }

  bool Unlock(std::uint64_t offset, std::uint64_t length) {
    if (offset >= kShareBytes) return Fail(ERROR_NOT_LOCKED);
    std::lock_guard guard(mutex_);
    auto found = std::ranges::find(locks_, Range{offset, std::min(length, kShareBytes - offset)});
    if (found == locks_.end()) return Fail(ERROR_NOT_LOCKED);
    if (found->length > 0 && !SetLock(fd_, F_UNLCK, found->offset, found->length)) return FailWithErrno();
    locks_.erase(found);
    return true;
  }

  bool IsLocked(std::uint64_t offset, std::uint64_t length) const {
    if (offset >= kShareBytes || length == 0) return false;
    return IsObstructed(fd_, F_WRLCK, offset, std::min(length, kShareBytes - offset));
  }

  bool Flush() {
    if (fdatasync(fd_) != 0 && errno != EINVAL && errno != EROFS) return FailWithErrno();
    // The folder entry must be on disk too, or the data can't be found after a crash.
    if (new_entry_.exchange(false) && !SyncFolderOf(path_)) {
      new_entry_ = true;
      return FailWithErrno();
    }
    return true;
  }

  int fd() const { return fd_; }
  bool Allows(DWORD access) const { return access_ & access || Fail(ERROR_ACCESS_DENIED); }
  void SetNew() { new_entry_ = true; }

 private:
  struct Range {
    std::uint64_t offset, length;
    bool operator==(const Range&) const = default;
    bool Overlaps(const Range& other) const {
      return length > 0 && other.length > 0 && offset < other.offset + other.length && other.offset < offset + length;
    }
  };

  int fd_;
  DWORD access_;
  std::string path_;
  bool delete_on_close_;
  std::atomic<bool> new_entry_ = false;
  std::mutex mutex_;
  std::vector<Range> locks_;  // the system would grant a file's own second lock
};

// Reads or writes until everything is done, the file ends or an error comes.
template <class Step>
bool Transfer(DWORD count, DWORD* done, Step step) {
  DWORD total = 0;
  ssize_t got = 1;
  while (total < count && got != 0) {
    got = step(total, count - total);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) break;
    total += DWORD(got);
  }
  if (done) *done = total;
  return got >= 0 || FailWithErrno();
}

enum class Opened { kYes, kNo, kAgain };

// One attempt; kAgain when the file was exchanged, made or removed by someone else meanwhile.
Opened TryOpen(const std::string& path, DWORD access, DWORD share, DWORD disposition, DWORD flags, HANDLE* handle) {
  const bool truncates = disposition == CREATE_ALWAYS || disposition == TRUNCATE_EXISTING;
  const int mode = access & GENERIC_WRITE || truncates ? O_RDWR : O_RDONLY;
  // A pipe without a partner must not hold the program up.
  const int common = O_CLOEXEC | O_NOCTTY | O_NONBLOCK | O_NOFOLLOW;
  bool existed = true;
  int fd = -1;
  if (disposition != CREATE_NEW) {
    const FilePlace place(path, FilePlace::LastLink::kFollowed);
    if (!place) return Opened::kNo;
    fd = open(place.path().c_str(), mode | common);
  }
  if (fd < 0 && (disposition == CREATE_NEW ||
                 (errno == ENOENT && disposition != OPEN_EXISTING && disposition != TRUNCATE_EXISTING))) {
    existed = false;
    const FilePlace place(path);
    if (!place) return Opened::kNo;
    fd = open(place.path().c_str(), O_RDWR | common | O_CREAT | O_EXCL, 0600);
    if (fd < 0 && errno == EEXIST) {
      if (disposition != CREATE_NEW) return Opened::kAgain;
      return Fail(ERROR_FILE_EXISTS), Opened::kNo;
    }
    if (fd >= 0) ShareAsItsFolder(fd, place.path());
  }
  if (fd < 0) return FailForPath(path), Opened::kNo;

  auto refuse = [&](DWORD error, Opened answer) {
    close(fd);
    Fail(error);
    return answer;
  };
  struct stat info {};
  if (fstat(fd, &info) != 0) return refuse(ErrorOfErrno(errno), Opened::kNo);
  if (S_ISDIR(info.st_mode)) return refuse(ERROR_ACCESS_DENIED, Opened::kNo);
  if (S_ISREG(info.st_mode)) {
    // Root could write it despite its permissions.
    if (existed && mode == O_RDWR && !(info.st_mode & 0222)) return refuse(ERROR_ACCESS_DENIED, Opened::kNo);
    // Emptying it is writing, whatever follows.
    const DWORD use = existed && truncates ? access | GENERIC_WRITE : access;
    if (!ClaimFile(fd, use, share)) return refuse(ERROR_SHARING_VIOLATION, Opened::kNo);
    if (!IsFileAt(fd, path)) return refuse(ERROR_FILE_NOT_FOUND, Opened::kAgain);
    if (existed && truncates && info.st_size > 0 && ftruncate(fd, 0) != 0)
      return refuse(ErrorOfErrno(errno), Opened::kNo);
  }
  fcntl(fd, F_SETFL, 0);

  auto file = std::make_shared<File>(fd, access, path, flags & FILE_FLAG_DELETE_ON_CLOSE);
  if (!existed) file->SetNew();
  *handle = AddHandle(std::move(file));
  bool tells = disposition == CREATE_ALWAYS || disposition == OPEN_ALWAYS;
  if (tells) SetLastError(existed ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
  return Opened::kYes;
}

}  // namespace

bool ClaimFile(int fd, DWORD access, DWORD share, ClaimTime time) {
  const bool wanted[] = {bool(access & GENERIC_READ), bool(access & GENERIC_WRITE), !(share & FILE_SHARE_READ),
                         !(share & FILE_SHARE_WRITE)};
  bool refused = false;
  for (int attempt = 0; attempt < 400; ++attempt) {
    if (!SharesCollide(fd, access, share)) {
      refused = false;
      if (!SetLock(fd, F_RDLCK, kShareBytes + kUndecided, 1)) return true;  // a file system without locks
      for (int byte = kReads; byte <= kDeniesWriting; ++byte)
        if (wanted[byte]) SetLock(fd, F_RDLCK, kShareBytes + byte, 1);
      // Two simultaneous openers both see each other here; a random delay lets one of them through.
      if (!SharesCollide(fd, access, share)) {
        if (time == ClaimTime::kLong) SetLock(fd, F_UNLCK, kShareBytes + kUndecided, 1);
        return true;
      }
      SetLock(fd, F_UNLCK, kShareBytes, kMarks);
    } else if (!IsObstructed(fd, F_WRLCK, kShareBytes + kUndecided, 1)) {
      // Seen twice, in case the other one gave up between the two questions.
      if (std::exchange(refused, true)) return false;
      continue;
    }
    WaitForOthers();
  }
  return false;
}

bool IsFileAt(int fd, const std::string& path) {
  struct stat open_file {
  }, named{};
  return fstat(fd, &open_file) == 0 && stat(path.c_str(), &named) == 0 && open_file.st_dev == named.st_dev &&
         open_file.st_ino == named.st_ino;
}

bool MakePrivate(HANDLE handle) {
  auto file = HandleTo<File>(handle);
  return file && (fchmod(file->fd(), S_IRUSR | S_IWUSR) == 0 || FailWithErrno());
}

HANDLE CreateFile(std::string_view path, DWORD access, DWORD share, DWORD disposition, DWORD flags) {
  HANDLE handle = INVALID_HANDLE_VALUE;
  std::string name;
  if (disposition < CREATE_NEW || disposition > TRUNCATE_EXISTING) return Fail(ERROR_INVALID_PARAMETER), handle;
  if (!HostPath(path, &name)) return handle;
  // The file is still to be found by its name when the program has gone to another folder.
  if (!name.starts_with('/')) name = ToHostPath(GetCurrentDirectory()) + "/" + name;
  for (int attempt = 0; attempt < 100; ++attempt) {
    if (TryOpen(name, access, share, disposition, flags, &handle) != Opened::kAgain) return handle;
    WaitForOthers();
  }
  return Fail(ERROR_FILE_NOT_FOUND), handle;  // such as a link that leads nowhere
}

bool ReadFile(HANDLE handle, void* buffer, DWORD count, DWORD* done) {
  if (done) *done = 0;
  auto file = HandleTo<File>(handle);
  return file && file->Allows(GENERIC_READ) && Transfer(count, done, [&](DWORD at, DWORD size) {
           return read(file->fd(), static_cast<char*>(buffer) + at, size);
         });
}

bool WriteFile(HANDLE handle, const void* buffer, DWORD count, DWORD* done) {
  if (done) *done = 0;
  auto file = HandleTo<File>(handle);
  return file && file->Allows(GENERIC_WRITE) && Transfer(count, done, [&](DWORD at, DWORD size) {
           return write(file->fd(), static_cast<const char*>(buffer) + at, size);
         });
}

bool ReadFileAt(HANDLE handle, std::int64_t position, void* buffer, DWORD count, DWORD* done) {
  if (done) *done = 0;
  auto file = HandleTo<File>(handle);
  return file && file->Allows(GENERIC_READ) && Transfer(count, done, [&](DWORD at, DWORD size) {
           return pread(file->fd(), static_cast<char*>(buffer) + at, size, position + at);
         });
}

bool WriteFileAt(HANDLE handle, std::int64_t position, const void* buffer, DWORD count, DWORD* done) {
  if (done) *done = 0;
  auto file = HandleTo<File>(handle);
  return file && file->Allows(GENERIC_WRITE) && Transfer(count, done, [&](DWORD at, DWORD size) {
           return pwrite(file->fd(), static_cast<const char*>(buffer) + at, size, position + at);
         });
}

std::int64_t SetFilePointer(HANDLE handle, std::int64_t distance, DWORD from) {
  auto file = HandleTo<File>(handle);
  if (!file) return -1;
  if (from > FILE_END) return Fail(ERROR_INVALID_PARAMETER), -1;
  off_t position = lseek(file->fd(), distance,
                         from == FILE_BEGIN     ? SEEK_SET
                         : from == FILE_CURRENT ? SEEK_CUR
                                                : SEEK_END);
  if (position < 0) FailWithErrno();
  return position;
}

std::int64_t GetFileSize(HANDLE handle) {
  auto file = HandleTo<File>(handle);
  struct stat info {};
  if (!file) return -1;
  if (fstat(file->fd(), &info) != 0) return FailWithErrno(), -1;
  return info.st_size;
}

bool SetEndOfFile(HANDLE handle) {
  auto file = HandleTo<File>(handle);
  if (!file || !file->Allows(GENERIC_WRITE)) return false;
  off_t position = lseek(file->fd(), 0, SEEK_CUR);
  return (position >= 0 && ftruncate(file->fd(), position) == 0) || FailWithErrno();
}

bool FlushFileBuffers(HANDLE handle) {
  auto file = HandleTo<File>(handle);
  return file && file->Flush();
}

bool LockFile(HANDLE handle, std::uint64_t offset, std::uint64_t length) {
  auto file = HandleTo<File>(handle);
  return file && file->Lock(offset, length);
}

bool UnlockFile(HANDLE handle, std::uint64_t offset, std::uint64_t length) {
  auto file = HandleTo<File>(handle);
  return file && file->Unlock(offset, length);
}

bool IsRangeLocked(HANDLE handle, std::uint64_t offset, std::uint64_t length) {
  auto file = HandleTo<File>(handle);
  return file && file->IsLocked(offset, length);
}
