/*
 * Opens Unix sockets whose addresses are files in the session folder. ListenLocal and ConnectLocal
 * both go through OpenLocal, which builds the address, opens the descriptor and wraps it in a
 * Socket once bind and listen, or connect, have worked.
 */
#include "platform/base/local_socket.h"

#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "platform/base/session_folder.h"
#include "platform/base/socket_object.h"

namespace {

constexpr int kBacklog = 8;

// Opens a socket and runs `call` on it with the name's address.
template <class Call>
SOCKET OpenLocal(std::string_view name, Socket::Phase phase, Call call) {
  std::string entry = "socket." + std::string(name);
  // The name has to be a single file name. "a/b" and "a_b" therefore mean the same socket.
  std::ranges::replace(entry, '/', '_');
  const std::string path = SessionFolder::Get().PathOf(entry);
  sockaddr_un address{.sun_family = AF_UNIX};
  // A path of exactly the array's size is refused too, as the terminating zero needs a place.
  if (!SessionFolder::Get().joined() || path.size() >= sizeof address.sun_path)
    return WSASetLastError(WSAEINVAL), INVALID_SOCKET;
  path.copy(address.sun_path, path.size());

  const int fd = socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0);
  if (fd >= 0 && call(fd, address)) return Socket::Add(std::make_shared<Socket>(fd, SOCK_SEQPACKET, phase));
  // Read before close, which could change errno. A missing socket file means that nobody listens.
  WSASetLastError(errno == ENOENT ? WSAECONNREFUSED : WSAErrorOfErrno(errno));
  if (fd >= 0) close(fd);
  return INVALID_SOCKET;
}

const sockaddr* Plain(const sockaddr_un& address) { return reinterpret_cast<const sockaddr*>(&address); }

}  // namespace

SOCKET ListenLocal(std::string_view name) {
  // Held from the trial connection until listen, so that two programs taking turns at the gate
  // can't both find the name free and unlink each other's socket.
  SessionFolder::Gate gate(SessionFolder::Get());
  if (const SOCKET taken = ConnectLocal(name); taken != INVALID_SOCKET) {
    closesocket(taken);
    return WSASetLastError(WSAEADDRINUSE), INVALID_SOCKET;
  }
  return OpenLocal(name, Socket::Phase::kListening, [](int fd, const sockaddr_un& address) {
    unlink(address.sun_path);  // left by an earlier listener
    return bind(fd, Plain(address), sizeof address) == 0 && listen(fd, kBacklog) == 0;
  });
}

SOCKET ConnectLocal(std::string_view name) {
  return OpenLocal(name, Socket::Phase::kConnected,
                   [](int fd, const sockaddr_un& address) { return connect(fd, Plain(address), sizeof address) == 0; });
}

DWORD GetPeerProcessId(SOCKET socket) {
  const auto object = Socket::Find(socket);
  ucred peer{};
  socklen_t size = sizeof peer;
  return object && getsockopt(object->fd(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 ? DWORD(peer.pid) : 0;
}
