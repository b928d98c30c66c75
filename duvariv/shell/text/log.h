// The log that the main window shows. Any thread may write.
#pragma once

#include <string>
#include <string_view>

#include "core/base/format.h"
#include "duvariv/shell/text/line_store.h"

namespace duvariv {

LineStore& GetLog();

void LogPrint(std::string_view text);
// Puts the date and time in front, and adds a line end if the text has none.
void LogTimed(std::string_view text);

// These take the number of a text, and its inserts.
template <class... T>
void LogPrintId(unsigned number, const T&... inserts) {
  LogPrint(FormatRes(number, inserts...));
}
template <class... T>
void LogTimedId(unsigned number, const T&... inserts) {
  LogTimed(FormatRes(number, inserts...));
}

}  // namespace duvariv
