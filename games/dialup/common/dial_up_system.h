// What the dial-up tools ask of the system: the adapter, the modems, and the import of entries.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace games::dialup {

// The first call of each tool.
void StartDialUpSystem();

std::string ProgramFolder();
bool HasDialUpAdapter();

unsigned CountLineDevices();
std::vector<std::string> ModemNames();  // of the line devices that can make a voice call
// The configuration of the line device with exactly that name; "" without one.
std::string ModemConfiguration(std::string_view name);
// Lets telephony set up a dialling location, as it does for the first number that it translates.
void TouchDiallingLocation(std::string_view number);

// Imports a registry file. An entry that arrives without a modem keeps the one that it had.
[[nodiscard]] bool ImportEntries(std::string_view file);

}  // namespace games::dialup
