/*
 * Ties access scripts to providers, and turns what a script and its questions yield into the
 * provider's settings. A set-up has two halves: AskForProvider() compiles the script, has the user
 * confirm it where needed and gathers a ProviderSetUp, which CompleteProvider() then stores before
 * it marks the provider as completed. AskForNewProvider() puts a copy of a general script before
 * the first half, and DropSetUp() deletes that copy if nothing comes of it. Dialling uses the
 * shorter path of UseProviderOf(), which only reads the script's header and switches providers.
 * The settings, the site's store and configuration.account are shared by them all.
 */
#include "duvariv/dial/connections/provider_setup.h"

#include <algorithm>

#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "duvariv/dial/connections/strings.h"
#include "duvariv/script/script_changes.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace duvariv {
namespace {

constexpr std::string_view kAccess = "ACCESS", kDial = "DIAL", kScript = "Script";

// What was known of a provider before its script ran, by the names of the script's variables.
struct KnownAnswers {
  // What the last run has given.
  std::string Earlier(std::string_view name) const {
    // An empty value counts as missing here, so the site's value shows through wherever the
    // settings hold nothing.
    const std::string answer = settings.GetString(kAccess, provider, name);
    return answer.empty() ? site.GetString(kAccess, provider, name) : answer;
  }
  // What is set now. The user may have changed it since.
  std::string Present(std::string_view name, const std::string& otherwise = "") const {
    // Unlike in Earlier(), a name that is there with an empty value gives "" and not `otherwise`:
    // a setting that the user has cleared stays cleared.
    const auto found = present.find(name);
    return found == present.end() ? otherwise : found->second;
  }

