/*
 * Keeps the list of modems in the registry and turns it into ModemInfo values. AddModem picks an
 * index, and from it come the key name, the COM number and the hardware keys' names, so the places
 * written for one modem agree. InstalledModems reads the class key anew at each call and FindModem
 * searches that result, so nothing is cached between calls. Commands are stored with a written-out
 * line end, which ReadModem strips.
 */
#include "platform/lines/modem_list.h"

#include <algorithm>
#include <cstring>

#include "platform/base/registry_key.h"
#include "platform/lines/serial_port.h"

namespace {

constexpr std::string_view kModemClass = "System\\CurrentControlSet\\Services\\Class\\Modem";
constexpr std::string_view kNtModemClass = "System\\CurrentControlSet\\Control\\Class\\Modem";
constexpr std::string_view kDeviceTrees[] = {"Enum\\Root\\Modem", "System\\CurrentControlSet\\Enum\\Root\\Modem"};
constexpr std::string_view kAdapter = "Enum\\Root\\Net\\0000";
constexpr std::string_view kLineEnd = "<cr>";
constexpr std::string_view kExternalModem = "\x01";
constexpr auto kCreate = RegistryKey::Mode::kCreate;

std::string Below(std::string_view path, std::string_view name) { return std::string(path) + "\\" + std::string(name); }

// Pads to four digits, so 7 becomes "0007". A longer number stays whole: std::min keeps the
// subtraction from wrapping below zero.
std::string KeyName(int index) {
  constexpr std::size_t kDigits = 4;
  const std::string number = std::to_string(index);
  return std::string(kDigits - std::min(number.size(), kDigits), '0') + number;
}

// Cuts at the first line end, so "ATH<cr>" gives "ATH". Text without one comes back whole, as find
// then returns npos.
std::string Command(std::string text) { return text.substr(0, text.find(kLineEnd)); }

ModemInfo ReadModem(const RegistryKey& key) {
  ModemInfo modem{.name = key.Text("Model"),
                  .port = key.Text("AttachedTo"),
                  .device = key.Text("Device"),
                  .link_command = key.Text("LinkCommand")};
  // A stored DCB counts only at exactly this size. Otherwise the default DCB stands, and the speed
  // is its BaudRate.
  DCB state;
  if (const std::string stored = key.Text("DCB"); stored.size() == sizeof state)
    std::memcpy(static_cast<void*>(&state), stored.data(), sizeof state);
  modem.speed = state.BaudRate;

  const RegistryKey init(key.get(), "Init"), settings(key.get(), "Settings");
  // The commands are numbered from 1 and the first missing number ends them: with 1, 2 and 4
  // stored, 4 is not read. An empty command is skipped but does not end the list.
  for (int number = 1; auto command = init.Data(std::to_string(number)); ++number)
    if (!Command(*command).empty()) modem.init_commands.push_back(Command(*command));
  // With the values of WriteCommands this gives "ATDT".
  modem.dial_command =
      settings.Text("Prefix", "AT") + settings.Text("DialPrefix", "D") + settings.Text("Dial_Tone", "T");
  modem.hang_up_command = Command(RegistryKey(key.get(), "Hangup").Text("1", "ATH"));
  return modem;
}

// The modem's own place in the list, or else the first free one.
int IndexFor(std::string_view name) {
  const RegistryKey modems(HKEY_LOCAL_MACHINE, kModemClass);
  // std::atoi reads decimal in spite of leading zeros, so "0010" gives 10.
  for (const std::string& key : modems.Keys())
    if (RegistryKey(modems.get(), key).Text("Model") == name) return std::atoi(key.c_str());
  // A gap is filled before the list grows: with 0000 and 0002 taken, the answer is 1, which
  // AddModem turns into COM2.
  int index = 0;
  while (RegistryKey(modems.get(), KeyName(index))) ++index;
  return index;
}

// Commands that the user has changed stay.
void WriteCommands(const RegistryKey& modem) {
  // Init stands for all three keys: where it exists, Settings and Hangup are left alone too.
  if (RegistryKey(modem.get(), "Init")) return;
  RegistryKey init(modem.get(), "Init", kCreate), settings(modem.get(), "Settings", kCreate);
  init.SetText("1", "AT<cr>");
  // Q0V1 makes the modem answer in words. &C1 lets its carrier signal follow the real carrier, and
  // &D2 makes it hang up when DTR drops.
  init.SetText("2", "ATQ0V1&C1&D2<cr>");
  settings.SetText("Prefix", "AT");
  settings.SetText("DialPrefix", "D");
  settings.SetText("Dial_Tone", "T");
  RegistryKey(modem.get(), "Hangup", kCreate).SetText("1", "ATH<cr>");
}

}  // namespace

std::vector<ModemInfo> InstalledModems() {
  std::vector<ModemInfo> modems;
  const RegistryKey all(HKEY_LOCAL_MACHINE, kModemClass);
  // A key without a Model is no modem and is left out.
  for (const std::string& key : all.Keys())
    if (ModemInfo modem = ReadModem(RegistryKey(all.get(), key)); !modem.name.empty())
      modems.push_back(std::move(modem));
  return modems;
}

std::optional<ModemInfo> FindModem(std::string_view name) {
  for (ModemInfo& modem : InstalledModems())
    if (modem.name == name) return modem;
  return std::nullopt;
}

bool AddModem(std::string_view name, std::string_view device, std::string_view link_command) {
  if (name.empty() || name.size() > kLongestModemName || device.empty()) return false;
  const int index = IndexFor(name);
  // Key 0000 goes with COM1, hence the one added here.
  const std::string key_name = KeyName(index), port = "COM" + std::to_string(index + 1);

  RegistryKey modem(HKEY_LOCAL_MACHINE, Below(kModemClass, key_name), kCreate);
  if (!modem) return false;
  // Replacing a modem also puts the default DCB back, and with it the default speed, while
  // WriteCommands keeps the commands.
  const DCB state;
  modem.SetText("Model", name);
  modem.SetBinary("DeviceType", kExternalModem);
  modem.SetBinary("DCB", {reinterpret_cast<const char*>(&state), sizeof state});
  modem.SetText("Reset", "ATZ<cr>");
  modem.SetText("AttachedTo", port);
  modem.SetText("Device", device);
  modem.SetText("LinkCommand", link_command);
  WriteCommands(modem);

  RegistryKey(HKEY_LOCAL_MACHINE, Below(kNtModemClass, key_name), kCreate).SetText("AttachedTo", port);
  for (std::string_view tree : kDeviceTrees) {
    RegistryKey hardware(HKEY_LOCAL_MACHINE, Below(tree, key_name), kCreate);
    hardware.SetText("Class", "Modem");
    hardware.SetText("FriendlyName", name);
    // For index 3 this is "Modem\0003", which leads from the hardware key back to the class key of
    // the same number.
    hardware.SetText("Driver", Below("Modem", key_name));
    hardware.SetText("PortName", port);
  }
  InstallDialUpAdapter();
  return modem.Flush();
}

void InstallDialUpAdapter() {
  // An adapter that exists is not touched, so AddModem can call this for each modem.
  if (RegistryKey(HKEY_LOCAL_MACHINE, kAdapter)) return;
  RegistryKey adapter(HKEY_LOCAL_MACHINE, kAdapter, kCreate);
  adapter.SetText("Class", "Net");
  adapter.SetText("DeviceDesc", "Dial-Up Adapter");
  adapter.SetText("CompatibleIDs", "*PNP8387");
  RegistryKey(adapter.get(), "Bindings", kCreate).SetText("MSTCP\\0000", "");
}
