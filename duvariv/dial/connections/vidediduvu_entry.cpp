#include "duvariv/dial/connections/vidediduvu_entry.h"

#include <algorithm>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/tariff_files.h"
#include "duvariv/dial/connections/dialler.h"
#include "duvariv/shell/settings/mail_settings.h"

namespace duvariv {
namespace {

constexpr std::string_view kSection = "VIDEDIDUVU", kInUse = "Vidediduvu";

std::string UsualTariff(const Configuration& configuration, bool is_direct) {
  if (is_direct) return CarrierTable().NameOf(kFreeCarrier);
  const std::vector<std::string> titles = ListTariffTitles(configuration.folder());
  return titles.empty() ? CarrierTable().NameOf(kUnknownCarrier) : titles.front();
}

VidediduvuEntry ReadEntry(const Configuration& configuration, std::string_view section, std::string_view name) {
  const ProfileStore& settings = configuration.settings();
  VidediduvuEntry entry{.name = std::string(name),
                        .access_script = name.empty() ? "" : settings.GetString(section, name, "Access"),
                        .is_isdn = settings.GetBool(section, name, "ISDN", false),
                        .is_direct = !configuration.dialler || settings.GetBool(section, name, "Direct", false),
                        .point_of_presence = settings.GetString(section, name, "PoP"),
                        .country = settings.GetNumber(section, name, "Country", CompiledScript::kUsualCountry),
                        .checks = settings.GetNumber(section, name, "Checks", 0),
                        .tariff = settings.GetString(section, name, "Tariff")};
  if (entry.tariff.empty()) entry.tariff = UsualTariff(configuration, entry.is_direct);
  return entry;
}

// A news server that belongs to a connection is asked over no other, so it has to follow when that is renamed.
void MoveNewsServers(Configuration& configuration, std::string_view from, std::string_view to) {
  const std::optional<std::vector<store::NewsServer>> servers = ReadNewsServers(configuration);
  if (!servers) return;
  for (store::NewsServer server : *servers) {
    if (!EqualsNoCase(server.connection, from)) continue;
    server.connection = to;
    static_cast<void>(WriteNewsServer(configuration, server));
  }
}

}  // namespace

bool VidediduvuEntry::Load(const Configuration& configuration, std::string_view connection) {
  *this = ReadEntry(configuration, kSection, connection);
  return !access_script.empty();
}

void VidediduvuEntry::SetDirect(const Configuration& configuration, bool direct) {
  if (direct == is_direct) return;
  is_direct = direct;
  if (direct || CarrierTable().Find(tariff) == kFreeCarrier) tariff = UsualTariff(configuration, direct);
}

bool VidediduvuEntry::Save(Configuration& configuration) const {
  ProfileFile& settings = configuration.settings();
  settings.SetString(kSection, name, "Access", access_script);
  settings.SetString(kSection, name, "Tariff", tariff);
  settings.SetBoolOrDefault(kSection, name, "Direct", is_direct, false);
  if (is_direct) {
    for (const std::string_view key : {"ISDN", "PoP", "Checks"}) settings.DeleteKey(kSection, name, key);
  } else {
    settings.SetBool(kSection, name, "ISDN", is_isdn);
    settings.SetString(kSection, name, "PoP", point_of_presence);
    settings.SetNumberOrDefault(kSection, name, "Country", country, CompiledScript::kUsualCountry);
    settings.SetNumberOrDefault(kSection, name, "Checks", checks, 0);
  }
  return settings.Save();
}

std::vector<std::string> ListVidediduvus(const Configuration& configuration) {
  std::vector<std::string> names = configuration.settings().SubKeys(kSection);
  std::ranges::sort(names, LessNoCase());
  return names;
}

std::string CurrentVidediduvuName(const Configuration& configuration) {
  return configuration.settings().GetString(kSection, "", kInUse);
}

void SetCurrentVidediduvuName(Configuration& configuration, std::string_view name) {
  if (!name.empty() && name != CurrentVidediduvuName(configuration))
    configuration.settings().SetString(kSection, "", kInUse, name);
}

std::string AccessScriptOf(const Configuration& configuration, std::string_view connection) {
  return connection.empty() ? "" : configuration.settings().GetString(kSection, connection, "Access");
}

void RemoveVidediduvu(Configuration& configuration, std::string_view name) {
  if (name.empty()) return;
  if (configuration.dialler) configuration.dialler->DeleteEntry(name);
  configuration.settings().RemoveSection(kSection, name);
  MoveNewsServers(configuration, name, "");
  if (EqualsNoCase(name, CurrentVidediduvuName(configuration)))
    configuration.settings().DeleteKey(kSection, "", kInUse);
  configuration.settings().Save();
}

void RenameVidediduvu(Configuration& configuration, std::string_view from, std::string_view to) {
  if (from.empty() || from == to) return;
  if (!EqualsNoCase(from, to)) {
    configuration.settings().RemoveSection(kSection, to);
    if (configuration.dialler) configuration.dialler->DeleteEntry(from);
  }
  configuration.settings().RenameSection(kSection, from, to);
  MoveNewsServers(configuration, from, to);
  if (EqualsNoCase(from, CurrentVidediduvuName(configuration))) SetCurrentVidediduvuName(configuration, to);
}

void MoveOlderVidediduvu(Configuration& configuration) {
  constexpr std::string_view kOlderSection = "DUVARIV";
  const std::string name = configuration.settings().GetString(kOlderSection, "", "Vidediduvu1");
  if (name.empty() || !CurrentVidediduvuName(configuration).empty()) return;
  SetCurrentVidediduvuName(configuration, name);
  if (!ReadEntry(configuration, kOlderSection, name).Save(configuration)) return;
  configuration.settings().DeleteKey(kOlderSection, "", "Vidediduvu1");
  configuration.settings().Save();
}

bool IsVidediduvuName(std::string_view name) {
  const auto is_usable = [](char c) { return static_cast<unsigned char>(c) >= ' ' && c != '[' && c != ']'; };
  return !name.empty() && Trim(name) == name && std::ranges::all_of(name, is_usable);
}

// ---- The dial dialog's settings

DialSettings DialSettings::Read(const ProfileStore& settings) {
  const auto number = [&](std::string_view key, std::uint32_t usual) {
    return std::min(settings.GetNumber(kSection, "", key, usual), kLargest);
  };
  const DialSettings usual;
  return {.retries = number("Retries", usual.retries),
          .timeout = number("Timeout", usual.timeout),
          .dial_delay = number("DialDelay", usual.dial_delay),
          .add_time = number("Addtime", usual.add_time),
          .zero_time = number("Zerotime", usual.zero_time),
          .delays = settings.GetBool(kSection, "", "Delay", false),
          .auto_exit = settings.GetBool(kSection, "", "AutoExit", false),
          .shows_details = settings.GetBool(kSection, "", "Details", false)};
}

void DialSettings::Write(ProfileStore& settings) const {
  const DialSettings usual;
  settings.SetNumberOrDefault(kSection, "", "Retries", retries, usual.retries);
  settings.SetNumberOrDefault(kSection, "", "Timeout", timeout, usual.timeout);
  settings.SetBool(kSection, "", "AutoExit", auto_exit);
  settings.SetBool(kSection, "", "Delay", delays);
  if (delays) settings.SetNumberOrDefault(kSection, "", "DialDelay", dial_delay, usual.dial_delay);
  settings.SetBool(kSection, "", "Details", shows_details);
}

unsigned DialSettings::ProviderTimeout() const {
  if (zero_time == 0) return 0;
  return timeout != 0 ? timeout + add_time : zero_time;
}

}  // namespace duvariv
