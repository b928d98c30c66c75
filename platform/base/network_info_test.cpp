#include "platform/base/network_info.h"

#include <gtest/gtest.h>

#include "platform/base/socket.h"

TEST(NetworkInfo, TakesTheCheapestDefaultRoute) {
  const std::optional<DefaultRoute> route = FindDefaultRoute(
      "Iface\tDestination\tGateway \tFlags\tRefCnt\tUse\tMetric\tMask\t\tMTU\n"
      "wlan0\t00000000\t0100A8C0\t0003\t0\t0\t600\t00000000\t0\n"
      "eth0\t000200C0\t00000000\t0001\t0\t0\t0\t00FFFFFF\t0\n"
      "eth0\t00000000\t010200C0\t0003\t0\t0\t100\t00000000\t0\n");
  ASSERT_TRUE(route);
  EXPECT_EQ(route->interface, "eth0");
  EXPECT_EQ(DottedText(route->gateway), "192.0.2.1");
  EXPECT_FALSE(FindDefaultRoute(""));
}

TEST(NetworkInfo, ReadsTheResolversSettings) {
  NetworkInfo info;
  ReadResolverSettings("# nameserver 10.0.0.1\nsearch example.com example.org\nnameserver ::1\nnameserver 192.0.2.53\n",
                       info);
  EXPECT_EQ(info.domain, "example.com");
  EXPECT_EQ(info.name_servers, std::vector{ParseDotted("192.0.2.53").value()});
}

TEST(NetworkInfo, FindsServicesInAnyCase) {
  std::uint16_t port = 0;
  EXPECT_EQ(GetServicePort("NNTP", "tcp", &port), 0);
  EXPECT_EQ(port, 119);
}
