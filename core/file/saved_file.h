// Saves or exports into a file of the user's choice. An older file of that name stays until the new one is complete.
//
//   CsvFile file;
//   SavedFile saved(file);
//   if (!saved.Open(path, SaveMode::kReplace)) return false;
//   for (const Row& row : rows)
//     if (!file.WriteRow(row)) return false;  // and the old file is as it was
//   return saved.Finish();
#pragma once

#include <string>

#include "core/file/xfile.h"

namespace core {

enum class SaveMode { kReplace, kAppend };

class SavedFile {
 public:
  explicit SavedFile(XFile& file) : file_(file) {}
  SavedFile(const SavedFile&) = delete;
  SavedFile& operator=(const SavedFile&) = delete;
  ~SavedFile();  // Without Finish, only what was appended remains.

  // To append, ends the last line if need be; the position is still at the file's beginning.
  [[nodiscard]] bool Open(const std::string& path, SaveMode mode);
  [[nodiscard]] bool Finish();
  bool IsReplacement() const { return !replaced_.empty(); }  // of an older file, which stays until Finish

 private:
  XFile& file_;
  std::string replaced_;     // the older file; empty if there is none, or if it is written itself
  bool is_partial_ = false;  // the file means nothing before Finish
};

}  // namespace core
