// The thread of one conversation. It never touches the socket: bytes come and go through two pipes, and what the
// windows' thread has to do is posted to it.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <mutex>

#include "core/base/noted_alerts.h"
#include "core/base/worker_thread.h"
#include "duvariv/net/session/channel.h"
#include "duvariv/net/session/dispatcher.h"
#include "duvariv/net/session/task_pipe.h"

namespace duvariv {

class SessionTask : public core::WorkerThread, private Channel {
 public:
  // These run on the windows' thread.
  struct Calls {
    std::function<void()> output_waits;
    std::function<void()> needs_input;  // after PauseInput
    std::function<void(const std::string& lines)> show;
    std::function<void()> ended;
    std::function<void(const core::NotedAlerts& noted)> warn;  // This one runs on the task's own thread.
    bool shows_at_once = false;  // lines aren't gathered for `show`, so that they keep their place among the log's
    bool is_server = false;      // The peer is a client of ours.
  };

  SessionTask(const std::string& name, std::shared_ptr<Conversation> conversation, Lifetime::Poster post, Calls calls);
  ~SessionTask() override;

  void SetConnection(Connection connection);  // once; the conversation waits for it
  TaskPipe& input() { return input_; }
  TaskPipe& output() { return output_; }
  // True when the task has enough to do for now. It then calls `needs_input` when it wants more.
  bool PauseInput();
  // Whatever the conversation waits for fails, so that it comes to its end.
  void Abort();
  // How long that waits for a peer that is taking a message, in all conversations.
  static void SetStopDelay(Seconds delay);
  // Conversations that wait at this moment for a server which may already have taken a message. Each has its own time
  // limit, so an idle line is kept for them.
  static int CountWaiting();

 private:
  class Waiting;

  void Run() override;
  void OnStop() override;

  Connection Connect(Seconds timeout) override;
  Result Receive(std::string& bytes, Seconds timeout) override;
  Result Send(std::string_view bytes, Seconds timeout) override;
  Result Drain(Seconds timeout) override;
  void DelayStop(bool on) override;
  void Show(std::string_view line) override;
  void PostShown();

  const std::shared_ptr<Conversation> conversation_;
  const Lifetime::Poster post_;
  const Calls calls_;
  TaskPipe connected_;  // gets one byte when `connection_` is set
  Connection connection_;
  TaskPipe input_, output_;
  std::atomic<bool> input_is_paused_ = false;

  // Only the task's thread uses these.
  TaskPipe::Clock::duration grace_{};
  bool is_handing_over_ = false;
  std::string shown_;
  TaskPipe::Clock::time_point next_showing_;
};

}  // namespace duvariv