  const std::string provider;
  const ProfileStore settings, site;
  const StartValues present;
};

// What a setting of the provider becomes. The script's value for it stands in a variable: its own, or a substitute,
// such as LOGIN for POPUSER. The first rule that fits decides.
std::string SettingAfter(const CompiledScript& script, const KnownAnswers& known, std::string_view setting,
                         std::string_view variable) {
  // Servers and letters are told everything but passwords, so SET MAILDOMAIN = "%PASSWORD%.example" doesn't count. A
  // login does, even if its question hides what is typed.
  const ScriptText* const value = script.variables.ScriptVariable(variable);
  // Present() gets no substitute here, so if nothing is set yet, the setting becomes "" rather
  // than the text with the secret in it.
  if (value && value->is_secret && !IsPasswordName(setting) && !script.HoldsAnswer(variable))
    return known.Present(setting);

  // The earlier value is looked up under the variable and the present one under the setting: for
  // POPUSER taken from LOGIN, these are LOGIN and POPUSER. Where nothing is set, `present` equals
  // `given`, so the rules below that return `present` then yield the script's value. For a setting
  // that isn't a server and wasn't asked for, earlier "a", present "c" and given "b" make "b", but
  // given "a" leaves "c".
  const std::string given = script.variables.ValueOf(variable), earlier = known.Earlier(variable),
                    present = known.Present(setting, given);
  // The user was asked: he has left his login as it is, or has answered.
  if (script.kept.contains(setting)) return present;
  if (script.HoldsAnswer(setting)) return given;
  // The user has chosen another server since, such as a bridge. The script's must not be told the login for it.
  const bool is_server = setting.ends_with("SERVER");
  // With "pop.example" from the last run and "localhost" set now, "localhost" stays, even if the
  // script has meanwhile moved to "pop2.example". A difference in case alone doesn't count as the
  // user's choice.
  if (is_server && !present.empty() && !EqualsNoCase(present, earlier)) return present;
  // The script has completed the user's answer, such as "ann" to "ann@example.com".
  if (script.answers.contains(setting)) return given;
  // The script has set it without asking. If it only repeats the last run, the user's changes since then stay.
  return earlier.empty() || earlier == given ? present : given;
}

ProviderAnswers AnswersOf(const CompiledScript& script, const KnownAnswers& known) {
  const auto has = [&](std::string_view variable) { return script.variables.ScriptVariable(variable) != nullptr; };
  // The substitute steps in only if the script has no variable of the setting's own name. A
  // POPUSER that exists but is empty still takes precedence over LOGIN.
  const auto value = [&](std::string_view setting, std::string_view substitute = {}) {
    return SettingAfter(script, known, setting, substitute.empty() || has(setting) ? setting : substitute);
  };
  ProviderAnswers answers{.mail_domain = value("MAILDOMAIN"),
                          .pop_server = value("POPSERVER"),
                          .pop_user = value("POPUSER", "LOGIN"),
                          .pop_password = value("POPPASSWORD", "PASSWORD"),
                          .smtp_server = value("SMTPSERVER"),
                          .news_user = value("NEWSUSER"),
                          .news_password = value("NEWSPASSWORD"),
                          .entered = script.entered_passwords};
  // An empty value leaves keep_mail at its default. Otherwise "no" in any case turns it off, and
  // whatever else the script says turns it on.
  if (const std::string keep = value("KEEPMAIL"); !keep.empty()) answers.keep_mail = !EqualsNoCase(keep, "NO");
  // The news server stays without a value when the script has no such variable, which differs from
  // a script that sets it to nothing.
  if (has("NEWSSERVER")) answers.news_server = value("NEWSSERVER");
  return answers;
}

// A server that takes the place of another one isn't told its password, but the user is asked for the new one's. False
// when he cancels.
bool AskForNewPasswords(ScriptUser& user, const KnownAnswers& known, ProviderAnswers& answers) {
  // Collects the passwords of the last run as well as those set now, since the user may have
  // changed them in between and the script may still yield either.
  Secrets old_passwords;
  for (const std::string_view name : {"PASSWORD", "POPPASSWORD", "NEWSPASSWORD"}) {
    old_passwords.Add(known.Earlier(name));
    old_passwords.Add(known.Present(name));
  }
  const auto ask = [&](const std::string& old_server, const std::string& server, std::string& password) {
    // A first server replaces nothing, and neither does one that is dropped or spelt in other
    // letters. Going from "pop.example" to "mail.example" does.
    const bool is_replaced = !old_server.empty() && !server.empty() && !EqualsNoCase(old_server, server);
    // A password typed during this run was meant for the script's servers, so it may go to the new
    // one even if it equals the old one.
    const bool is_entered = std::ranges::find(answers.entered, password) != answers.entered.end();
    const bool holds_old_one = old_passwords.Mask(password) != password;  // "a%POPPASSWORD%" does, too.
    if (!is_replaced || is_entered || !holds_old_one) return true;
    const std::optional<std::string> answer =
        user.Ask({.title = LoadString(text::kNewServerTitle),
                  .lines = {LoadString(text::kScriptNamesServer), server, "", LoadString(text::kGiveServerPassword)},
                  .type = ScriptQuestion::Type::kPassword,
                  .may_be_empty = true,
                  .label = LoadString(text::kServerPasswordLabel)});
    password = answer.value_or("");
    // An answer counts as entered from here on, so the news server's turn doesn't ask again about
    // the same password. An empty answer is accepted too; only a cancelled question gives false.
    if (!password.empty()) answers.entered.push_back(password);
    return answer.has_value();
  };
  // The news question is skipped once the first one is cancelled. A script that names no news
  // server passes as "", which replaces nothing.
  return ask(known.Present("POPSERVER"), answers.pop_server, answers.pop_password) &&
         ask(known.Present("NEWSSERVER"), answers.news_server.value_or(""), answers.news_password);
}

// A trace in either store is enough, whether the provider's set-up was completed or not.
bool IsKnownProvider(const Configuration& configuration, const std::string& provider) {
  const ProfileStore site = configuration.site.Read();
  for (const std::string_view section : {kAccess, kDial, kProviderSection})
    if (configuration.settings().FindSection(section, provider) || site.FindSection(section, provider)) return true;
  return false;
}

// "Any provider 2", the provider ANY2, in ANY2.ACC.
std::optional<InstalledScript> CopyScript(const Configuration& configuration, const InstalledScript& original) {
  std::optional<std::string> text = ReadScriptText(configuration, original.file_name);
  if (!text) return std::nullopt;
  InstalledScript copy;
  int number = 2;
  // File, provider and title must carry the same number, so it goes up only after the title has
  // used it. If ANY2.ACC exists or ANY2 is known, the next round tries ANY3, ANY3.ACC and "Any
  // provider 3".
  do {
    copy.provider = original.provider + std::to_string(number);
    copy.file_name = copy.provider + ".ACC";
    copy.title = original.title + " " + std::to_string(number++);
  } while (PathExists(configuration.folder() + copy.file_name) || IsKnownProvider(configuration, copy.provider));

  std::string lines;
  // Only the title and the tag are rewritten, because they are what sets the copy apart from the
  // original. The other lines are carried over, with the line feed that the cut took away put
  // back.
  while (!text->empty()) {
    const std::string line = CutToken(*text, '\n');
    const std::string_view statement = Trim(line);
    if (StartsWithNoCase(statement, "IDENT"))
      lines = "IDENT\t" + copy.title + "\r\n";  // without the stamp above it
    else if (StartsWithNoCase(statement, "TAG"))
      lines += "TAG \"" + copy.provider + "\"\r\n";
    else
      lines += line + "\n";
  }
  XFile file;
  // CREATE_NEW makes this fail rather than overwrite a file that has appeared since the name was
  // chosen. Close() counts as well, since a write may fail as late as that.
  const bool is_written = file.Open(configuration.folder() + copy.file_name, GENERIC_WRITE, 0, CREATE_NEW) &&
                          file.WriteString(lines) && file.Close();
  return is_written ? std::optional(copy) : std::nullopt;
}

// Whether the provider was set up with this script. File names differ by case.
bool IsScriptOf(const Configuration& configuration, const std::string& script, const std::string& provider) {
  const ProfileStore& settings = configuration.settings();
  const auto is_noted = [&](const std::string& other) {
    return std::ranges::count(settings.GetValues(kProviderSection, other, kScript), script) > 0;
  };
  // The notes decide first, and the order matters: a script noted for this provider is its own
  // even if it is noted for another one too.
  if (is_noted(provider)) return true;
  // It was another provider's, and has been replaced by a script that names this one.
  if (std::ranges::any_of(settings.SubKeys(kProviderSection), is_noted)) return false;
  // Earlier versions noted no scripts. The provider's name is taken from the settings, since the script may spell it in
  // other letters.
  const auto uses_it = [&](const std::string& connection) {
    return AccessScriptOf(configuration, connection) == script;
  };
  // The provider is compared without regard to case, but the file name exactly, with the spelling
  // from the settings. If the script says "any2" and the settings know "ANY2", then "ANY2.ACC"
  // fits and "any2.ACC" doesn't.
  const auto has_its_name = [&](const std::string& known) {
    return EqualsNoCase(known, provider) && script == known + ".ACC";
  };
  // A connection that dials with the script is proof enough. The likeness of names counts only as
  // long as no script at all is noted for the provider.
  return std::ranges::any_of(ListConnections(configuration), uses_it) ||
         (settings.GetValues(kProviderSection, provider, kScript).empty() &&
          (std::ranges::any_of(settings.SubKeys(kAccess), has_its_name) ||
           std::ranges::any_of(configuration.site.Read().SubKeys(kAccess), has_its_name)));
}

void NoteScript(ProfileStore& settings, const std::string& script, const std::string& provider) {
  // A provider may have several values under this one name, one for each script. The count keeps a
  // repeated set-up from adding the same script twice.
  if (!script.empty() && std::ranges::count(settings.GetValues(kProviderSection, provider, kScript), script) == 0)
    settings.AddValue(kProviderSection, provider, kScript, script);
}

// A provider may have several scripts. But anybody can write one that names him, and it is told the login.
bool NeedsTrust(const Configuration& configuration, const std::string& script, const std::string& provider) {
  // For an unknown provider there is no stored login that the script could get hold of, so the
  // user isn't bothered.
  return IsKnownProvider(configuration, provider) && !IsScriptOf(configuration, script, provider);
}

bool IsTrusted(ScriptUser& user, const std::string& script, const std::string& provider) {
  // A cancelled question gives no answer, which compares unequal to "YES" and so counts as a
  // refusal.
  return user.Ask({.title = LoadString(text::kKnownProviderTitle),
                   .lines = {FormatRes(text::kScriptNamesProvider, script), provider, "",
                             LoadString(text::kScriptGetsLogin)},
                   .type = ScriptQuestion::Type::kNoYes}) == "YES";
}

void ShowInvalidScript() {
  GetPrompts().Show({.title = LoadString(text::kAccessScriptTitle), .lines = {LoadString(text::kInvalidScript)}});
}

// The answers to questions are stored already.
void RememberGivenValues(const CompiledScript& script, ProfileStore& settings) {
  // At the next run KnownAnswers::Earlier() reads these back, and SettingAfter() tells by them
  // whether the script or the user has changed a setting. Secret values are left out, and no
  // password is in the list.
  for (const std::string_view name : {"POPSERVER", "POPUSER", "SMTPSERVER", "NEWSSERVER", "NEWSUSER", "KEEPMAIL"})
    if (const ScriptText* value = script.variables.ScriptVariable(name); value && !value->is_secret)
      settings.SetString(kAccess, script.provider, name, value->text);
}

void SelectProvider(Configuration& configuration, const std::string& provider) {
  ProfileFile& settings = configuration.settings();
  std::string& current = configuration.account.provider;
  // The gateway is switched while `current` still names the former provider. Another spelling of
  // the same name isn't a switch, though the exact comparison below does store the new spelling.
  if (!current.empty() && !EqualsNoCase(current, provider)) SwitchGateway(settings, current, provider);
  current = provider;
  if (settings.GetString(kAccess, "", "Provider") != provider) settings.SetString(kAccess, "", "Provider", provider);
}

// The provider is the current one already: the gateway that the script names must not count as the former one's.
bool StoreAnswers(Configuration& configuration, const ProviderSetUp& set_up) {
  // A set-up whose questions were skipped has nothing to store, and that is a success.
  if (!set_up.configured) return true;
  if (!StoreConfiguration(configuration, *set_up.configured)) return false;
  if (set_up.answers) RememberGivenValues(*set_up.configured, configuration.settings());
  return true;
}

}  // namespace

