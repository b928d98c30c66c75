// One conversation on two threads: its socket and its window on the windows' thread, its protocol in a SessionTask,
// which may take its time over the shared files.
#pragma once

#include <functional>
#include <list>
#include <memory>
#include <string>

#include "duvariv/net/session/reporter.h"
#include "duvariv/net/session/session_task.h"
#include "duvariv/net/session/socket_session.h"

namespace duvariv {

class TwoTask {
 public:
  struct Description {
    std::string task_name;     // "[POPCLNT]"
    std::string kind, detail;  // of its window; a server's detail becomes its client's address
    std::string trace_prefix;  // "POP3[C"; with one, the conversation goes into the log, too
    std::string identity;      // by which its owner finds it again
  };
  // Given the two ends' addresses.
  using MakeServer = std::function<std::shared_ptr<Conversation>(const std::string& peer, const std::string& self)>;

  // `ended` is called when the conversation is over and the socket closed. It may delete this object.
  TwoTask(Reporter& reporter, Description description, std::function<void()> ended);
  ~TwoTask();

  void Connect(SocketTarget target, std::shared_ptr<Conversation> conversation);
  // The socket's error when there was no connection to take, else 0.
  [[nodiscard]] int Accept(SocketSession& listener, const MakeServer& make);
  void Stop();
  bool TakeUse() { return conversation_->TakeUse(); }

  const Description& description() const { return description_; }

 private:
  SocketHandlers Handlers();
  void Run(std::shared_ptr<Conversation> conversation);
  void OnEvent(SessionEvent event);
  void OnData();
  void OnClosed();
  void PumpOutput();
  void Show(const std::string& lines);
  void OnTaskEnded();

  Reporter& reporter_;
  Description description_;
  const std::function<void()> ended_;
  const unsigned number_;
  bool peer_has_closed_ = false;
  std::shared_ptr<Conversation> conversation_;
  Lifetime lifetime_;
  std::unique_ptr<SessionWindow> window_;
  std::unique_ptr<SocketSession> session_;
  std::unique_ptr<SessionTask> task_;
};

// The running conversations of one kind.
class TwoTaskList {
 public:
  explicit TwoTaskList(Reporter& reporter, std::function<void()> one_ended = {})
      : reporter_(reporter), one_ended_(std::move(one_ended)) {}

  void Connect(TwoTask::Description description, SocketTarget target, std::shared_ptr<Conversation> conversation);
  [[nodiscard]] int Accept(TwoTask::Description description, SocketSession& listener, const TwoTask::MakeServer& make);
  void StopAll();
  void StopUseless();               // See Conversation::TakeUse.
  void Clear() { tasks_.clear(); }  // cuts them, and waits for their threads

  std::size_t size() const { return tasks_.size(); }
  bool Contains(std::string_view identity) const;

 private:
  TwoTask& Add(TwoTask::Description description);

  Reporter& reporter_;
  const std::function<void()> one_ended_;
  std::list<std::unique_ptr<TwoTask>> tasks_;
};

}  // namespace duvariv
