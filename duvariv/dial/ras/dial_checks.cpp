#include "duvariv/dial/ras/dial_checks.h"

#include <algorithm>

#include "duvariv/dial/ras/modem_records.h"
#include "duvariv/dial/ras/phone_book.h"
#include "duvariv/dial/ras/strings.h"
#include "outside/larksmm/smm_link.h"
#include "platform/base/module.h"
#include "platform/base/registry_key.h"
#include "platform/base/resources.h"
#include "platform/lines/dial_module.h"
#include "platform/lines/location.h"
#include "uikit/dialogs/alerts.h"

namespace duvariv {
namespace {

constexpr DWORD kUnitedKingdom = 44;

// An entry is odd when the bit of the field isn't as usual.
struct OptionCheck {
  unsigned question;
  DWORD RASENTRY::*field;
  DWORD bit;
  bool is_usually_set = false;
  bool concerns_built_in_script = false;
};
constexpr OptionCheck kOptionChecks[] = {
    {text::kNoHeaderCompression, &RASENTRY::dwfOptions, RASEO_IpHeaderCompression, true},
    {text::kNoRemoteGateway, &RASENTRY::dwfOptions, RASEO_RemoteDefaultGateway, true},
    {text::kNoLcpExtensions, &RASENTRY::dwfOptions, RASEO_DisableLcpExtensions},
    {text::kCcpEnabled, &RASENTRY::dwfOptions, RASEO_SwCompression},
    {text::kNetworkLogon, &RASENTRY::dwfOptions, RASEO_NetworkLogon},
    {text::kNetBeuiEnabled, &RASENTRY::dwfNetProtocols, RASNP_NetBEUI},
    {text::kIpxEnabled, &RASENTRY::dwfNetProtocols, RASNP_Ipx},
    {text::kRasFraming, &RASENTRY::dwFramingProtocol, RASFP_Ras},
    {text::kTerminalBeforeDial, &RASENTRY::dwfOptions, RASEO_TerminalBeforeDial, false, true},
    {text::kTerminalAfterDial, &RASENTRY::dwfOptions, RASEO_TerminalAfterDial, false, true},
};

// False when the user cancels.
bool CheckOptions(HWND owner, ConnectionEntry& connection, bool uses_built_in_script, RASENTRY& record) {
  for (const OptionCheck& check : kOptionChecks) {
    DWORD& bits = record.*check.field;
    if (((bits & check.bit) != 0) == check.is_usually_set) continue;
    if (check.concerns_built_in_script && !uses_built_in_script) continue;
    const Oddity oddity = AskAboutOddity(owner, connection, check.question);
    if (oddity == Oddity::kCancelled) return false;
    if (oddity == Oddity::kToFix) bits = check.question == text::kRasFraming ? DWORD{RASFP_Ppp} : bits ^ check.bit;
  }
  return true;
}

std::string_view WithoutZero(std::string_view area_code) { return area_code.substr(area_code.starts_with('0')); }

// A British area code that begins with neither digit is from before the renumbering.
bool IsOutdated(std::string_view area_code) { return !area_code.starts_with('1') && !area_code.starts_with('2'); }

bool CheckLocation(HWND owner, DWORD country, const RASENTRY& record) {
  constexpr std::size_t kShortestBritishNumber = 10;
  const auto continues = [&](const std::string& question) {
    return AlertAskId(owner, text::kPreparingToDial, question) == IDYES;
  };
  const bool is_british = country == kUnitedKingdom;
  if (is_british && record.szAreaCode.size() + record.szLocalPhoneNumber.size() < kShortestBritishNumber &&
      !continues(FormatRes(text::kNumberTooShort, record.szAreaCode, record.szLocalPhoneNumber)))
    return false;

  const std::optional<DiallingLocation> here = GetDiallingLocation();
  if (!here) return continues(LoadString(text::kSpecifyAreaCode));
  if (here->country != country && !continues(LoadString(text::kOtherCountry))) return false;
  const std::string_view own_area = WithoutZero(here->area_code);
  const bool is_doubtful =
      own_area.empty() || (is_british && own_area == WithoutZero(record.szAreaCode) && IsOutdated(own_area));
  return !is_doubtful || continues(LoadString(text::kSpecifyAreaCode));
}

}  // namespace

Oddity AskAboutOddity(HWND owner, ConnectionEntry& connection, unsigned question) {
  const std::uint32_t bit = 1u << question % 32;
  if (connection.checks & bit) return Oddity::kAccepted;
  const int answer = AlertChoiceId(owner, MB_ICONQUESTION, true, text::kPreparingToDial,
                                   FormatRes(text::kAboutToUse, connection.name, LoadString(question)), text::kFixThis,
                                   text::kInFactOk);
  if (answer == kAlertFirst) return Oddity::kToFix;
  if (answer != kAlertSecond) return Oddity::kCancelled;
  connection.checks |= bit;
  return Oddity::kAccepted;
}

std::optional<PreparedEntry> PrepareEntry(HWND owner, Configuration& configuration, ConnectionEntry& connection) {
  const auto fails = [&](DWORD error, unsigned action) {
    if (error != ERROR_SUCCESS) ReportRasError(owner, error, FormatRes(action, connection.name));
    return error != ERROR_SUCCESS;
  };
  bool uses_built_in_script = false;
  RASENTRY stored;
  if (fails(EntryKind(connection.name, uses_built_in_script), text::kValidatingEntry) ||
      fails(RasGetEntryPropertiesA(connection.name, &stored), text::kPreparingEntry))
    return std::nullopt;
  if (stored.dwfOptions & RASEO_UseCountryAndAreaCodes && connection.country != kAnyCountry &&
      !CheckLocation(owner, connection.country, stored))
    return std::nullopt;

  RASENTRY record = stored;
  ConnectionEntry answered = connection;
  SetAutodialHandler(record);
  if (!CheckOptions(owner, answered, uses_built_in_script, record)) return std::nullopt;
  if (record != stored) {
    if (uses_built_in_script) record.dwFramingProtocol = RASFP_Ppp;
    if (fails(RasSetEntryPropertiesA(connection.name, record), text::kPreparingEntry)) return std::nullopt;
  }
  // If the answers can't be saved, the questions only come again.
  if (std::exchange(connection.checks, answered.checks) != answered.checks)
    static_cast<void>(connection.Save(configuration));
  return PreparedEntry{uses_built_in_script, EntryDescription(record)};
}

bool SmmInstalled(HWND owner) {
  const std::vector<RegValue> drivers = RegistryKey(HKEY_LOCAL_MACHINE, outside::kSmmDriversKey).Values();
  if (!std::ranges::count(drivers, outside::kSmmServerType, &RegValue::data)) {
    AlertWarnId(owner, text::kPreparingToDial, AlertRequest(text::kSmmAbsent));
    return false;
  }
  const RegistryKey modules(HKEY_LOCAL_MACHINE, kDialModulesKey);
  const HANDLE module = LoadLibrary(RegistryKey(modules.get(), outside::kSmmServerType).Text("Path"));
  if (module && FreeLibrary(module)) return true;
  ReportRasError(owner, ERROR_DIAL_MODULE_FAILED, LoadString(text::kCheckingSmm));
  return false;
}

bool AdapterBoundToTcpIp(HWND owner) {
  if (IsNtFamily()) return true;
  const RegistryKey adapters(HKEY_LOCAL_MACHINE, "Enum\\Root\\Net");
  for (const std::string& name : adapters.Keys()) {
    const RegistryKey adapter(adapters.get(), name);
    if (adapter.Text("DeviceDesc") != "Dial-Up Adapter") continue;
    for (const RegValue& binding : RegistryKey(adapter.get(), "Bindings").Values())
      if (binding.name.starts_with("MSTCP\\")) return true;
  }
  return AlertChoiceId(owner, MB_ICONEXCLAMATION, false, text::kPreparingToDial, AlertRequest(text::kAdapterNotBound),
                       text::kContinueAnyway, text::kAbandonDialling) == kAlertFirst;
}

}  // namespace duvariv
