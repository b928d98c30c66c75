/*
 * Owns the tasks, client sessions and local servers in one Parts object and passes the program's
 * calls on to them. UpdateListeners and the start methods read the shared settings and is_online,
 * so these are set before the listeners are updated. Collecting feeds back into sending: a POP
 * client's callback lets posted mail try again, and the end of a news session requests a scan and
 * may start the expiry.
 */
#include "duvariv/net/net_services.h"

#include <map>

#include "core/base/text.h"
#include "duvariv/net/mail/pop_client.h"
#include "duvariv/net/mail/posted_mail_task.h"
#include "duvariv/net/mail/strings.h"
#include "duvariv/net/news/news_expiry_task.h"
#include "duvariv/net/news/news_task.h"
#include "duvariv/net/news/strings.h"
#include "duvariv/net/servers/local_server.h"
#include "duvariv/net/servers/pop3_server.h"
#include "duvariv/net/servers/smtp_server.h"
#include "duvariv/net/servers/strings.h"
#include "duvariv/net/time/time_client.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace duvariv {

namespace {

constexpr std::uint16_t kPop3Port = 110, kNntpPort = 119;
constexpr std::size_t kMostNewsSessions = 2;

}  // namespace

// Each part ends before those above it, which it uses.
struct NetServices::Parts {
  Parts(const store::Installation& home, NetHost& host) : home(home), reporter(host) {}

  void UpdateListeners();
  void OnNewsEnded();
  std::string Trace(const char* prefix) const { return settings.mail_debug ? prefix : ""; }

  const store::Installation& home;
  Reporter reporter;
  NetSettings settings;
  bool is_online = false;
  // Set when news is to be collected. OnNewsEnded uses it up once no session is left, so one
  // expiry serves overlapping collections.
  bool expiry_is_due = false;

  PostedMailTask posted_mail{home, reporter};
  BreakMemory mail_memory, news_memory;
  TwoTaskList collections{reporter};
  ServedUsers served_users;
  LocalServer pop3_server{reporter, LoadString(text::kPop3Server)};
  LocalServer smtp_server{reporter, LoadString(text::kSmtpServer)};
  NewsExpiryTask expiry{home, reporter};
  // Weak, so that the map doesn't keep a finished task alive. A slot that no longer locks means
  // that a new task is needed.
  std::map<std::uint32_t, std::weak_ptr<NewsTask>> news_tasks;  // by the server's number
  TwoTaskList news_sessions{reporter, [this] { OnNewsEnded(); }};
  TimeClient time{reporter};
};

void NetServices::Parts::UpdateListeners() {
  const LocalServerSettings& wanted = settings.servers;
  // The lambdas keep a pointer to Parts, which stays at one address behind parts_ and outlives its
  // servers.
  auto serve_pop3 = [this](const std::string& peer, const std::string&) {
    return std::make_shared<POP3Server>(home, reporter, served_users, peer);
  };
  auto serve_smtp = [this](const std::string& peer, const std::string& self) {
    return std::make_shared<SMTPServer>(home, reporter, settings.servers, SMTPServer::Ends{peer, self});
  };
  if (is_online && wanted.pop3_server)
    pop3_server.Listen({wanted.listen_address,
                        wanted.pop3_port,
                        wanted.max_pop3_server,
                        {"[POP3SERV]", LoadString(text::kPop3Server), "", Trace("POP3[S")},
                        serve_pop3});
  else
    pop3_server.StopListening();
  if (is_online && wanted.smtp_server)
    smtp_server.Listen({wanted.listen_address,
                        wanted.smtp_port,
                        wanted.max_server,
                        {"[MAILSERV]", LoadString(text::kSmtpServer), "", Trace("SMTP[S")},
                        serve_smtp});
  else
    smtp_server.StopListening();
}

void NetServices::Parts::OnNewsEnded() {
  posted_mail.RequestScan(false);
  // The size is tested first, so the mark survives while another session runs. It is cleared even
  // when expire is off, so switching that on later doesn't start an expiry for an old collection.
  if (news_sessions.size() == 0 && std::exchange(expiry_is_due, false) && settings.expire) expiry.Start();
}

NetServices::NetServices(store::UserFiles& files, NetHost& host)
    : parts_(std::make_unique<Parts>(files.installation(), host)) {}

