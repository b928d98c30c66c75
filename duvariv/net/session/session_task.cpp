/*
 * Lets a conversation be written as plain waiting calls on a thread of its own. Connect, Receive,
 * Send and Drain wait at the pipes until a deadline, an abort or success, and posted calls ask the
 * windows' thread to move the bytes. Lines to show are gathered in between, and posted when the
 * interval is over or the task is about to wait longer.
 */
#include "duvariv/net/session/session_task.h"

#include <utility>

namespace duvariv {

namespace {

using Clock = TaskPipe::Clock;

constexpr std::size_t kMostInput = 1 << 20, kMostOutput = 1 << 17;
constexpr std::chrono::milliseconds kShowInterval{50};

std::atomic<Seconds> g_stop_delay{Seconds(5)};
std::atomic<int> g_waiting{0};

Channel::Result ResultOf(TaskPipe::Result result) {
  switch (result) {
    case TaskPipe::Result::kReady:
      return Channel::Result::kDone;
    case TaskPipe::Result::kEnded:
      return Channel::Result::kClosed;
    case TaskPipe::Result::kTimedOut:
      return Channel::Result::kTimedOut;
    case TaskPipe::Result::kAborted:
      break;
  }
  return Channel::Result::kStopped;
}

}  // namespace

// Lives while its task waits for the peer. A server that is only slow to greet is worth no telephone call.
class SessionTask::Waiting {
 public:
  // Kept as a constant, so that the destructor takes off just what was added, even if the flag
  // changes meanwhile.
  explicit Waiting(const SessionTask& task) : counts_(task.is_handing_over_ && !task.calls_.is_server) {
    g_waiting += counts_;
  }
  Waiting(const Waiting&) = delete;
  ~Waiting() { g_waiting -= counts_; }

 private:
  const bool counts_;
};

int SessionTask::CountWaiting() { return g_waiting; }

SessionTask::SessionTask(const std::string& name, std::shared_ptr<Conversation> conversation, Lifetime::Poster post,
                         Calls calls)
    : conversation_(std::move(conversation)), post_(std::move(post)), calls_(std::move(calls)) {
  SetName(name);
  Wake();
}

// Stopped here, while OnStop still reaches this class and the pipes still exist.
SessionTask::~SessionTask() { Stop(); }

void SessionTask::Run() {
  {
    const core::NotedAlerts noted;
    conversation_->Talk(*this);
    if (calls_.warn) calls_.warn(noted);
  }
  // Posted work runs in order, so the last lines are shown before the end is told.
  PostShown();
  post_(calls_.ended);
  Finish();
}

// Nobody serves the socket while the windows' thread waits for this one, so a delay would gain nothing.
void SessionTask::OnStop() {
  Abort();
  input_.EndOfData();
  output_.EndOfData();
}

void SessionTask::Abort() {
  for (TaskPipe* pipe : {&connected_, &input_, &output_}) pipe->Abort();
}

void SessionTask::SetConnection(Connection connection) {
  // Set before the byte is written, since the task reads it as soon as the byte arrives.
  connection_ = std::move(connection);
  connected_.Write("+");
}

// The flag is set first: the task either sees it after its next read, or has emptied the pipe already.
bool SessionTask::PauseInput() {
  if (input_.size() < kMostInput) return false;
  input_is_paused_ = true;
  // If the task has read in between, the caller goes on. The flag then stays set, which costs no
  // more than one needless `needs_input`.
  return input_.size() >= kMostInput;
}

Channel::Connection SessionTask::Connect(Seconds timeout) {
  const Waiting waiting(*this);
  std::string mark;
  const Result result = ResultOf(connected_.Read(mark, Clock::now() + timeout));
  return result == Result::kDone ? connection_ : Connection{result};
}

Channel::Result SessionTask::Receive(std::string& bytes, Seconds timeout) {
  const Waiting waiting(*this);
  const Clock::time_point deadline = Clock::now() + timeout;
  TaskPipe::Result result = TaskPipe::Result::kTimedOut;
  // With lines still to show, the first wait lasts only until they are due. If the last showing
  // was 20 ms ago, that is 30 ms; then they are posted, and the wait goes on to the real deadline.
  if (!shown_.empty()) result = input_.Read(bytes, std::min(deadline, next_showing_), grace_);
  if (result == TaskPipe::Result::kTimedOut) {
    PostShown();
    result = input_.Read(bytes, deadline, grace_);
  }
  if (input_is_paused_.exchange(false)) post_(calls_.needs_input);
  return ResultOf(result);
}

Channel::Result SessionTask::Send(std::string_view bytes, Seconds timeout) {
  const Waiting waiting(*this);
  // The limit is checked before the write and without the new bytes, so one large piece may exceed
  // it.
  const Result result = ResultOf(output_.WaitForRoom(kMostOutput, Clock::now() + timeout, grace_));
  if (result == Result::kDone && output_.Write(bytes)) post_(calls_.output_waits);
  return result;
}

Channel::Result SessionTask::Drain(Seconds timeout) {
  const Waiting waiting(*this);
  return ResultOf(output_.WaitForRoom(0, Clock::now() + timeout, grace_));
}

// A stop that has come already isn't delayed: nothing new is begun then.
void SessionTask::DelayStop(bool on) {
  is_handing_over_ = on;
  grace_ = on && !input_.IsAborted() ? g_stop_delay.load() : Seconds(0);
}
void SessionTask::SetStopDelay(Seconds delay) { g_stop_delay = delay; }

void SessionTask::Show(std::string_view line) {
  shown_ += line;
  shown_ += '\n';
  if (calls_.shows_at_once || Clock::now() >= next_showing_) PostShown();
}

void SessionTask::PostShown() {
  if (shown_.empty()) return;
  next_showing_ = Clock::now() + kShowInterval;
  // The function and the lines go along with the work, which doesn't touch this task when it runs.
  post_([show = calls_.show, lines = std::exchange(shown_, {})] { show(lines); });
}

}  // namespace duvariv
