// Opens the windows of the network tools.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace duvariv {

// Opens the tool that the command names. Ping and traceroute have one window each, which comes to the front.
void OpenTool(unsigned command);

struct TelnetRequest {
  std::string host, port;
};
// "telnet://user@host:port/", "telnet:host" or "telnet host port". A user's name and password are left out.
std::optional<TelnetRequest> ParseTelnetRequest(std::string_view request);
// The new window connects at once.
void OpenTelnet(const TelnetRequest& request);

}  // namespace duvariv