std::vector<InstalledScript> ListAccessScripts(Configuration& configuration) {
  // Reading a header is no occasion to ask the user anything, so a plain ScriptUser stands in for
  // him. Scripts that don't compile are left out of the list without a message.
  ScriptUser nobody;
  std::vector<InstalledScript> scripts;
  for (const std::string& name : FindFileNames(configuration.folder() + "*.ACC"))
    if (const auto header = ScriptFile(configuration, name, nobody).Compile(RunMode::kHeader))
      scripts.push_back({name, header->provider, header->title});
  return scripts;
}

bool IsProviderCompleted(const Configuration& configuration, std::string_view provider) {
  // The empty name must be ruled out, since the settings keep values under ACCESS that belong to
  // no provider, such as the name of the current one.
  return !provider.empty() && configuration.settings().GetBool("ACCESS", provider, "Completed", false);
}

bool HasAccessAccount(Configuration& configuration) {
  const std::vector<std::string> connections = ListConnections(configuration);
  // If the current provider is completed, one connection of whatever kind will do, and the scripts
  // needn't be compiled. Otherwise a connection counts only if its script is installed and belongs
  // to a completed provider.
  if (IsProviderCompleted(configuration, configuration.account.provider)) return !connections.empty();
  const std::vector<InstalledScript> scripts = ListAccessScripts(configuration);
  return std::ranges::any_of(connections, [&](const std::string& connection) {
    const std::string file_name = AccessScriptOf(configuration, connection);
    const auto script = std::ranges::find(scripts, file_name, &InstalledScript::file_name);
    return script != scripts.end() && IsProviderCompleted(configuration, script->provider);
  });
}

