#include "platform/display/x_server.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QWindow>
#include <algorithm>
#include <optional>
// Qt's headers must come first.
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <xcb/xcb.h>

namespace {

constexpr int kLongValues = 32;  // a property's or message's format

Display* ServerOfQt() {
  const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->display() : nullptr;
}

// Its first value.
std::optional<unsigned long> ReadProperty(Display* server, Window window, const char* name) {
  Atom type = None;
  int format = 0;
  unsigned long count = 0, left = 0;
  unsigned char* value = nullptr;
  XGetWindowProperty(server, window, XInternAtom(server, name, False), 0, 1, False, AnyPropertyType, &type, &format,
                     &count, &left, &value);
  const std::unique_ptr<unsigned char, int (*)(void*)> owned(value, XFree);
  if (count != 1 || format != kLongValues) return std::nullopt;
  return *reinterpret_cast<const unsigned long*>(value);
}

class GrabFilter : public QAbstractNativeEventFilter {
 public:
  explicit GrabFilter(std::function<void()> taken) : taken_(std::move(taken)) {}
  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr std::uint8_t kSentByProgram = 0x80;
    if (type != "xcb_generic_event_t") return false;
    const auto& event = *static_cast<const xcb_generic_event_t*>(message);
    if ((event.response_type & ~kSentByProgram) != XCB_FOCUS_OUT) return false;
    const auto mode = reinterpret_cast<const xcb_focus_out_event_t&>(event).mode;
    if (mode == XCB_NOTIFY_MODE_GRAB || mode == XCB_NOTIFY_MODE_WHILE_GRABBED) taken_();
    return false;
  }

 private:
  const std::function<void()> taken_;
};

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

bool IsOtherProgramActive() {
  Display* const server = ServerOfQt();
  if (!server) return false;
  const Window active = ReadProperty(server, DefaultRootWindow(server), "_NET_ACTIVE_WINDOW").value_or(None);
  return active != None && std::ranges::none_of(QGuiApplication::topLevelWindows(), [&](QWindow* window) {
           return window->isVisible() && window->winId() == active;
         });
}

void WatchKeyboardGrabs(std::function<void()> taken) {
  static GrabFilter filter(std::move(taken));
  qGuiApp->installNativeEventFilter(&filter);
}

int LatinLetterOf(unsigned scan_code) {
  Display* const server = ServerOfQt();
  if (!server) return 0;
  for (int layout = 0; layout < XkbNumKbdGroups; ++layout) {
    const KeySym letter = XkbKeycodeToKeysym(server, KeyCode(scan_code), layout, 0);
    if (letter >= XK_a && letter <= XK_z) return int(letter - XK_a + 'A');
  }
  return 0;
}

bool IsNormalOnDesktop(const QWindow& window) {
  Display* const server = ServerOfQt();
  return server && ReadProperty(server, window.winId(), "WM_STATE") == NormalState;
}

// Qt's own modality would also block the owner's other windows, such as an alert of another thread.
void SetModalHint(QWindow& window, bool is_modal) {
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
