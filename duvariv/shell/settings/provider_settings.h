// What the mail and news settings take over from the access provider.
#pragma once

#include <string>

#include "duvariv/shell/settings/configuration.h"

namespace duvariv {

// What the user has just told the provider's script. The script's variables are named beside them.
struct ProviderAnswers {
  std::string mail_domain;    // MAILDOMAIN
  std::string pop_server;     // POPSERVER; without one, the first account stays as it is
  std::string pop_user;       // POPUSER, else LOGIN
  std::string pop_password;   // POPPASSWORD, else PASSWORD
  bool keep_mail = true;      // KEEPMAIL
  std::string smtp_server;    // SMTPSERVER
  std::string news_server;    // NEWSSERVER
  std::string news_user;      // NEWSUSER
  std::string news_password;  // NEWSPASSWORD
};

// Makes the site text complete for the current provider: its domains, those that are accepted, and the time zone.
// With answers, it also fills the provider's mail account and news server, and the gateway. It runs at every start, and
// without answers it undoes nothing that the user has set.
//
//   [ACCESS provider]   Mailbox, NewsServer: the numbers of its account and server, from 1
//                       NewsHost: that server's name, as the provider gave it
[[nodiscard]] bool RefreshProviderSettings(Configuration& configuration, const ProviderAnswers* answers);

}  // namespace duvariv
