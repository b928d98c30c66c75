#include "duvariv/dial/connections/provider_setup.h"

#include "core/base/prompts.h"
#include "core/file/path_names.h"
#include "duvariv/dial/connections/strings.h"
#include "duvariv/shell/settings/mail_settings.h"
#include "duvariv/shell/text/log.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace duvariv {
namespace {

ProviderAnswers AnswersOf(const ScriptVariables& variables) {
  const auto first_of = [&](std::string_view name, std::string_view other) {
    return variables.ValueOf(variables.ScriptVariable(name) ? name : other);
  };
  return {.mail_domain = variables.ValueOf("MAILDOMAIN"),
          .pop_server = variables.ValueOf("POPSERVER"),
          .pop_user = first_of("POPUSER", "LOGIN"),
          .pop_password = first_of("POPPASSWORD", "PASSWORD"),
          .keep_mail = !EqualsNoCase(variables.ValueOf("KEEPMAIL"), "NO"),
          .smtp_server = variables.ValueOf("SMTPSERVER"),
          .news_server = variables.ValueOf("NEWSSERVER"),
          .news_user = variables.ValueOf("NEWSUSER"),
          .news_password = variables.ValueOf("NEWSPASSWORD")};
}

// A provider's relay takes mail from its own lines only, so each provider keeps the one that was used with it.
void SwitchGateway(ProfileStore& settings, const std::string& from, const std::string& to) {
  settings.SetString("ACCESS", from, "Gateway", settings.GetString("MAIL", "", "Gateway"));
  const std::vector<std::string> own = settings.GetValues("ACCESS", to, "Gateway");
  if (!own.empty()) settings.SetString("MAIL", "", "Gateway", own.front());
}

}  // namespace

std::vector<InstalledScript> ListAccessScripts(Configuration& configuration) {
  ScriptUser nobody;
  std::vector<InstalledScript> scripts;
  for (const std::string& name : FindFileNames(configuration.folder() + "*.ACC"))
    if (const auto header = ScriptFile(configuration, name, nobody).Compile(RunMode::kHeader))
      scripts.push_back({name, header->provider, header->title});
  return scripts;
}

bool IsProviderCompleted(const Configuration& configuration, std::string_view provider) {
  return !provider.empty() && configuration.settings().GetBool("ACCESS", provider, "Completed", false);
}

bool HasAccessAccount(const Configuration& configuration) {
  return IsProviderCompleted(configuration, configuration.account.provider) && !ListVidediduvus(configuration).empty();
}

bool SetCurrentProvider(Configuration& configuration, const std::string& provider, const ProviderAnswers* answers) {
  ProfileFile& settings = configuration.settings();
  AccessAccount& account = configuration.account;
  if (!account.provider.empty() && !EqualsNoCase(account.provider, provider))
    SwitchGateway(settings, account.provider, provider);
  account.provider = provider;
  if (settings.GetString("ACCESS", "", "Provider") != provider) settings.SetString("ACCESS", "", "Provider", provider);
  const ProfileStore site = configuration.site.Read();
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
  configuration.account.script = script;
  if (EqualsNoCase(header->provider, configuration.account.provider)) return true;
  if (!SetCurrentProvider(configuration, header->provider)) return false;
  LogLocalNames(configuration);
  return true;
}

void UseProviderOfCurrentVidediduvu(Configuration& configuration) {
  const std::string script = AccessScriptOf(configuration, CurrentVidediduvuName(configuration));
  ScriptUser nobody;
  if (!script.empty()) static_cast<void>(UseProviderOf(configuration, nobody, script));
}

