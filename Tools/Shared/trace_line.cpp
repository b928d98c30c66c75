/*
 * Builds one line of a log and appends it; if the log cannot be opened, the line is silently
 * dropped.
 */
#include "Tools/Shared/trace_line.h"

#include <cstdio>

#include "platform/base/file.h"

void AppendTraceLine(std::string_view log_file, TraceTexts texts, const std::source_location& where,
                     std::string_view behind_line) {
  std::string_view source = where.file_name();
  // Without a slash rfind gives npos, and npos + 1 is 0, so the name stays whole.
  source.remove_prefix(source.rfind('/') + 1);
  char line_number[16];
  std::snprintf(line_number, sizeof line_number, "%04u", unsigned(where.line()));
  std::string line = "File " + std::string(source) + " - Line " + line_number + std::string(behind_line);
  for (std::string_view text : texts)
    if (!text.empty()) line.append("\t").append(text);
  line += "\r\n";

  HANDLE file = CreateFile(log_file, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, OPEN_ALWAYS);
  if (file == INVALID_HANDLE_VALUE) return;
  DWORD done = 0;
  // A file is opened at its start, where writing would replace the oldest lines.
  SetFilePointer(file, 0, FILE_END);
  WriteFile(file, line.data(), DWORD(line.size()), &done);
  CloseHandle(file);
}