bool SetCurrentProvider(Configuration& configuration, const std::string& provider, const ProviderAnswers* answers) {
  ProfileFile& settings = configuration.settings();
  AccessAccount& account = configuration.account;
  SelectProvider(configuration, provider);
  const ProfileStore site = configuration.site.Read();
  // Replaces whatever the account held, such as the login that the wizard has gathered. The
  // provider's answers must therefore be stored before this is called.
  account.login = site.GetString("ACCESS", provider, "Login");
  account.password = site.GetString("ACCESS", provider, "Password");
  return settings.Save() && RefreshProviderSettings(configuration, answers);
}

void LogLocalNames(const Configuration& configuration) {
  if (!configuration.site.IsOpen()) return;
  const store::SiteValues site = configuration.files().installation().site->values();
  LogPrintId(text::kLocalDomainLine, site.domain);
  LogPrintId(text::kThisMachineLine, site.hostname);
}

bool UseProviderOf(Configuration& configuration, ScriptUser& user, const std::string& script) {
  const std::optional<CompiledScript> header = ScriptFile(configuration, script, user).Compile(RunMode::kHeader);
  if (!header) return false;
  if (NeedsTrust(configuration, script, header->provider)) {
    if (!IsTrusted(user, script, header->provider)) return false;
    // With the note, IsScriptOf() recognizes the script next time, and the user isn't asked again.
    NoteScript(configuration.settings(), script, header->provider);
  }
  // Set before the early return below, because a provider may have several scripts: the script can
  // change while the provider stays the same.
  configuration.account.script = script;
  if (EqualsNoCase(header->provider, configuration.account.provider)) return true;
  if (!SetCurrentProvider(configuration, header->provider)) return false;
  LogLocalNames(configuration);
  return true;
}

