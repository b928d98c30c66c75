/*
 * Holds the user's settings file and reaches the site text through whatever installation the user
 * files have open at the time. Nothing of the installation is cached, so a later sign-on is seen
 * by the next call. Load has to succeed before the settings are relied on, and it also moves older
 * provider keys to their present section.
 */
#include "duvariv/shell/settings/configuration.h"

#include "core/file/path_names.h"
#include "duvariv/shell/settings/provider_settings.h"
#include "platform/base/network_info.h"
#include "store/setup/user_files.h"

namespace duvariv {

bool SiteFile::IsOpen() const { return files_.installation().admin != nullptr; }

ProfileStore SiteFile::Read() const { return IsOpen() ? files_.installation().site->profile() : ProfileStore(); }

// Without an open installation `change` is never run and the result is false.
bool SiteFile::Change(const std::function<void(ProfileStore&)>& change) {
  const store::Installation& installation = files_.installation();
  return IsOpen() && installation.admin->ChangeSettings(*installation.site, change);
}

TcpIpSettings TcpIpSettings::FromSystem() {
  constexpr std::uint32_t kLoopback = 0x7F000001;
  const NetworkInfo system = GetNetworkInfo();
  const std::vector<std::uint32_t>& servers = system.name_servers;
  return {.domain = system.domain.empty() ? "localdomain" : system.domain,
          .host_name = system.host_name.empty() ? "localhost" : system.host_name,
          .address = system.address.value_or(kLoopback),
          .gateway = system.gateway.value_or(kLoopback),
          .first_name_server = servers.empty() ? kLoopback : servers[0],
          .second_name_server = servers.size() > 1 ? std::optional(servers[1]) : std::nullopt};
}

Configuration::Configuration(std::string folder, store::UserFiles& files)
    : site(files), folder_(AddTrailingSlash(std::move(folder))), files_(files) {}

bool Configuration::Load() {
  // Relies on the constructor having put a slash at the end of the folder.
  if (!settings_.Load(folder_ + "duvariv.INI", ProfileFile::Access::kOpenForEachUse)) return false;
  MoveOlderProviderKeys(settings_);
  return true;
}

namespace {

store::User SignedOnUser(const store::Installation& installation) {
  // Without seats, or with a seat that has no user, the result is a default User, not a failure.
  if (!installation.seats) return {};
  return installation.seats->FindUser(static_cast<std::uint16_t>(installation.seat)).value_or(store::User());
}

}  // namespace

std::string Configuration::SeatName() const { return SignedOnUser(files_.installation()).name; }

std::string Configuration::FullName() const { return SignedOnUser(files_.installation()).display_name; }

}  // namespace duvariv
