/*
 * Brings the site text, the mail account, the gateway and the news server into line with the
 * answers of an access provider. RefreshProviderSettings completes the site text first, then fills
 * in the other three in turn and stops at the first failure; without answers it mends the news
 * servers instead. The provider's section records which account and which slot are its own, where
 * 0 means none and a missing key means that nothing was ever recorded. PresentAnswers goes the
 * other way and gives what is set now as answers. Logins that were there before are replaced only
 * within the limits of MayChangeLogin.
 */
#include "duvariv/shell/settings/provider_settings.h"

#include <algorithm>

#include "core/app/inter_app.h"
#include "core/base/clock.h"
#include "core/base/format.h"
#include "core/base/prompts.h"
#include "core/base/text.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "duvariv/shell/settings/strings.h"
#include "platform/base/resources.h"
#include "store/setup/create_installation.h"
#include "store/setup/system_zone.h"
#include "store/setup/user_files.h"

namespace duvariv {
namespace {

// Compares without regard to case, so that a domain isn't listed again in another spelling.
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
  // Has to be noted before the empty domain is filled in below: only a domain that the caller gave
  // may replace a Hostname that is already there.
  const bool is_new_domain = !domain.empty();
  if (domain.empty()) domain = site.GetString("ACCESS", provider, "Domain");
  // At this point [INFO] still names the former provider, so a new one without a domain inherits
  // the former one's. The private domain is the last resort.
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
  // Must stay below the look-ups of the former provider's domain and moderators, which go by this
  // key.
  Update(site, "INFO", "", "Provider", provider);
  Update(site, "INFO", "", "Zone", store::SystemZoneText());
  Accept(site, domain);
  Accept(site, store::kPrivateDomain);
}

bool RefreshSite(Configuration& configuration, const std::string& domain) {
  // Runs up to twice, on the trial copy and on the real text, so it may change nothing but the
  // store it is given.
  const auto complete = [&](ProfileStore& site) {
    CompleteSite(site, configuration.account.provider, domain);
    NoteMailboxes(configuration.settings(), site);
  };
  ProfileStore trial = configuration.site.Read();
  // Marking the copy as saved makes IsDirty tell whether the changes would alter anything. If not,
  // the site text isn't written and no message goes out.
  trial.MarkSaved();
  complete(trial);
  if (trial.IsDirty()) {
    if (!configuration.site.Change(complete)) return false;
    GetInterApp().Post(kMailBaseChanged);  // new mail has the new domain from now on
  }
  // Done even if the text is unchanged, and a failure here doesn't fail the refresh. It uses the
  // installation's site without a check, so the caller must have made sure that the site text is
  // open.
  static_cast<void>(configuration.files().installation().site->ApplyZone(GetClock()));
  return true;
}

// GetString gives an empty text for a missing key, too, so a provider known to have no gateway is
// marked with "-".
constexpr std::string_view kAccess = "ACCESS", kMailbox = "Mailbox", kNewsServer = "NewsServer", kNewsHost = "NewsHost",
                           kGateway = "Gateway", kNoGateway = "-";

bool IsCompleted(const ProfileStore& settings, const std::string& provider) {
  return settings.GetBool(kAccess, provider, "Completed", false);
}

// ---- The mail account

// Returns 0 if it has none. A provider that was set up before these numbers were kept has the first account, unless
// that is another provider's: its script would be told the password.
std::uint32_t OwnAccount(const ProfileStore& settings, const std::string& provider,
                         const MailboxAccountList& accounts) {
  // Here a missing key differs from a 0: only a completed provider that has no such key at all
  // counts as an older one.
  const bool is_older = settings.GetValues(kProviderSection, provider, kMailbox).empty() &&
                        IsCompleted(settings, provider) && !accounts.empty();
  if (!is_older) return settings.GetNumber(kProviderSection, provider, kMailbox, 0);
  const std::uint32_t first = accounts.begin()->first;
  // With accounts 1 and 2, an older provider gets account 1, unless some provider's section has
  // Mailbox=1 already. Then the result is 0, not account 2.
  const bool is_taken = std::ranges::any_of(settings.SubKeys(kProviderSection), [&](const std::string& other) {
    return settings.GetNumber(kProviderSection, other, kMailbox, 0) == first;
  });
  return is_taken ? 0 : first;
}

bool FillAccount(Configuration& configuration, const ProviderAnswers& answers) {
  // Without a POP server in the answers there is no mailbox to fill in, which isn't a failure.
  if (answers.pop_server.empty()) return true;
  using enum MailboxAccount::LeaveMode;
  const std::string& provider = configuration.account.provider;
  MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  std::uint32_t number = OwnAccount(configuration.settings(), provider, accounts);
  if (number == 0) {
    // An account with the same server and login is taken over, so that the mailbox isn't collected
    // twice.
    const auto same = std::ranges::find_if(accounts, [&](const auto& entry) {
      return EqualsNoCase(entry.second.host, answers.pop_server) && entry.second.user == answers.pop_user;
    });
    // That account may not be the provider's. If its login may not be changed, it is left as it is
    // and isn't recorded as the provider's own, and the sign-up goes on.
    if (same != accounts.end() && !MayChangeLogin(same->second.password, answers.pop_password, answers.entered))
      return true;
    number = same != accounts.end() ? same->first : FreeAccountNumber(configuration, accounts);
  }
  // Must be asked before the next line, since operator[] creates the missing entry.
  const bool is_new = !accounts.contains(number);
  MailboxAccount& account = accounts[number];
  account.host = answers.pop_server;
  account.user = answers.pop_user;
  account.password = answers.pop_password;
  const bool deletes_mail = account.leave_mode == kDelete,
             keeps_mail = answers.keep_mail.value_or(is_new || !deletes_mail);
  // Without an answer, a new account keeps its mail and a known one stays as it is. The mode is
  // changed only where it contradicts the wish: kHeaderFirst doesn't count as deleting, so a wish
  // to keep mail leaves it alone.
  if (keeps_mail == deletes_mail) account.leave_mode = keeps_mail ? kKeep : kDelete;
  // Needs no Save of its own, because WriteMailboxAccounts saves the same file. It keeps this
  // number, as the account is in the list it is given.
  configuration.settings().SetNumber(kProviderSection, provider, kMailbox, number);
  return WriteMailboxAccounts(configuration, accounts);
}

// ---- The gateway

std::string GatewayOf(const Configuration& configuration, const std::string& provider) {
  const ProfileStore& settings = configuration.settings();
  const std::string kept = settings.GetString(kProviderSection, provider, kGateway);
  // The current provider's gateway is the one in [MAIL]. The one in its own section may be out of
  // date, as SwitchGateway records it when the provider is left.
  if (kept.empty() || EqualsNoCase(provider, configuration.account.provider))
    return settings.GetString("MAIL", "", kGateway);
  return kept == kNoGateway ? "" : kept;
}

bool FillGateway(Configuration& configuration, const ProviderAnswers& answers) {
  // An empty answer leaves the present gateway in place.
  if (!answers.smtp_server.empty()) configuration.settings().SetString("MAIL", "", kGateway, answers.smtp_server);
  return configuration.settings().Save();
}

// ---- The news server

using NewsServers = std::vector<store::NewsServer>;

store::NewsServer* OwnNewsServer(const ProfileStore& settings, const std::string& provider, NewsServers& servers) {
  const std::uint32_t number = settings.GetNumber(kProviderSection, provider, kNewsServer, 0);
  // The stored number is one more than the place in the list, which leaves 0 for none: 3 means
  // servers[2]. A number past the end counts as none. The pointer leads into the caller's list and
  // lasts no longer than that.
  return number > 0 && number <= servers.size() ? &servers[number - 1] : nullptr;
}

// Given an empty host, it finds the first unused slot.
store::NewsServer* FindNewsServer(NewsServers& servers, const std::string& host) {
  const auto found =
      std::ranges::find_if(servers, [&](const store::NewsServer& server) { return EqualsNoCase(server.host, host); });
  return found == servers.end() ? nullptr : &*found;
}

// Its own, or the one that it has named and that was there before.
store::NewsServer* UsedNewsServer(const ProfileStore& settings, const std::string& provider, NewsServers& servers) {
  const std::string given = settings.GetString(kProviderSection, provider, kNewsHost);
  store::NewsServer* own = OwnNewsServer(settings, provider, servers);
  return own || given.empty() ? own : FindNewsServer(servers, given);
}

// The user may have put another server into the place of the provider's own. That one is left alone.
store::NewsServer* ChooseNewsServer(const ProfileStore& settings, const std::string& provider, NewsServers& servers,
                                    const std::string& host) {
  // A slot that already has this host goes before all others, so that no server is entered twice.
  if (store::NewsServer* same = FindNewsServer(servers, host)) return same;
  store::NewsServer* own = OwnNewsServer(settings, provider, servers);
  const std::string given = settings.GetString(kProviderSection, provider, kNewsHost);
  // Its own slot is used if it is empty or still has the host that the provider once named.
  // Otherwise the first unused slot is taken, and with none left the result is null.
  return own && (own->host.empty() || EqualsNoCase(own->host, given)) ? own : FindNewsServer(servers, "");
}

bool SwitchOff(Configuration& configuration, store::NewsServer* server) {
  if (!server || !server->is_enabled) return true;
  server->is_enabled = false;
  return WriteNewsServer(configuration, *server);
}

bool FillNewsServer(Configuration& configuration, const ProviderAnswers& answers) {
  // No answer and an empty one differ: the first leaves everything as it is, the second says that
  // there is no news server and switches off the one in use.
  if (!answers.news_server) return true;
  const std::string& host = *answers.news_server;
  const std::string& provider = configuration.account.provider;
  ProfileFile& settings = configuration.settings();
  std::optional<NewsServers> servers = ReadNewsServers(configuration);
  if (!servers) return false;
  if (host.empty()) return SwitchOff(configuration, UsedNewsServer(settings, provider, *servers));

  store::NewsServer* server = ChooseNewsServer(settings, provider, *servers, host);
  // Has to be worked out while the slot still has its former host. A slot that gets a new host
  // becomes the provider's own; one that had this host before is its own only if that was
  // recorded.
  const bool is_own =
      server && (!EqualsNoCase(server->host, host) || server == OwnNewsServer(settings, provider, *servers));
  settings.SetNumber(kProviderSection, provider, kNewsServer, is_own ? server->number + 1 : 0);
  // A full list isn't a failure: the user is told, the provider has been recorded with 0 above,
  // and the sign-up goes on.
  if (!server) {
    GetPrompts().Show({.title = LoadString(text::kNewsServerTitle), .lines = {FormatRes(text::kNoNewsSlot, host)}});
    return true;
  }
  settings.SetString(kProviderSection, provider, kNewsHost, host);
  // Another server has other groups, and must not be told the old one's password.
  if (!EqualsNoCase(server->host, host)) *server = {.number = server->number, .host = host, .refresh_groups = true};
  server->is_enabled = true;
  // The login of its own slot follows the answers freely. On a server that was there before,
  // MayChangeLogin decides.
  if (!answers.news_user.empty() &&
      (is_own || MayChangeLogin(server->password, answers.news_password, answers.entered))) {
    server->account = answers.news_user;
    server->password = answers.news_password;
  }
  return WriteNewsServer(configuration, *server) && settings.Save();
}

// Earlier versions mistook the answer for the number of a slot, and that number for the answer. So a server could end
// up with the name "1", and one that was given by its address was never set up.
void MendNewsServers(Configuration& configuration) {
  std::optional<NewsServers> servers = ReadNewsServers(configuration);
  if (!servers) return;  // the files aren't open
  for (store::NewsServer& server : *servers) {
    // Clears a slot whose host is a bare number, such as "1", but keeps the slot's own number,
    // under which it is stored.
    if (!ParseWholeNumber(server.host)) continue;
    server = {.number = server.number};
    static_cast<void>(WriteNewsServer(configuration, server));
  }

  ProfileFile& settings = configuration.settings();
  const std::string& provider = configuration.account.provider;
  const std::string answer = settings.GetString(kAccess, provider, kNewsServer);
  // A recorded number, even 0, means that this was settled before. The user's later changes are
  // then left alone.
  if (answer.empty() || !settings.GetValues(kProviderSection, provider, kNewsServer).empty()) return;
  // Counts after the clearing above, so a slot that was just emptied no longer passes for a
  // server.
  const bool has_servers =
      std::ranges::any_of(*servers, [](const store::NewsServer& server) { return !server.host.empty(); });
  const store::NewsServer* known = FindNewsServer(*servers, answer);
  // Recorded before the call below, so that FillNewsServer finds the slot to be the provider's own
  // and keeps the number.
  if (known) settings.SetNumber(kProviderSection, provider, kNewsServer, known->number + 1);
  // If there are other servers but none by this name, none is added; the provider is noted as
  // having no slot.
  if (!has_servers || known)
    static_cast<void>(FillNewsServer(configuration, {.news_server = answer}));
  else
    settings.SetNumber(kProviderSection, provider, kNewsServer, 0);
}

}  // namespace