void UseProviderOfCurrentConnection(Configuration& configuration) {
  const std::string script = AccessScriptOf(configuration, CurrentConnectionName(configuration));
  ScriptUser nobody;
  if (!script.empty()) static_cast<void>(UseProviderOf(configuration, nobody, script));
}

std::optional<ProviderSetUp> AskForProvider(Configuration& configuration, ScriptUser& user, const std::string& script,
                                            Questions questions) {
  const ScriptFile file(configuration, script, user);
  // The whole script is checked before the user is asked for trust or answers, so that he doesn't
  // fill in the questions of a script that can't be used.
  const std::optional<CompiledScript> checked = file.Compile(RunMode::kCheck);
  if (!checked) {
    ShowInvalidScript();
    return std::nullopt;
  }
  if (NeedsTrust(configuration, script, checked->provider) && !IsTrusted(user, script, checked->provider))
    return std::nullopt;
  ProviderSetUp set_up{
      .script = script, .provider = checked->provider, .title = checked->title, .can_dial = checked->can_dial};
  // When the questions are skipped, `configured` and `answers` both stay empty, and
  // CompleteProvider() then only selects, notes and marks the provider.
  if (questions == Questions::kAlways || !IsProviderCompleted(configuration, checked->provider)) {
    // What the first-time wizard or the sign-up has gathered is new.
    const bool is_known =
        IsProviderCompleted(configuration, checked->provider) && !configuration.account.is_from_wizard;
    // Must be gathered before the script runs, or the new values would pass for earlier ones. For
    // a provider that isn't known there are no present values, so the script's own prevail.
    const KnownAnswers known{checked->provider, configuration.settings(), configuration.site.Read(),
                             is_known ? PresentAnswers(configuration, checked->provider) : StartValues()};
    std::optional<CompiledScript> configured = file.RunConfiguration(known.present);
    if (!configured) return std::nullopt;
    // The account that signs others up has no mail.
    if (!configuration.IsSignUpPending()) {
      set_up.answers = AnswersOf(*configured, known);
      // Comes before anything is handed to CompleteProvider(): if the user cancels here, the whole
      // set-up is given up.
      if (!AskForNewPasswords(user, known, *set_up.answers)) return std::nullopt;
    }
    // AnswersOf() has to be done with the script by now, since this moves it away.
    set_up.configured = std::make_shared<const CompiledScript>(std::move(*configured));
  }
  return set_up;
}

