#include "games/comms/line/modem_settings.h"

#include "platform/base/registry.h"

namespace games {

bool IsTapiChosen() {
  return ReadModemSetting(kUseTapiValue).value_or("").find_first_not_of('\0') != std::string::npos;
}

std::optional<std::string> ReadModemSetting(std::string_view name) {
  HKEY key = nullptr;
  if (RegOpenKeyEx(HKEY_LOCAL_MACHINE, kModemKey, KEY_READ, &key) != ERROR_SUCCESS) return std::nullopt;
  RegValue value;
  const DWORD result = RegQueryValueEx(key, name, &value);
  RegCloseKey(key);
  if (result != ERROR_SUCCESS) return std::nullopt;
  return value.data;
}

}  // namespace games
