/*
 * Keeps one LineStore for the whole process, created at first use; LogTimed passes its line on in
 * one call, so other threads cannot write into the middle of it.
 */
#include "duvariv/shell/text/log.h"

#include "core/base/time_value.h"

namespace duvariv {

LineStore& GetLog() {
  static LineStore log;
  return log;
}

void LogPrint(std::string_view text) { GetLog().PutText(text); }

void LogTimed(std::string_view text) {
  std::string line = CurrentTime().FormatLong() + "  ";
  line += text;
  if (!line.ends_with('\n')) line += '\n';
  LogPrint(line);
}

}  // namespace duvariv