std::optional<ProviderSetUp> AskForNewProvider(Configuration& configuration, ScriptUser& user,
                                               const std::string& script) {
  ScriptUser nobody;
  const std::optional<CompiledScript> header = ScriptFile(configuration, script, nobody).Compile(RunMode::kHeader);
  const bool stands_for_any =
      header && (EqualsNoCase(header->provider, kAnyProvider) || EqualsNoCase(header->provider, kAnyModemProvider));
  // The first provider set up with a general script uses it as it is. Only when that one is
  // completed does the next need a copy, as both would otherwise share one name and its settings.
  if (!stands_for_any || !IsProviderCompleted(configuration, header->provider))
    return AskForProvider(configuration, user, script, Questions::kUnlessCompleted);

  const std::optional<InstalledScript> copy = CopyScript(configuration, {script, header->provider, header->title});
  if (!copy) return std::nullopt;
  // One that still names the first provider would count as its own, and be told its login.
  const auto copied = ScriptFile(configuration, copy->file_name, nobody).Compile(RunMode::kHeader);
  // The copy is compiled again because replacing its TAG line needn't have changed the provider
  // that the script ends up with.
  const bool is_apart = copied && EqualsNoCase(copied->provider, copy->provider);
  if (!is_apart) ShowInvalidScript();
  std::optional<ProviderSetUp> set_up;
  if (is_apart) set_up = AskForProvider(configuration, user, copy->file_name, Questions::kAlways);
  // The mark tells DropSetUp() that the file may go, should the caller not complete the set-up. If
  // there is none to return, nobody else would know of the copy, so it is deleted here.
  if (set_up)
    set_up->is_copy = true;
  else
    DropSetUp(configuration, {.script = copy->file_name, .provider = copy->provider, .is_copy = true});
  return set_up;
}

void DropSetUp(const Configuration& configuration, const ProviderSetUp& set_up) {
  if (set_up.is_copy) DeleteFile(configuration.folder() + set_up.script);
}

// The mark comes last, so that a set-up that was cut short is asked for again.
bool CompleteProvider(Configuration& configuration, const ProviderSetUp& set_up) {
  // Selecting comes first because StoreAnswers() relies on the provider being the current one, and
  // the answers are stored before SetCurrentProvider() reads the login back.
  SelectProvider(configuration, set_up.provider);
  if (!IsProviderCompleted(configuration, set_up.provider)) NoteNewProvider(configuration.settings(), set_up.provider);
  NoteScript(configuration.settings(), set_up.script, set_up.provider);
  if (!StoreAnswers(configuration, set_up) ||
      !SetCurrentProvider(configuration, set_up.provider, set_up.answers ? &*set_up.answers : nullptr))
    return false;
  configuration.account.script = set_up.script;
  configuration.settings().SetBool("ACCESS", set_up.provider, "Completed", true);
  // SetCurrentProvider() has saved already, but before the mark was set, so the settings need
  // saving once more.
  return configuration.settings().Save();
}

std::optional<std::string> RunAccessScriptSetup(Configuration& configuration, ScriptUser& user,
                                                const std::string& script, Questions questions) {
  const std::optional<ProviderSetUp> set_up = AskForProvider(configuration, user, script, questions);
  // A cancelled set-up and one that couldn't be stored look the same to the caller: no title.
  return set_up && CompleteProvider(configuration, *set_up) ? std::optional(set_up->title) : std::nullopt;
}

