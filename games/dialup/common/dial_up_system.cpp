/*
 * Wraps the registry, telephony and phone book queries behind plain functions. Those that look at
 * line devices open a Telephony session for the length of the call and filter what Lines returns.
 * ImportEntries compares the phone book before and after an import, to put back modems that the
 * import removed.
 */
#include "games/dialup/common/dial_up_system.h"

#include <algorithm>

#include "platform/base/file.h"
#include "platform/base/registry_key.h"
#include "platform/lines/modem_list.h"
#include "platform/lines/stored_entry.h"
#include "platform/lines/tapi/tapi.h"

namespace games::dialup {
namespace {

constexpr std::string_view kAdaptersKey = "Enum\\Root\\Net", kDialUpAdapterId = "*PNP8387";
constexpr DWORD kLowestApi = 0x00010000, kHighestApi = 0x00020000;

// Owns one telephony session, from lineInitialize to lineShutdown. It can't be copied, as a second
// shutdown of the same handle would follow.
class Telephony {
 public:
  struct Line {
    DWORD device;
    LINEDEVCAPS capabilities;
  };

  Telephony() { lineInitialize(&application_, nullptr, "TAPI Test", &devices_); }
  Telephony(const Telephony&) = delete;
  ~Telephony() { lineShutdown(application_); }

  DWORD devices() const { return devices_; }
  // Without those that don't answer.
  std::vector<Line> Lines() const {
    std::vector<Line> lines;
    // Each device negotiates its own version, which lineGetDevCaps then needs. A device that fails
    // either call is left out, so the list can be shorter than devices().
    for (DWORD device = 0, version = 0; device < devices_; ++device)
      if (LINEDEVCAPS capabilities;
          lineNegotiateAPIVersion(application_, device, kLowestApi, kHighestApi, &version) == 0 &&
          lineGetDevCaps(application_, device, &capabilities) == 0)
        lines.push_back({device, capabilities});
    return lines;
  }

 private:
  HLINEAPP application_ = nullptr;
  DWORD devices_ = 0;
};

}  // namespace

void StartDialUpSystem() { InstallDialUpAdapter(); }

std::string ProgramFolder() {
  const std::string program = GetModuleFileName();
  // "/opt/games/dialkit" gives "/opt/games", without a slash at the end.
  return program.substr(0, program.rfind('/'));
}

bool HasDialUpAdapter() {
  const RegistryKey adapters(HKEY_LOCAL_MACHINE, kAdaptersKey);
  return std::ranges::any_of(adapters.Keys(), [&](const std::string& name) {
    // The value may list several identifiers, so the adapter's is looked for anywhere in it.
    return RegistryKey(adapters.get(), name).Text("CompatibleIDs").find(kDialUpAdapterId) != std::string::npos;
  });
}

unsigned CountLineDevices() { return Telephony().devices(); }

std::vector<std::string> ModemNames() {
  std::vector<std::string> names;
  // Lines returns copies, so the loop doesn't need the session that they came from.
  for (const Telephony::Line& line : Telephony().Lines())
    if (line.capabilities.dwMediaModes & LINEMEDIAMODE_INTERACTIVEVOICE) names.push_back(line.capabilities.line_name);
  return names;
}

std::string ModemConfiguration(std::string_view name) {
  const Telephony telephony;
  for (const Telephony::Line& line : telephony.Lines())
    if (std::string configuration;
        line.capabilities.line_name == name && lineGetDevConfig(line.device, &configuration, kDataModemClass) == 0)
      return configuration;
  return {};
}

void TouchDiallingLocation(std::string_view number) {
  std::string dialable;
  lineTranslateAddress(number, &dialable);
}

bool ImportEntries(std::string_view file) {
  // Taken before the import, which may overwrite these values.
  const std::vector<RegValue> before = RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey).Values();
  if (ImportRegistry(file) != ERROR_SUCCESS) return false;
  return std::ranges::all_of(before, [](const RegValue& value) {
    const std::optional<StoredEntry> old = StoredEntry::Decode(value.data);
    StoredEntry entry;
    // True here means that nothing needs restoring: the old value was unreadable or had no modem,
    // the entry can't be read now, or the file brought a modem of its own. Otherwise an entry that
    // had "Quick" gets it back, together with its configuration.
    if (!old || old->modem.empty() || entry.Read(value.name) != ERROR_SUCCESS || !entry.modem.empty()) return true;
    entry.modem = old->modem;
    entry.configuration = old->configuration;
    return entry.Write(value.name) == ERROR_SUCCESS;
  });
}

}  // namespace games::dialup
