/*
 * Turns calls on a SOCKET number into the host's calls on the descriptor behind it. A call first
 * finds the shared Socket object and fails if there is none; most then go through its Run, which
 * makes the host call and keeps the event notices in step. Addresses stay in host byte order and
 * are swapped at the border with the host. Socket calls leave their error in the last error, while
 * the lookups at the end return theirs directly.
 */
#include "platform/base/socket.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>

#include "platform/base/file.h"
#include "platform/base/socket_object.h"

namespace {

// Port and host go out in network order, so 0x7F000001 lies in memory as the bytes 127, 0, 0, 1.
sockaddr_in HostAddress(const SocketAddress& address) {
  sockaddr_in host{.sin_family = AF_INET};
  host.sin_port = htons(address.port);
  host.sin_addr.s_addr = htonl(address.host);
  return host;
}

SocketAddress FromHostAddress(const sockaddr_in& host) { return {ntohl(host.sin_addr.s_addr), ntohs(host.sin_port)}; }

sockaddr* Plain(sockaddr_in* address) { return reinterpret_cast<sockaddr*>(address); }

// The caller's address is written only on success, so a failure leaves it as it was. Run gets 0
// because asking for a name makes no event due again.
int Ask(SOCKET socket, SocketAddress* address, int (*question)(int, sockaddr*, socklen_t*)) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  sockaddr_in host{};
  socklen_t size = sizeof host;
  int answer = object->Run(0, [&](int fd) { return question(fd, Plain(&host), &size); });
  if (answer == 0) *address = FromHostAddress(host);
  return answer;
}

// The EAI_ numbers are apart from errno, so WSAErrorOfErrno can't translate them. The case for 0
// lets GetHostByAddress pass its result through without a test of its own.
int LookupError(int error) {
  switch (error) {
    case 0:
      return 0;
    case EAI_NONAME:
      return WSAHOST_NOT_FOUND;
    case EAI_AGAIN:
      return WSATRY_AGAIN;
    case EAI_NODATA:
      return WSANO_DATA;
    default:
      return WSANO_RECOVERY;
  }
}

}  // namespace

// Socket errors share one slot with GetLastError, so read it before another call can set it.
int WSAGetLastError() { return int(GetLastError()); }
void WSASetLastError(int error) { SetLastError(DWORD(error)); }

namespace {

// Errors that programs only show, and never test for.
enum : int {
  WSAEFAULT = 10014,
  WSAEDESTADDRREQ = 10039,
  WSAEPROTOTYPE = 10041,
  WSAENOPROTOOPT = 10042,
  WSAEPROTONOSUPPORT = 10043,
  WSAESOCKTNOSUPPORT = 10044,
  WSAEOPNOTSUPP = 10045,
  WSAEPFNOSUPPORT = 10046,
  WSAEAFNOSUPPORT = 10047,
  WSAEADDRNOTAVAIL = 10049,
  WSAENETDOWN = 10050,
  WSAENETRESET = 10052,
  WSAESHUTDOWN = 10058,
  WSAEHOSTDOWN = 10064,
};

// Several host errors may share one number here. EINPROGRESS becomes WSAEWOULDBLOCK, so a connect
// under way looks like any other call that would block, and EPIPE becomes WSAECONNRESET.
// Socket::Run tests for WSAEWOULDBLOCK to decide whether a write notice is due, so the EAGAIN row
// matters beyond the text shown to users.
constexpr std::pair<int, int> kErrorsByErrno[] = {
    {0, 0},
    {EINTR, WSAEINTR},
    {EBADF, WSAENOTSOCK},
    {ENOTSOCK, WSAENOTSOCK},
    {EACCES, WSAEACCES},
    {EPERM, WSAEACCES},
    {EINVAL, WSAEINVAL},
    {EMFILE, WSAEMFILE},
    {ENFILE, WSAEMFILE},
    {EAGAIN, WSAEWOULDBLOCK},
    {EINPROGRESS, WSAEWOULDBLOCK},
    {EALREADY, WSAEALREADY},
    {EMSGSIZE, WSAEMSGSIZE},
    {EADDRINUSE, WSAEADDRINUSE},
    {ENETUNREACH, WSAENETUNREACH},
    {ECONNABORTED, WSAECONNABORTED},
    {ECONNRESET, WSAECONNRESET},
    {EPIPE, WSAECONNRESET},
    {EISCONN, WSAEISCONN},
    {ENOTCONN, WSAENOTCONN},
    {ETIMEDOUT, WSAETIMEDOUT},
    {ECONNREFUSED, WSAECONNREFUSED},
    {EHOSTUNREACH, WSAEHOSTUNREACH},
    {EFAULT, WSAEFAULT},
    {EDESTADDRREQ, WSAEDESTADDRREQ},
    {EPROTOTYPE, WSAEPROTOTYPE},
    {ENOPROTOOPT, WSAENOPROTOOPT},
    {EPROTONOSUPPORT, WSAEPROTONOSUPPORT},
    {ESOCKTNOSUPPORT, WSAESOCKTNOSUPPORT},
    {EOPNOTSUPP, WSAEOPNOTSUPP},
    {EPFNOSUPPORT, WSAEPFNOSUPPORT},
    {EAFNOSUPPORT, WSAEAFNOSUPPORT},
    {EADDRNOTAVAIL, WSAEADDRNOTAVAIL},
    {ENETDOWN, WSAENETDOWN},
    {ENETRESET, WSAENETRESET},
    {ESHUTDOWN, WSAESHUTDOWN},
    {EHOSTDOWN, WSAEHOSTDOWN},
};

}  // namespace

