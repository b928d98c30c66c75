// The installed modems, as the system's tree of devices lists them.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "duvariv/script/script_line.h"

namespace duvariv {

bool IsNtFamily();

struct ModemRecord {
  std::string name, port;
  std::string driver_key;  // its path under HKEY_LOCAL_MACHINE
};

std::vector<ModemRecord> ListModemRecords();
std::optional<ModemRecord> FindModemRecord(std::string_view name);

// Gives the modem's driver the init string and the settings that the universal modem's file has gathered.
void WriteModemSetup(const ModemRecord& modem, const ModemSetup& setup);

}  // namespace duvariv
