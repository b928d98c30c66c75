// The head of a sockets line. It dials a dial-up entry first if one is configured, then connects to the service.
#pragma once

#include <memory>

#include "games/comms/stack/line_settings.h"
#include "games/comms/stack/pass_through_module.h"

namespace outside {
class DialUp;
class SocketTransport;
}  // namespace outside

namespace games {

class CSocketDialler : public PassThroughModule {
 public:
  explicit CSocketDialler(LineSettings& settings);
  ~CSocketDialler() override;

  int Attach() override;
  int Detach() override;
  int Config(ConfigCode code, std::string_view text) override;
  int Connect() override;
  int Disconnect() override;

 private:
  int DialEntry();
  int ConnectTransport();

  LineSettings& settings_;
  std::string entry_, tcp_configuration_;
  std::unique_ptr<outside::SocketTransport> transport_;
  std::unique_ptr<outside::DialUp> dial_up_;
};

}  // namespace games
