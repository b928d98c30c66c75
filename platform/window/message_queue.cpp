/*
 * Gives each thread a queue of posted messages, input, calls from other threads, paint requests
 * and timers. Next hands them out: sent calls run first, then come posted messages, the quit flag,
 * reports and input, painting and timers, and it sleeps when nothing is left. mutex_ guards the
 * containers but is released while window code runs, so they may change meanwhile; changes_ tells
 * Next that something was added. Surfaces that the thread has drawn on are held back, and shown at
 * the latest before it sleeps or waits for another thread.
 */
#include "platform/window/message_queue.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "platform/base/clock.h"
#include "platform/base/session.h"
#include "platform/window/window_tree.h"

using namespace std::chrono_literals;

namespace {

struct Threads {
  std::mutex mutex;
  // Weak, so that the list does not keep the queue of an ended thread alive.
  std::map<DWORD, std::weak_ptr<MessageQueue>> queues;
  DWORD last = 0;
};
Threads& AllThreads() {
  static auto& threads = *new Threads;  // Never freed: threads may use it during exit.
  return threads;
}

std::atomic<std::shared_ptr<const MessageWatch>>& Watch() {
  static auto& watch = *new std::atomic<std::shared_ptr<const MessageWatch>>;
  return watch;
}

// The mutex is that of the waiting sender. Setting done under it keeps the sender from missing the
// wake-up between its check and its sleep.
void Answer(SentMessage& sent, std::mutex& mutex, std::condition_variable& wake, LRESULT result) {
  {
    std::lock_guard lock(mutex);
    sent.result = result;
    sent.done = true;
  }
  wake.notify_all();
}

}  // namespace

void SetMessageWatch(std::shared_ptr<const MessageWatch> watch) { Watch().store(std::move(watch)); }
std::shared_ptr<const MessageWatch> GetMessageWatch() { return Watch().load(); }

bool MessageFilter::Admits(const MSG& m) const {
  // WM_NULL passes even without a window, so a loop that leaves out thread messages can still be
  // woken with it.
  if (!m.hwnd && !thread_messages && m.message != WM_NULL) return false;
  if (window && m.hwnd != window && !IsChild(window, m.hwnd)) return false;
  return Admits(m.message);
}

// Registers the queue of a thread, and closes it when the thread ends.
struct QueueOfThread {
  std::shared_ptr<MessageQueue> queue = std::make_shared<MessageQueue>();
  QueueOfThread() {
    Threads& all = AllThreads();
    std::lock_guard lock(all.mutex);
    queue->thread_ = ++all.last;
    all.queues[queue->thread_] = queue;
  }
  ~QueueOfThread() {
    {
      Threads& all = AllThreads();
      std::lock_guard lock(all.mutex);
      all.queues.erase(queue->thread_);
    }
    // Out of the list first, so that nobody finds it any more. Others may still share the queue,
    // so Close also makes it refuse what comes later.
    queue->Close();
  }
};

MessageQueue& MessageQueue::Current() {
  thread_local QueueOfThread mine;
  return *mine.queue;
}

std::shared_ptr<MessageQueue> MessageQueue::OfThread(DWORD thread) {
  Threads& all = AllThreads();
  std::lock_guard lock(all.mutex);
  auto found = all.queues.find(thread);
  return found == all.queues.end() ? nullptr : found->second.lock();
}

// Whoever still waits for the thread is answered.
void MessageQueue::Close() {
  ReleaseSurfaces();
  std::deque<std::shared_ptr<SentMessage>> left;
  {
    // Both in one step: a call sent from elsewhere is either in the list and gets its answer
    // below, or finds the queue closed and returns 0. None is left waiting.
    std::lock_guard lock(mutex_);
    closed_ = true;
    left.swap(sent_);
  }
  for (auto& sent : left)
    if (sent->sender) Answer(*sent, sent->sender->mutex_, sent->sender->wake_, 0);
  std::vector<std::unique_ptr<Window>> forgotten;  // freed without the lock
  Tree tree;
  const std::vector<Window*> tops = tree.Tops();
  for (Window* top : tops)
    if (top->queue.get() == this) {
      if (top->shown_before) Display().Destroy(top->handle);
      forgotten.push_back(tree.Remove(top));
    }
}

// Call it with mutex_ held, as changes_ is compared under it.
void MessageQueue::Wake() {
  changes_++;
  wake_.notify_all();
}

bool MessageQueue::Post(const MSG& message) {
  std::lock_guard lock(mutex_);
  if (closed_) return false;
  posted_.push_back(message);
  Wake();
  return true;
}

