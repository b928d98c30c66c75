// How this computer is set up for the internet. Addresses are as in socket.h; what the system lacks is left empty.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct NetworkInfo {
  std::string host_name;  // without its domain
  std::string domain;
  std::optional<std::uint32_t> address;  // of the interface that leads to the gateway, else of any but the loopback
  std::optional<std::uint32_t> gateway;
  std::vector<std::uint32_t> name_servers;
};

// Asks no other computer, so it never waits.
NetworkInfo GetNetworkInfo();

// The parsers behind it, exposed for tests. They take the text of the kernel's routing table and of the resolver's
// settings.
struct DefaultRoute {
  std::string interface;
  std::uint32_t gateway = 0;  // 0 on a point-to-point line
};
std::optional<DefaultRoute> FindDefaultRoute(std::string_view routes);
void ReadResolverSettings(std::string_view settings, NetworkInfo& info);
