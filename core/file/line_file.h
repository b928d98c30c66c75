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

  // False at the end, which a 0x1A byte marks too, and after a failure, which the user has been told of.
  bool NextLine() {
    if (failed_) return false;
    LineResult result = ReadLine(line_, true);
    failed_ = result == LineResult::kFailed;
    if (result == LineResult::kLine) ++line_count_;
    return result == LineResult::kLine;
  }

  const std::string& line() const { return line_; }
  unsigned line_count() const { return line_count_; }
  bool failed() const { return failed_; }

 private:
  bool failed_ = false;
  std::string line_;
  unsigned line_count_ = 0;
};

}  // namespace core
