// How tasks tell the user and the other program what they do. Any thread may call; the host and the other program hear
// of it on the windows' thread, in the order of the calls.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "core/base/format.h"
#include "core/base/noted_alerts.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/net/session/net_host.h"
#include "duvariv/net/session/net_status.h"

namespace core {
class InterApp;
}

namespace duvariv {

class Reporter {
 public:
  explicit Reporter(NetHost& host) : host_(host) {}

  void LogText(std::string text, NetHost::Stamp stamp = NetHost::Stamp::kTime);
  template <class... T>
  void Log(unsigned text, const T&... inserts) {
    LogText(core::FormatRes(text, inserts...));
  }
  void Notify(std::function<void(core::InterApp&)> notify);

  // For what goes wrong in work that goes on by itself, perhaps at night: a box on its own thread would hold it up
  // until somebody presses OK. Each fault is shown once, and again after its source has worked without any.
  void Warn(const std::string& source, const std::string& fault, const core::Alert& alert);
  void Warn(const std::string& source, const core::NotedAlerts& noted);  // Nothing noted: the source works again.
  void ForgetFaults(const std::string& source);

  void SetGroupListLines(std::uint32_t lines);
  // After a change of the settings a server that failed may be gone, so any success now clears its failure.
  void OutdateFailures();

  NetStatus status() const;
  NetHost& host() const { return host_; }  // for the windows' thread

 private:
  friend class StatusLine;
  struct Source {
    ServiceStatus::Activity activity = ServiceStatus::Activity::kIdle;
    std::uint32_t waiting = 0;
    std::string failure;
    bool is_outdated = false;
  };
  struct Totals {
    std::uint32_t done = 0, rejected = 0;
    std::map<std::string, Source> sources;
  };
  void Change(Service service, const std::function<void(Totals&)>& change);

  NetHost& host_;
  mutable std::mutex mutex_;  // guards what follows
  std::array<Totals, kServices> totals_;
  std::uint32_t group_list_lines_ = 0;
  std::map<std::string, std::string> shown_faults_;  // each with the source that met it first
  Lifetime lifetime_;
};

// What one source, such as a mailbox or a server, adds to the status of a service.
class StatusLine {
 public:
  StatusLine(Reporter& reporter, Service service, std::string source)
      : reporter_(reporter), service_(service), source_(std::move(source)) {}

  void SetActivity(ServiceStatus::Activity activity);
  void SetWaiting(std::size_t count);
  void CountDone(std::uint32_t count = 1);
  void CountRejected();
  void Fail(std::string_view reason);  // shown behind the source's name, if it has one
  void Succeed();
  void Forget();  // Removes the failure, which no longer matters.

 private:
  Reporter& reporter_;
  const Service service_;
  const std::string source_;
};

}  // namespace duvariv
