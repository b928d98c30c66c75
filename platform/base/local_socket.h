// Sockets between the programs of one session, found by name and scoped like the named objects (see sync.h).
//
// They carry whole messages: one send arrives as one recv. Use them with accept, send, recv, shutdown and closesocket.
#pragma once

#include <string_view>

#include "platform/base/socket.h"

// INVALID_SOCKET and WSAEADDRINUSE while a running program listens under that name. To find that out, it is called
// once without a message.
SOCKET ListenLocal(std::string_view name);
SOCKET ConnectLocal(std::string_view name);  // INVALID_SOCKET when nobody listens
DWORD GetPeerProcessId(SOCKET socket);       // 0 on failure