int WSAErrorOfErrno(int host_error) {
  for (const auto& [known, error] : kErrorsByErrno)
    if (known == host_error) return error;
  // An error without a row, such as ENOMEM, still gives a number other than 0, so a failure can't
  // pass for success.
  return WSAENOBUFS;
}

std::string DottedText(std::uint32_t host) {
  std::string text;
  // The shift runs 24, 16, 8, 0, which puts the highest byte first: 0xC0000201 gives 192, 0, 2 and
  // 1. The dot goes before each number except the first.
  for (int shift = 24; shift >= 0; shift -= 8) text += (text.empty() ? "" : ".") + std::to_string(host >> shift & 0xFF);
  return text;
}

std::optional<std::uint32_t> ParseDotted(std::string_view text) {
  std::uint32_t host = 0;
  for (int part = 0; part < 4; ++part) {
    if (part > 0 && !text.starts_with('.')) return {};
    text.remove_prefix(part > 0);
    std::uint32_t number = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // An unsigned from_chars refuses a sign, a space or an empty part. The length needs its own
    // test because "0004" has the acceptable value 4.
    if (error != std::errc() || end - text.data() > 3 || number > 255) return {};
    text.remove_prefix(std::size_t(end - text.data()));
    host = host << 8 | number;
  }
  // Text left after the fourth number, as the ".5" of "1.2.3.4.5", makes the whole invalid.
  return text.empty() ? std::optional(host) : std::nullopt;
}

SOCKET CreateSocket(int type, int protocol) {
  // SOCK_CLOEXEC keeps the descriptor out of programs that this one starts.
  int fd = ::socket(AF_INET, type | SOCK_CLOEXEC, protocol);
  if (fd < 0) return WSASetLastError(WSAErrorOfErrno(errno)), INVALID_SOCKET;
  using Phase = Socket::Phase;
  // Sockets other than streams can carry data without a connect, so they begin as kConnected.
  return Socket::Add(std::make_shared<Socket>(fd, type, type == SOCK_STREAM ? Phase::kNew : Phase::kConnected));
}

// The number is given up first, so that new calls no longer find the object, and then the notices
// end. The local pointer keeps the object alive until the return and counts as one use; a higher
// count means somebody else still holds it, and the shutdown wakes a receive that is blocked
// there.
int closesocket(SOCKET socket) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  CloseHandle(reinterpret_cast<HANDLE>(socket));
  object->End();
  // Another thread is in a call on it.
  if (object.use_count() > 1) ::shutdown(object->fd(), SHUT_RDWR);
  return 0;
}

int connect(SOCKET socket, const SocketAddress& address) {
  auto object = Socket::Find(socket);
  return object ? object->Connect(HostAddress(address)) : SOCKET_ERROR;
}

// With port 0 the host picks a free port, which getsockname then tells.
int bind(SOCKET socket, const SocketAddress& address) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  sockaddr_in host = HostAddress(address);
  return object->Run(0, [&](int fd) { return ::bind(fd, Plain(&host), sizeof host); });
}

int listen(SOCKET socket, int backlog) {
  auto object = Socket::Find(socket);
  return object ? object->Listen(backlog) : SOCKET_ERROR;
}

SOCKET accept(SOCKET socket, SocketAddress* peer) {
  auto object = Socket::Find(socket);
  if (!object) return INVALID_SOCKET;
  sockaddr_in host{};
  socklen_t size = sizeof host;
  // FD_ACCEPT makes the accept notice due again, so a second connection that already waits is
  // reported after this call.
  int fd = object->Run(FD_ACCEPT, [&](int listener) { return ::accept4(listener, Plain(&host), &size, SOCK_CLOEXEC); });
  if (fd < 0) return INVALID_SOCKET;
  if (peer) *peer = FromHostAddress(host);
  auto accepted = std::make_shared<Socket>(fd, SOCK_STREAM, Socket::Phase::kConnected);
  // On Linux an accepted descriptor doesn't inherit the listener's nonblocking mode, so it is
  // carried over here.
  if (object->nonblocking()) accepted->SetNonblocking(true);
  return Socket::Add(std::move(accepted));
}

int send(SOCKET socket, const void* data, int size, int flags) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  // MSG_NOSIGNAL turns a write to a closed connection into an EPIPE error; without it SIGPIPE
  // would end the program by default. Run makes FD_WRITE due again only if the call would have
  // blocked.
  return object->Run(FD_WRITE, [&](int fd) { return ::send(fd, data, std::size_t(size), flags | MSG_NOSIGNAL); });
}

