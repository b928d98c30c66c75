// For tests and benchmarks: an installation with its network services, online.
#pragma once

#include "duvariv/net/net_services.h"
#include "duvariv/net/testing/real_server.h"
#include "duvariv/net/testing/test_site.h"

namespace duvariv {

inline void PrintTo(const ServiceStatus& status, std::ostream* out) {
  *out << status.done << " done, " << status.rejected << " rejected, " << status.waiting << " waiting "
       << status.failure;
}

// The members are destroyed in reverse order, services first and host last, and the files of
// TestSite after them all.
class OnlineSite : public TestSite {
 public:
  OnlineSite() {
    settings.mail_debug = settings.news_debug = true;
    Restart();
  }
  // The services end first, and then the work left in the dispatcher is run while host and
  // settings still exist.
  ~OnlineSite() {
    services.reset();
    GetDispatcher().RunPending();
  }

  // Builds the services anew from the current settings, so a test may change those and call this.
  // The files and what host has recorded stay as they were.
  void Restart() {
    services.reset();
    services.emplace(files, host);
    services->Configure(settings);
    services->GoOnline();
    Finish();
  }
  // Throws when the services are still busy after the 200 seconds of RunUntil.
  void Finish() {
    Require(RunUntil([this] { return !services->IsBusy(); }));
    GetDispatcher().RunPending();
  }
  ServiceStatus Status(Service service) const { return services->status()[service]; }

  static MailboxAccount AccountAt(const RealServer& server) {
    return {.host = server.address(), .user = "ann", .password = "secret"};
  }
  void Collect(const MailboxAccount& account) {
    Require(services->CollectMail(account));
    Finish();
  }
  // The gateway stays in settings, so a later Restart uses it too.
  void SendThrough(const std::string& gateway) {
    settings.sending.gateway = gateway;
    services->Configure(settings);
    services->RequestScan(NetServices::Scan::kAtOnce);
    Finish();
  }

  RecordingHost host;
  NetSettings settings;
  std::optional<NetServices> services;
};

}  // namespace duvariv
