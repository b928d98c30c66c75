/*
 * Lets a test act as the user and see what its windows receive. One process-wide watch on the
 * message queue serves two ends: it passes messages to all living traces, and when a thread runs
 * idle it starts the next action queued there. Since input passes through the display's thread,
 * waiting means switching between that thread and the test's own queue until both are quiet. The
 * traces are shared between threads and guarded by a mutex, while actions belong to the thread
 * that queued them.
 */
#include "testkit/windows.h"

#include <deque>
#include <utility>

#include "platform/display/display.h"
#include "platform/window/input_clock.h"
#include "platform/window/message_queue.h"

namespace testkit {
namespace {

thread_local std::deque<std::function<void()>> actions;
thread_local bool display_done = false;  // it has nothing more for us, and we did nothing since
std::mutex traces_mutex;
std::vector<MessageTrace*> traces;

// Returns whether it did anything. An action takes two calls: the first waits for the display,
// which may send new messages, and the second runs the action if none came. Any message in between
// resets display_done, and the wait begins again.
bool Idle() {
  if (actions.empty()) return false;
  if (!std::exchange(display_done, true)) {
    OnDisplayAndWait([] {});
    return true;
  }
  auto action = std::move(actions.front());
  // The action leaves the queue before it runs, because it may open a modal loop that comes back
  // here. That loop then goes on with the next action instead of repeating this one.
  actions.pop_front();
  display_done = false;
  action();
  return true;
}

void Watch() {
  // The static's initializer runs once per process, so any number of traces and actions share one
  // watch.
  static bool watching = [] {
    auto watch = std::make_shared<MessageWatch>();
    watch->idle = Idle;
    watch->message = [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
      display_done = false;
      // Held while the traces are called, so none can be destroyed in the middle of Add. The order
      // is always this mutex first, then the trace's own.
      std::lock_guard lock(traces_mutex);
      for (MessageTrace* trace : traces) trace->Add(window, message, wparam, lparam);
    };
    SetMessageWatch(watch);
    return true;
  }();
  (void)watching;
}

}  // namespace

void WaitUntilIdle() {
  // Handling a message can give the display new work, which can bring more messages. So it ends
  // only after a whole round without any.
  for (bool found = true; found;) {
    OnDisplayAndWait([] {});
    found = false;
    for (MSG m; PeekMessage(&m, 0, 0, 0, PM_REMOVE); found = true) {
      TranslateMessage(m);
      DispatchMessage(m);
    }
  }
}

void WhenIdle(std::function<void()> action) {
  Watch();
  actions.push_back(std::move(action));
}

void Click(HWND window, POINT at, inject::Button button) {
  const POINT screen = ClientToScreen(window, at);
  inject::MoveMouse(screen);
  inject::PressMouse(screen, button);
  inject::ReleaseMouse(screen, button);
}

void DoubleClick(HWND window, POINT at) {
  // Must live across both clicks, which make a double click only when they are close enough in
  // time.
  const input::OneMoment moment;
  Click(window, at);
  Click(window, at);
}

namespace {

// Too many, and rarely what a test is about; it may ask for them.
bool IsFrequent(UINT message) {
  static const std::set<UINT> frequent{WM_NCHITTEST,   WM_SETCURSOR,      WM_GETTEXT,        WM_GETTEXTLENGTH,
                                       WM_NCPAINT,     WM_ERASEBKGND,     WM_PAINT,          WM_GETICON,
                                       WM_MOUSEMOVE,   WM_NCMOUSEMOVE,    WM_CTLCOLORSTATIC, WM_CTLCOLOREDIT,
                                       WM_CTLCOLORBTN, WM_CTLCOLORLISTBOX};
  return frequent.contains(message);
}

// Which parameters a trace line shows: both, only the first, the second as a point, or none.
enum class Form { kNumbers, kFirst, kPlace, kNothing };
Form FormOf(UINT message) {
  switch (message) {
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
    case WM_KEYDOWN:
    case WM_KEYUP:
    case WM_CHAR:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
    case WM_SYSCHAR:
      return Form::kFirst;
    case WM_SIZE:
    case WM_MOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
    case WM_MOUSEMOVE:
    case WM_CONTEXTMENU:
      return Form::kPlace;
    case WM_CREATE:
    case WM_NCCREATE:
    case WM_WINDOWPOSCHANGING:
    case WM_WINDOWPOSCHANGED:
    case WM_SETTEXT:
    case WM_DESTROY:
    case WM_NCDESTROY:
    case WM_PAINT:
    case WM_NCPAINT:
    case WM_ERASEBKGND:
    case WM_CLOSE:
      // Where these carry anything, it is mostly pointers or handles, which differ from run to run
      // and could not be compared with a fixed text.
      return Form::kNothing;
    default:
      return Form::kNumbers;
  }
}

}  // namespace

MessageTrace::MessageTrace(std::map<HWND, std::string> windows, std::set<UINT> messages)
    : windows_(std::move(windows)), messages_(std::move(messages)) {
  // Registering comes last, since Add may be called from another thread as soon as the trace is in
  // the list.
  Watch();
  std::lock_guard lock(traces_mutex);
  traces.push_back(this);
}

MessageTrace::~MessageTrace() {
  // Waits for a running Add to finish. After the removal no message can reach this trace, so its
  // members can go.
  std::lock_guard lock(traces_mutex);
  std::erase(traces, this);
}

void MessageTrace::Name(HWND window, const std::string& name) {
  std::lock_guard lock(mutex_);
  windows_[window] = name;
}

std::string MessageTrace::Take() {
  std::lock_guard lock(mutex_);
  return std::exchange(text_, {});
}

// A value that equals a known window's handle appears as that window's name, others as signed
// decimals, so all bits set gives "-1".
std::string MessageTrace::NameOf(std::uintptr_t value) const {
  auto found = windows_.find(HWND(value));
  return found != windows_.end() ? found->second : std::to_string(std::intptr_t(value));
}

void MessageTrace::Add(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  std::lock_guard lock(mutex_);
  // A list of messages decides alone, so it can also ask for frequent ones.
  if (messages_.empty() ? IsFrequent(message) : !messages_.contains(message)) return;
  // Checked first, because the lookup with brackets below would add an unknown window with an
  // empty name.
  if (!windows_.contains(window)) return;
  text_ += windows_[window] + " " + MessageName(message);
  switch (FormOf(message)) {
    case Form::kNumbers:
      text_ += " " + NameOf(wparam) + " " + NameOf(std::uintptr_t(lparam));
      break;
    case Form::kFirst:
      text_ += " " + NameOf(wparam);
      break;
    case Form::kPlace:
      // The low 16 bits are x, the next 16 are y. The signed type keeps points left of or above
      // the window negative: 0xFFF60005 gives "5,-10".
      text_ += " " + std::to_string(std::int16_t(lparam)) + "," + std::to_string(std::int16_t(lparam >> 16));
      break;
    case Form::kNothing:
      break;
  }
  text_ += "\n";
}

}  // namespace testkit
