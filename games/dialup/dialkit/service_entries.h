// The games service's two entries in the phone book.
#pragma once

#include <string>
#include <vector>

#include "platform/base/types.h"

namespace games::dialup {

struct ServiceEntry {
  std::string name, area_code, number;
};

// "dialkit.ini" in the Windows folder may give other numbers: AreaCode and PhoneNumber in a section of the entry's
// name.
std::vector<ServiceEntry> ServiceEntries();

// Writes modem, area code and number, as far as they aren't empty, and the modem's present configuration. Returns an
// error of StoredEntry; the entry is then unchanged.
[[nodiscard]] DWORD ConfigureEntry(const ServiceEntry& wanted, const std::string& modem);

}  // namespace games::dialup