void MessageQueue::PostInput(const InputEvent& event) {
  std::lock_guard lock(mutex_);
  // Only neighbouring moves merge: move, move, click, move becomes move, click, move. The click
  // keeps the move that led to it.
  if (event.message == WM_MOUSEMOVE && !input_.empty() && input_.back().message == WM_MOUSEMOVE) input_.pop_back();
  input_.push_back(event);
  Wake();
}

// A report travels among the input, so that it keeps its place between the keys and clicks around
// it.
void MessageQueue::PostReport(HWND top, std::function<void()> report) {
  InputEvent event{.top = top};
  event.report = std::move(report);
  PostInput(event);
}

bool MessageQueue::HasMoves() {
  std::lock_guard lock(mutex_);
  return std::ranges::any_of(input_, [](const InputEvent& e) { return e.report && e.top; });
}

// Goes to the front, ahead of what has come in since, so that the order of the input stays.
void MessageQueue::ReturnInput(const InputEvent& event) {
  std::lock_guard lock(mutex_);
  input_.push_front(event);
  Wake();
}

void MessageQueue::PostQuit(int code) {
  std::lock_guard lock(mutex_);
  quit_ = true;
  exit_code_ = code;
  Wake();
}

void MessageQueue::PostAction(std::function<void()> action) {
  auto sent = std::make_shared<SentMessage>();
  sent->action = std::move(action);
  std::lock_guard lock(mutex_);
  if (closed_) return;
  sent_.push_back(std::move(sent));
  Wake();
}

LRESULT MessageQueue::Send(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  MessageQueue& own = Current();
  auto sent = std::make_shared<SentMessage>();
  *sent = {window, message, wparam, lparam, nullptr, own.shared_from_this()};
  {
    std::lock_guard lock(mutex_);
    if (closed_) return 0;
    sent_.push_back(sent);
    Wake();
  }
  own.ReleaseSurfaces();
  // The sender's own mutex, not the receiver's: done is set under it, and calls to this thread
  // arrive under it.
  std::unique_lock lock(own.mutex_);
  for (;;) {
    // Serving while waiting keeps two threads that send to each other from blocking for good.
    own.ServeSent(lock);
    if (sent->done) return sent->result;
    own.wake_.wait(lock, [&] { return sent->done || !own.sent_.empty(); });
  }
}

void MessageQueue::WantPaint() {
  std::lock_guard lock(mutex_);
  // One wake-up is enough until TakePaint clears the flag, however many areas become invalid.
  if (paint_) return;
  paint_ = true;
  Wake();
}

void MessageQueue::SetTimer(HWND window, unsigned id, unsigned milliseconds) {
  // At least 10 ms: a timer of 1 ms comes every 10. Setting the same window and number again
  // replaces the timer.
  std::chrono::milliseconds every(std::max(milliseconds, 10u));
  std::lock_guard lock(mutex_);
  timers_[{window, id}] = {Clock::now() + every, every};
  Wake();
}

bool MessageQueue::KillTimer(HWND window, unsigned id) {
  std::lock_guard lock(mutex_);
  return timers_.erase({window, id}) > 0;
}

bool IsText(const InputEvent& event) {
  // Alt alone makes a command, but Alt with Control is how AltGr arrives, and that types
  // characters.
  const bool is_command = event.keys[VK_MENU] && !event.keys[VK_CONTROL];
  return event.message == WM_KEYDOWN && event.character >= ' ' && !is_command;
}

void MessageQueue::Forget(HWND window) {
  // Cleared before the input is looked at. If the closing window is still the active one, active
  // is 0 below and its keys are dropped with it, so another window must be active by now if it is
  // to inherit them.
  for (HWND* held : {&focus, &active, &capture})
    if (*held == window) *held = 0;
  std::lock_guard lock(mutex_);
  std::erase_if(posted_, [&](const MSG& m) { return m.hwnd == window; });
  // Whoever types on while a box closes means the window that takes over.
  for (InputEvent& e : input_)
    if (e.top == window && active && IsText(e)) e.top = active;
  std::erase_if(input_, [&](const InputEvent& e) { return e.top == window; });
  std::erase_if(timers_, [&](const auto& t) { return t.first.first == window; });
}

void MessageQueue::ServeSent() {
  std::unique_lock lock(mutex_);
  ServeSent(lock);
}

// Asks done with the mutex held, so done must not call into this queue. It is asked again only
// after sent work, so whatever makes it true has to come as a call or an action.
void MessageQueue::ServeSentUntil(const std::function<bool()>& done) {
  std::unique_lock lock(mutex_);
  while (!done()) {
    wake_.wait(lock, [&] { return !sent_.empty(); });
    ServeSent(lock);
  }
}

