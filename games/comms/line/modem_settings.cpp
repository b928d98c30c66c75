/*
 * Reads the modem's registry values; a UseTAPI that is missing or 0 means that TAPI isn't used.
 */
#include "games/comms/line/modem_settings.h"

#include "platform/base/registry_key.h"

namespace games {

bool IsTapiChosen() { return RegistryKey(HKEY_LOCAL_MACHINE, kModemKey).Number(kUseTapiValue).value_or(0) != 0; }

std::optional<std::string> ReadModemSetting(std::string_view name) {
  return RegistryKey(HKEY_LOCAL_MACHINE, kModemKey).Data(name);
}

}  // namespace games