// A password may be replaced if there was none, if it stays the same, or if the new one is among
// `entered`. Otherwise an answer could overwrite a login that works.
bool MayChangeLogin(const std::string& password, const std::string& given, const std::vector<std::string>& entered) {
  return password.empty() || given == password || std::ranges::find(entered, given) != entered.end();
}

// Writes a plain 0 where a key is missing, because OwnAccount and MendNewsServers take a missing
// key for a sign of older settings. Numbers that are already there stay.
void NoteNewProvider(ProfileStore& settings, const std::string& provider) {
  for (const std::string_view key : {kMailbox, kNewsServer})
    if (settings.GetValues(kProviderSection, provider, key).empty())
      settings.SetNumber(kProviderSection, provider, key, 0);
}

void MoveOlderProviderKeys(ProfileStore& settings) {
  constexpr std::string_view kMoved = "Moved";
  // Must not run twice: a later answer in the access section that happens to be a number would be
  // moved away as a slot.
  if (settings.GetBool(kProviderSection, "", kMoved, false)) return;
  for (const std::string& provider : settings.SubKeys(kAccess)) {
    const auto move = [&](std::string_view key) {
      const std::string value = settings.GetString(kAccess, provider, key);
      // A missing key stays missing in the new section, too, which OwnAccount depends on.
      if (value.empty()) return;
      settings.SetString(kProviderSection, provider, key, value);
      settings.DeleteKey(kAccess, provider, key);
    };
    for (const std::string_view key : {kMailbox, kGateway, kNewsHost}) move(key);
    // A number here is a slot and moves. Anything else is the provider's answer and is already in
    // its place.
    if (!ParseWholeNumber(settings.GetString(kAccess, provider, kNewsServer))) continue;
    move(kNewsServer);
    // The host that was moved above is in truth the answer, unless it is a number itself.
    // NewsServer=2 with NewsHost=news becomes slot 2 in the provider's section and the answer
    // "news" in the access section; a NewsHost=1 is dropped.
    if (const std::string host = settings.GetString(kProviderSection, provider, kNewsHost); !ParseWholeNumber(host))
      settings.SetString(kAccess, provider, "NEWSSERVER", host);
    else
      settings.DeleteKey(kProviderSection, provider, kNewsHost);
  }
  settings.SetBool(kProviderSection, "", kMoved, true);
}

