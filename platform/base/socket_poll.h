// Waiting until one of several sockets is ready.
#pragma once

#include <poll.h>

#include <span>

#include "platform/base/socket.h"

// The events are the host's: POLLIN, POLLOUT, POLLHUP, POLLERR.
struct WSAPOLLFD {
  SOCKET fd = INVALID_SOCKET;
  short events = 0, revents = 0;
};

// Returns how many are ready, 0 after the time or a signal, or SOCKET_ERROR. A negative time waits without end.
int WSAPoll(std::span<WSAPOLLFD> sockets, int milliseconds);
// Whether one socket became ready for the events, or has failed, within the time.
bool WaitForSocket(SOCKET socket, short events, int milliseconds);
// The outcome of a connect that didn't block, once the socket is ready for POLLOUT: 0 or the error.
int GetConnectError(SOCKET socket);
