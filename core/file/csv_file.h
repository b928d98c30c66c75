// Records of comma-separated fields, as other programs write and read them.
//
//   plain,"with a "" quote, a comma and
//   a line end",last
#pragma once

#include <string>
#include <vector>

#include "core/file/xfile.h"

namespace core {

class CsvFile : public XFile {
 public:
  // An empty line is a record without fields. Line ends within a field are CR LF, whatever the file has.
  [[nodiscard]] LineResult ReadRow(std::vector<std::string>& fields);
  [[nodiscard]] bool WriteRow(const std::vector<std::string>& fields);
};

}  // namespace core
