/*
 * Carries the settings of mail, news and the time between profile texts and plain structs. A
 * function for each kind of settings names the keys and their defaults, and the reader, writer or
 * changer that it is given decides what happens to them. Mail accounts lie in two places: logins
 * and passwords go into the site text first, and the user's own file is changed only if that
 * worked. WriteAccountChanges merges its changes into what is stored now and leaves the writing to
 * WriteMailboxAccounts. News servers come from the news base and get their passwords from the site
 * text.
 */
#include "duvariv/shell/settings/mail_settings.h"

#include <algorithm>
#include <limits>
#include <set>

#include "core/base/text.h"
#include "duvariv/shell/settings/provider_settings.h"
#include "duvariv/shell/settings/server_password.h"
#include "duvariv/shell/settings/strings.h"
#include "duvariv/shell/text/log.h"
#include "store/setup/user_files.h"

namespace duvariv {
namespace {

constexpr std::string_view kMailServer = "MAILSERVER", kLogin = "User";

// Each kind of settings names its keys once, in a function that is given one of these three.
struct KeyReader {
  void operator()(std::string_view key, bool& value, bool usual) const {
    value = store.GetBool(section, sub, key, usual);
  }
  void operator()(std::string_view key, std::string& value, const std::string& usual) const {
    value = store.GetString(section, sub, key);
    // A key that is there but empty counts as missing, so an empty text can't stand against a
    // default that isn't empty.
    if (value.empty()) value = usual;
  }
  template <std::unsigned_integral Number>
  void operator()(std::string_view key, Number& value, Number usual) const {
    const std::uint32_t number = store.GetNumber(section, sub, key, usual);
    // Too large a number is capped, not cut: in a 16-bit field 70000 becomes 65535, where a bare
    // cast would give 4464.
    value = static_cast<Number>(std::min<std::uint32_t>(number, std::numeric_limits<Number>::max()));
  }
  KeyReader In(std::string_view name, std::string number = {}) const { return {store, name, std::move(number)}; }

  const ProfileStore& store;
  // This is a view, so a name given to In must outlive the object, as the literals here do.
  std::string_view section;
  std::string sub;
};

struct KeyWriter {
  void operator()(std::string_view key, bool value, bool usual) const {
    store.SetBoolOrDefault(section, sub, key, value, usual);
  }
  void operator()(std::string_view key, const std::string& value, const std::string& usual) const {
    store.SetStringOrDefault(section, sub, key, value, usual);
  }
  template <std::unsigned_integral Number>
  void operator()(std::string_view key, Number value, Number usual) const {
    store.SetNumberOrDefault(section, sub, key, value, usual);
  }
  KeyWriter In(std::string_view name, std::string number = {}) const { return {store, name, std::move(number)}; }

  ProfileStore& store;
  std::string_view section;
  std::string sub;
};

// Writes a field only if it differs from what `before` says, whatever the store holds by now. If
// `before` and the field both have port 110 and the store has since got 995, then 995 stays.
struct KeyChanger {
  void operator()(std::string_view key, const auto& value, const auto& usual) const {
    // The copy is there for its type, which picks the reader's overload. Its value is overwritten
    // by the next line.
    auto earlier = value;
    KeyReader{before, section, sub}(key, earlier, usual);
    if (earlier != value) KeyWriter{store, section, sub}(key, value, usual);
  }
  KeyChanger In(std::string_view name, std::string number = {}) const {
    return {before, store, name, std::move(number)};
  }

