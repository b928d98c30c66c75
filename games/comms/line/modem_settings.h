// What the client's set-up keeps in the registry about the modem.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace games {

// Under HKEY_LOCAL_MACHINE.
inline constexpr std::string_view kModemKey = "SOFTWARE\\Corvane Networks PLC\\Tessaril\\Modem";
inline constexpr std::string_view kUseTapiValue = "UseTAPI";
inline constexpr std::string_view kLineDeviceValue = "LineDevice";  // the name of a TAPI line
inline constexpr std::string_view kDialPrefixValue = "DialPrefix";

bool IsTapiChosen();
// The bytes of one of these values, if it is there.
std::optional<std::string> ReadModemSetting(std::string_view name);

}  // namespace games