bool StartupProviderSetup(Configuration& configuration, ScriptUser& user) {
  const std::string provider = configuration.settings().GetString("ACCESS", "", "Provider");
  // Without a provider there is nothing to restore, and an open site is then all that is required.
  if (provider.empty()) return configuration.site.IsOpen();
  if (!SetCurrentProvider(configuration, provider)) return false;
  if (!IsProviderCompleted(configuration, provider)) return true;
  AdoptOlderConnection(configuration);
  const std::string script = AccessScriptOf(configuration, CurrentConnectionName(configuration));
  // A script that no longer compiles isn't taken over, but that doesn't make the start fail.
  if (ScriptFile(configuration, script, user).Compile(RunMode::kCheck)) configuration.account.script = script;
  return true;
}

bool ApplyWizardConnection(Configuration& configuration, ScriptUser& user, const WizardAnswers& answers) {
  if (answers.connection.empty() || answers.script.empty()) return false;
  ConnectionEntry connection;
  connection.Load(configuration, answers.connection);
  connection.access_script = answers.script;
  // Without a dial-up entry among the answers, the connection is a direct one.
  connection.SetDirect(configuration, !answers.dial_up);
  connection.point_of_presence = answers.point_of_presence;
  connection.is_isdn = answers.is_isdn;
  if (const auto header = ScriptFile(configuration, answers.script, user).Compile(RunMode::kHeader))
    connection.country = header->country;

  AccessAccount& account = configuration.account;
  // Both flags must stand before RunAccessScriptSetup(), because AskForProvider() reads them. A
  // new account sets both, another provider's neither, and the remaining kind only the second, so
  // that its login is taken from the wizard.
  configuration.SetSignUpPending(answers.account == WizardAnswers::Account::kNew);
  account.is_from_wizard = answers.account != WizardAnswers::Account::kOtherProvider;
  if (account.is_from_wizard) {
    account.login = answers.login;
    account.password = answers.password;
    account.domain = answers.domain;
  }
  const Questions questions = account.is_from_wizard ? Questions::kAlways : Questions::kUnlessCompleted;
  const bool is_set_up = RunAccessScriptSetup(configuration, user, answers.script, questions).has_value();
  // From now on the provider's questions are asked, unless the sign-up has yet to answer them.
  account.is_from_wizard = configuration.IsSignUpPending();
  if (!is_set_up || !connection.Save(configuration)) return false;

  if (answers.dial_up && !configuration.dialler->CreateOrUpdateEntry(0, connection, *answers.dial_up)) return false;
  LogLocalNames(configuration);
  // The connection becomes the current one only after its phone book entry was made, so a failure
  // there leaves the former choice in force.
  SetCurrentConnectionName(configuration, connection.name);
  return configuration.settings().Save();
}

bool WriteReadyConfiguration(Configuration& configuration, const ReadyConfiguration& wanted) {
  ProfileFile& settings = configuration.settings();
  const store::Installation& installation = configuration.files().installation();
  store::DataPaths{installation.admin_path, installation.mail_path, installation.news_path}.Write(settings);
  settings.SetString("PATHS", "", "Name1", configuration.SeatName());
  configuration.MarkSetUp();

  // Read, changed and written back as a whole, so that the other program settings keep their
  // values.
  ProgramSettings program = ProgramSettings::Read(settings);
  program.online_at_start = wanted.online_at_start;
  program.Write(settings);

  // The script itself is taken from its bundle when the program starts.
  const ConnectionEntry connection{.name = "Any provider", .access_script = kAnyProviderScript, .tariff = "(free)"};
  // No question is asked on this path: the set-up carries ready answers but no compiled script, so
  // StoreAnswers() has nothing to do and the answers take effect through SetCurrentProvider().
  SetCurrentConnectionName(configuration, connection.name);
  return connection.Save(configuration) &&
         CompleteProvider(configuration,
                          {.script = kAnyProviderScript, .provider = kAnyProvider, .answers = wanted.provider});
}

}  // namespace duvariv