std::optional<ProviderSetUp> AskForProvider(Configuration& configuration, ScriptUser& user, const std::string& script,
                                            Questions questions) {
  const ScriptFile file(configuration, script, user);
  const std::optional<CompiledScript> checked = file.Compile(RunMode::kCheck);
  if (!checked) {
    GetPrompts().Show({.title = LoadString(text::kAccessScriptTitle), .lines = {LoadString(text::kInvalidScript)}});
    return std::nullopt;
  }
  ProviderSetUp set_up{script, checked->provider, checked->title};
  if (questions == Questions::kAlways || !IsProviderCompleted(configuration, checked->provider)) {
    const std::optional<CompiledScript> configured = file.RunConfiguration();
    if (!configured) return std::nullopt;
    // The account that signs others up has no mail.
    if (!configuration.IsSignUpPending()) set_up.answers = AnswersOf(configured->variables);
  }
  return set_up;
}

// The mark comes last, so that a set-up that was cut short is asked for again.
bool CompleteProvider(Configuration& configuration, const ProviderSetUp& set_up) {
  if (!SetCurrentProvider(configuration, set_up.provider, set_up.answers ? &*set_up.answers : nullptr)) return false;
  configuration.account.script = set_up.script;
  configuration.settings().SetBool("ACCESS", set_up.provider, "Completed", true);
  return configuration.settings().Save();
}

std::optional<std::string> RunAccessScriptSetup(Configuration& configuration, ScriptUser& user,
                                                const std::string& script, Questions questions) {
  const std::optional<ProviderSetUp> set_up = AskForProvider(configuration, user, script, questions);
  return set_up && CompleteProvider(configuration, *set_up) ? std::optional(set_up->title) : std::nullopt;
}

bool StartupProviderSetup(Configuration& configuration, ScriptUser& user) {
  const std::string provider = configuration.settings().GetString("ACCESS", "", "Provider");
  if (provider.empty()) return configuration.site.IsOpen();
  if (!SetCurrentProvider(configuration, provider)) return false;
  if (!IsProviderCompleted(configuration, provider)) return true;
  MoveOlderVidediduvu(configuration);
  const std::string script = AccessScriptOf(configuration, CurrentVidediduvuName(configuration));
  if (ScriptFile(configuration, script, user).Compile(RunMode::kCheck)) configuration.account.script = script;
  return true;
}

bool ApplyWizardVidediduvu(Configuration& configuration, ScriptUser& user, const WizardAnswers& answers) {
  if (answers.connection.empty() || answers.script.empty()) return false;
  VidediduvuEntry connection;
  connection.Load(configuration, answers.connection);
  connection.access_script = answers.script;
  connection.SetDirect(configuration, !answers.dial_up);
  connection.point_of_presence = answers.point_of_presence;
  connection.is_isdn = answers.is_isdn;
  if (const auto header = ScriptFile(configuration, answers.script, user).Compile(RunMode::kHeader))
    connection.country = header->country;
  if (!connection.Save(configuration)) return false;

  AccessAccount& account = configuration.account;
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
  if (!is_set_up) return false;

  if (answers.dial_up && !configuration.dialler->CreateOrUpdateEntry(0, connection, *answers.dial_up)) return false;
  LogLocalNames(configuration);
  SetCurrentVidediduvuName(configuration, connection.name);
  return configuration.settings().Save();
}

bool WriteReadyConfiguration(Configuration& configuration, const ReadyConfiguration& wanted) {
  ProfileFile& settings = configuration.settings();
  const store::Installation& installation = configuration.files().installation();
  store::DataPaths{installation.admin_path, installation.mail_path, installation.news_path}.Write(settings);
  settings.SetString("PATHS", "", "Name1", configuration.SeatName());
  configuration.MarkSetUp();

  ProgramSettings program = ProgramSettings::Read(settings);
  program.online_at_start = wanted.online_at_start;
  program.Write(settings);

  // The script itself is taken from its bundle when the program starts.
  const VidediduvuEntry connection{.name = "Any provider", .access_script = kAnyProviderScript, .tariff = "(free)"};
  SetCurrentVidediduvuName(configuration, connection.name);
  return connection.Save(configuration) &&
         CompleteProvider(configuration, {kAnyProviderScript, kAnyProvider, "", wanted.provider});
}

}  // namespace duvariv
