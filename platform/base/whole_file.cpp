/*
 * Reads a file in one piece, and replaces one by writing a new file beside it and moving that into
 * place.
 */
#include "platform/base/whole_file.h"

#include "platform/base/file.h"
#include "platform/base/file_claim.h"

std::optional<std::string> ReadFileIfThere(const std::string& path) {
  const HANDLE file = CreateFile(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE)
    return GetLastError() == ERROR_FILE_NOT_FOUND ? std::optional<std::string>("") : std::nullopt;
  const std::int64_t size = GetFileSize(file);
  std::string bytes(std::size_t(std::max<std::int64_t>(size, 0)), '\0');
  DWORD done = 0;
  // A short read counts as a failure, and so does a size that is negative or too big for a DWORD,
  // since done can't equal it.
  const bool read = ReadFile(file, bytes.data(), DWORD(bytes.size()), &done) && done == size;
  CloseHandle(file);
  return read ? std::optional(std::move(bytes)) : std::nullopt;
}

bool ReplacePrivateFile(const std::string& path, std::string_view bytes) {
  const std::string fresh = path + ".new";
  const HANDLE file = CreateFile(fresh, GENERIC_WRITE, 0, CREATE_ALWAYS);
  if (file == INVALID_HANDLE_VALUE) return false;
  DWORD done = 0;
  // Access is narrowed before the first byte is written, and the data is flushed before the move,
  // so that the real name doesn't come to stand for half-written data.
  const bool written = MakePrivate(file) && WriteFile(file, bytes.data(), DWORD(bytes.size()), &done) &&
                       done == bytes.size() && FlushFileBuffers(file);
  // The file is closed first, also when writing failed; only a complete one may take the old one's
  // place.
  if (CloseHandle(file) && written && ReplaceFile(fresh, path)) return true;
  DeleteFile(fresh);
  return false;
}
