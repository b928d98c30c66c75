#include "duvariv/script/script_changes.h"

#include <algorithm>
#include <set>

#include "core/base/format.h"
#include "core/base/prompts.h"
#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/shell/settings/provider_settings.h"
#include "duvariv/shell/settings/server_password.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

constexpr std::string_view kAccess = "ACCESS", kDial = "DIAL", kMail = "MAIL", kMailServer = "MAILSERVER",
                           kSignUp = "SIGNUP", kLogin = "Login", kServer = "Server", kPassword = "Password",
                           kGateway = "Gateway";
using Kind = SettingChange::Kind;

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::any_of(names, [&](std::string_view one) { return EqualsNoCase(name, one); });
}

struct Settings {
  const ProfileStore &settings, &site;
};

// ---- Changing the settings

void Apply(const SettingChange& change, ProfileStore& store) {
  const auto is_same = [&](const std::string& value) { return EqualsNoCase(value, change.value.text); };
  switch (change.kind) {
    case Kind::kClear:
      return store.ClearSection(change.section, change.sub);
    case Kind::kSet:
      return store.SetString(change.section, change.sub, change.key, change.value.text);
    case Kind::kAdd:
      if (std::ranges::none_of(store.GetValues(change.section, change.sub, change.key), is_same))
        store.AddValue(change.section, change.sub, change.key, change.value.text);
  }
}

// What the settings will be once they have been written and read: a key from the script may hold a "=".
ProfileStore Preview(const std::vector<SettingChange>& changes, ProfileStore settings) {
  for (const SettingChange& change : changes)
    if (!change.value.is_secret) Apply(change, settings);
  ProfileStore read;
  read.Parse(settings.Format());
  return read;
}

// ---- What a script may change

// The key as it will be read from the file, where it ends at the first "=".
std::string StoredKey(const std::string& key) {
  ProfileStore store;
  store.SetString(kMail, "", key, "x");
  std::string line = store.GetLines(kMail, "").front();
  return CutToken(line, '=');
}

// The line in [PROVIDER x] for a mail account that its script has made. It no longer fits once the user has put another
// server there.
std::string AccountNote(const std::string& number, const ProfileStore& settings) {
  const std::string server = settings.GetString(kMailServer, number, kServer);
  return server.empty() ? number : number + " " + server;
}

// An earlier version has left no note of the accounts that scripts have made, and other accounts may have their
// numbers.
bool KnowsLogin(const CompiledScript& script, const std::string& number, const Settings& before) {
  std::vector<SettingChange> changes;
  std::ranges::copy_if(script.changes, std::back_inserter(changes), [&](const SettingChange& change) {
    return EqualsNoCase(change.section, kMailServer) && change.sub == number;
  });
  const std::string password = ServerPassword::OfMailbox(number).Stored(before.site);
  const auto names_password = [&](const SettingChange& change) {
    return change.value.is_secret && EqualsNoCase(StoredKey(change.key), kPassword) &&
           MayChangeLogin(password, change.value.text, script.entered_passwords);
  };
  const std::string server = before.settings.GetString(kMailServer, number, kServer);
  return !server.empty() && std::ranges::any_of(changes, names_password) &&
         EqualsNoCase(Preview(changes, before.settings).GetString(kMailServer, number, kServer), server);
}

bool MayChangeAccount(const CompiledScript& script, const std::string& number, const Settings& before) {
  const std::optional<std::uint32_t> value = ParseWholeNumber(number);
  if (!value || std::to_string(*value) != number) return false;  // "01" would be read as another account's number
  const std::string own = AccountNote(number, before.settings);
  for (const std::string& made : before.settings.GetValues(kProviderSection, script.provider, kScriptAccount))
    if (EqualsNoCase(made, own)) return true;
  // Other users of the installation keep their passwords in the site text, by the numbers of their own accounts.
  const bool is_free = before.settings.GetString(kMailServer, number, kServer).empty() &&
                       before.site.GetLines(kMailServer, number).empty();
  return is_free || KnowsLogin(script, number, before);
}

bool MayChange(const SettingChange& change, const CompiledScript& script, const std::set<std::string>& accounts) {
  const std::string key = change.kind == Kind::kClear ? "" : StoredKey(change.key);
  const bool is_secret = change.value.is_secret;
  // Letters are sent with these names, and the next run of the script reads the login as no secret.
  const bool is_typed_login =
      EqualsNoCase(key, kLogin) && script.HoldsAnswer(kLogin) && change.value.text == script.variables.ValueOf(kLogin);
  if (EqualsNoCase(change.section, kAccess))
    return EqualsNoCase(change.sub, script.provider) &&
           (!is_secret || is_typed_login || !IsOneOf(key, {"Domain", "Hostname", "Local", "ModerateMail", kLogin}));
  if (EqualsNoCase(change.section, kDial)) return EqualsNoCase(change.sub, script.provider);
  if (EqualsNoCase(change.section, kMailServer))
    return (!is_secret || EqualsNoCase(key, kPassword)) && accounts.contains(change.sub);
  if (is_secret || !change.sub.empty()) return false;
  return (EqualsNoCase(change.section, kMail) && EqualsNoCase(key, kGateway)) ||
         (EqualsNoCase(change.section, kSignUp) && IsOneOf(key, {kServer, kLogin, kPassword}));
}

