// Notices of what happens on sockets, from a thread that watches them.
//
//   event       is noticed                                  and again only after
//   FD_CONNECT  once, with the error if it failed
//   FD_WRITE    when the socket is connected                a send that failed with WSAEWOULDBLOCK
//   FD_READ     when data waits, also from before           a recv or recvfrom
//   FD_OOB      when urgent data waits                      a recv or recvfrom
//   FD_ACCEPT   when a connection waits                     an accept
//   FD_CLOSE    once, when the peer has closed and all      never; nothing else follows it either
//               data was read, with the error if it broke
#pragma once

#include <functional>
#include <string>

#include "platform/base/socket.h"

enum : int { FD_READ = 1, FD_WRITE = 2, FD_OOB = 4, FD_ACCEPT = 8, FD_CONNECT = 16, FD_CLOSE = 32 };

// Runs on the watching thread and must not wait for anything. None runs once closesocket has returned.
using SocketNotice = std::function<void(SOCKET socket, int event, int error)>;

// Replaces the socket's previous selection; `events` 0 cancels it. The socket becomes non-blocking.
int SelectSocketEvents(SOCKET socket, int events, SocketNotice notice);

// Lookups on threads of their own. `done` runs there, with the request's number, which is never 0.
using LookupDone = std::function<void(unsigned request, int error, const HostEntry& entry)>;
unsigned StartGetHostByName(std::string name, LookupDone done);
unsigned StartGetHostByAddress(std::uint32_t host, LookupDone done);
bool CancelLookup(unsigned request);  // Returns false if it has finished; otherwise `done` never runs.
