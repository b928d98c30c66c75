// The network services and their schedule, for as long as the mail and news files are open.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/app/tick_timer.h"
#include "duvariv/net/net_services.h"
#include "duvariv/shell/settings/schedule.h"

namespace duvariv {

class OnlineWork : private NetHost {
 public:
  explicit OnlineWork(Configuration& configuration);

  // After the files were opened, and before they are closed. While it isn't open, nothing below does anything.
  void Open();
  void Close();
  bool IsOpen() const { return services_ != nullptr; }
  // After any change of the settings.
  void Reconfigure();

  // Going online starts the time check, the local servers, sending, and the schedule.
  void Start();
  void Stop();
  bool IsBusy() const { return services_ && services_->IsBusy(); }
  NetStatus status() const { return services_ ? services_->status() : NetStatus(); }

  // The user's commands. The first two return false when their work isn't set up.
  bool CollectMailNow();
  bool SendMailNow();
  Schedule::NewsStart FetchNewsNow();
  void CheckTimeNow();
  void StopTransfers();
  void OnMailWaits();  // LARKMOOR has put something into the out tray

  // Shows the alert when it holds up neither the line nor somebody who types. One that nobody has read yet isn't shown
  // twice.
  void Warn(const Alert& alert) override;
  bool HasUnreadWarnings() const { return !warnings_.empty() || !open_warnings_.empty(); }

 private:
  void Log(std::string_view text, Stamp stamp) override;
  std::unique_ptr<SessionWindow> OpenSessionWindow(const std::string& kind, const std::string& detail,
                                                   std::function<void()> stop) override;

  bool StartNews(std::uint32_t slot, const NewsWork& work);
  void Tick();
  void ShowWarnings();
  void RefreshUsers();

  Configuration& configuration_;
  ProgramSettings settings_;
  Schedule schedule_;
  std::unique_ptr<NetServices> services_;
  TickTimer schedule_timer_, users_timer_, warnings_timer_;
  std::vector<Alert> warnings_, open_warnings_;
  bool is_started_ = false;
  std::uint32_t known_articles_ = 0;  // The articles that wait to be posted.
};

}  // namespace duvariv
