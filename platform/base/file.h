// Files with share modes and byte-range locks, and the folders they lie in. Paths are the host's own, with "/".
//
// The programs write Windows-1252 and the host UTF-8. Paths are taken in both, also mixed; what comes back is
// Windows-1252 wherever that leads to the same file again.
//
// Every call returns true (or a handle) for success; GetLastError tells why it failed.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

enum : DWORD {
  GENERIC_READ = 0x80000000,
  GENERIC_WRITE = 0x40000000,

  FILE_SHARE_READ = 1,
  FILE_SHARE_WRITE = 2,

  CREATE_NEW = 1,
  CREATE_ALWAYS = 2,
  OPEN_EXISTING = 3,
  OPEN_ALWAYS = 4,
  TRUNCATE_EXISTING = 5,

  FILE_ATTRIBUTE_READONLY = 0x01,
  FILE_ATTRIBUTE_DIRECTORY = 0x10,
  FILE_ATTRIBUTE_NORMAL = 0x80,
  FILE_ATTRIBUTE_REPARSE_POINT = 0x400,  // a symbolic link; FindFiles adds it to the target's attributes
  FILE_FLAG_SEQUENTIAL_SCAN = 0x08000000,
  FILE_FLAG_DELETE_ON_CLOSE = 0x04000000,

  FILE_BEGIN = 0,
  FILE_CURRENT = 1,
  FILE_END = 2,

  INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF,
};

// INVALID_HANDLE_VALUE on failure. An existing file is truncated only after its share mode allowed the opening.
HANDLE CreateFile(std::string_view path, DWORD access, DWORD share, DWORD disposition,
                  DWORD flags = FILE_ATTRIBUTE_NORMAL);
bool CloseHandle(HANDLE handle);

// At the file pointer. A read at the end of the file succeeds with 0 bytes.
bool ReadFile(HANDLE file, void* buffer, DWORD count, DWORD* done);
bool WriteFile(HANDLE file, const void* buffer, DWORD count, DWORD* done);
// The new position, or -1.
std::int64_t SetFilePointer(HANDLE file, std::int64_t distance, DWORD from);
// At a position of its own; the file pointer stays. For threads that share a handle.
bool ReadFileAt(HANDLE file, std::int64_t position, void* buffer, DWORD count, DWORD* done);
bool WriteFileAt(HANDLE file, std::int64_t position, const void* buffer, DWORD count, DWORD* done);
std::int64_t GetFileSize(HANDLE file);  // -1 on failure
bool SetEndOfFile(HANDLE file);         // at the file pointer
bool FlushFileBuffers(HANDLE file);     // on disk when it returns

// The lock is exclusive for handles that can write. It never waits: a range that any handle holds, including this one,
// fails with ERROR_LOCK_VIOLATION.
bool LockFile(HANDLE file, std::uint64_t offset, std::uint64_t length);
bool UnlockFile(HANDLE file, std::uint64_t offset, std::uint64_t length);
// Whether another handle holds a lock in the range; takes none itself.
bool IsRangeLocked(HANDLE file, std::uint64_t offset, std::uint64_t length);

DWORD GetFileAttributes(std::string_view path);
bool DeleteFile(std::string_view path);
bool MoveFile(std::string_view from, std::string_view to);  // never replaces a target (error 183)
// Replaces a file atomically.
bool ReplaceFile(std::string_view from, std::string_view to);
// The same for a caller that has both files open exclusively and has flushed the new one.
bool RenameOver(std::string_view from, std::string_view to);
bool CopyFile(std::string_view from, std::string_view to, bool fail_if_exists);
bool CreateDirectory(std::string_view path);
bool RemoveDirectory(std::string_view path);

std::string GetFullPathName(std::string_view path);
std::string GetCurrentDirectory();
bool SetCurrentDirectory(std::string_view path);
std::string GetTempPath();  // with a "/" at its end
// Creates the file, empty; "" on failure. The name begins with up to three letters of the prefix.
std::string GetTempFileName(std::string_view folder, std::string_view prefix);
std::string GetModuleFileName();  // the running program
std::string GetConfigFolder();    // where the programs keep their settings for this user; made when it is missing

struct FoundFile {
  std::string name;
  DWORD attributes = 0;
  std::uint64_t size = 0;
  std::int64_t modified = 0;
};
// What a pattern such as "folder/*.txt" finds, sorted by name, without "." and "..". Letters match in either case, and
// "*.*" means all. A folder is found by its name without a "/" behind it.
std::vector<FoundFile> FindFiles(std::string_view pattern);