  const ProfileStore& before;
  ProfileStore& store;
  std::string_view section;
  std::string sub;
};

// `all` is const when writing and not const when reading, so one list of keys serves both ways and
// they can't drift apart. A new setting needs one line here, with its default taken from `usual`.
void ProgramKeys(const auto& keys, auto& all) {
  const ProgramSettings usual;
  const auto mail = keys.In("MAIL"), news = keys.In("NEWS"), time = keys.In("TIME");
  mail("Receive", all.receive, usual.receive);
  mail("POP3Enabled", all.pop3_enabled, usual.pop3_enabled);
  mail("Debug", all.net.mail_debug, usual.net.mail_debug);

  auto& sending = all.net.sending;
  mail("Send", sending.is_enabled, usual.net.sending.is_enabled);
  mail("Gateway", sending.gateway, usual.net.sending.gateway);
  mail("GateOnly", sending.gate_only, usual.net.sending.gate_only);
  mail("PostDelay", sending.post_delay, usual.net.sending.post_delay);
  mail("SendCheckSecs", sending.send_check_seconds, usual.net.sending.send_check_seconds);
  mail("MaxClient", sending.max_client, usual.net.sending.max_client);

  auto& servers = all.net.servers;
  mail("POP3Server", servers.pop3_server, usual.net.servers.pop3_server);
  mail("SMTPServer", servers.smtp_server, usual.net.servers.smtp_server);
  mail("POP3Port", servers.pop3_port, usual.net.servers.pop3_port);
  mail("SMTPPort", servers.smtp_port, usual.net.servers.smtp_port);
  mail("ListenAddress", servers.listen_address, usual.net.servers.listen_address);
  mail("MaxPOP3Server", servers.max_pop3_server, usual.net.servers.max_pop3_server);
  mail("MaxServer", servers.max_server, usual.net.servers.max_server);
  mail("MaxSize", servers.max_size, usual.net.servers.max_size);
  mail("Delivery-Status-Notification", servers.offer_dsn, usual.net.servers.offer_dsn);
  mail("Return-Receipt-To", servers.return_receipts, usual.net.servers.return_receipts);

  news("Collect", all.collect_news, usual.collect_news);
  news("Post", all.post_news, usual.post_news);
  news("Expire", all.net.expire, usual.net.expire);
  news("Debug", all.net.news_debug, usual.net.news_debug);
  time("Server", all.net.time_server, usual.net.time_server);
  time("SetClock", all.net.set_clock, usual.net.set_clock);
  keys.In("MAIN")("OnlineAtStart", all.online_at_start, usual.online_at_start);
}

// The leave mode travels as a number of its own, because the readers and writers have no overload
// for the enum. Callers convert it after reading and before writing. The password isn't in this
// list, as it belongs in the site text.
void AccountKeys(const auto& key, auto& account, std::uint32_t& leave_mode) {
  const MailboxAccount usual;
  key("Server", account.host, usual.host);
  key("KnownAs", account.known_host, usual.known_host);
  key("KnownUser", account.known_user, usual.known_user);
  key(kLogin, account.user, usual.user);
  key("APOP", account.use_apop, usual.use_apop);
  key("LeaveMode", leave_mode, static_cast<std::uint32_t>(usual.leave_mode));
  key("Interval", account.interval, usual.interval);
  key("Scheduled", account.is_scheduled, usual.is_scheduled);
  key("Service", account.service, usual.service);
  key("ConnectTimeout", account.connect_timeout, usual.connect_timeout);
  key("CommandTimeout", account.command_timeout, usual.command_timeout);
  key("DataTimeout", account.data_timeout, usual.data_timeout);
}

// All of them or none.
void ReadNumberList(const ProfileStore& settings, std::string_view key, std::initializer_list<std::uint16_t*> numbers) {
  std::string list = settings.GetString("MAIL", "", key);
  if (list.empty()) return;
  std::vector<std::uint16_t> values;
  // The values are gathered first and stored at the end, so a bad last number leaves every default
  // in place. For two numbers, "3,70000" is logged and changes nothing, while "3,60,9" gives 3 and
  // 60 and the rest is ignored.
  while (values.size() < numbers.size()) {
    const std::optional<std::uint32_t> value = ParseWholeNumber(Trim(CutToken(list, ',')));
    if (!value || *value > UINT16_MAX) return LogTimedId(text::kBadNumberList, key, numbers.size());
    values.push_back(static_cast<std::uint16_t>(*value));
  }
  auto value = values.begin();
  for (std::uint16_t* number : numbers) *number = *value++;
}

// Whether both are the same user's on one server, which may have come to ask for the whole address.
bool IsSameLogin(std::string_view a, std::string_view b) {
  // "anna" matches "anna@one" in either order, but "anna@one" doesn't match "anna@two", since a
  // shortened name is only compared with a whole one. Without an "@", find gives npos and substr
  // keeps the whole name.
  return EqualsNoCase(a, b) || EqualsNoCase(a, b.substr(0, b.find('@'))) || EqualsNoCase(b, a.substr(0, a.find('@')));
}

// Mail that is kept on the server is known by the server's name and the login. No two accounts may use the same ones.
void KeepKnownNames(const MailboxAccountList& former, MailboxAccountList& accounts) {
  // The name under which the mail is known: the recorded one if there is one, otherwise the
  // present one.
  const auto host_of = [](const MailboxAccount& account) {
    return account.known_host.empty() ? account.host : account.known_host;
  };
  const auto user_of = [](const MailboxAccount& account) {
    return account.known_user.empty() ? account.user : account.known_user;
  };
  for (auto& [number, account] : accounts) {
    // What the caller has put here doesn't count. Both names are worked out anew from the stored
    // account.
    account.known_host.clear();
    account.known_user.clear();
    const auto before = former.find(number);
    // A new account, or one that now has somebody else's login, starts without a past, so it isn't
    // linked to mail that was collected for another user.
    if (before == former.end() || !IsSameLogin(before->second.user, account.user)) continue;
    const std::string host = host_of(before->second), user = user_of(before->second);
    // Accounts further on in the list are compared with the known names they came with, as those
    // are cleared only when the loop gets to them.
    const bool is_taken = std::ranges::any_of(accounts, [&](const auto& entry) {
      return entry.first != number && user_of(entry.second) == user && EqualsNoCase(host_of(entry.second), host);
    });
    if (is_taken) continue;
    // Only a name that differs is recorded. If the server "alpha" becomes "beta", known_host is
    // "alpha"; if it is later changed back to "alpha", known_host is empty again.
    if (!EqualsNoCase(host, account.host)) account.known_host = host;
    if (user != account.user) account.known_user = user;
  }
}

// A mode that isn't known deletes nothing unasked.
MailboxAccount::LeaveMode AsLeaveMode(std::uint32_t number) {
  using enum MailboxAccount::LeaveMode;
  const auto mode = static_cast<MailboxAccount::LeaveMode>(std::min<std::uint32_t>(number, INT32_MAX));
  return mode == kDelete || mode == kHeaderFirst ? mode : kKeep;
}

}  // namespace

ProgramSettings ProgramSettings::Read(const ProfileStore& settings) {
  ProgramSettings all;
  ProgramKeys(KeyReader{settings}, all);
  SendSettings& sending = all.net.sending;
  ClientTiming& t = sending.timing;
  // The pointers stand in the order of the numbers in the text: "3,60" gives gate_failures 3 and
  // gate_retry_seconds 60. Such lists aren't in ProgramKeys, which handles one value for each key.
  ReadNumberList(settings, "GateRetry", {&sending.gate_failures, &sending.gate_retry_seconds});
  ReadNumberList(settings, "ClientTiming",
                 {&t.connect_direct, &t.connect_gateway, &t.helo, &t.mail, &t.rcpt, &t.data, &t.text, &t.end_of_text,
                  &t.rset, &t.quit, &t.passes, &t.pass_interval});
  return all;
}

void ProgramSettings::Write(ProfileStore& settings) const { ProgramKeys(KeyWriter{settings}, *this); }

void ProgramSettings::WriteChanges(const ProfileStore& before, ProfileStore& settings) const {
  ProgramKeys(KeyChanger{before, settings}, *this);
}

NetSettings ProgramSettings::ForNetwork() const {
  NetSettings result = net;
  // Changes the copy alone: while receiving is off the SMTP server is off, too, but the stored
  // choice survives.
  result.servers.smtp_server = net.servers.smtp_server && receive;
  return result;
}

// ---- Mail accounts

MailboxAccountList ReadMailboxAccounts(const Configuration& configuration) {
  const ProfileStore site = configuration.site.Read();
  MailboxAccountList accounts;
  for (const std::string& sub : configuration.settings().SubKeys(kMailServer)) {
    const std::optional<std::uint32_t> number = ParseWholeNumber(sub);
    MailboxAccount account;
    std::uint32_t leave_mode = 0;
    AccountKeys(KeyReader{configuration.settings(), kMailServer, sub}, account, leave_mode);
    account.leave_mode = AsLeaveMode(leave_mode);
    // Comes after the keys, since the password is asked for together with the host that they gave.
    account.password = ServerPassword::OfMailbox(sub).Read(site, account.host);
    // A section whose name isn't a whole number, or that has no server, isn't taken for an
    // account.
    if (number && !account.host.empty()) accounts[*number] = std::move(account);
  }
  return accounts;
}

std::uint32_t FreeAccountNumber(const Configuration& configuration, const MailboxAccountList& accounts) {
  const std::vector<std::string> taken = configuration.site.Read().SubKeys(kMailServer);
  // Gaps aren't filled. With accounts 1, 2 and 5 the search begins at 6, and if the site text has
  // sections 6 and 7 of other users, the result is 8.
  std::uint32_t number = accounts.empty() ? 1 : accounts.rbegin()->first + 1;
  while (std::ranges::find(taken, std::to_string(number)) != taken.end()) ++number;
  return number;
}

bool WriteMailboxAccounts(Configuration& configuration, MailboxAccountList accounts) {
  // Must be read before anything is written: the known names, the comparison of passwords and the
  // question which accounts are gone all rest on the former state.
  const MailboxAccountList former = ReadMailboxAccounts(configuration);
  KeepKnownNames(former, accounts);
  // Other users of the installation may keep the passwords of their own accounts under any number.
  const auto has_same_password = [&](const auto& entry) {
    // The host is compared as well, because a password is stored together with its server. A new
    // host needs a new entry even if the password is the same.
    const auto before = former.find(entry.first);
    return before != former.end() && before->second.host == entry.second.host &&
           before->second.password == entry.second.password;
  };
  // The user's own section numbers are copied now, before either store is changed. Both stores
  // then lose the same sections, and a section of the site text that this user's file doesn't name
  // stays, as it may be another user's.
  const auto remove_others = [&, own = configuration.settings().SubKeys(kMailServer)](ProfileStore& store) {
    for (const std::string& sub : own)
      if (!accounts.contains(ParseNumber(sub))) store.RemoveSection(kMailServer, sub);
  };
  const bool sealed = configuration.site.Change([&](ProfileStore& site) {
    remove_others(site);
    for (const auto& entry : accounts) {
      const std::string number = std::to_string(entry.first);
      site.SetString(kMailServer, number, kLogin, entry.second.user);
      if (!has_same_password(entry))
        ServerPassword::OfMailbox(number).Write(site, entry.second.host, entry.second.password);
    }
  });
  // The user's own file hasn't been touched yet, so after a failure it still describes the former
  // accounts.
  if (!sealed) return false;
  ProfileFile& settings = configuration.settings();
  remove_others(settings);
  // The number of an account that is gone may be given out again. Its provider must not fill in that one.
  for (const std::string& provider : settings.SubKeys(kProviderSection)) {
    // The number becomes 0 and the key isn't deleted: a completed provider without the key would
    // be taken by OwnAccount for an older one and be given the first account.
    if (const std::uint32_t own = settings.GetNumber(kProviderSection, provider, "Mailbox", 0);
        own && !accounts.contains(own))
      settings.SetNumber(kProviderSection, provider, "Mailbox", 0);
    const std::vector<std::string> made = settings.GetValues(kProviderSection, provider, kScriptAccount);
    const auto is_gone = [&](const std::string& note) {  // It begins with the number.
      // Only accounts that this call removes count as gone. A note with a number that was unknown
      // before, too, is kept.
      return former.contains(ParseNumber(note)) && !accounts.contains(ParseNumber(note));
    };
    if (std::ranges::none_of(made, is_gone)) continue;
    // All lines of the key go, and those of the remaining accounts are added back in their old
    // order.
    settings.DeleteKey(kProviderSection, provider, kScriptAccount);
    for (const std::string& note : made)
      if (!is_gone(note)) settings.AddValue(kProviderSection, provider, kScriptAccount, note);
  }
  for (const auto& [number, account] : accounts) {
    auto leave_mode = static_cast<std::uint32_t>(account.leave_mode);
    AccountKeys(KeyWriter{settings, kMailServer, std::to_string(number)}, account, leave_mode);
  }
  return settings.Save();
}

bool WriteAccountChanges(Configuration& configuration, const MailboxAccountList& before,
                         const MailboxAccountList& accounts) {
  // Starts from what is stored now, not from `before`, so accounts that were added elsewhere in
  // the meantime are carried along.
  MailboxAccountList stored = ReadMailboxAccounts(configuration);
  for (const auto& [number, account] : before)
    if (!accounts.contains(number)) stored.erase(number);
  for (const auto& [number, account] : accounts) {
    const auto known = before.find(number);
    // An account that wasn't altered here is skipped, which keeps a change made to it elsewhere.
    // One that was altered here replaces the stored one as a whole.
    if (known != before.end() && known->second == account) continue;
    // A new account gets its number from what is stored now, as the one in `accounts` may have
    // been given out since. If `before` ended at 2 and both sides have added a 3, this one becomes
    // 4.
    stored[known == before.end() ? FreeAccountNumber(configuration, stored) : number] = account;
  }
  return WriteMailboxAccounts(configuration, stored);
}

// The section number joins the two stores: server and login are taken from the user's file and
// noted in the site text under the same number.
void NoteMailboxes(const ProfileStore& settings, ProfileStore& site) {
  for (const std::string& number : settings.SubKeys(kMailServer)) {
    ServerPassword::OfMailbox(number).NoteServer(site, settings.GetString(kMailServer, number, "Server"));
    site.SetString(kMailServer, number, kLogin, settings.GetString(kMailServer, number, kLogin));
  }
}

// ---- News servers

std::optional<std::vector<store::NewsServer>> ReadNewsServers(const Configuration& configuration) {
  store::NewsBase* news = configuration.files().installation().news;
  const ProfileStore site = configuration.site.Read();
  std::optional<std::vector<store::NewsServer>> servers = news ? news->LoadServers(site) : std::nullopt;
  // A base that isn't open and one that can't be read give no list at all, so that callers don't
  // mistake them for eight unused slots. Slots are numbered from 0, and those added below get
  // their place in the list as their number.
  if (!servers) return std::nullopt;
  while (servers->size() < kNewsSlots) servers->push_back({.number = static_cast<std::uint32_t>(servers->size())});
  for (store::NewsServer& server : *servers) {
    const ServerPassword own = ServerPassword::OfNewsServer(server.number);
    // Earlier versions found it by the user's name, too, under which two servers may know him.
    const std::string older = own.Stored(site).empty() ? server.password : own.Stored(site);
    // A password kept under the slot's own number goes before the one that came with the server.
    server.password = own.Read(site, server.host, older);
  }
  return servers;
}

bool WriteNewsServer(Configuration& configuration, const store::NewsServer& server) {
  store::NewsBase* news = configuration.files().installation().news;
  const auto store_password = [&](ProfileStore& site) {
    ServerPassword::OfNewsServer(server.number).Write(site, server.host, server.password);
  };
  // The password goes first, and the server is stored only if the site text took it.
  return news && configuration.site.Change(store_password) && news->StoreServer(server);
}

bool WriteAcceptedDomains(Configuration& configuration, const std::vector<std::string>& domains) {
  return configuration.site.Change([&](ProfileStore& site) {
    const std::string provider = site.GetString("INFO", "", "Provider");
    // The set ignores case, so "One" and "one" make a single line, in the spelling that came
    // first.
    std::set<std::string, LessNoCase> accepted(domains.begin(), domains.end());
    accepted.insert({site.GetString("ACCESS", provider, "Domain"), site.GetString("ACCESS", provider, "Local")});
    // Either of the two may be missing from the site text and then gives an empty name, which must
    // not become a line.
    accepted.erase("");
    site.DeleteKey("MAILDOMAIN", "", "Accept");
    for (const std::string& domain : accepted) site.AddValue("MAILDOMAIN", "", "Accept", domain);
  });
}

bool IsServerName(std::string_view text) {
  const std::size_t colon = text.find(':');
  const std::string_view host = text.substr(0, colon);
  const auto is_host_char = [](char c) {
    // A character whose lower and upper case differ is a letter.
    return IsDigit(c) || ToLower(c) != ToUpper(c) || std::string_view(".-_[]").find(c) != std::string_view::npos;
  };
  if (host.empty() || !std::ranges::all_of(host, is_host_char)) return false;
  if (colon == text.npos) return true;
  // A port that can't be read becomes 0 and is refused along with it. "host:0" and "host:65536"
  // fail, "host:65535" passes.
  const std::uint32_t port = ParseWholeNumber(text.substr(colon + 1)).value_or(0);
  return port > 0 && port <= UINT16_MAX;
}

}  // namespace duvariv
