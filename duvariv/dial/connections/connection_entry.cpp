/*
 * Keeps connections as sections of the settings, together with the name of the one in use and the
 * dial dialog's numbers. ReadEntry fills an entry from a section and supplies a tariff where none
 * is stored, and Save writes it back under the entry's name. An empty sub-name means the general
 * section, so functions that take a connection's name treat an empty one apart. Removing and
 * renaming also carry along the dialler's entry, the news servers tied to the name and the choice
 * of connection.
 */
#include "duvariv/dial/connections/connection_entry.h"

#include <algorithm>

#include "duvariv/costs/carrier_table.h"
#include "duvariv/costs/tariff_files.h"
#include "duvariv/dial/connections/dialler.h"
#include "duvariv/shell/settings/mail_settings.h"

namespace duvariv {
namespace {

constexpr std::string_view kInUse = "Vidediduvu";

// A dialled connection without any installed tariff gets the unknown carrier, so that its calls
// aren't taken for free ones.
std::string UsualTariff(const Configuration& configuration, bool is_direct) {
  if (is_direct) return CarrierTable().NameOf(kFreeCarrier);
  const std::vector<std::string> titles = ListTariffTitles(configuration.folder());
  return titles.empty() ? CarrierTable().NameOf(kUnknownCarrier) : titles.front();
}

// The section is a parameter because AdoptOlderConnection reads the same keys from another one.
// Without a dialler every connection counts as direct, whatever is stored.
ConnectionEntry ReadEntry(const Configuration& configuration, std::string_view section, std::string_view name) {
  const ProfileStore& settings = configuration.settings();
  ConnectionEntry entry{.name = std::string(name),
                        .access_script = name.empty() ? "" : settings.GetString(section, name, "Access"),
                        .is_isdn = settings.GetBool(section, name, "ISDN", false),
                        .is_direct = !configuration.dialler || settings.GetBool(section, name, "Direct", false),
                        .point_of_presence = settings.GetString(section, name, "PoP"),
                        .country = settings.GetNumber(section, name, "Country", CompiledScript::kUsualCountry),
                        .checks = settings.GetNumber(section, name, "Checks", 0),
                        .tariff = settings.GetString(section, name, "Tariff")};
  // Has to come after is_direct is known, since that decides the usual tariff.
  if (entry.tariff.empty()) entry.tariff = UsualTariff(configuration, entry.is_direct);
  return entry;
}

// A news server that belongs to a connection is asked over no other, so it has to follow when that is renamed.
void MoveNewsServers(Configuration& configuration, std::string_view from, std::string_view to) {
  const std::optional<std::vector<store::NewsServer>> servers = ReadNewsServers(configuration);
  // If the servers can't be read, they are left as they are.
  if (!servers) return;
  for (store::NewsServer server : *servers) {
    if (!EqualsNoCase(server.connection, from)) continue;
    server.connection = to;
    static_cast<void>(WriteNewsServer(configuration, server));
  }
}

}  // namespace

bool ConnectionEntry::Load(const Configuration& configuration, std::string_view connection) {
  *this = ReadEntry(configuration, kConnectionSection, connection);
  return !access_script.empty();
}

// Going direct always makes the tariff free. Going back to dialling replaces it only if it is the
// free one, so a tariff that was chosen for dialling isn't lost.
void ConnectionEntry::SetDirect(const Configuration& configuration, bool direct) {
  if (direct == is_direct) return;
  is_direct = direct;
  if (direct || CarrierTable().Find(tariff) == kFreeCarrier) tariff = UsualTariff(configuration, direct);
}

// The defaults given here must agree with those in ReadEntry. Changing one alone could make an
// entry come back different from how it was saved.
bool ConnectionEntry::Save(Configuration& configuration) const {
  ProfileFile& settings = configuration.settings();
  settings.SetString(kConnectionSection, name, "Access", access_script);
  settings.SetString(kConnectionSection, name, "Tariff", tariff);
  settings.SetBoolOrDefault(kConnectionSection, name, "Direct", is_direct, false);
  if (is_direct) {
    for (const std::string_view key : {"ISDN", "PoP", "Checks"}) settings.DeleteKey(kConnectionSection, name, key);
  } else {
    settings.SetBool(kConnectionSection, name, "ISDN", is_isdn);
    settings.SetString(kConnectionSection, name, "PoP", point_of_presence);
    settings.SetNumberOrDefault(kConnectionSection, name, "Country", country, CompiledScript::kUsualCountry);
    settings.SetNumberOrDefault(kConnectionSection, name, "Checks", checks, 0);
  }
  return settings.Save();
}

std::vector<std::string> ListConnections(const Configuration& configuration) {
  std::vector<std::string> names = configuration.settings().SubKeys(kConnectionSection);
  std::ranges::sort(names, LessNoCase());
  return names;
}

std::string CurrentConnectionName(const Configuration& configuration) {
  return configuration.settings().GetString(kConnectionSection, "", kInUse);
}

void SetCurrentConnectionName(Configuration& configuration, std::string_view name) {
  // The comparison is exact, so a new spelling such as "home" for "Home" is still stored.
  if (!name.empty() && name != CurrentConnectionName(configuration))
    configuration.settings().SetString(kConnectionSection, "", kInUse, name);
}

std::string AccessScriptOf(const Configuration& configuration, std::string_view connection) {
  // An empty name would otherwise look for the key in the general section.
  return connection.empty() ? "" : configuration.settings().GetString(kConnectionSection, connection, "Access");
}

void RemoveConnection(Configuration& configuration, std::string_view name) {
  // With an empty name, the section removed would be the general one, with the connection in use
  // and the dial settings.
  if (name.empty()) return;
  if (configuration.dialler) configuration.dialler->DeleteEntry(name);
  configuration.settings().RemoveSection(kConnectionSection, name);
  // An empty connection ties the servers to none, so they remain usable.
  MoveNewsServers(configuration, name, "");
  if (EqualsNoCase(name, CurrentConnectionName(configuration)))
    configuration.settings().DeleteKey(kConnectionSection, "", kInUse);
  configuration.settings().Save();
}

void RenameConnection(Configuration& configuration, std::string_view from, std::string_view to) {
  if (from.empty() || from == to) return;
  // Sections are found in any case. When only the case changes, `to` is the section being renamed,
  // and removing it first would lose the connection.
  if (!EqualsNoCase(from, to)) {
    configuration.settings().RemoveSection(kConnectionSection, to);
    if (configuration.dialler) configuration.dialler->DeleteEntry(from);
  }
  configuration.settings().RenameSection(kConnectionSection, from, to);
  MoveNewsServers(configuration, from, to);
  // Comes after the rename, so the name in use leads to a section that exists.
  if (EqualsNoCase(from, CurrentConnectionName(configuration))) SetCurrentConnectionName(configuration, to);
}

void AdoptOlderConnection(Configuration& configuration) {
  constexpr std::string_view kOlderSection = "DUVARIV";
  const std::string name = configuration.settings().GetString(kOlderSection, "", "Vidediduvu1");
  // A connection already in use wins, which also makes later calls do nothing.
  if (name.empty() || !CurrentConnectionName(configuration).empty()) return;
  SetCurrentConnectionName(configuration, name);
  if (!ReadEntry(configuration, kOlderSection, name).Save(configuration)) return;
  // The older key goes only once the new section has been saved, so a failed save loses nothing.
  // Without this step a connection that the user removed later would be adopted again.
  configuration.settings().DeleteKey(kOlderSection, "", "Vidediduvu1");
  configuration.settings().Save();
}

bool IsConnectionName(std::string_view name) {
  // The name stands in a section's heading between brackets, which it therefore can't contain. The
  // cast keeps letters above 127 from counting as negative and being refused as control
  // characters.
  const auto is_usable = [](char c) { return static_cast<unsigned char>(c) >= ' ' && c != '[' && c != ']'; };
  return !name.empty() && Trim(name) == name && std::ranges::all_of(name, is_usable);
}

// ---- The dial dialog's settings

DialSettings DialSettings::Read(const ProfileStore& settings) {
  const auto number = [&](std::string_view key, std::uint32_t usual) {
    // Caps what is read at 9999, so an edited settings file can't bring larger numbers in.
    return std::min(settings.GetNumber(kConnectionSection, "", key, usual), kLargest);
  };
  const DialSettings usual;
  return {.retries = number("Retries", usual.retries),
          .timeout = number("Timeout", usual.timeout),
          .dial_delay = number("DialDelay", usual.dial_delay),
          .add_time = number("Addtime", usual.add_time),
          .zero_time = number("Zerotime", usual.zero_time),
          .delays = settings.GetBool(kConnectionSection, "", "Delay", false),
          .auto_exit = settings.GetBool(kConnectionSection, "", "AutoExit", false),
          .shows_details = settings.GetBool(kConnectionSection, "", "Details", false)};
}

// Leaves add_time and zero_time as the settings have them. The delay is written only while it is
// switched on, so the stored number survives switching it off.
void DialSettings::Write(ProfileStore& settings) const {
  const DialSettings usual;
  settings.SetNumberOrDefault(kConnectionSection, "", "Retries", retries, usual.retries);
  settings.SetNumberOrDefault(kConnectionSection, "", "Timeout", timeout, usual.timeout);
  settings.SetBool(kConnectionSection, "", "AutoExit", auto_exit);
  settings.SetBool(kConnectionSection, "", "Delay", delays);
  if (delays) settings.SetNumberOrDefault(kConnectionSection, "", "DialDelay", dial_delay, usual.dial_delay);
  settings.SetBool(kConnectionSection, "", "Details", shows_details);
}

// A zero_time of 0 turns this off even when there is a timeout. With the usual values it is 120 +
// 120 = 240 seconds, and with a timeout of 0 it is 600.
unsigned DialSettings::ProviderTimeout() const {
  if (zero_time == 0) return 0;
  return timeout != 0 ? timeout + add_time : zero_time;
}

}  // namespace duvariv
