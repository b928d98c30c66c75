/*
 * Keeps the place that the user dials from in the registry, and works out the digits to dial from
 * there. CurrentID names the subkey, such as Location1, that is read and written. NumberToDial
 * reads the location anew at each call and adds only the prefixes that the destination needs.
 */
#include "platform/lines/location.h"

#include "platform/base/registry_key.h"
#include "platform/lines/ras.h"

namespace {

constexpr std::string_view kLocations = "SOFTWARE\\MICROSOFT\\Windows\\CurrentVersion\\Telephony\\Locations";
constexpr DWORD kNorthAmerica = 1;

std::string KeyOfLocation(DWORD id) { return "Location" + std::to_string(id); }

// Removes one leading zero at most, so that "0113" and "113" count as the same area.
std::string WithoutTrunkPrefix(std::string_view area_code) {
  return std::string(area_code.substr(area_code.starts_with('0') ? 1 : 0));
}

}  // namespace

std::optional<DiallingLocation> GetDiallingLocation() {
  const RegistryKey all(HKEY_LOCAL_MACHINE, kLocations);
  const std::optional<DWORD> id = all.Number("CurrentID");
  if (!id) return std::nullopt;
  const RegistryKey key(all.get(), KeyOfLocation(*id));
  if (!key) return std::nullopt;
  return DiallingLocation{key.Number("Country").value_or(0), key.Text("AreaCode"), key.Text("OutsideAccess")};
}

bool SetDiallingLocation(const DiallingLocation& location) {
  RegistryKey all(HKEY_LOCAL_MACHINE, kLocations, RegistryKey::Mode::kCreate);
  // Overwrites the current location if there is one; the first gets the number 1.
  const DWORD id = all.Number("CurrentID").value_or(1);
  all.SetNumber("CurrentID", id);
  RegistryKey key(all.get(), KeyOfLocation(id), RegistryKey::Mode::kCreate);
  key.SetNumber("ID", id);
  key.SetNumber("Country", location.country);
  key.SetText("AreaCode", location.area_code);
  key.SetText("OutsideAccess", location.outside_access);
  return key.Flush();
}

std::string NumberToDial(DWORD country, std::string_view area_code, std::string_view number) {
  const std::optional<DiallingLocation> here = GetDiallingLocation();
  if (!here) return std::string(area_code) + std::string(number);
  const std::string area = WithoutTrunkPrefix(area_code);
  const bool american = here->country == kNorthAmerica;
  std::string dialled = here->outside_access;
  // Country 0 counts as the user's own. From country 44 with outside line "9", a call to country
  // 1, area 212, number 5550100 becomes "9", "00", "1", "2125550100".
  if (country != 0 && country != here->country) {
    // Without an area code of its own the number begins with one.
    dialled += (american ? "011" : "00") + std::to_string(country);
    return dialled + WithoutTrunkPrefix(std::string(area_code) + std::string(number));
  }
  // From area 0113, the number 4960000 in area 0845 becomes 08454960000; from within 0845 it stays
  // 4960000.
  if (!area.empty() && area != WithoutTrunkPrefix(here->area_code)) dialled += (american ? "1" : "0") + area;
  return dialled + std::string(number);
}

std::string NumberToDial(const RASENTRY& entry) {
  // Without this flag the number is dialled exactly as stored, even without the prefix for an
  // outside line.
  return entry.dwfOptions & RASEO_UseCountryAndAreaCodes
             ? NumberToDial(entry.dwCountryCode, entry.szAreaCode, entry.szLocalPhoneNumber)
             : entry.szLocalPhoneNumber;
}
