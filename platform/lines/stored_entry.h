// A phone book entry as the registry holds it: a REG_BINARY value with the entry's name under kPhoneBookKey.
//
// Every byte is XORed with one key byte. The plain byte 7 is always 0, so the stored one is the key.
//
//    0  u32 kept as it is          16  u32 kept as it is
//    4  u32 country code           20  u32 offset of the reserved block
//    8  u32 offset of area code    24  u32 offset of the server type
//   12  u32 offset of the number   28  u32 offset of the reserved block, plus 12
//   32  area code, number and server type, each ended by a 0; 20 reserved bytes; the modem's name in 129 bytes; the
//       device type in 19 bytes; the modem's configuration as TAPI gives it
//
// What else a RASENTRY holds stands in the key of the entry's name below kProfileKey, and may be missing.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/base/types.h"

// Both under HKEY_CURRENT_USER.
constexpr std::string_view kPhoneBookKey = "RemoteAccess\\Addresses";
constexpr std::string_view kProfileKey = "RemoteAccess\\Profile";
constexpr std::string_view kPppServerType = "PPP";

struct StoredEntry {
  static constexpr std::size_t kLongest = 1000, kReservedSize = 20;

  BYTE key = 0x5A;
  DWORD first_word = 0, fifth_word = 0;
  DWORD country_code = 0;
  std::string area_code, number;
  std::string server_type{kPppServerType};  // any other one names a dial module
  std::string reserved = std::string(kReservedSize, '\0');
  std::string modem, device_type;
  std::string configuration;

  // Nothing for a record whose offsets or lengths are wrong.
  static std::optional<StoredEntry> Decode(std::string_view stored);
  // Nothing when a field or the whole is too long.
  std::optional<std::string> Encode() const;
  // The record with another modem's name and every other byte as it was. Nothing where Decode or Encode would refuse.
  static std::optional<std::string> WithModem(std::string_view stored, const std::string& modem);
  std::string Unmask(std::string_view stored) const;  // the plain bytes of the record that this was decoded from

  // From and to the phone book; they answer ERROR_SUCCESS or an error of ras.h.
  [[nodiscard]] DWORD Read(std::string_view name);
  [[nodiscard]] DWORD Write(std::string_view name) const;
};
