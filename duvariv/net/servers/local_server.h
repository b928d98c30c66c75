// The listener of one local server, with the connections that it has accepted. It lives on the windows' thread.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "core/app/tick_timer.h"
#include "duvariv/net/session/two_task.h"

namespace duvariv {

class LocalServer {
 public:
  struct Settings {
    std::string address;
    std::uint16_t port = 0;
    std::uint32_t most_clients = 0;  // further ones wait in the listener
    TwoTask::Description description;
    TwoTask::MakeServer make;
  };

  LocalServer(Reporter& reporter, std::string name);

  // Keeps the listener if it is where it shall be. Clients that are being served stay as they are.
  void Listen(Settings settings);
  void StopListening();
  void StopAllServers() { clients_.StopAll(); }
  bool IsBusy() const { return clients_.size() > 0; }

 private:
  void OnEvent(SessionEvent event);
  void OnClient();
  void ServeWaitingClient();

  Reporter& reporter_;
  const std::string name_;
  StatusLine status_;
  Settings settings_;
  std::unique_ptr<SocketSession> listener_;
  bool client_waits_ = false;
  core::TickTimer patience_;  // runs while a client waits
  TwoTaskList clients_;
};

}  // namespace duvariv
