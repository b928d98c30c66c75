#include "duvariv/script/script_file.h"

#include <algorithm>

#include "core/file/path_names.h"
#include "duvariv/script/script_compiler.h"
#include "duvariv/script/strings.h"
#include "duvariv/shell/settings/configuration.h"
#include "duvariv/shell/settings/server_password.h"
#include "platform/base/resources.h"

namespace duvariv {
namespace {

void Apply(const SettingChange& change, ProfileStore& store) {
  const auto is_same = [&](const std::string& value) { return EqualsNoCase(value, change.value.text); };
  switch (change.kind) {
    case SettingChange::Kind::kClear:
      return store.ClearSection(change.section, change.sub);
    case SettingChange::Kind::kSet:
      return store.SetString(change.section, change.sub, change.key, change.value.text);
    case SettingChange::Kind::kAdd:
      if (std::ranges::none_of(store.GetValues(change.section, change.sub, change.key), is_same))
        store.AddValue(change.section, change.sub, change.key, change.value.text);
  }
}

// What the settings will be once they have been written and read: a name from the script may hold a line end.
ProfileStore Preview(const std::vector<SettingChange>& changes, ProfileStore settings) {
  for (const SettingChange& change : changes)
    if (!change.value.is_secret) Apply(change, settings);
  ProfileStore read;
  read.Parse(settings.Format());
  return read;
}

// The script may come from anybody, and whoever is named here gets what the user enters at a sign-up.
bool AcceptSignUpServer(const ProfileStore& before, const ProfileStore& after, ScriptUser& user) {
  const std::string server = after.GetString("SIGNUP", "", "Server");
  if (server.empty() || EqualsNoCase(server, before.GetString("SIGNUP", "", "Server"))) return true;
  return user.Ask({.title = LoadString(text::kSignUpServerTitle),
                   .lines = {LoadString(text::kSignUpServerWillBe), server, "", LoadString(text::kSignUpServerGetsCard),
                             LoadString(text::kUseSignUpServer)},
                   .type = ScriptQuestion::Type::kNoYes}) == "YES";
}

struct Settings {
  const ProfileStore &settings, &site;
};

// A server that the script puts into a mailbox must not be told the password of any other. One that the user has just
// entered is meant for it.
void ForgetPasswordsOfOtherServers(const Settings& before, const ProfileStore& after,
                                   const std::vector<std::string>& entered, ProfileStore& site) {
  Secrets known;
  for (const std::string& number : before.site.SubKeys("MAILSERVER"))
    known.Add(ServerPassword::OfMailbox(number).Stored(before.site));
  for (const std::string& number : after.SubKeys("MAILSERVER")) {
    const ServerPassword own = ServerPassword::OfMailbox(number);
    const std::string server = after.GetString("MAILSERVER", number, "Server"), password = own.Stored(site);
    const bool is_new = !EqualsNoCase(server, before.settings.GetString("MAILSERVER", number, "Server"));
    const bool is_known = known.Mask(password) != password && std::ranges::find(entered, password) == entered.end();
    if (is_new || password != own.Stored(before.site)) own.Write(site, server, is_new && is_known ? "" : password);
  }
}

void AddParameters(CompiledScript& script) {
  script.changes.push_back({SettingChange::Kind::kClear, "DIAL", script.provider});
  for (int number = 1;; ++number) {
    const std::string name = ParameterName(number);
    const ScriptText* value = script.variables.ScriptVariable(name);
    if (!value) return;
    script.changes.push_back({SettingChange::Kind::kSet, "DIAL", script.provider, name, *value});
  }
}

void StoreAccount(const CompiledScript& script, ProfileStore& site) {
  for (const std::string_view key : {"Login", "Password", "POPpassword", "NewsPassword"})
    if (const ScriptText* value = script.variables.ScriptVariable(key))
      site.SetString("ACCESS", script.provider, key, value->text);
  site.SetString("INFO", "", "Organization", script.variables.ValueOf("ORGANIZATION"));
}

}  // namespace

std::optional<std::string> ReadScriptText(const Configuration& configuration, std::string_view name) {
  const std::string path = configuration.folder() + std::string(name);
  XFile file;
  DWORD error = 0;
  if (name.empty() || !file.Open(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, &error))
    return std::nullopt;
  return file.ReadAll();
}

std::optional<CompiledScript> ScriptFile::Compile(RunMode mode, const Call& call) const {
  return Compile(mode, call, {});
}

std::optional<CompiledScript> ScriptFile::Compile(RunMode mode, const Call& call,
                                                  const StartValues& start_values) const {
  const bool needs_site = mode != RunMode::kHeader && mode != RunMode::kCheck;
  const std::optional<std::string> text = ReadScriptText(configuration_, name_);
  if (!text || (needs_site && !configuration_.site.IsOpen())) return std::nullopt;
  CompiledScript script;
  ScriptCompiler compiler({configuration_, user_, call, start_values, mode, script}, name_, *text);
  if (!compiler.Compile()) return std::nullopt;
  return script;
}

std::optional<CompiledScript> ScriptFile::RunConfiguration(const StartValues& start_values) const {
  std::optional<CompiledScript> script = Compile(RunMode::kConfigure, Call(), start_values);
  if (!script) return std::nullopt;
  AddParameters(*script);
  const ProfileStore before = configuration_.settings(), after = Preview(script->changes, before);
  if (!AcceptSignUpServer(before, after, user_)) return std::nullopt;
  const bool sealed = configuration_.site.Change([&](ProfileStore& site) {
    const ProfileStore site_before = site;
    site.RemoveSection("DIAL", script->provider);
    for (const SettingChange& change : script->changes)
      if (change.value.is_secret) Apply(change, site);
    ForgetPasswordsOfOtherServers({before, site_before}, after, script->entered_passwords, site);
    StoreAccount(*script, site);
  });
  if (!sealed) return std::nullopt;
  for (const SettingChange& change : script->changes)
    if (!change.value.is_secret) Apply(change, configuration_.settings());
  if (!configuration_.settings().Save()) return std::nullopt;
  return script;
}

}  // namespace duvariv
