#include "platform/base/network_info.h"

#include <ifaddrs.h>
#include <net/if.h>
#include <netinet/in.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "platform/base/socket.h"

namespace {

std::string ReadWhole(const char* path) {
  std::ostringstream text;
  text << std::ifstream(path).rdbuf();
  return text.str();
}

std::optional<std::uint32_t> FindAddress(std::string_view preferred_interface) {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return std::nullopt;
  std::optional<std::uint32_t> found;
  for (const ifaddrs* next = interfaces; next; next = next->ifa_next) {
    if (!next->ifa_addr || next->ifa_addr->sa_family != AF_INET) continue;
    if (!(next->ifa_flags & IFF_UP) || next->ifa_flags & IFF_LOOPBACK) continue;
    const bool is_preferred = next->ifa_name == preferred_interface;
    if (!found || is_preferred) found = ntohl(reinterpret_cast<const sockaddr_in*>(next->ifa_addr)->sin_addr.s_addr);
    if (is_preferred) break;
  }
  freeifaddrs(interfaces);
  return found;
}

}  // namespace

// Columns: interface, destination, gateway, flags, two counters, metric, mask. Addresses are in network order.
std::optional<DefaultRoute> FindDefaultRoute(std::string_view routes) {
  std::optional<DefaultRoute> best;
  unsigned best_metric = 0;
  std::istringstream lines{std::string(routes)};
  for (std::string line; std::getline(lines, line);) {
    std::istringstream columns(line);
    std::string interface, skipped;
    std::uint32_t destination = 0, gateway = 0, mask = 0;
    unsigned metric = 0;
    columns >> interface >> std::hex >> destination >> gateway >> skipped >> skipped >> skipped;
    columns >> std::dec >> metric >> std::hex >> mask;
    if (!columns || destination != 0 || mask != 0 || (best && metric >= best_metric)) continue;
    best = {interface, ntohl(gateway)};
    best_metric = metric;
  }
  return best;
}

void ReadResolverSettings(std::string_view settings, NetworkInfo& info) {
  std::istringstream lines{std::string(settings)};
  for (std::string line; std::getline(lines, line);) {
    std::string key, value;
    std::istringstream(line) >> key >> value;
    if ((key == "domain" || key == "search") && value != ".") info.domain = value;
    if (std::optional<std::uint32_t> address = ParseDotted(value); address && key == "nameserver")
      info.name_servers.push_back(*address);
  }
}

NetworkInfo GetNetworkInfo() {
  NetworkInfo info;
  ReadResolverSettings(ReadWhole("/etc/resolv.conf"), info);
  char name[256] = {};
  if (gethostname(name, sizeof name - 1) == 0) info.host_name = name;
  if (const std::size_t dot = info.host_name.find('.'); dot != std::string::npos) {
    info.domain = info.host_name.substr(dot + 1);
    info.host_name.resize(dot);
  }
  const std::optional<DefaultRoute> route = FindDefaultRoute(ReadWhole("/proc/net/route"));
  if (route && route->gateway != 0) info.gateway = route->gateway;
  info.address = FindAddress(route ? route->interface : "");
  return info;
}
