#include "platform/display/x_server.h"

#include <QAbstractNativeEventFilter>
#include <QGuiApplication>
#include <QPointer>
#include <QWindow>
#include <algorithm>
#include <optional>
// Qt's headers must come first.
#include <X11/XKBlib.h>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XI2.h>
#include <X11/extensions/XI2proto.h>
#include <sys/socket.h>
#include <sys/uio.h>
#include <xcb/xcb.h>
#include <xcb/xcbext.h>

#include "platform/base/clock.h"

namespace {

constexpr int kLongValues = 32;  // a property's or message's format

Display* ServerOfQt() {
  const auto* const x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  return x11 ? x11->display() : nullptr;
}

xcb_connection_t* ConnectionOfQt() {
  return qGuiApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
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

void TellDesktop(Display* server, Window window, const char* message, std::initializer_list<long> values) {
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = window;
  event.xclient.message_type = XInternAtom(server, message, False);
  event.xclient.format = kLongValues;
  std::ranges::copy(values, event.xclient.data.l);
  XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
  XFlush(server);
}

Window ActiveWindow(Display* server) {
  return ReadProperty(server, DefaultRootWindow(server), "_NET_ACTIVE_WINDOW").value_or(None);
}

Window WindowWithFocus(Display* server) {
  Window focus = None;
  int reverts_to = 0;
  XGetInputFocus(server, &focus, &reverts_to);
  return focus;
}

void ActivateForUser(Display* server, Window window) {
  constexpr long kByUser = 2;
  TellDesktop(server, window, "_NET_ACTIVE_WINDOW", {kByUser, CurrentTime});
}

QWindow* OwnWindow(Window id) {
  for (QWindow* window : QGuiApplication::topLevelWindows())
    if (window->isVisible() && window->winId() == id) return window;
  return nullptr;
}

// The server gives each program numbers of its own. So a window that the desktop still calls active although it has
// just closed isn't taken for another program's.
bool IsOwn(Window id) {
  const xcb_setup_t& own = *xcb_get_setup(ConnectionOfQt());
  return (id & ~Window{own.resource_id_mask}) == own.resource_id_base;
}

// Asks for every press of a mouse button, whoever has grabbed the mouse. Returns the number under which the server
// sends them, or 0 if it can't.
std::uint8_t AskForPresses(xcb_connection_t* server, Window root) {
  static xcb_extension_t input{"XInputExtension", 0};
  const auto* const extension = xcb_get_extension_data(server, &input);
  if (!extension || !extension->present) return 0;
  struct {
    xXISelectEventsReq head{};
    xXIEventMask mask{};
    std::uint32_t events = 1u << XI_RawButtonPress;
  } request;
  request.head.win = std::uint32_t(root);
  request.head.num_masks = 1;
  request.mask = {XIAllMasterDevices, 1};
  constexpr int kOwnParts = 2;  // The library puts its own before ours.
  iovec parts[kOwnParts + 1]{};
  parts[kOwnParts] = {&request, sizeof(request)};
  const xcb_protocol_request_t protocol{1, &input, X_XISelectEvents, true};
  xcb_send_request(server, 0, parts + kOwnParts, &protocol);
  xcb_flush(server);
  return extension->major_opcode;
}

// Sees what the server sends before Qt does.
class InputFilter : public QAbstractNativeEventFilter {
 public:
  void Start(const InputWatch& watch) {
    watch_ = watch;
    if (Display* const server = ServerOfQt()) {
      presses_ = AskForPresses(ConnectionOfQt(), DefaultRootWindow(server));
      activation_ = XInternAtom(server, "_NET_ACTIVE_WINDOW", False);
    }
    qGuiApp->installNativeEventFilter(this);
  }
  std::int64_t LastKeyStamp() const { return last_key_; }
  bool HasPressedElsewhere() const { return last_press_ > last_own_; }
  void ForgetPressElsewhere() { last_own_ = last_press_; }
  // Desktops wait a little before the focus follows.
  bool HasMouseJustMoved() const { return moved_at_ && IsRecent(*moved_at_); }
  bool IsPressOutOfDate() const { return gone_to_ != None && !IsOwn(gone_to_) && IsRecent(seen_there_at_); }

  bool nativeEventFilter(const QByteArray& type, void* message, qintptr*) override {
    constexpr std::uint8_t kSentByProgram = 0x80;
    if (type != "xcb_generic_event_t") return false;
    const auto& event = *static_cast<const xcb_generic_event_t*>(message);
    if (after_press_) std::exchange(after_press_, nullptr)();
    switch (event.response_type & ~kSentByProgram) {
      case XCB_KEY_PRESS:
        last_own_ = last_key_ = reinterpret_cast<const xcb_key_press_event_t&>(event).time;
        return false;
      case XCB_BUTTON_PRESS:
        last_own_ = reinterpret_cast<const xcb_button_press_event_t&>(event).time;
        return false;
      case XCB_FOCUS_IN:
        has_keyboard_ = reinterpret_cast<const xcb_focus_in_event_t&>(event).event;
        return false;
      case XCB_FOCUS_OUT: {
        has_keyboard_ = None;
        const auto mode = reinterpret_cast<const xcb_focus_out_event_t&>(event).mode;
        if (mode == XCB_NOTIFY_MODE_GRAB || mode == XCB_NOTIFY_MODE_WHILE_GRABBED) watch_.keyboard_taken();
        return false;
      }
      // Qt sees its own request to the desktop, and would take it for the answer.
      case XCB_CLIENT_MESSAGE:
        return reinterpret_cast<const xcb_client_message_event_t&>(event).type == activation_;
      case XCB_GE_GENERIC: {
        const auto& press = reinterpret_cast<const xXIRawEvent&>(event);
        if (!presses_ || press.extension != presses_) return false;
        if (press.evtype == XI_ButtonPress) {
          last_own_ = press.time;
          KeepRequestFromDesktop(reinterpret_cast<const xXIDeviceEvent&>(event));
        }
        if (press.evtype == XI_Motion) moved_at_ = GetTickCount();
        if (press.evtype == XI_Leave) moved_at_.reset();
        if (press.evtype != XI_RawButtonPress) return false;
        constexpr std::uint32_t kRightButton = 3;  // The wheel has the next numbers.
        if (press.detail <= kRightButton) last_press_ = press.time;
        watch_.mouse_used();
        return true;
      }
    }
    return false;
  }

 private:
  static bool IsRecent(DWORD time) {
    constexpr DWORD kLongestFocusDelay = 500;
    return GetTickCount() - time < kLongestFocusDelay;
  }

  // If the program had stood still, the press may be old: the desktop has given its window the keyboard, and taken it
  // away again. Returns the window that the user has gone to, or None.
  Window GoneSince(const xXIDeviceEvent& press) {
    const std::optional<DWORD> time = TimeOfInput(press.time);
    // By now, the desktop may have complied with the request for an earlier press.
    if (gone_to_ != None && time && int(*time - seen_there_at_) < 0) return gone_to_;
    seen_there_at_ = GetTickCount();
    Display* const server = ServerOfQt();
    const bool has_gone = has_keyboard_ == press.event && WindowWithFocus(server) != has_keyboard_;
    return gone_to_ = has_gone ? ActiveWindow(server) : None;
  }

  // Qt asks the desktop for the window of a press, however old that is, and openbox complies. But if that window owns
  // the one in use, Qt asks the server, which refuses what is older than the user's last move.
  void KeepRequestFromDesktop(const xXIDeviceEvent& press) {
    const Window gone_to = GoneSince(press);
    const QPointer<QWindow> pressed = gone_to ? OwnWindow(press.event) : nullptr,
                            in_use = QGuiApplication::focusWindow();
    if (!pressed || pressed == in_use) return;
    if (!in_use) {  // The user has come from another program, and has gone back to it.
      after_press_ = [=] { ActivateForUser(ServerOfQt(), gone_to); };
      return;
    }
    const auto set_owners = [=](QWindow* of_pressed, QWindow* of_in_use) {
      if (pressed) pressed->setTransientParent(of_pressed);
      if (in_use) in_use->setTransientParent(of_in_use);
    };
    after_press_ = [=, of_pressed = pressed->transientParent(), of_in_use = in_use->transientParent()] {
      set_owners(of_pressed, of_in_use);
    };
    set_owners(nullptr, pressed);
  }

  InputWatch watch_;
  std::uint8_t presses_ = 0;
  Atom activation_ = None;
  // The server's times; -1: never. Of the last key, of a button anywhere, and of a key or button in our windows.
  std::int64_t last_key_ = -1, last_press_ = -1, last_own_ = -1;
  Window has_keyboard_ = None;  // of our windows, as far as the server's events have been read
  Window gone_to_ = None;       // the window that the user had gone to when an old press was read, and when that was
  DWORD seen_there_at_ = 0;
  std::function<void()> after_press_;  // what is left to do once Qt has seen the press
  std::optional<DWORD> moved_at_;      // when the mouse last moved over one of our windows, while it is there
};
InputFilter& Filter() {
  static InputFilter filter;
  return filter;
}

}  // namespace

std::shared_ptr<void> ConnectToXServer() {
  Display* const server = XOpenDisplay(nullptr);
  return server ? std::shared_ptr<Display>(server, XCloseDisplay) : nullptr;
}

QWindow* WindowWithKeyboard() {
  Display* const server = ServerOfQt();
  if (!server) return nullptr;
  return OwnWindow(WindowWithFocus(server));
}

// Whether it runs on this computer, and so stamps input by the same clock.
static bool IsServerHere() {
  static const bool is_here = [] {
    sockaddr peer{};
    socklen_t size = sizeof(peer);
    return ServerOfQt() && getpeername(xcb_get_file_descriptor(ConnectionOfQt()), &peer, &size) == 0 &&
           peer.sa_family == AF_UNIX;
  }();
  return is_here;
}

// While the desktop is still busy with a click, it calls no window active. When the user comes back, some desktops call
// the other program active until after they have moved the keyboard.
bool IsOtherProgramActive() {
  Display* const server = ServerOfQt();
  if (!server) return false;
  if (IsPressOutOfDate()) return true;
  const Window active = ActiveWindow(server);
  if (active == None) return HasPressedElsewhere();
  return !IsOwn(active) && !WindowWithKeyboard();
}

void WatchInput(const InputWatch& watch) { Filter().Start(watch); }

bool HasPressedElsewhere() { return Filter().HasPressedElsewhere(); }

void ForgetPressElsewhere() { Filter().ForgetPressElsewhere(); }

bool IsPressOutOfDate() { return Filter().IsPressOutOfDate(); }

// A held button shows here before Qt has heard of the press.
bool HasComeWithMouse() {
  Display* const server = ServerOfQt();
  if (!server) return false;
  if (Filter().HasMouseJustMoved()) return true;
  Window root, child;
  int x, y, inner_x, inner_y;
  unsigned held = 0;
  XQueryPointer(server, DefaultRootWindow(server), &root, &child, &x, &y, &inner_x, &inner_y, &held);
  return held & (Button1Mask | Button2Mask | Button3Mask);
}

std::optional<DWORD> TimeOfInput(std::uint64_t stamp) {
  constexpr DWORD kLongestStandstill = 60'000;
  const bool is_known = IsServerHere() && GetTickCount() - DWORD(stamp) <= kLongestStandstill;
  return is_known ? std::optional(DWORD(stamp)) : std::nullopt;
}

std::int64_t LastKeyStamp() { return Filter().LastKeyStamp(); }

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

void ActivateForUser(const QWindow& window) {
  if (Display* const server = ServerOfQt()) ActivateForUser(server, window.winId());
}

void PrepareToAppearQuietly(const QWindow& window) {
  Display* const server = ServerOfQt();
  if (!server) return;
  if (!window.transientParent()) XDeleteProperty(server, window.winId(), XA_WM_TRANSIENT_FOR);
  const Window noted = ReadProperty(server, window.winId(), "_NET_WM_USER_TIME_WINDOW").value_or(window.winId());
  constexpr long kNever = 0;
  XChangeProperty(server, noted, XInternAtom(server, "_NET_WM_USER_TIME", False), XA_CARDINAL, kLongValues,
                  PropModeReplace, reinterpret_cast<const unsigned char*>(&kNever), 1);
  XFlush(server);
}

void SetOwnerHint(const QWindow& window, const QWindow& owner) {
  Display* const server = ServerOfQt();
  if (!server) return;
  XSetTransientForHint(server, window.winId(), owner.winId());
  // Most desktops leave owned windows out of their task bar and of Alt+Tab, but only look when those appear. There it
  // would stand before its owner.
  constexpr long kAdd = 1;
  const long kind = long(XInternAtom(server, "_NET_WM_STATE_SKIP_TASKBAR", False));
  TellDesktop(server, window.winId(), "_NET_WM_STATE", {kAdd, kind});
  // openbox has put the owner over it. Without the sibling, xfwm4 would also give it the keyboard.
  XWindowChanges above{.sibling = owner.winId(), .stack_mode = Above};
  XReconfigureWMWindow(server, window.winId(), DefaultScreen(server), CWSibling | CWStackMode, &above);
}

// Qt's own modality would also block the owner's other windows, such as an alert of another thread.
void SetModalHint(QWindow& window, bool is_modal) {
  Display* const server = ServerOfQt();
  if (!server) return;
  const long kind = long(XInternAtom(server, "_NET_WM_STATE_MODAL", False));
  TellDesktop(server, window.winId(), "_NET_WM_STATE", {is_modal, kind});
}
