#include "duvariv/net/net_services.h"

#include "core/base/text.h"
#include "duvariv/net/mail/pop_client.h"
#include "duvariv/net/mail/posted_mail_task.h"
#include "duvariv/net/mail/strings.h"
#include "platform/base/resources.h"
#include "store/setup/user_files.h"

namespace duvariv {

namespace {

constexpr std::uint16_t kPop3Port = 110;

}  // namespace

struct NetServices::Parts {
  Parts(const store::Installation& home, NetHost& host) : home(home), reporter(host) {}

  const store::Installation& home;
  Reporter reporter;
  NetSettings settings;
  bool is_online = false;
  PostedMailTask posted_mail{home, reporter};
  TwoTaskList collections{reporter};
};

NetServices::NetServices(store::UserFiles& files, NetHost& host)
    : parts_(std::make_unique<Parts>(files.installation(), host)) {}

NetServices::~NetServices() { GoOffline(); }

void NetServices::Configure(const NetSettings& settings) {
  parts_->settings = settings;
  parts_->reporter.OutdateFailures();
  parts_->posted_mail.Configure(settings.sending, settings.mail_debug);
}

void NetServices::GoOnline() {
  parts_->is_online = true;
  parts_->posted_mail.SetOnline(true);
  RequestScan(Scan::kAtOnce);
}

void NetServices::GoOffline() {
  parts_->is_online = false;
  parts_->posted_mail.SetOnline(false);
  StopTransfers();
}

void NetServices::StopTransfers() {
  parts_->posted_mail.StopSending();
  parts_->collections.StopAll();
}

bool NetServices::IsBusy() const { return parts_->posted_mail.IsBusy() || parts_->collections.size() > 0; }

bool NetServices::CollectMail(const MailboxAccount& account) {
  const std::string mailbox = core::ToLower(account.host) + " " + account.user;
  if (!parts_->is_online || parts_->collections.Contains(mailbox)) return false;
  parts_->collections.Connect(
      {"[POPCLNT]", LoadString(text::kPopClient), account.host, parts_->settings.mail_debug ? "POP3[C" : "", mailbox},
      SocketTarget::Parse(account.host, account.service, kPop3Port),
      std::make_shared<POPClient>(parts_->home, parts_->reporter, account));
  return true;
}

void NetServices::RequestScan(Scan scan) { parts_->posted_mail.RequestScan(scan == Scan::kAtOnce); }

// TODO(net): news and time.
bool NetServices::StartNews(const store::NewsServer&, const NewsWork&) { return false; }
void NetServices::StartExpiry() {}
void NetServices::StartTimeCheck(bool) {}

NetStatus NetServices::status() const { return parts_->reporter.status(); }

}  // namespace duvariv