// Expects the lock held and returns with it held. Each entry is taken out before it runs, since
// its handler may pump messages and come here again.
void MessageQueue::ServeSent(std::unique_lock<std::mutex>& lock) {
  while (!sent_.empty()) {
    auto sent = sent_.front();
    sent_.pop_front();
    lock.unlock();
    if (sent->action) sent->action();
    LRESULT result = sent->action ? 0 : CallWindow(sent->window, sent->message, sent->wparam, sent->lparam);
    if (sent->sender) Answer(*sent, sent->sender->mutex_, sent->sender->wake_, result);
    lock.lock();
  }
}

bool MessageQueue::Next(MSG* out, const MessageFilter& filter, bool remove, bool wait,
                        const std::function<bool()>* done) {
  std::unique_lock lock(mutex_);
  for (;;) {
    ServeSent(lock);
    const std::uint64_t seen = changes_;  // Don't sleep through a change that happens while the mutex is released.
    // Only for a plain loop that removes messages; a filtered or peeking call leaves the focus as
    // it is.
    if (remove && !filter.window && !filter.first && !focus) {
      lock.unlock();
      KeepFocus();
      lock.lock();
    }
    if (done) {
      lock.unlock();
      if ((*done)()) return false;
      lock.lock();
    }
    bool found = TakePosted(out, filter, remove);
    // Posted messages that the filter admits come before the quit. The quit itself ignores the
    // filter.
    if (!found && quit_) {
      *out = {0, WM_QUIT, WPARAM(exit_code_), 0, GetTickCount(), current.pt};
      if (remove) quit_ = false;
      found = true;
    }
    // The report may have posted, sent or closed anything, so start again from the top.
    if (!found && ServeReport(lock)) continue;
    if (found || TakeInput(lock, out, filter, remove) || TakePaint(lock, out, filter) ||
        TakeTimer(out, filter, remove)) {
      if (remove) current = *out;
      return true;
    }
    // Something was added while the mutex was released, or input was swallowed. Look once more
    // before sleeping.
    if (changes_ != seen) continue;
    lock.unlock();
    ReleaseSurfaces();
    if (!wait) return false;
    auto watch = GetMessageWatch();
    // The watch is asked without the mutex, and may ask for another round instead of sleep.
    bool look_again = watch && watch->idle && watch->idle();
    lock.lock();
    if (!look_again) wake_.wait_until(lock, NextTimer(), [&] { return changes_ != seen; });
  }
}

bool MessageQueue::TakePosted(MSG* out, const MessageFilter& filter, bool remove) {
  for (auto m = posted_.begin(); m != posted_.end(); ++m) {
    if (!filter.Admits(*m)) continue;
    *out = *m;
    if (remove) posted_.erase(m);
    return true;
  }
  return false;
}

// Call it for one event after the other. What follows for the owner of a window whose clicks wait must wait, too.
bool MessageQueue::MustWait(const InputEvent& event, std::set<HWND>& waiting_owners) const {
  if (event.message == WM_MOUSEMOVE) return false;
  // Rests on the order of the message numbers: keys lie below WM_MOUSEMOVE, the left and right
  // buttons just above it.
  const bool is_key = event.message < WM_MOUSEMOVE, is_click = !is_key && event.message <= WM_RBUTTONDBLCLK;
  const auto clicked = clicked_ahead.find(event.top);
  const bool waits_itself = (is_key && !event.came_to_disabled && typed_ahead.contains(event.top)) ||
                            (is_click && clicked != clicked_ahead.end());
  if (waits_itself && clicked != clicked_ahead.end()) waiting_owners.insert(clicked->second);
  return waits_itself || waiting_owners.contains(event.top);
}

// Runs a report when no input from before it is left but what must wait.
bool MessageQueue::ServeReport(std::unique_lock<std::mutex>& lock) {
  std::set<HWND> waiting_owners;
  // Stops at the first report or the first input that is ready. With a held key, a move and then a
  // report, the report runs; with a ready click before it, the click goes first.
  const auto first = std::ranges::find_if(input_, [&](const InputEvent& event) {
    return event.report || (event.message != WM_MOUSEMOVE && !MustWait(event, waiting_owners));
  });
  if (first == input_.end() || !first->report) return false;
  // Taken out before it runs, as input_ may change while the lock is released.
  const std::function<void()> report = std::move(first->report);
  input_.erase(first);
  lock.unlock();
  report();
  lock.lock();
  return true;
}

