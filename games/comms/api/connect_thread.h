// Runs the engine from the request to connect until the service has accepted the connection, or it has failed.
#pragma once

#include <atomic>
#include <deque>
#include <thread>

#include "games/comms/engine/engine.h"

namespace games {

class ConnectThread {
 public:
  explicit ConnectThread(Engine& engine) : engine_(engine) {}

  [[nodiscard]] bool Start();
  // While this is true the engine belongs to the thread.
  bool running() const { return running_; }
  // Waits for the thread's end, which TS_ABORT hastens.
  void Join();
  // The next event of the outcome, once the thread has ended: kConnected, or kError after the service's texts.
  tsEvent TakeOutcome();
  std::int32_t server_time() const { return server_time_; }

 private:
  void Run();
  tsEvent Connect();
  std::optional<tsEvent> TakeAnswers();

  Engine& engine_;
  std::thread thread_;
  std::atomic<bool> running_ = false;
  std::atomic<std::int32_t> server_time_ = 0;
  std::deque<tsEvent> outcome_;
};

}  // namespace games
