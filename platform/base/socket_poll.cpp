/*
 * Waits with the host's poll on the descriptors behind SOCKET numbers and reads a connect's
 * outcome. It goes around Socket::Run, so no event notice becomes due again through it.
 */
#include "platform/base/socket_poll.h"

#include <cerrno>

#include "platform/base/socket_object.h"

int WSAPoll(std::span<WSAPOLLFD> sockets, int milliseconds) {
  // Keeps every Socket alive while poll uses its descriptor, even if another thread closes the
  // number meanwhile.
  std::vector<std::shared_ptr<Socket>> held;
  std::vector<pollfd> watched;
  for (WSAPOLLFD& socket : sockets) {
    socket.revents = 0;
    held.push_back(Socket::Find(socket.fd));
    if (!held.back()) return SOCKET_ERROR;
    watched.push_back({held.back()->fd(), socket.events, 0});
  }
  const int ready = poll(watched.data(), watched.size(), milliseconds);
  if (ready < 0) return errno == EINTR ? 0 : (WSASetLastError(WSAErrorOfErrno(errno)), SOCKET_ERROR);
  for (std::size_t i = 0; i < sockets.size(); ++i) sockets[i].revents = watched[i].revents;
  return ready;
}

bool WaitForSocket(SOCKET socket, short events, int milliseconds) {
  WSAPOLLFD watched[] = {{socket, events}};
  // SOCKET_ERROR counts as ready too, so the caller's next call on the socket meets the error.
  return WSAPoll(watched, milliseconds) != 0;
}

int GetConnectError(SOCKET socket) {
  const auto object = Socket::Find(socket);
  if (!object) return WSAENOTSOCK;
  int error = 0;
  socklen_t size = sizeof error;
  // Reading SO_ERROR also clears it, so the outcome can be fetched once.
  if (getsockopt(object->fd(), SOL_SOCKET, SO_ERROR, &error, &size) != 0) error = errno;
  return error ? WSAErrorOfErrno(error) : 0;
}
