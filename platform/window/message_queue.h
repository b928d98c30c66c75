// A thread's message queue. Internal to platform/window.
//
// What waits is served in this order: messages sent from other threads, posted ones, WM_QUIT, input, WM_PAINT, timers.
// Input is kept as it came, with what the desktop tells of the keyboard in between; which window gets it is settled
// when it is taken. ARCHITECTURE.md shows how.
#pragma once

#include <bitset>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "platform/draw/surface.h"
#include "platform/window/window.h"

class MessageQueue;
using KeyStates = std::bitset<256>;

// A message from another thread, or something that the display reports (action).
struct SentMessage {
  HWND window = 0;
  UINT message = 0;
  WPARAM wparam = 0;
  LPARAM lparam = 0;
  std::function<void()> action;
  std::shared_ptr<MessageQueue> sender;  // null when nobody waits; its mutex guards the two below
  LRESULT result = 0;
  bool done = false;
};

struct InputEvent {
  HWND top = 0;
  UINT message = 0;  // WM_MOUSEMOVE and the presses and releases, WM_KEYDOWN, WM_KEYUP
  POINT screen;
  int key = 0;
  BYTE character = 0;
  bool repeated = false, extended = false;
  DWORD time = 0;  // when the user did it
  KeyStates keys;
  bool came_to_disabled = false;  // The window was disabled, so only a dialog that is opening over it gets the key.
  std::function<void()> report;   // See PostReport.
};

bool IsText(const InputEvent& event);  // a key that types a character

// What GetMessage and PeekMessage look for.
struct MessageFilter {
  HWND window = 0;  // with its descendants; 0: all
  UINT first = 0, last = 0;
  bool thread_messages = true;

  bool Admits(UINT message) const { return (!first && !last) || (message >= first && message <= last); }
  bool Admits(const MSG& message) const;
};

// Whether a press is the second one of a double click: soon after the first, close by, with the same button.
bool IsSecondPress(const InputEvent& first, const InputEvent& event);

class MessageQueue : public std::enable_shared_from_this<MessageQueue> {
 public:
  using Clock = std::chrono::steady_clock;

  static MessageQueue& Current();
  static std::shared_ptr<MessageQueue> OfThread(DWORD thread);
  DWORD Thread() const { return thread_; }

  bool Post(const MSG& message);
  void PostInput(const InputEvent& event);
  void ReturnInput(const InputEvent& event);  // it comes again as the next one
  void PostQuit(int code);
  // What the desktop tells of the keyboard, such as that the user has gone to a window or left it (`top`). It has its
  // turn among the input, so that each key finds the focus as it was when the user pressed it.
  void PostReport(HWND top, std::function<void()> report);
  bool HasMoves();                                // whether the user has gone on since the input that is being served
  void PostAction(std::function<void()> action);  // run like a sent message, as soon as the thread waits for anything
  LRESULT Send(HWND window, UINT message, WPARAM wparam, LPARAM lparam);  // from another thread
  void WantPaint();
  void SetTimer(HWND window, unsigned id, unsigned milliseconds);
  bool KillTimer(HWND window, unsigned id);
  void Forget(HWND window);  // its messages, input and timers; on its own thread

  // For the thread itself. The next message that the filter admits; false if none is there and wait is off, or once
  // `done` holds.
  bool Next(MSG* out, const MessageFilter& filter, bool remove, bool wait, const std::function<bool()>* done = nullptr);
  void ServeSent();
  void ServeSentUntil(const std::function<bool()>& done);  // wake it with PostAction

  // Paintings are shown together: a surface is held from the first BeginPaint until nothing else waits for painting.
  void HoldSurface(HWND top, const std::shared_ptr<Surface>& surface);
  bool Holds(const Surface& surface) const;
  void ReleaseSurfaces();
  void PaintingEnded();

  // Only the owning thread changes these; others may read them.
  HWND focus = 0, active = 0, capture = 0;
  bool is_focus_back = false;      // See IsFocusBack.
  bool is_focus_entering = false;  // It has come into the active window, and only parents have had it there.
  HWND left = 0;                   // the window in use before the desktop's last move, until the next key or press
  KeyStates keys;                  // when the current message was made
  MSG current;                     // time and place of the current message
  HWND last_press_window = 0;
  InputEvent last_press;
  std::map<unsigned, std::function<void()>> thread_timers;
  // The windows whose keys wait, and those whose presses and releases wait, too, with their owners. See hold_keys.h.
  std::multiset<HWND> typed_ahead;
  std::map<HWND, HWND> clicked_ahead;

 private:
  friend struct QueueOfThread;
  struct Timer {
    Clock::time_point due;
    std::chrono::milliseconds every;
  };
  struct Held {
    HWND top;
    std::shared_ptr<Surface> surface;
  };

  void Wake();  // with the mutex held
  void ServeSent(std::unique_lock<std::mutex>& lock);
  bool TakePosted(MSG* out, const MessageFilter& filter, bool remove);
  bool TakeInput(std::unique_lock<std::mutex>& lock, MSG* out, const MessageFilter& filter, bool remove);
  bool MustWait(const InputEvent& event, std::set<HWND>& waiting_owners) const;
  bool ServeReport(std::unique_lock<std::mutex>& lock);
  bool TakePaint(std::unique_lock<std::mutex>& lock, MSG* out, const MessageFilter& filter);
  bool TakeTimer(MSG* out, const MessageFilter& filter, bool remove);
  Clock::time_point NextTimer() const;
  void Close();

  DWORD thread_ = 0;
  std::mutex mutex_;  // guards all that follows, up to the blank line
  std::condition_variable wake_;
  std::uint64_t changes_ = 0;
  std::deque<std::shared_ptr<SentMessage>> sent_;
  std::deque<MSG> posted_;
  std::deque<InputEvent> input_;
  std::map<std::pair<HWND, unsigned>, Timer> timers_;
  bool quit_ = false, paint_ = false, closed_ = false;
  int exit_code_ = 0;

  std::vector<Held> held_;
  Clock::time_point held_since_;
};

// Turns input into the message that a window gets, and sends what goes before it (hit test, activation, cursor).
// False if nobody gets it. Stands in window_input.cpp.
bool RouteInput(const InputEvent& event, bool remove, MSG* out);

// For the test kit: looks at every message that a window gets, and is asked before a thread goes to sleep.
struct MessageWatch {
  std::function<void(HWND, UINT, WPARAM, LPARAM)> message;
  std::function<bool()> idle;  // true: it did something, look again
};
void SetMessageWatch(std::shared_ptr<const MessageWatch> watch);
std::shared_ptr<const MessageWatch> GetMessageWatch();
