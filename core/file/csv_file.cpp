/*
 * Reads and writes records of comma-separated fields on top of XFile's line reading and string
 * writing. ReadRow holds the file's lock for the whole record, because a quoted field can take
 * further lines from ReadLine before the record is complete. WriteRow builds the row in memory and
 * hands it over in a single WriteString call.
 */
#include "core/file/csv_file.h"

#include "core/base/text.h"

namespace core {

XFile::LineResult CsvFile::ReadRow(std::vector<std::string>& fields) {
  std::lock_guard guard(lock());
  fields.clear();
  std::string line;
  LineResult result = ReadLine(line);
  if (result != LineResult::kLine || line.empty()) return result;
  for (std::size_t at = 0; at != std::string::npos;) {
    at = std::min(line.find_first_not_of(" \t", at), line.size());
    std::string field;
    if (line[at] == '"') {
      for (++at;; ++at) {
        if (at == line.size()) {
          LineResult next = ReadLine(line);
          if (next == LineResult::kFailed) return next;
          if (next == LineResult::kEnd) break;  // the closing quote is missing
          field += "\r\n";
          // The loop's ++at wraps this to 0, the first character of the new line.
          at = std::size_t(-1);
        } else if (line[at] != '"') {
          field += line[at];
        } else if (line[++at] == '"') {
          field += '"';
        } else {
          break;
        }
      }
      at = line.find(',', at);
    } else {
      std::size_t end = line.find(',', at);
      field = line.substr(at, end - at);
      TrimTrailingBlanks(field);
      at = end;
    }
    fields.push_back(std::move(field));
    // After a comma at the end of the line, at equals line.size() and one more pass adds the empty
    // last field: "a," gives "a" and "".
    if (at != std::string::npos) ++at;
  }
  return LineResult::kLine;
}

bool CsvFile::WriteRow(const std::vector<std::string>& fields) {
  std::string row;
  for (const std::string& field : fields) {
    if (&field != &fields.front()) row += ',';
    if (field.find_first_of("\r\n\",") == std::string::npos) {
      row += field;
      continue;
    }
    row += '"';
    for (char c : field) row += c == '"' ? "\"\"" : std::string(1, c);
    row += '"';
  }
  return WriteString(row + "\r\n");
}

}  // namespace core
