// The phone book entry that stands behind each dialled connection, under the connection's name.
#pragma once

#include <string>

#include "duvariv/dial/connections/dialler.h"
#include "platform/lines/ras.h"

namespace duvariv {

// A script that says COUNTRY 0 has its numbers dialled as they stand, wherever the user is.
constexpr DWORD kAnyCountry = 0;

std::string RasErrorText(DWORD error);
// `action` says what was being done.
void ReportRasError(HWND owner, DWORD error, const std::string& action);

// These answer ERROR_SUCCESS or the error of remote access.
[[nodiscard]] DWORD EntryKind(std::string_view name, bool& uses_built_in_script);
[[nodiscard]] DWORD SetServerType(std::string_view name, bool uses_built_in_script);

RASENTRY CreateEntry(const Configuration& configuration, const std::string& provider);
void FillEntry(RASENTRY& record, DWORD country, const DialUpEntry& entry);
void SetAutodialHandler(RASENTRY& record);
std::string EntryDescription(const RASENTRY& record);

}  // namespace duvariv
