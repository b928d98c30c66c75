/*
 * Keeps each phone book entry in two places under HKEY_CURRENT_USER: a binary record in the phone
 * book key, and a profile key of the same name for the properties the record is not asked for. The
 * record decides whether an entry exists. Reading fills gaps in the profile with defaults, so a
 * record alone is a complete entry. Writing stores the record first and the profile after it.
 */
#include <algorithm>

#include "platform/base/registry_key.h"
#include "platform/lines/ras.h"
#include "platform/lines/stored_entry.h"

namespace {

constexpr std::size_t kLongestEntryName = 256;

std::string ProfileOf(std::string_view name) { return std::string(kProfileKey) + "\\" + std::string(name); }

// The name is also a key's.
bool IsEntryName(std::string_view name) {
  // A backslash would make ProfileOf name a key one level deeper. An empty name and one of spaces
  // alone fail the second test. The cast to BYTE matters where char is signed: 0xFC would be
  // negative there and count as a control character.
  return name.size() <= kLongestEntryName && name.find_first_not_of(' ') != std::string_view::npos &&
         std::ranges::none_of(name, [](char c) { return BYTE(c) < ' ' || c == '\\'; });
}

}  // namespace

DWORD RasEnumEntriesA(std::vector<std::string>* names) {
  names->clear();
  // Values of other types in this key are not entries.
  for (const RegValue& value : RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey).Values())
    if (value.type == REG_BINARY) names->push_back(value.name);
  return ERROR_SUCCESS;
}

DWORD RasValidateEntryNameA(std::string_view name) {
  if (!IsEntryName(name)) return ERROR_INVALID_NAME;
  return RegistryKey(HKEY_CURRENT_USER, kPhoneBookKey).Data(name) ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS;
}

DWORD RasGetEntryPropertiesA(std::string_view name, RASENTRY* entry) {
  StoredEntry stored;
  if (const DWORD error = stored.Read(name)) return error;
  const RegistryKey profile(HKEY_CURRENT_USER, ProfileOf(name));
  const RASENTRY usual;
  // Used only when the profile has no Options: 0x18 by default, and 0x19 when the record has an
  // area code.
  const DWORD usual_options = usual.dwfOptions | (stored.area_code.empty() ? 0 : DWORD{RASEO_UseCountryAndAreaCodes});
  *entry = {.dwfOptions = profile.Number("Options").value_or(usual_options),
            .dwCountryID = profile.Number("CountryID").value_or(stored.country_code),
            .dwCountryCode = stored.country_code,
            .szAreaCode = stored.area_code,
            .szLocalPhoneNumber = stored.number,
            .ipaddrDns = profile.Text("DNS"),
            .ipaddrDnsAlt = profile.Text("DNSAlt"),
            .dwfNetProtocols = profile.Number("Protocols").value_or(usual.dwfNetProtocols),
            .dwFramingProtocol = profile.Number("Framing").value_or(usual.dwFramingProtocol),
            .szAutodialDll = profile.Text("AutodialDll"),
            .szAutodialFunc = profile.Text("AutodialFunction"),
            .szDeviceType = stored.device_type,
            .szDeviceName = stored.modem};
  return ERROR_SUCCESS;
}

DWORD RasSetEntryPropertiesA(std::string_view name, const RASENTRY& entry) {
  if (!IsEntryName(name)) return ERROR_INVALID_NAME;
  StoredEntry stored;
  // A record that is missing or cannot be read is replaced by a new one. The reset also drops
  // whatever a failed Read may have filled in.
  if (stored.Read(name) != ERROR_SUCCESS) stored = {};
  // The configuration belongs to the modem it was made for, so it goes when the modem changes.
  // Fields not assigned below, such as the server type, pass from the old record to the new.
  if (stored.modem != entry.szDeviceName) stored.configuration.clear();
  stored.country_code = entry.dwCountryCode;
  stored.area_code = entry.szAreaCode;
  stored.number = entry.szLocalPhoneNumber;
  stored.modem = entry.szDeviceName;
  stored.device_type = entry.szDeviceType;
  // If the record cannot be written, the profile stays as it was.
  if (const DWORD error = stored.Write(name)) return error;

  RegistryKey profile(HKEY_CURRENT_USER, ProfileOf(name), RegistryKey::Mode::kCreate);
  profile.SetNumber("Options", entry.dwfOptions);
  profile.SetNumber("CountryID", entry.dwCountryID);
  profile.SetText("DNS", entry.ipaddrDns);
  profile.SetText("DNSAlt", entry.ipaddrDnsAlt);
  profile.SetNumber("Protocols", entry.dwfNetProtocols);
  profile.SetNumber("Framing", entry.dwFramingProtocol);
  profile.SetText("AutodialDll", entry.szAutodialDll);
  profile.SetText("AutodialFunction", entry.szAutodialFunc);
  return profile.Flush() ? DWORD{ERROR_SUCCESS} : ERROR_CANNOT_WRITE_PHONEBOOK;
}

DWORD RasDeleteEntryA(std::string_view name) {
  // An invalid name also ends here, so an empty one or one with a backslash does not get as far as
  // RegDeleteKey.
  if (RasValidateEntryNameA(name) != ERROR_ALREADY_EXISTS) return ERROR_CANNOT_FIND_PHONEBOOK_ENTRY;
  RegistryKey book(HKEY_CURRENT_USER, kPhoneBookKey, RegistryKey::Mode::kCreate);
  RegDeleteValue(book.get(), name);
  // A profile left behind would lend its old options to a record stored later under this name.
  RegDeleteKey(HKEY_CURRENT_USER, ProfileOf(name));
  return book.Flush() ? DWORD{ERROR_SUCCESS} : ERROR_CANNOT_WRITE_PHONEBOOK;
}
