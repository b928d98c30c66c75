// Internet sockets with the usual calls, and errors numbered from 10000. A SOCKET's number is not reused soon, so a
// late notice can't be mistaken for another socket's. For event notices see async_socket.h.
//
// The calls return 0 or a count, or SOCKET_ERROR with WSAGetLastError telling why. Constants such as SOCK_STREAM,
// MSG_PEEK and IP_TTL are the host's.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/types.h"

enum class SOCKET : std::uintptr_t {};
constexpr SOCKET INVALID_SOCKET{~std::uintptr_t{0}};
constexpr int SOCKET_ERROR = -1;

enum : int {
  WSAEINTR = 10004,
  WSAEACCES = 10013,
  WSAEINVAL = 10022,
  WSAEMFILE = 10024,
  WSAEWOULDBLOCK = 10035,
  WSAEALREADY = 10037,
  WSAENOTSOCK = 10038,
  WSAEMSGSIZE = 10040,
  WSAEADDRINUSE = 10048,
  WSAENETUNREACH = 10051,
  WSAECONNABORTED = 10053,
  WSAECONNRESET = 10054,
  WSAENOBUFS = 10055,
  WSAEISCONN = 10056,
  WSAENOTCONN = 10057,
  WSAETIMEDOUT = 10060,
  WSAECONNREFUSED = 10061,
  WSAEHOSTUNREACH = 10065,
  WSAHOST_NOT_FOUND = 11001,
  WSATRY_AGAIN = 11002,
  WSANO_RECOVERY = 11003,
  WSANO_DATA = 11004,
};
int WSAGetLastError();
void WSASetLastError(int error);
int WSAErrorOfErrno(int host_error);

struct SocketAddress {
  std::uint32_t host = 0;  // 0x7F000001 is 127.0.0.1
  std::uint16_t port = 0;
  bool operator==(const SocketAddress&) const = default;
};
std::string DottedText(std::uint32_t host);
// Four decimal numbers of up to three digits each, and nothing else.
std::optional<std::uint32_t> ParseDotted(std::string_view text);

SOCKET CreateSocket(int type, int protocol = 0);  // SOCK_STREAM, SOCK_DGRAM or SOCK_RAW
int closesocket(SOCKET socket);                   // also ends a call in which another thread waits on it
int connect(SOCKET socket, const SocketAddress& address);
int bind(SOCKET socket, const SocketAddress& address);
int listen(SOCKET socket, int backlog);
SOCKET accept(SOCKET socket, SocketAddress* peer = nullptr);
int send(SOCKET socket, const void* data, int size, int flags = 0);
int sendto(SOCKET socket, const void* data, int size, int flags, const SocketAddress& address);
// A datagram larger than the buffer fills it and returns SOCKET_ERROR, WSAEMSGSIZE.
int recv(SOCKET socket, void* buffer, int size, int flags = 0);
int recvfrom(SOCKET socket, void* buffer, int size, int flags, SocketAddress* sender);
int shutdown(SOCKET socket, int how);
int getsockname(SOCKET socket, SocketAddress* address);
int getpeername(SOCKET socket, SocketAddress* address);
int setsockopt(SOCKET socket, int level, int option, int value);
int ioctlsocket(SOCKET socket, unsigned long command, int* argument);  // FIONBIO, FIONREAD, SIOCATMARK
// With SO_OOBINLINE, until the urgent byte itself has been read.
bool HasUrgentData(SOCKET socket);

// Lookups return 0 or an error, and may take long.
struct HostEntry {
  std::string name;
  std::vector<std::uint32_t> addresses;
};
int GetHostByName(std::string_view name, HostEntry* entry);
int GetHostByAddress(std::uint32_t host, HostEntry* entry);
int GetServicePort(const std::string& service, const std::string& protocol, std::uint16_t* port);
