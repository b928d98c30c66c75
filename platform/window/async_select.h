// Notices of what happens on a socket as messages to a window: wParam is the socket, lParam the FD_ event in its low
// word and the error in its high one. When which notice comes stands in platform/base/async_socket.h.
#pragma once

#include "platform/base/async_socket.h"
#include "platform/window/window.h"

int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events);
