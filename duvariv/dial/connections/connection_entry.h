// A connection: a named way of reaching the internet, with its provider's script and the tariff of its calls.
//
//   [VIDEDIDUVU]        Vidediduvu: the connection in use; the dial dialog's settings
//   [VIDEDIDUVU name]   Access, Tariff, and Direct or else ISDN, PoP, Country, Checks
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "duvariv/script/script_file.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

inline constexpr std::string_view kConnectionSection = "VIDEDIDUVU";

struct ConnectionEntry {
  // False when it has no access script, as one that doesn't exist yet; it is filled in all the same. Without a tariff
  // of its own, a direct connection is free, and a dialled one takes the first that is installed.
  bool Load(const Configuration& configuration, std::string_view connection);
  [[nodiscard]] bool Save(Configuration& configuration) const;
  // Changing between direct and dialled also changes a tariff that suits only the other kind.
  void SetDirect(const Configuration& configuration, bool direct);

  std::string name, access_script;
  bool is_isdn = false, is_direct = true;
  std::string point_of_presence;
  std::uint32_t country = CompiledScript::kUsualCountry;
  std::uint32_t checks = 0;  // one bit for each question before dialling that the user has called unfounded
  std::string tariff;
  LinkOptions link;  // from the script; not stored
};

std::vector<std::string> ListConnections(const Configuration& configuration);
std::string CurrentConnectionName(const Configuration& configuration);
void SetCurrentConnectionName(Configuration& configuration, std::string_view name);  // "" changes nothing
std::string AccessScriptOf(const Configuration& configuration, std::string_view connection);
void RemoveConnection(Configuration& configuration, std::string_view name);
void RenameConnection(Configuration& configuration, std::string_view from, std::string_view to);
// Takes over the connection in use from the section DUVARIV, where earlier versions kept it.
void AdoptOlderConnection(Configuration& configuration);
// Whether the settings can hold it.
bool IsConnectionName(std::string_view name);

// The dial dialog's.
struct DialSettings {
  static constexpr std::uint32_t kLargest = 9999;

  static DialSettings Read(const ProfileStore& settings);
  void Write(ProfileStore& settings) const;
  // What a script tells the provider: the seconds after which the other end may hang up an idle line.
  unsigned ProviderTimeout() const;

  std::uint32_t retries = 5, timeout = 120, dial_delay = 30;
  std::uint32_t add_time = 120, zero_time = 600;
  bool delays = false, auto_exit = false, shows_details = false;
};

}  // namespace duvariv
