/*
 * Carries out file operations at given positions through the platform's calls and turns their
 * outcome into an error number. The methods hand a success flag to Result, which reads
 * GetLastError and so must run before another system call can replace the error. They keep no
 * state, so SystemDisk can give the same instance to its callers.
 */
#include "core/file/disk.h"

#include "core/file/engine_errors.h"
#include "platform/base/file.h"

namespace core {
namespace {

DWORD Result(bool done) {
  if (done) return 0;
  DWORD error = GetLastError();
  // A failure without an error number must not come out as 0, which means success.
  return error ? error : DWORD{ERROR_INVALID_HANDLE};
}

}  // namespace

DWORD Disk::Open(const std::string& path, bool create, HANDLE* file) {
  *file = CreateFile(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                     create ? OPEN_ALWAYS : OPEN_EXISTING);
  return Result(*file != INVALID_HANDLE_VALUE);
}

DWORD Disk::Close(HANDLE file) { return Result(CloseHandle(file)); }

DWORD Disk::Delete(const std::string& path) { return Result(DeleteFile(path)); }

DWORD Disk::Read(HANDLE file, std::uint64_t position, void* buffer, DWORD count, DWORD* done) {
  *done = 0;
  return Result(ReadFileAt(file, static_cast<std::int64_t>(position), buffer, count, done));
}

DWORD Disk::Write(HANDLE file, std::uint64_t position, const void* buffer, DWORD count) {
  DWORD done = 0;
  if (!WriteFileAt(file, static_cast<std::int64_t>(position), buffer, count, &done)) return Result(false);
  // A write may succeed with fewer bytes than asked; callers see that as a failure too.
  return done == count ? DWORD{0} : DWORD{kShortWrite};
}

DWORD Disk::GetLength(HANDLE file, std::uint64_t* length) {
  std::int64_t size = GetFileSize(file);
  *length = static_cast<std::uint64_t>(size);
  return Result(size >= 0);
}

DWORD Disk::SetLength(HANDLE file, std::uint64_t length) {
  // SetEndOfFile cuts or extends at the file pointer, so the pointer has to be moved first.
  return Result(SetFilePointer(file, static_cast<std::int64_t>(length), FILE_BEGIN) >= 0 && SetEndOfFile(file));
}

DWORD Disk::Sync(HANDLE file) { return Result(FlushFileBuffers(file)); }

Disk& SystemDisk() {
  static Disk disk;
  return disk;
}

}  // namespace core
