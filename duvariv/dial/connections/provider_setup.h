// Choosing and setting up the access provider, who is named by the TAG of an access script.
//
//   [ACCESS]            Provider: the current one
//   [ACCESS provider]   Completed, once its questions were answered; what its script has given, by its variables' names
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "duvariv/dial/connections/dialler.h"
#include "duvariv/shell/settings/provider_settings.h"

namespace duvariv {

// The scripts that come with the program.
inline constexpr char kAnyProviderScript[] = "ANY.ACC", kAnyProvider[] = "ANY", kAnyModemProvider[] = "ANYMODEM",
                      kSignUpProvider[] = "ZENOR";

struct InstalledScript {
  std::string file_name, provider, title;
};
// Those in the program's folder whose header can be read.
std::vector<InstalledScript> ListAccessScripts(Configuration& configuration);

bool IsProviderCompleted(const Configuration& configuration, std::string_view provider);
// Whether there is a connection to go online with, whose provider is completed.
bool HasAccessAccount(Configuration& configuration);

[[nodiscard]] bool SetCurrentProvider(Configuration& configuration, const std::string& provider,
                                      const ProviderAnswers* answers = nullptr);
void LogLocalNames(const Configuration& configuration);
// Makes the script's provider the current one. False when the script can't be read.
[[nodiscard]] bool UseProviderOf(Configuration& configuration, ScriptUser& user, const std::string& script);
// For when another connection was selected, but not dialled yet: new mail gets the provider's domain.
void UseProviderOfCurrentConnection(Configuration& configuration);

struct ProviderSetUp {
  std::string script, provider, title;
  std::optional<ProviderAnswers> answers;  // none when the questions were answered before
  bool can_dial = false;
  bool is_copy = false;                              // the script was copied for it
  std::shared_ptr<const CompiledScript> configured;  // what the script has gathered with its questions
};
// Checks the script and asks its questions. It changes no settings: CompleteProvider does, and also makes the provider
// the current one.
enum class Questions { kAlways, kUnlessCompleted };
std::optional<ProviderSetUp> AskForProvider(Configuration& configuration, ScriptUser& user, const std::string& script,
                                            Questions questions);
// For a connection that is new or changes to another provider. "Any provider" stands for all of them: once one has its
// answers, the next gets a copy of the script with a TAG of its own. That keeps its login and password apart.
std::optional<ProviderSetUp> AskForNewProvider(Configuration& configuration, ScriptUser& user,
                                               const std::string& script);
// Removes the copy, if there is one, when no connection came of it.
void DropSetUp(const Configuration& configuration, const ProviderSetUp& set_up);
[[nodiscard]] bool CompleteProvider(Configuration& configuration, const ProviderSetUp& set_up);
// Asks the questions and completes the provider. Returns the script's title.
std::optional<std::string> RunAccessScriptSetup(Configuration& configuration, ScriptUser& user,
                                                const std::string& script, Questions questions);

// At every start, once the files are open.
[[nodiscard]] bool StartupProviderSetup(Configuration& configuration, ScriptUser& user);

// What the first-time wizard has gathered.
struct WizardAnswers {
  enum class Account { kNew, kExisting, kOtherProvider };

  Account account = Account::kOtherProvider;
  std::string full_name, email_name;
  std::string login, password, domain;  // of an existing account
  std::string script, connection;
  std::optional<DialUpEntry> dial_up;  // none for a direct connection
  std::string point_of_presence;
  bool is_isdn = false;
};
// False when the provider's questions were cancelled, or something could not be stored.
[[nodiscard]] bool ApplyWizardConnection(Configuration& configuration, ScriptUser& user, const WizardAnswers& answers);

// Sets the program up without a window, as the first start would for "Any provider" over a direct connection. The user
// has signed on to the installation, and its files are open.
struct ReadyConfiguration {
  ProviderAnswers provider;
  bool online_at_start = true;
};
[[nodiscard]] bool WriteReadyConfiguration(Configuration& configuration, const ReadyConfiguration& wanted);

}  // namespace duvariv