struct SortedChanges {
  std::vector<SettingChange> allowed, refused;
};

SortedChanges SortChanges(const CompiledScript& script, const Settings& before) {
  std::set<std::string> named, accounts;
  for (const SettingChange& change : script.changes)
    if (EqualsNoCase(change.section, kMailServer) && named.insert(change.sub).second &&
        MayChangeAccount(script, change.sub, before))
      accounts.insert(change.sub);

  SortedChanges sorted;
  for (SettingChange change : script.changes) {
    // All else in that section has nothing to do with the provider.
    if (change.kind == Kind::kClear && EqualsNoCase(change.section, kMail))
      change = {Kind::kSet, change.section, change.sub, std::string(kGateway)};
    (MayChange(change, script, accounts) ? sorted.allowed : sorted.refused).push_back(std::move(change));
  }
  return sorted;
}

// ---- Storing it

// A server that the script puts into a mailbox must not be told the password of any other. One that the user has just
// entered is meant for it.
void ForgetPasswordsOfOtherServers(const Settings& before, const ProfileStore& after,
                                   const std::vector<std::string>& entered, ProfileStore& site) {
  Secrets known;
  for (const std::string& number : before.site.SubKeys(kMailServer))
    known.Add(ServerPassword::OfMailbox(number).Stored(before.site));
  for (const std::string& number : after.SubKeys(kMailServer)) {
    const ServerPassword own = ServerPassword::OfMailbox(number);
    const std::string server = after.GetString(kMailServer, number, kServer), password = own.Stored(site);
    const bool is_new = !EqualsNoCase(server, before.settings.GetString(kMailServer, number, kServer));
    const bool is_known = known.Mask(password) != password && std::ranges::find(entered, password) == entered.end();
    if (is_new || password != own.Stored(before.site)) own.Write(site, server, is_new && is_known ? "" : password);
  }
}

// The login and the organization are no secrets: the next script run or every letter would tell them. But a question
// may hide a login while it is typed.
void StoreAccount(const CompiledScript& script, ProfileStore& site) {
  for (const std::string_view key :
       {kLogin, kPassword, std::string_view("POPpassword"), std::string_view("NewsPassword")})
    if (const ScriptText* value = script.variables.ScriptVariable(key);
        value && (!value->is_secret || IsPasswordName(key) || script.HoldsAnswer(key)))
      site.SetString(kAccess, script.provider, key, value->text);
  if (const ScriptText* organization = script.variables.ScriptVariable("ORGANIZATION");
      organization && !organization->is_secret)
    site.SetString("INFO", "", "Organization", organization->text);
}

void NoteAccounts(const CompiledScript& script, const std::vector<SettingChange>& changes, ProfileStore& settings) {
  for (const SettingChange& change : changes)
    if (EqualsNoCase(change.section, kMailServer))
      Apply({Kind::kAdd,
             std::string(kProviderSection),
             script.provider,
             std::string(kScriptAccount),
             {AccountNote(change.sub, settings)}},
            settings);
}

}  // namespace

bool AcceptSignUpServer(const Configuration& configuration, const CompiledScript& script, ScriptUser& user) {
  const ProfileStore& before = configuration.settings();
  const ProfileStore after = Preview(SortChanges(script, {before, configuration.site.Read()}).allowed, before);
  const std::string server = after.GetString(kSignUp, "", kServer);
  if (server.empty() || EqualsNoCase(server, before.GetString(kSignUp, "", kServer))) return true;
  return user.Ask({.title = LoadString(text::kSignUpServerTitle),
                   .lines = {LoadString(text::kSignUpServerWillBe), server, "", LoadString(text::kSignUpServerGetsCard),
                             LoadString(text::kUseSignUpServer)},
                   .type = ScriptQuestion::Type::kNoYes}) == "YES";
}

bool StoreConfiguration(Configuration& configuration, const CompiledScript& script) {
  ProfileFile& settings = configuration.settings();
  const ProfileStore before = settings;
  SortedChanges changes;
  const bool sealed = configuration.site.Change([&](ProfileStore& site) {
    const ProfileStore site_before = site;
    changes = SortChanges(script, {before, site_before});
    site.RemoveSection(kDial, script.provider);
    for (const SettingChange& change : changes.allowed)
      if (change.value.is_secret) Apply(change, site);
    ForgetPasswordsOfOtherServers({before, site_before}, Preview(changes.allowed, before), script.entered_passwords,
                                  site);
    StoreAccount(script, site);
  });
  if (!sealed) return false;
  for (const SettingChange& change : changes.allowed)
    if (!change.value.is_secret) Apply(change, settings);
  NoteAccounts(script, changes.allowed, settings);
  for (const SettingChange& change : changes.refused)
    LogTimedId(text::kChangeLeftOut, script.title, change.section + (change.sub.empty() ? "" : " ") + change.sub,
               change.key);
  const auto left_out = std::ranges::find_if(
      changes.refused, [](const SettingChange& change) { return EqualsNoCase(change.section, kMailServer); });
  if (left_out != changes.refused.end())
    GetPrompts().Show({.title = script.title, .lines = {FormatRes(text::kAccountLeftOut, left_out->sub)}});
  return settings.Save();
}

}  // namespace duvariv
