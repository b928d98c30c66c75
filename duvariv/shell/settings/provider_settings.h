// What the mail and news settings take over from the access provider.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/base/text.h"
#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

// What the user has just told the provider's script. The script's variables are named beside them.
struct ProviderAnswers {
  std::string mail_domain;                 // MAILDOMAIN
  std::string pop_server;                  // POPSERVER; without one, no account is made or changed
  std::string pop_user;                    // POPUSER, else LOGIN
  std::string pop_password;                // POPPASSWORD, else PASSWORD
  std::optional<bool> keep_mail;           // KEEPMAIL; without it, an account stays as it is, and a new one keeps it
  std::string smtp_server;                 // SMTPSERVER; without one, the gateway stays
  std::optional<std::string> news_server;  // NEWSSERVER; "" switches the provider's own off
  std::string news_user;                   // NEWSUSER
  std::string news_password;               // NEWSPASSWORD
  std::vector<std::string> entered;        // the passwords that the user has typed, rather than the script set
};

// What is set now, by the names of the same variables. The user may have changed it since the last answers.
std::map<std::string, std::string, LessNoCase> PresentAnswers(const Configuration& configuration,
                                                              const std::string& provider);

// A script may name a server that was set up without it. It changes the login there only with a password that the user
// has typed, and none at all if it names the one that is set.
bool MayChangeLogin(const std::string& password, const std::string& given, const std::vector<std::string>& entered);

// Makes the site text complete for the current provider: its domains, those that are accepted, and the time zone.
// With answers, it also fills the provider's mail account and news server, and the gateway. It runs at every start, and
// without answers it undoes nothing that the user has set.
[[nodiscard]] bool RefreshProviderSettings(Configuration& configuration, const ProviderAnswers* answers);

// What the program itself keeps of a provider. It stands apart from [ACCESS provider], where scripts name the keys.
//
//   [PROVIDER provider]   Mailbox, NewsServer: the numbers of its account and server, from 1; 0 once it has none
//                         NewsHost: that server's name, as the provider gave it. With 0, it was set up without him
//                         Gateway: what was used with it, while another provider is the current one; "-" for none
//                         Script, a line for each file that the provider was set up with
//                         ScriptAccount, a line for each mail account that its script has made: number and server
inline constexpr std::string_view kProviderSection = "PROVIDER", kScriptAccount = "ScriptAccount";
// A provider without these numbers would count as an older one, which has the first account.
void NoteNewProvider(ProfileStore& settings, const std::string& provider);
// Earlier versions kept all of this among the script's answers. There the number of the news server took the place of
// the answer NEWSSERVER.
void MoveOlderProviderKeys(ProfileStore& settings);

// A provider's relay takes mail from its own lines only, so each provider keeps the one that was used with it.
void SwitchGateway(ProfileStore& settings, const std::string& from, const std::string& to);

}  // namespace duvariv
