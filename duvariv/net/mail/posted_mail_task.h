// The thread that looks after the out tray: it delivers mail between the installation's own users, queues the rest
// while the program is online, and has an SMTP client started for each host that is due.
#pragma once

#include <atomic>
#include <memory>

#include "core/base/worker_thread.h"
#include "duvariv/net/mail/outgoing_queue.h"
#include "duvariv/net/session/two_task.h"

namespace duvariv {

// All calls but TryAgain are for the windows' thread.
class PostedMailTask : public core::WorkerThread {
 public:
  PostedMailTask(const store::Installation& home, Reporter& reporter);
  ~PostedMailTask() override;

  void Configure(const SendSettings& settings, bool trace);
  void SetOnline(bool online);
  void RequestScan(bool at_once);
  void TryAgain();     // A server was reached, so mail needn't rest any longer after a failure.
  void StopSending();  // Sends nothing until RequestScan(true).
  bool IsBusy() const { return clients_.size() > 0 || is_working_; }

 private:
  struct Orders {
    SendSettings settings;
    bool is_configured = false, is_online = false, is_stopped = false;
    bool scan = false, at_once = false, again = false;
    std::vector<std::pair<DeliveryHost, bool>> ended_hosts;  // Each with whether it was stopped.
  };
  class Client;

  void Run() override;
  Orders TakeOrders();
  void Scan(const Orders& orders);
  std::uint32_t DeliverLocalMail(const Orders& orders);
  void StartSmtpClient(const DeliveryHost& host);
  void OnClientEnded(const DeliveryHost& host, bool was_stopped);

  const store::Installation& home_;
  Reporter& reporter_;
  OutgoingQueue queue_;
  Orders orders_;  // under lock()
  std::atomic<bool> is_working_ = false;

  // Only the task's thread uses these.
  bool has_released_leftovers_ = false;
  TaskPipe::Clock::time_point next_scan_;

  // Only the windows' thread uses these.
  bool trace_ = false;
  Lifetime lifetime_;
  TwoTaskList clients_;
};

}  // namespace duvariv
