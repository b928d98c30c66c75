#include "duvariv/dial/ras/modem_records.h"

#include "core/base/text.h"
#include "duvariv/namespace.h"
#include "platform/base/registry_key.h"
#include "platform/base/version.h"

namespace duvariv {
namespace {

void CollectModems(const RegistryKey& key, int levels, std::vector<ModemRecord>& modems) {
  if (levels > 0) {
    for (const std::string& name : key.Keys()) CollectModems(RegistryKey(key.get(), name), levels - 1, modems);
    return;
  }
  if (!EqualsNoCase(key.Text("Class"), "modem")) return;
  const std::string driver =
      (IsNtFamily() ? "System\\CurrentControlSet\\Control\\Class\\" : "System\\CurrentControlSet\\Services\\Class\\") +
      key.Text("Driver");
  modems.push_back({key.Text("FriendlyName"),
                    key.Text("PORTNAME", RegistryKey(HKEY_LOCAL_MACHINE, driver).Text("AttachedTo")), driver});
}

void WriteIfDifferent(const std::string& path, std::string_view name, std::string_view text) {
  RegistryKey key(HKEY_LOCAL_MACHINE, path, RegistryKey::Mode::kCreate);
  if (key.Data(name) != text) key.SetText(name, text);
}

}  // namespace

bool IsNtFamily() {
  OSVERSIONINFO version;
  GetVersionEx(&version);
  return version.dwPlatformId == VER_PLATFORM_WIN32_NT;
}

std::vector<ModemRecord> ListModemRecords() {
  constexpr int kLevels = 3;  // bus, kind of device, device
  std::vector<ModemRecord> modems;
  CollectModems(RegistryKey(HKEY_LOCAL_MACHINE, IsNtFamily() ? "System\\CurrentControlSet\\Enum" : "Enum"), kLevels,
                modems);
  return modems;
}

std::optional<ModemRecord> FindModemRecord(std::string_view name) {
  for (ModemRecord& modem : ListModemRecords())
    if (modem.name == name) return modem;
  return std::nullopt;
}

void WriteModemSetup(const ModemRecord& modem, const ModemSetup& setup) {
  if (!setup.init.empty()) WriteIfDifferent(modem.driver_key + "\\Init", "2", setup.init);
  for (const std::string_view setting : setup.settings) {
    const std::size_t equals = setting.find('=');
    WriteIfDifferent(modem.driver_key + "\\Settings", setting.substr(0, equals), setting.substr(equals + 1));
  }
}

}  // namespace duvariv
