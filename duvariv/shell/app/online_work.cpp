#include "duvariv/shell/app/online_work.h"

#include <algorithm>

#include "duvariv/dial/connections/connection_entry.h"
#include "duvariv/dial/windows/online_state.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/shell/app/program.h"
#include "duvariv/shell/documents/session_doc.h"
#include "duvariv/shell/frame/main_frame.h"
#include "duvariv/shell/text/log.h"
#include "duvariv/shell/text/unattended.h"
#include "store/setup/user_files.h"
#include "uikit/dialogs/alerts.h"
#include "uikit/sign_on/sign_on_dialog.h"

namespace duvariv {
namespace {

auto IsSameAs(const Alert& alert) {
  return [&alert](const Alert& other) { return other.title == alert.title && other.lines == alert.lines; };
}

}  // namespace

OnlineWork::OnlineWork(Configuration& configuration)
    : configuration_(configuration),
      schedule_({[this](const MailboxAccount& account) { services_->CollectMail(account); },
                 [this](std::uint32_t slot, const NewsWork& work) { return StartNews(slot, work); }}) {}

void OnlineWork::Open() {
  constexpr std::uint16_t kUsersPeriod = 5;
  services_ = std::make_unique<NetServices>(configuration_.files(), static_cast<NetHost&>(*this));
  Reconfigure();
  if (settings_.net.expire) services_->StartExpiry();
  users_timer_.Start(kUsersPeriod, [this] { RefreshUsers(); });
}

void OnlineWork::Close() {
  Stop();
  users_timer_.Stop();
  services_.reset();
}

void OnlineWork::Reconfigure() {
  if (!services_) return;
  settings_ = ProgramSettings::Read(configuration_.settings());
  MailboxAccountList accounts = ReadMailboxAccounts(configuration_);
  std::vector<std::string> users;
  for (const auto& [number, account] : accounts) users.push_back(account.user);
  for (auto& [number, account] : accounts) account.all_users = users;
  schedule_.SetPlan({settings_, std::move(accounts),
                     ReadNewsServers(configuration_).value_or(std::vector<store::NewsServer>()),
                     CurrentConnectionName(configuration_)});
  NetSettings network = settings_.ForNetwork();
  network.sending.idle_news_servers = schedule_.idle_news_servers();
  services_->Configure(network);
}

// LARKMOOR may have added users and e-mail names, to whom mail must be delivered from now on.
void OnlineWork::RefreshUsers() {
  const Unattended unattended;  // the network's tasks would wait for a box under the lock
  const store::Installation& installation = configuration_.files().installation();
  std::unique_lock guard(installation.admin->lock());  // the network's tasks refresh the tables too
  if (installation.admin->Refresh(*installation.seats, *installation.site) == store::Refreshed::kFailed)
    return users_timer_.Stop();  // the user has been told once
  guard.unlock();
  const auto user = installation.seats->FindUser(GetUserRights().user());

  // The next start signs on with the remembered name, which a user may have altered.
  core::ProfileFile& settings = configuration_.settings();
  const std::string remembered = settings.GetString("PATHS", "", "Name1");
  if (user && !remembered.empty() && !EqualsNoCase(remembered, user->name))
    uikit::RenameRememberedUser(settings, remembered, user->name);
  // Whoever handles mail reloads the tables too, so this may be the first look at changed rights. Those of the
  // workgroup of everybody are in no table.
  const std::optional<std::uint32_t> rights = user ? installation.admin->ReadRights(user->seat) : 0u;
  if (rights) GetUserRights().SignOn(GetUserRights().user(), *rights);
}

// ---- Online

void OnlineWork::Start() {
  if (!services_) return;
  const Unattended unattended;
  is_started_ = true;
  Reconfigure();
  services_->GoOnline();
  services_->StartTimeCheck(false);
  known_articles_ = status()[Service::kNewsOut].waiting;
  schedule_.Start();
  schedule_timer_.Start(0, [this] { Tick(); });
  Tick();
}

void OnlineWork::Stop() {
  if (!std::exchange(is_started_, false)) return;
  schedule_timer_.Stop();
  schedule_.Stop();
  services_->GoOffline();
}

void OnlineWork::Tick() {
  const Unattended unattended;
  const std::uint32_t articles = status()[Service::kNewsOut].waiting;
  if (articles > std::exchange(known_articles_, articles)) schedule_.NoteNewArticle(GetTickCount());
  schedule_.Tick(GetTickCount());
}

// The news base knows best what the last session has done about the list of groups.
bool OnlineWork::StartNews(std::uint32_t slot, const NewsWork& work) {
  const std::optional<std::vector<store::NewsServer>> servers = ReadNewsServers(configuration_);
  return !servers || servers->at(slot).host.empty() || services_->StartNews(servers->at(slot), work);
}

bool OnlineWork::CollectMailNow() { return !is_started_ || schedule_.CollectMailNow(GetTickCount()); }

bool OnlineWork::SendMailNow() {
  if (!is_started_) return true;
  services_->RequestScan(NetServices::Scan::kAtOnce);
  if (status()[Service::kNewsOut].waiting > 0)
    schedule_.ExchangeNewsNow({.collect = false, .user_asked = true}, GetTickCount());
  return settings_.net.sending.is_enabled;
}

Schedule::NewsStart OnlineWork::FetchNewsNow() {
  return is_started_ ? schedule_.ExchangeNewsNow({.user_asked = true}, GetTickCount()) : Schedule::NewsStart::kDone;
}

void OnlineWork::CheckTimeNow() {
  if (is_started_) services_->StartTimeCheck(true);
}

void OnlineWork::StopTransfers() {
  schedule_.DropWaitingNews();
  if (services_) services_->StopTransfers();
}

void OnlineWork::OnMailWaits() {
  if (services_) services_->RequestScan(NetServices::Scan::kWhenDue);
}

// ---- For the services

void OnlineWork::Log(std::string_view text, Stamp stamp) { stamp == Stamp::kTime ? LogTimed(text) : LogPrint(text); }

void OnlineWork::Warn(const Alert& alert) {
  if (std::ranges::any_of(warnings_, IsSameAs(alert)) || std::ranges::any_of(open_warnings_, IsSameAs(alert))) return;
  warnings_.push_back(alert);
  warnings_timer_.Start(0, [this] { ShowWarnings(); });
}

// Each lies over the window in use, to which the keyboard returns. This object may be gone by the time of the answer.
void OnlineWork::ShowWarnings() {
  // Over the dial dialog or "Closing connections", a box would hold up the line until somebody presses OK.
  if (GetMainFrame()->IsUserTyping() || GetOnlineState().IsInTransition()) return;
  warnings_timer_.Stop();
  for (Alert& alert : std::exchange(warnings_, {})) {
    GetDispatcher().Post([alert] {
      const HWND in_use = GetActiveWindow();
      AlertWarn(in_use, alert.title, {alert.lines, uikit::kAlertCentered}, alert.help);
      if (!GetMainFrame()) return;
      std::erase_if(GetOnlineWork().open_warnings_, IsSameAs(alert));
      // An idle line that is hung up closes the window, and with it the warning, which nobody may have read.
      if (in_use && !IsWindow(in_use)) GetOnlineWork().Warn(alert);
    });
    open_warnings_.push_back(std::move(alert));
  }
}

std::unique_ptr<SessionWindow> OnlineWork::OpenSessionWindow(const std::string& kind, const std::string& detail,
                                                             std::function<void()> stop) {
  return MakeSessionWindow(kind, detail, std::move(stop));
}

}  // namespace duvariv
