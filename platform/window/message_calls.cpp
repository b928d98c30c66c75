// Getting, sending and posting messages, and timers.
#include <atomic>

#include "platform/base/clock.h"
#include "platform/base/session.h"
#include "platform/window/window_tree.h"

namespace {

// Numbers from here on belong to names registered for the whole session, so they mean the same in
// every program.
constexpr UINT kFirstRegisteredMessage = 0xC000;

}  // namespace

// Next waits until it has something, so false always means WM_QUIT, which passes whatever filter
// is given.
bool GetMessage(MSG* message, HWND window, UINT first, UINT last) {
  MessageQueue::Current().Next(message, {window, first, last}, true, true);
  return message->message != WM_QUIT;
}

bool PeekMessage(MSG* message, HWND window, UINT first, UINT last, UINT remove) {
  return MessageQueue::Current().Next(message, {window, first, last}, remove == PM_REMOVE, false);
}

// A nested loop, such as for a modal box. It asks done before each message, and leaves messages
// without a window in the queue for the outer loop. If translate returns true, the message is
// dealt with and goes no further.
bool PumpMessagesUntil(const std::function<bool()>& done, const std::function<bool(const MSG&)>& translate) {
  MessageQueue& queue = MessageQueue::Current();
  MSG message;
  while (queue.Next(&message, {.thread_messages = false}, true, true, &done)) {
    if (message.message == WM_QUIT) {
      // Next has cleared the quit flag by taking it. Without posting it again, the outer loops
      // would run on.
      PostQuitMessage(int(message.wParam));
      return false;
    }
    if (translate && translate(message)) continue;
    TranslateMessage(message);
    DispatchMessage(message);
  }
  return true;
}

LRESULT DispatchMessage(const MSG& m) {
  if (m.hwnd) return CallWindow(m.hwnd, m.message, m.wParam, m.lParam);
  auto& timers = MessageQueue::Current().thread_timers;
  if (auto timer = timers.find(unsigned(m.wParam)); m.message == WM_TIMER && timer != timers.end()) {
    auto callback = timer->second;  // it may end its own timer
    callback();
  }
  return 0;
}

// A window of this thread is called directly, ahead of anything queued. For another thread the
// caller waits for the answer, and serves calls sent to itself meanwhile.
LRESULT SendMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  auto queue = QueueOf(window);
  if (!queue) return 0;
  if (queue.get() == &MessageQueue::Current()) return CallWindow(window, message, wparam, lparam);
  return queue->Send(window, message, wparam, lparam);
}

namespace {

// Time and pointer are those of the posting, not of the moment when the message is fetched.
MSG Stamped(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  return {window, message, wparam, lparam, GetTickCount(), GetCursorPos()};
}

void PostToTops(UINT message, WPARAM wparam, LPARAM lparam) {
  Tree tree;
  for (Window* top : tree.Tops()) top->queue->Post(Stamped(top->handle, message, wparam, lparam));
}

bool PostHere(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  auto queue = QueueOf(window);
  return queue && queue->Post(Stamped(window, message, wparam, lparam));
}

}  // namespace

// No window means the queue of the calling thread. A broadcast reaches top-level windows only, and
// reports success whether or not any queue took it.
bool PostMessage(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  if (!window) return MessageQueue::Current().Post(Stamped(0, message, wparam, lparam));
  if (window == HWND_BROADCAST) {
    PostToTops(message, wparam, lparam);
    PostToOtherPrograms({0, message, wparam, lparam});
    return true;
  }
  if (!IsOwnWindowNumber(window)) return PostToProgram({window, message, wparam, lparam});
  return PostHere(window, message, wparam, lparam);
}

// Programs talk in registered messages; the parameters of others are often pointers, which mean nothing elsewhere.
void ReceiveFromOtherPrograms() {
  ReceivePosts([](const SessionPost& post) {
    if (post.message < kFirstRegisteredMessage) return;
    if (post.window)
      PostHere(post.window, post.message, post.wparam, post.lparam);
    else
      PostToTops(post.message, post.wparam, post.lparam);
  });
}

UINT RegisterWindowMessage(std::string_view name) { return RegisterSessionName(name); }

bool PostThreadMessage(DWORD thread, UINT message, WPARAM wparam, LPARAM lparam) {
  auto queue = MessageQueue::OfThread(thread);
  // Becomes a flag instead of a queued message, so that what was posted before is still delivered
  // first.
  if (queue && message == WM_QUIT) {
    queue->PostQuit(int(wparam));
    return true;
  }
  return queue && queue->Post(Stamped(0, message, wparam, lparam));
}

DWORD GetCurrentThreadId() { return MessageQueue::Current().Thread(); }
void PostQuitMessage(int code) { MessageQueue::Current().PostQuit(code); }
DWORD GetMessageTime() { return MessageQueue::Current().current.time; }
POINT GetMessagePos() { return MessageQueue::Current().current.pt; }

void SetTimer(HWND window, unsigned id, unsigned milliseconds) {
  auto queue = QueueOf(window);
  if (queue) queue->SetTimer(window, id, milliseconds);
}

unsigned SetThreadTimer(unsigned milliseconds, std::function<void()> callback) {
  MessageQueue& queue = MessageQueue::Current();
  // Shared by all threads, so that no two thread timers have the same number.
  static std::atomic<unsigned> last = 0x7000;
  unsigned id = ++last;
  queue.thread_timers[id] = std::move(callback);
  queue.SetTimer(0, id, milliseconds);
  return id;
}

bool KillTimer(HWND window, unsigned id) {
  if (!window) {
    // A WM_TIMER that has already been fetched finds no callback in DispatchMessage then, and does
    // nothing.
    MessageQueue::Current().thread_timers.erase(id);
    return MessageQueue::Current().KillTimer(0, id);
  }
  auto queue = QueueOf(window);
  return queue && queue->KillTimer(window, id);
}
