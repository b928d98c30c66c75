/*
 * Completes a TCP line with the socket dialler as its head and configures it with the address and,
 * if there is one, the dial-up entry.
 */
#include "games/comms/line/socket_binder.h"

#include <charconv>

#include "core/base/text.h"
#include "games/comms/stack/socket_dialler.h"

namespace games {

CSocketBinder::CSocketBinder(const tsSocketLine& line) : dial_up_entry_(line.dialUpEntry), host_(line.host) {
  const std::string_view port = core::Trim(line.port);
  // When the number doesn't fit, as with "70000", from_chars leaves port_ at its initial 0.
  std::from_chars(port.data(), port.data() + port.size(), port_);
}

Binder::Failure CSocketBinder::PushDialler(ModuleStack& stack, LineSettings& settings) const {
  if (stack.Push(std::make_unique<CSocketDialler>(settings)) < 0) return "TCP/IP operation not supported";
  return std::nullopt;
}

Binder::Failure CSocketBinder::Configure(CModule& head) const {
  if (!dial_up_entry_.empty() && head.Config(ConfigCode::kDialUpEntry, dial_up_entry_) < 0)
    return "RAS dialler configuration failed";
  // The port comes first, so port 80 gives "80|" followed by the host.
  if (head.Config(ConfigCode::kTcpAddress, std::to_string(port_) + "|" + host_) < 0)
    return "TCP host/port configuration failed";
  return std::nullopt;
}

}  // namespace games
