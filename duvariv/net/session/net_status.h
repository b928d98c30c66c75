// How the network services are doing, for the dashboard.
#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace duvariv {

enum class Service { kMailIn, kMailOut, kNewsIn, kNewsOut, kExpiry };
inline constexpr std::size_t kServices = 5;

struct ServiceStatus {
  enum class Activity { kIdle, kConnecting, kWorking };

  Activity activity = Activity::kIdle;
  std::uint32_t done = 0;      // messages or articles fetched, sent or expired since the program started
  std::uint32_t rejected = 0;  // refused here, or by the server for good
  std::uint32_t waiting = 0;   // known to be still to do; outgoing ones count while offline, too
  // The reason, in one line. It stays until that server has worked again. Mail that has nowhere to go says
  // "No outgoing server is set".
  std::string failure;

  bool operator==(const ServiceStatus&) const = default;
};

struct NetStatus {
  std::array<ServiceStatus, kServices> services;
  std::uint32_t group_list_lines = 0;  // received of a list of newsgroups that is under way

  ServiceStatus& operator[](Service service) { return services[static_cast<std::size_t>(service)]; }
  const ServiceStatus& operator[](Service service) const { return services[static_cast<std::size_t>(service)]; }
  bool operator==(const NetStatus&) const = default;
};

}  // namespace duvariv
