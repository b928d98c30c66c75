// Echo requests, as ping and traceroute send them. They go out on an ICMP datagram socket, or else on a raw one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

enum IpStatus : unsigned {
  IP_SUCCESS = 0,
  IP_BUF_TOO_SMALL = 11001,
  IP_DEST_NET_UNREACHABLE = 11002,
  IP_DEST_HOST_UNREACHABLE = 11003,
  IP_DEST_PROT_UNREACHABLE = 11004,
  IP_DEST_PORT_UNREACHABLE = 11005,
  IP_NO_RESOURCES = 11006,
  IP_PACKET_TOO_BIG = 11009,
  IP_REQ_TIMED_OUT = 11010,
  IP_BAD_ROUTE = 11012,
  IP_TTL_EXPIRED_TRANSIT = 11013,
  IP_TTL_EXPIRED_REASSEM = 11014,
  IP_PARAM_PROBLEM = 11015,
  IP_SOURCE_QUENCH = 11016,
  IP_BAD_DESTINATION = 11018,
};

struct IcmpReply {
  IpStatus status = IP_REQ_TIMED_OUT;
  std::uint32_t responder = 0;   // 0 when nobody answered
  std::uint32_t round_trip = 0;  // in milliseconds
  std::string data;              // as it was echoed
};

class IcmpFile {
 public:
  // Whether this user may open either kind of socket.
  static bool IsAvailable();

  IcmpFile();
  IcmpFile(const IcmpFile&) = delete;
  ~IcmpFile();

  // Waits for the answer, for at most `timeout` milliseconds.
  IcmpReply IcmpSendEcho(std::uint32_t host, std::string_view data, int time_to_live, std::uint32_t timeout);
  // Any thread may call it. The request that is out, and every later one, times out at once.
  void Cancel();

 private:
  const int cancelled_;  // an event descriptor
};

std::uint16_t InternetChecksum(std::string_view bytes);  // RFC 1071
