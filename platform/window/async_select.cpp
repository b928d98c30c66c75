/*
 * Hands socket events on by posting, so the notifier never waits for the window procedure.
 */
#include "platform/window/async_select.h"

int WSAAsyncSelect(SOCKET socket, HWND window, UINT message, int events) {
  return SelectSocketEvents(socket, events, [=](SOCKET self, int event, int error) {
    PostMessage(window, message, WPARAM(self), MAKELPARAM(event, error));
  });
}
