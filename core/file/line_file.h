// A text file that is read line by line.
//
//   LineFile file(path);
//   while (file.NextLine()) Use(file.line());
//   if (file.failed()) ...
#pragma once

#include <string>
#include <string_view>

#include "core/file/xfile.h"

namespace core {

class LineFile : public XFile {
 public:
  LineFile() = default;  // opened by the caller
  explicit LineFile(std::string_view path) {
    failed_ = !Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_FLAG_SEQUENTIAL_SCAN);
  }

  // Returns false at the end of the file, at a 0x1A byte, and after a failure. A failure has been shown to the user.
  bool NextLine() {
    if (failed_) return false;
    LineResult result = ReadLine(line_, true);
    failed_ = result == LineResult::kFailed;
    return result == LineResult::kLine;
  }

  const std::string& line() const { return line_; }
  bool failed() const { return failed_; }

 private:
  bool failed_ = false;
  std::string line_;
};

}  // namespace core
