#include "core/file/saved_file.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "core/file/path_names.h"
#include "platform/base/host_text.h"

namespace core {
namespace {

// False when the line end is lacking and can't be written. A file of any length has one, so XFile isn't used.
bool EndLastLine(const std::string& path) {
  std::fstream file(ToHostPath(path), std::ios::binary | std::ios::in | std::ios::out | std::ios::ate);
  if (!file || file.tellg() <= 0) return true;
  file.seekg(-1, std::ios::end);
  if (file.get() == '\n') return true;
  file.seekp(0, std::ios::end);
  return bool(file.put('\n').flush());
}

// The older file, if another one can take its place; else it has to be written itself.
std::string FindReplaced(const std::string& path) {
  std::error_code error;
  const std::filesystem::path found = std::filesystem::canonical(ToHostPath(path), error);
  if (error || !std::filesystem::is_regular_file(found, error)) return {};
  return access(found.c_str(), W_OK) == 0 ? FromHostPath(found.string()) : std::string();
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
  if (!file_.Close()) return false;
  is_partial_ = false;
  return true;
}

}  // namespace core