bool MessageQueue::TakeInput(std::unique_lock<std::mutex>& lock, MSG* out, const MessageFilter& filter, bool remove) {
  const bool all = !filter.window && !filter.first && !filter.last;
  std::set<HWND> waiting_owners;
  for (std::size_t i = 0; i < input_.size(); ++i) {
    const InputEvent event = input_[i];
    if (event.report && all) return false;  // It has its turn first.
    if (event.report || MustWait(event, waiting_owners)) continue;
    // A trial run: RouteInput is told not to act, and only shows which message would come out.
    if (!remove || !all) {  // looked at first: a message that the filter leaves must have no effect yet
      std::uint64_t seen = changes_;
      lock.unlock();
      MSG message;
      bool routed = RouteInput(event, false, &message);
      bool admitted = routed && filter.Admits(message);
      lock.lock();
      // The index may point to another event by now.
      if (changes_ != seen) return false;  // the caller looks again
      // What nobody would get now may find its window when its turn comes: an earlier click may show it.
      if (!admitted) continue;
      if (!remove) {
        *out = message;
        return true;
      }
    }
    // Erased before the lock is released, so that a nested loop cannot take the same event twice.
    input_.erase(input_.begin() + std::ptrdiff_t(i));
    lock.unlock();
    // The keys as they were at the time of the event, which may be long before it is handled.
    keys = event.keys;
    current.time = event.time;
    current.pt = event.screen;
    const bool routed = RouteInput(event, true, out);
    lock.lock();
    // Makes Next go round again instead of sleeping, as there may be more input behind the one
    // that led to no message.
    if (!routed) changes_++;  // The caller looks again.
    return routed;
  }
  return false;
}

bool MessageQueue::TakePaint(std::unique_lock<std::mutex>& lock, MSG* out, const MessageFilter& filter) {
  if (!paint_ || !filter.Admits(WM_PAINT)) return false;
  // Cleared before the search, so that a request that comes in during it sets the flag again and
  // is not lost.
  paint_ = false;
  lock.unlock();
  HWND window = WindowToPaint(*this);
  // Windows of which only the frame is invalid are drawn here at once. The loop ends at the first
  // that needs a WM_PAINT, or when none is left.
  for (; window && !GetUpdateRect(window, nullptr); window = WindowToPaint(*this)) PaintFrame(window);
  lock.lock();
  if (!window) return false;
  // The request stays on, because the window is not painted yet and others may follow. Fetching
  // WM_PAINT does not remove it.
  paint_ = true;
  *out = {window, WM_PAINT, 0, 0, GetTickCount(), current.pt};
  return filter.Admits(*out);
}

bool MessageQueue::TakeTimer(MSG* out, const MessageFilter& filter, bool remove) {
  auto now = Clock::now();
  for (auto& [key, timer] : timers_) {
    if (timer.due > now) continue;
    MSG message{key.first, WM_TIMER, key.second, 0, GetTickCount(), current.pt};
    // The window is compared only if the filter names one, so thread timers run even in loops that
    // leave out other thread messages.
    if (!filter.Admits(WM_TIMER) || (filter.window && !filter.Admits(message))) continue;
    // Counts from now, so missed turns are not made up: a timer of 100 ms fetched 250 ms late
    // gives one message, and the next 100 ms later.
    if (remove) timer.due = now + timer.every;
    *out = message;
    return true;
  }
  return false;
}

MessageQueue::Clock::time_point MessageQueue::NextTimer() const {
  // Without timers the sleep ends after an hour at most, and Next simply looks again.
  auto due = Clock::now() + 1h;
  for (auto& [key, timer] : timers_) due = std::min(due, timer.due);
  return due;
}

void MessageQueue::HoldSurface(HWND top, const std::shared_ptr<Surface>& surface) {
  // Each surface is held once, however often it is drawn on, so the single decrement in
  // ReleaseSurfaces matches.
  for (const Held& held : held_)
    if (held.surface == surface) return;
  if (held_.empty()) held_since_ = Clock::now();
  held_.push_back({top, surface});
  std::lock_guard lock(surface->mutex);
  surface->held++;
}

bool MessageQueue::Holds(const Surface& surface) const {
  return std::ranges::any_of(held_, [&](const Held& held) { return held.surface.get() == &surface; });
}

void MessageQueue::ReleaseSurfaces() {
  for (Held& held : std::exchange(held_, {})) {
    bool drawn;
    {
      std::lock_guard lock(held.surface->mutex);
      held.surface->held--;
      drawn = !IsRectEmpty(held.surface->dirty);
    }
    // Presented after the surface's mutex is free, and only if something was drawn.
    if (drawn) Display().Present(held.top);
  }
}

void MessageQueue::PaintingEnded() {
  if (held_.empty()) return;
  // Windows painted in a row appear together once none is left to paint. A long row is shown in
  // between: if painting ends at 20 and 60 ms after the first hold, the second shows all so far,
  // even with more to come.
  if (Clock::now() - held_since_ > 50ms || !WindowToPaint(*this)) ReleaseSurfaces();
}
