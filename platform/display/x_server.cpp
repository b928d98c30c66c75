#include "platform/display/x_server.h"

#include <QGuiApplication>
#include <QWindow>
// Qt's headers must come first.
#include <X11/Xlib.h>

namespace {

Display* ServerOfQt() {
  const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->display() : nullptr;
}

}  // namespace

std::shared_ptr<void> ConnectToXServer() {
  Display* const server = XOpenDisplay(nullptr);
  return server ? std::shared_ptr<Display>(server, XCloseDisplay) : nullptr;
}

QWindow* WindowWithKeyboard() {
  Display* const server = ServerOfQt();
  if (!server) return nullptr;
  Window focus = None;
  int reverts_to = 0;
  XGetInputFocus(server, &focus, &reverts_to);
  for (QWindow* window : QGuiApplication::topLevelWindows())
    if (window->isVisible() && window->winId() == focus) return window;
  return nullptr;
}

// Qt's own modality would also block the owner's other windows, such as an alert of another thread.
void SetModalHint(QWindow& window, bool is_modal) {
  constexpr int kLongValues = 32;
  Display* const server = ServerOfQt();
  if (!server) return;
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = window.winId();
  event.xclient.message_type = XInternAtom(server, "_NET_WM_STATE", False);
  event.xclient.format = kLongValues;
  event.xclient.data.l[0] = is_modal;
  event.xclient.data.l[1] = long(XInternAtom(server, "_NET_WM_STATE_MODAL", False));
  XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
  XFlush(server);
}
