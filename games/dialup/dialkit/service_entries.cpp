/*
 * Gives the service's entries their numbers and writes them to the phone book. ServiceEntries
 * starts from built-in numbers and lets the settings file replace them; ConfigureEntry merges one
 * such entry into the stored one.
 */
#include "games/dialup/dialkit/service_entries.h"

#include "games/dialup/common/dial_up_system.h"
#include "platform/base/private_profile.h"
#include "platform/base/shell.h"
#include "platform/lines/stored_entry.h"

namespace games::dialup {

std::vector<ServiceEntry> ServiceEntries() {
  // These numbers belong to nobody; only a simulated modem answers them.
  std::vector<ServiceEntry> entries{{"TS Inet", "171", "4960001"}, {"Tessaril", "171", "4960002"}};
  const std::string settings = GetWindowsDirectory() + "/dialkit.ini";
  for (ServiceEntry& entry : entries) {
    // The present value is also the default, so a missing file, section or key changes nothing.
    entry.area_code = GetPrivateProfileString(entry.name, "AreaCode", entry.area_code, settings);
    entry.number = GetPrivateProfileString(entry.name, "PhoneNumber", entry.number, settings);
  }
  return entries;
}

DWORD ConfigureEntry(const ServiceEntry& wanted, const std::string& modem) {
  StoredEntry entry;
  if (const DWORD error = entry.Read(wanted.name)) return error;
  if (!modem.empty()) entry.modem = modem;
  if (!wanted.area_code.empty()) entry.area_code = wanted.area_code;
  if (!wanted.number.empty()) entry.number = wanted.number;
  // Looked up after the modem is settled, so a kept modem gets its configuration renewed too, or
  // emptied if no device has that name.
  entry.configuration = ModemConfiguration(entry.modem);
  return entry.Write(wanted.name);
}

}  // namespace games::dialup
