#include "core/file/saved_file.h"

#include <unistd.h>

#include <filesystem>

#include "core/file/path_names.h"
#include "platform/base/file_trust.h"
#include "platform/base/host_text.h"

namespace core {
namespace {

// False when the line end is lacking and can't be written. A file of any length has one, so XFile isn't used.
bool EndLastLine(const std::string& path) {
  const HANDLE file = CreateFile(path, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_EXISTING);
  if (file == INVALID_HANDLE_VALUE) return true;
  char last = '\n';
  const std::int64_t size = GetFileSize(file);
  const bool is_ready = size <= 0 || !ReadFileAt(file, size - 1, &last, 1, nullptr) || last == '\n' ||
                        WriteFileAt(file, size, "\n", 1, nullptr);
  return CloseHandle(file) && is_ready;
}

// The older file, if another one can take its place; else it has to be written itself.
std::string FindReplaced(const std::string& path) {
  const std::string found = GetFinalPathName(path), host_path = ToHostPath(found);
  std::error_code error;
  if (!std::filesystem::is_regular_file(host_path, error)) return {};
  return access(host_path.c_str(), W_OK) == 0 ? found : std::string();
}

}  // namespace

SavedFile::~SavedFile() {
  if (!is_partial_) return;
  file_.Abort();
  DeleteFile(file_.GetFilePath());
}

bool SavedFile::Open(const std::string& path, SaveMode mode) {
  if (mode == SaveMode::kAppend) {
    const bool is_ready = EndLastLine(path);
    return file_.Open(path, GENERIC_WRITE, 0, OPEN_ALWAYS) && (is_ready || file_.ReportSystemError(ERROR_DISK_FULL));
  }
  replaced_ = FindReplaced(path);
  // Somebody may be allowed to change the file, but not to add one to its folder.
  const std::string beside = replaced_.empty() ? "" : GetTempFileName(SplitPath(replaced_).folder, "UU");
  if (beside.empty()) replaced_.clear();
  const bool is_new = GetFileAttributes(path) == INVALID_FILE_ATTRIBUTES;
  if (!file_.Open(beside.empty() ? path : beside, GENERIC_WRITE, 0, CREATE_ALWAYS)) return false;
  is_partial_ = is_new || !beside.empty();
  return true;
}

bool SavedFile::Finish() {
  if (!replaced_.empty()) {
    if (!file_.PutInPlaceOf(replaced_)) return false;
    is_partial_ = false;
  }
  // Whoever has saved something may delete where it came from, and that lasts at once.
  if (!file_.FlushEngine() || !file_.Commit() || !file_.Close()) return false;
  is_partial_ = false;
  return true;
}

}  // namespace core
