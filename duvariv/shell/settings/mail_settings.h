// The settings of mail, news and the time, as duvariv.INI has them.
//
//   [MAIL]           Send, Receive, POP3Enabled, Debug; Gateway, GateOnly, GateRetry, PostDelay, SendCheckSecs,
//                    MaxClient, ClientTiming; POP3Server, SMTPServer, POP3Port, SMTPPort, ListenAddress, MaxPOP3Server,
//                    MaxServer, MaxSize, Delivery-Status-Notification, Return-Receipt-To
//   [MAILSERVER n]   Server, User, APOP, LeaveMode, Interval, Scheduled, Service, ConnectTimeout, CommandTimeout,
//                    DataTimeout; KnownAs, KnownUser: the server's name and the login when its mail was first
//                    collected, if they have changed
//   [NEWS]           Collect, Post, Expire, Debug
//   [TIME]           Server, SetClock
//   [MAIN]           OnlineAtStart
//
// The site text has the passwords (server_password.h). The news servers themselves are kept in the news base.
#pragma once

#include <map>
#include <optional>
#include <vector>

#include "duvariv/net/session/net_settings.h"
#include "duvariv/shell/settings/configuration.h"
#include "store/news/news_server.h"

namespace duvariv {

struct ProgramSettings {
  // A list of numbers that can't be read gives the usual ones, and a line in the log.
  static ProgramSettings Read(const ProfileStore& settings);
  // Only what differs from its default is written. ClientTiming and GateRetry are left as they are.
  void Write(ProfileStore& settings) const;
  // Writes what differs from `before`, so that changes which were made elsewhere while a dialog was open stay.
  void WriteChanges(const ProfileStore& before, ProfileStore& settings) const;

  NetSettings ForNetwork() const;
  bool CollectsMail() const { return receive && pop3_enabled; }

  NetSettings net;
  bool receive = true, pop3_enabled = true;
  bool collect_news = true, post_news = true;
  bool online_at_start = false;
};

// By the number of their section, which an account keeps for good: its password is found by it.
using MailboxAccountList = std::map<std::uint32_t, MailboxAccount>;
MailboxAccountList ReadMailboxAccounts(const Configuration& configuration);
// The number for a new account. Other users of the installation, with settings of their own, have none by it.
std::uint32_t FreeAccountNumber(const Configuration& configuration, const MailboxAccountList& accounts);
// An account whose server gets another name keeps the former one as `known_host`, and likewise its login.
[[nodiscard]] bool WriteMailboxAccounts(Configuration& configuration, MailboxAccountList accounts);
// The same for accounts that were read as `before`: others that were added or changed meanwhile stay.
[[nodiscard]] bool WriteAccountChanges(Configuration& configuration, const MailboxAccountList& before,
                                       const MailboxAccountList& accounts);
// Earlier versions kept the passwords without their servers, and no logins.
void NoteMailboxes(const ProfileStore& settings, ProfileStore& site);

inline constexpr std::uint32_t kNewsSlots = 8;
// All slots, with their passwords; unused ones have no host. None when the news base isn't open or can't be read.
std::optional<std::vector<store::NewsServer>> ReadNewsServers(const Configuration& configuration);
[[nodiscard]] bool WriteNewsServer(Configuration& configuration, const store::NewsServer& server);

// The domains for which mail is delivered here. The users' own and the private one are accepted in any case.
[[nodiscard]] bool WriteAcceptedDomains(Configuration& configuration, const std::vector<std::string>& domains);

// "host" or "host:port".
bool IsServerName(std::string_view text);

}  // namespace duvariv