int sendto(SOCKET socket, const void* data, int size, int flags, const SocketAddress& address) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  sockaddr_in host = HostAddress(address);
  return object->Run(FD_WRITE, [&](int fd) {
    return ::sendto(fd, data, std::size_t(size), flags | MSG_NOSIGNAL, Plain(&host), sizeof host);
  });
}

int recv(SOCKET socket, void* buffer, int size, int flags) { return recvfrom(socket, buffer, size, flags, nullptr); }

int recvfrom(SOCKET socket, void* buffer, int size, int flags, SocketAddress* sender) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  // recvmsg is used because its msg_flags tell whether a datagram was cut short, which a plain
  // count can't show.
  return object->Run(FD_READ | FD_OOB, [&](int fd) -> long {
    sockaddr_in host{};
    iovec place{buffer, std::size_t(size)};
    msghdr message{
        .msg_name = sender ? &host : nullptr, .msg_namelen = sizeof host, .msg_iov = &place, .msg_iovlen = 1};
    ssize_t got = ::recvmsg(fd, &message, flags);
    if (got < 0) return got;
    if (sender) *sender = FromHostAddress(host);
    // What a stream can't deliver now stays for the next call, but the host drops the rest of a
    // datagram. A 10-byte datagram read into 4 bytes therefore fills the buffer and the sender,
    // and still fails with EMSGSIZE.
    if (object->is_stream() || !(message.msg_flags & MSG_TRUNC)) return got;
    errno = EMSGSIZE;
    return -1;
  });
}

int shutdown(SOCKET socket, int how) {
  auto object = Socket::Find(socket);
  return object ? object->Run(0, [&](int fd) { return ::shutdown(fd, how); }) : SOCKET_ERROR;
}

int getsockname(SOCKET socket, SocketAddress* address) {
  return Ask(socket, address, [](int fd, sockaddr* host, socklen_t* size) { return ::getsockname(fd, host, size); });
}
int getpeername(SOCKET socket, SocketAddress* address) {
  return Ask(socket, address, [](int fd, sockaddr* host, socklen_t* size) { return ::getpeername(fd, host, size); });
}

int setsockopt(SOCKET socket, int level, int option, int value) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  return object->Run(0, [&](int fd) { return ::setsockopt(fd, level, option, &value, sizeof value); });
}

int ioctlsocket(SOCKET socket, unsigned long command, int* argument) {
  auto object = Socket::Find(socket);
  if (!object) return SOCKET_ERROR;
  // Run and accept go by the object's own flag, so the mode must change through SetNonblocking; a
  // bare ioctl would leave that flag behind.
  if (command == FIONBIO) return object->SetNonblocking(*argument != 0) ? 0 : SOCKET_ERROR;
  return object->Run(0, [&](int fd) { return ::ioctl(fd, command, argument); });
}

bool HasUrgentData(SOCKET socket) {
  auto object = Socket::Find(socket);
  return object && object->Run(0, [](int fd) {
    // A time of 0 makes poll look once without waiting.
    pollfd urgent{.fd = fd, .events = POLLPRI, .revents = 0};
    return ::poll(&urgent, 1, 0);
  }) > 0;
}

int GetHostByName(std::string_view name, HostEntry* entry) {
  // Naming one socket type keeps an address from coming back once for each type.
  const addrinfo wanted{.ai_flags = AI_CANONNAME, .ai_family = AF_INET, .ai_socktype = SOCK_STREAM};
  addrinfo* found = nullptr;
  // The copy supplies the ending zero that a string_view need not have.
  const int error = getaddrinfo(std::string(name).c_str(), nullptr, &wanted, &found);
  if (error != 0) return LookupError(error);
  entry->name = found->ai_canonname ? found->ai_canonname : std::string(name);
  entry->addresses.clear();
  for (const addrinfo* next = found; next; next = next->ai_next) {
    const auto* address = reinterpret_cast<const sockaddr_in*>(next->ai_addr);
    entry->addresses.push_back(FromHostAddress(*address).host);
  }
  freeaddrinfo(found);
  return 0;
}

int GetHostByAddress(std::uint32_t host, HostEntry* entry) {
  sockaddr_in address = HostAddress({host, 0});
  char name[NI_MAXHOST];
  // NI_NAMEREQD makes an address without a name an error; otherwise the host would return the
  // dotted number as the name.
  const int error = getnameinfo(Plain(&address), sizeof address, name, sizeof name, nullptr, 0, NI_NAMEREQD);
  if (error == 0) *entry = {name, {host}};
  return LookupError(error);
}

// Service names are matched by case, so the name is lowered first, for ASCII letters only and
// whatever the locale. A null result covers both an unknown service and a failed lookup, which is
// why the call's own return value isn't needed.
int GetServicePort(const std::string& service, const std::string& protocol, std::uint16_t* port) {
  servent entry{}, *found = nullptr;
  char buffer[4096];
  std::string name = service;
  for (char& c : name)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  getservbyname_r(name.c_str(), protocol.c_str(), &entry, buffer, sizeof buffer, &found);
  if (!found) return WSANO_DATA;
  *port = ntohs(std::uint16_t(found->s_port));
  return 0;
}