NetServices::~NetServices() { GoOffline(); }

void NetServices::Configure(const NetSettings& settings) {
  // Compares with the old settings, so it must come before they are replaced. Only a switch from
  // on to off cancels.
  if (parts_->settings.expire && !settings.expire) parts_->expiry.Cancel();
  parts_->settings = settings;
  parts_->reporter.OutdateFailures();
  parts_->posted_mail.Configure(settings.sending, settings.mail_debug);
  parts_->UpdateListeners();
}

void NetServices::GoOnline() {
  parts_->is_online = true;
  parts_->posted_mail.SetOnline(true);
  parts_->UpdateListeners();
  // SetOnline doesn't wake the task. This does, and it also lifts the stop that GoOffline or
  // StopTransfers left behind.
  RequestScan(Scan::kAtOnce);
}

void NetServices::GoOffline() {
  parts_->is_online = false;
  parts_->posted_mail.SetOnline(false);
  // With is_online already false, both servers take the StopListening branch. Sessions still open
  // are left to StopTransfers.
  parts_->UpdateListeners();
  StopTransfers();
}

void NetServices::StopTransfers() {
  parts_->posted_mail.StopSending();
  parts_->collections.StopAll();
  parts_->pop3_server.StopAllServers();
  parts_->smtp_server.StopAllServers();
  parts_->news_sessions.StopAll();
  parts_->time.StopTimeChecks();
}

// The expiry and the time check don't count as busy.
bool NetServices::IsBusy() const {
  return parts_->posted_mail.IsBusy() || parts_->collections.size() > 0 || parts_->news_sessions.size() > 0 ||
         parts_->pop3_server.IsBusy() || parts_->smtp_server.IsBusy();
}

bool NetServices::CollectMail(const MailboxAccount& account) {
  // Case is ignored in the host but kept in the user: host POP and user Ann give "pop Ann". The
  // same text goes to Connect, so that Contains can find the mailbox.
  const std::string mailbox = core::ToLower(account.host) + " " + account.user;
  if (!parts_->is_online || parts_->collections.Contains(mailbox)) return false;
  parts_->collections.Connect(
      {"[POPCLNT]", LoadString(text::kPopClient), account.host, parts_->Trace("POP3[C"), mailbox},
      SocketTarget::Parse(account.host, account.service, kPop3Port),
      std::make_shared<POPClient>(parts_->home, parts_->reporter, parts_->mail_memory, account,
                                  [this] { parts_->posted_mail.TryAgain(); }));
  return true;
}

void NetServices::RequestScan(Scan scan) { parts_->posted_mail.RequestScan(scan == Scan::kAtOnce); }

bool NetServices::StartNews(const store::NewsServer& server, const NewsWork& work) {
  if (!parts_->is_online) return false;
  parts_->expiry_is_due = parts_->expiry_is_due || work.collect;
  std::weak_ptr<NewsTask>& slot = parts_->news_tasks[server.number];
  if (const std::shared_ptr<NewsTask> running = slot.lock()) return running->Again(work);
  const std::string identity = server.host + " " + server.port;
  // A slot belongs to a server number but the identity to a host and port, so two numbers that
  // share these can't both have a session.
  if (parts_->news_sessions.size() >= kMostNewsSessions || parts_->news_sessions.Contains(identity)) return false;

  auto task = std::make_shared<NewsTask>(parts_->home, parts_->reporter, parts_->news_memory, server, work,
                                         parts_->settings.sending.post_delay);
  // Stored before the move, after which the session list has the owning pointer.
  slot = task;
  parts_->news_sessions.Connect(
      {"[IDNEWS]", LoadString(text::kNewsClient), server.host, parts_->settings.news_debug ? "NNTP[" : "", identity},
      SocketTarget::Parse(server.host, server.port.empty() ? "nntp" : server.port, kNntpPort), std::move(task));
  return true;
}

void NetServices::StartExpiry() { parts_->expiry.Start(); }

void NetServices::StartTimeCheck(bool at_once) {
  // Offline, the request is dropped and not kept for later.
  if (parts_->is_online)
    parts_->time.StartTimeCheck({parts_->settings.time_server, parts_->settings.set_clock, at_once});
}

NetStatus NetServices::status() const { return parts_->reporter.status(); }

}  // namespace duvariv
