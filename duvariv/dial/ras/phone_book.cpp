/*
 * Maps the program's view of a dialled connection to the platform's phone book record and back,
 * and words remote access errors. A new record starts in CreateEntry with its options and name
 * servers; FillEntry then overwrites number, modem, protocols and autodial handler, so it serves
 * new and existing records alike. The server type lies outside RASENTRY, in the stored entry, so
 * EntryKind and SetServerType handle it separately.
 */
#include "duvariv/dial/ras/phone_book.h"

#include <algorithm>

#include "core/file/path_names.h"
#include "duvariv/dial/ras/modem_records.h"
#include "duvariv/dial/ras/strings.h"
#include "outside/larksmm/smm_link.h"
#include "platform/base/socket.h"
#include "platform/lines/stored_entry.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {

std::string RasErrorText(DWORD error) {
  std::string text;
  return RasGetErrorStringA(error, &text) == ERROR_SUCCESS ? text : FormatRes(text::kRasErrorNumber, error);
}

void ReportRasError(HWND owner, DWORD error, const std::string& action) {
  AlertWarnId(owner, text::kDiallerProblem, FormatRes(text::kErrorAndAction, RasErrorText(error), action));
}

DWORD EntryKind(std::string_view name, bool& uses_built_in_script) {
  StoredEntry stored;
  const DWORD error = stored.Read(name);
  // Set even when the read has failed, so the flag means something only together with
  // ERROR_SUCCESS.
  uses_built_in_script = !IsNtFamily() && stored.server_type == outside::kSmmServerType;
  return error;
}

DWORD SetServerType(std::string_view name, bool uses_built_in_script) {
  if (IsNtFamily()) return ERROR_SUCCESS;
  StoredEntry stored;
  if (const DWORD error = stored.Read(name)) return error;
  // An entry of a third server type is left alone, and that counts as success.
  if (stored.server_type != outside::kSmmServerType && stored.server_type != kPppServerType) return ERROR_SUCCESS;
  stored.server_type = uses_built_in_script ? outside::kSmmServerType : kPppServerType;
  return stored.Write(name);
}

RASENTRY CreateEntry(const Configuration& configuration, const std::string& provider) {
  const auto name_server = [&](std::string_view key) {
    const std::string address = configuration.settings().GetString("ONLINE", provider, key);
    return ParseDotted(address) ? address : "";
  };
  return {.dwfOptions = RASEO_UseCountryAndAreaCodes | RASEO_SpecificNameServers | RASEO_IpHeaderCompression |
                        RASEO_RemoteDefaultGateway,
          .ipaddrDns = name_server("DNS1"),
          .ipaddrDnsAlt = name_server("DNS2")};
}

void FillEntry(RASENTRY& record, DWORD country, const DialUpEntry& entry) {
  constexpr std::size_t kLongestAreaCode = 10;
  SetAutodialHandler(record);
  const std::size_t blank = entry.number.find(' ');
  // Only the first blank splits: "0845 496 0000" gives area code "0845" and local number "496
  // 0000". Without a blank, find answers npos, which exceeds the limit, so the number stays whole.
  const bool has_area_code = record.dwfOptions & RASEO_UseCountryAndAreaCodes && country != kAnyCountry &&
                             blank <= kLongestAreaCode && std::ranges::all_of(entry.number.substr(0, blank), IsDigit);
  record.szAreaCode = has_area_code ? entry.number.substr(0, blank) : "";
  record.szLocalPhoneNumber = has_area_code ? entry.number.substr(blank + 1) : entry.number;
  record.dwCountryID = record.dwCountryCode = country;
  record.dwfNetProtocols = RASNP_Ip;
  record.dwFramingProtocol = RASFP_Ppp;
  record.szDeviceType = RASDT_Modem;
  record.szDeviceName = entry.modem;
}

void SetAutodialHandler(RASENTRY& record) {
  record.szAutodialDll = SplitPath(GetModuleFileName()).folder + "LARKAUTO.DLL";
  record.szAutodialFunc = "AutoDialHandler";
}

std::string EntryDescription(const RASENTRY& record) {
  const std::string area_code = record.dwfOptions & RASEO_UseCountryAndAreaCodes ? record.szAreaCode : "";
  // Trim removes the blank that is left in front when there is no area code. Otherwise the result,
  // such as "0845 4960000", can be split again by FillEntry.
  return std::string(Trim(area_code + " " + record.szLocalPhoneNumber));
}

}  // namespace duvariv