void SwitchGateway(ProfileStore& settings, const std::string& from, const std::string& to) {
  const std::string used = settings.GetString("MAIL", "", kGateway);
  // An empty gateway is recorded as "-", so that coming back to this provider clears the gateway
  // again and doesn't leave another provider's in place.
  settings.SetString(kProviderSection, from, kGateway, used.empty() ? kNoGateway : used);
  const std::string own = settings.GetString(kProviderSection, to, kGateway);
  // If nothing was recorded for the new provider, the gateway in use stays.
  if (!own.empty()) settings.SetString("MAIL", "", kGateway, own == kNoGateway ? "" : own);
}

std::map<std::string, std::string, LessNoCase> PresentAnswers(const Configuration& configuration,
                                                              const std::string& provider) {
  const ProfileStore& settings = configuration.settings();
  MailboxAccountList accounts = ReadMailboxAccounts(configuration);
  // Without an account of its own the provider is shown a default one, never the login or password
  // of another provider's account.
  const auto found = accounts.find(OwnAccount(settings, provider, accounts));
  const MailboxAccount account = found == accounts.end() ? MailboxAccount() : found->second;
  const bool keeps_mail = account.leave_mode != MailboxAccount::LeaveMode::kDelete;
  std::map<std::string, std::string, LessNoCase> answers{{"POPSERVER", account.host},
                                                         {"POPUSER", account.user},
                                                         {"POPPASSWORD", account.password},
                                                         {"SMTPSERVER", GatewayOf(configuration, provider)}};
  // Left out without an account, as there is no leave mode to report.
  if (!account.host.empty()) answers["KEEPMAIL"] = keeps_mail ? "YES" : "NO";
  // If the news base can't be read, the three news answers are missing altogether. They are there
  // with a default server's values if none is in use.
  if (std::optional<NewsServers> servers = ReadNewsServers(configuration)) {
    const store::NewsServer* used = UsedNewsServer(settings, provider, *servers);
    // A server that is switched off counts as none, which matches what an empty answer does in
    // FillNewsServer.
    const store::NewsServer server = used && used->is_enabled ? *used : store::NewsServer();
    answers.insert({{"NEWSSERVER", server.host}, {"NEWSUSER", server.account}, {"NEWSPASSWORD", server.password}});
  }
  return answers;
}

bool RefreshProviderSettings(Configuration& configuration, const ProviderAnswers* answers) {
  // IsOpen comes first because RefreshSite uses the installation's site directly. Without answers
  // the domain is empty, which keeps the present one.
  if (!configuration.site.IsOpen() || !RefreshSite(configuration, answers ? answers->mail_domain : "")) return false;
  if (!answers) MendNewsServers(configuration);
  // The news server comes last, so the account and the gateway are already stored if it fails.
  return !answers || (FillAccount(configuration, *answers) && FillGateway(configuration, *answers) &&
                      FillNewsServer(configuration, *answers));
}

}  // namespace duvariv
