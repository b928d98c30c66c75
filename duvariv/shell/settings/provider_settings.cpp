#include "duvariv/shell/settings/provider_settings.h"

#include <algorithm>
#include <functional>

#include "core/base/clock.h"
#include "core/base/text.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "store/setup/create_installation.h"
#include "store/setup/system_zone.h"
#include "store/setup/user_files.h"

namespace duvariv {
namespace {

void Accept(ProfileStore& site, std::string_view domain) {
  const auto is_same = [&](const std::string& accepted) { return EqualsNoCase(accepted, domain); };
  if (std::ranges::none_of(site.GetValues("MAILDOMAIN", "", "Accept"), is_same))
    site.AddValue("MAILDOMAIN", "", "Accept", domain);
}

// Setting a key moves it, which would count as a change.
void Update(ProfileStore& site, std::string_view section, std::string_view sub, std::string_view key,
            std::string_view value) {
  if (site.GetString(section, sub, key) != value) site.SetString(section, sub, key, value);
}

void CompleteSite(ProfileStore& site, const std::string& provider, std::string domain) {
  const bool is_new_domain = !domain.empty();
  if (domain.empty()) domain = site.GetString("ACCESS", provider, "Domain");
  if (domain.empty()) domain = site.GetString("ACCESS", site.GetString("INFO", "", "Provider"), "Domain");
  if (domain.empty()) domain = store::kPrivateDomain;

  if (is_new_domain || site.GetString("ACCESS", provider, "Hostname").empty())
    Update(site, "ACCESS", provider, "Hostname", domain);
  Update(site, "ACCESS", provider, "Domain", domain);
  Update(site, "ACCESS", provider, "Local", store::kPrivateDomain);
  // The moderators are the same, whoever the provider is.
  if (const std::string former = site.GetString("INFO", "", "Provider");
      site.GetValues("ACCESS", provider, "ModerateMail").empty())
    Update(site, "ACCESS", provider, "ModerateMail", site.GetString("ACCESS", former, "ModerateMail"));
  Update(site, "INFO", "", "Provider", provider);
  Update(site, "INFO", "", "Zone", store::SystemZoneText());
  Accept(site, domain);
  Accept(site, store::kPrivateDomain);
}

bool RefreshSite(Configuration& configuration, const std::string& domain) {
  const auto complete = [&](ProfileStore& site) { CompleteSite(site, configuration.account.provider, domain); };
  ProfileStore trial = configuration.site.Read();
  trial.MarkSaved();
  complete(trial);
  if (trial.IsDirty() && !configuration.site.Change(complete)) return false;
  static_cast<void>(configuration.files().installation().site->ApplyZone(GetClock()));
  return true;
}

// A provider that is new, or whose account was removed, gets the first number that is free. One that was set up before
// these numbers were kept has the first account or server, whose number is `first`.
std::uint32_t OwnNumber(Configuration& configuration, std::string_view key, std::uint32_t first,
                        const std::function<bool(std::uint32_t)>& is_taken) {
  const std::string& provider = configuration.account.provider;
  std::uint32_t number = configuration.settings().GetNumber("ACCESS", provider, key, 0);
  if (number != 0) return number;
  const bool is_new = !configuration.settings().GetValues("ACCESS", provider, key).empty() ||
                      !configuration.settings().GetBool("ACCESS", provider, "Completed", false);
  number = first;
  while (is_new && is_taken(number)) ++number;
  configuration.settings().SetNumber("ACCESS", provider, key, number);
  return number;
}

bool FillAccount(Configuration& configuration, const ProviderAnswers& answers) {
  if (answers.pop_server.empty()) return true;
  using enum MailboxAccount::LeaveMode;
  MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  const auto is_taken = [&](std::uint32_t number) {
    const auto found = accounts.find(number);
    return found != accounts.end() &&
           (!EqualsNoCase(found->second.host, answers.pop_server) || found->second.user != answers.pop_user);
  };
  const std::uint32_t first = accounts.empty() ? 1 : accounts.begin()->first;
  MailboxAccount& account = accounts[OwnNumber(configuration, "Mailbox", first, is_taken)];
  account.host = answers.pop_server;
  account.user = answers.pop_user;
  account.password = answers.pop_password;
  if (answers.keep_mail == (account.leave_mode == kDelete)) account.leave_mode = answers.keep_mail ? kKeep : kDelete;
  return WriteMailboxAccounts(configuration, accounts);
}

bool FillGateway(Configuration& configuration, const ProviderAnswers& answers) {
  if (!answers.smtp_server.empty()) configuration.settings().SetString("MAIL", "", "Gateway", answers.smtp_server);
  return configuration.settings().Save();
}

// The user may have put another server into the place of the provider's own. That one is left alone.
void ForgetReplacedNewsServer(Configuration& configuration, const std::vector<store::NewsServer>& servers) {
  ProfileFile& settings = configuration.settings();
  const std::string& provider = configuration.account.provider;
  const std::uint32_t number = settings.GetNumber("ACCESS", provider, "NewsServer", 0);
  const std::string given = settings.GetString("ACCESS", provider, "NewsHost");
  if (number == 0 || number > servers.size() || given.empty()) return;
  const std::string& host = servers[number - 1].host;
  if (!host.empty() && !EqualsNoCase(host, given)) settings.SetNumber("ACCESS", provider, "NewsServer", 0);
}

bool FillNewsServer(Configuration& configuration, const ProviderAnswers& answers) {
  if (answers.news_server.empty()) return true;
  std::optional<std::vector<store::NewsServer>> servers = ReadNewsServers(configuration);
  if (!servers) return false;
  ForgetReplacedNewsServer(configuration, *servers);
  const auto is_taken = [&](std::uint32_t number) {
    if (number > servers->size()) return false;
    const std::string& host = servers->at(number - 1).host;
    return !host.empty() && !EqualsNoCase(host, answers.news_server);
  };
  const std::uint32_t slot = OwnNumber(configuration, "NewsServer", 1, is_taken) - 1;
  if (slot >= servers->size()) return true;  // all are in use
  configuration.settings().SetString("ACCESS", configuration.account.provider, "NewsHost", answers.news_server);
  store::NewsServer& server = servers->at(slot);
  // Another server has other groups, and must not be told the old one's password.
  if (!EqualsNoCase(server.host, answers.news_server))
    server = {.number = slot, .host = answers.news_server, .refresh_groups = true};
  if (!answers.news_user.empty()) {
    server.account = answers.news_user;
    server.password = answers.news_password;
  }
  return WriteNewsServer(configuration, server);
}

}  // namespace

bool RefreshProviderSettings(Configuration& configuration, const ProviderAnswers* answers) {
  if (!configuration.site.IsOpen() || !RefreshSite(configuration, answers ? answers->mail_domain : "")) return false;
  return !answers || (FillAccount(configuration, *answers) && FillGateway(configuration, *answers) &&
                      FillNewsServer(configuration, *answers));
}

}  // namespace duvariv
