#include "duvariv/net/session/dispatcher.h"

namespace duvariv {

void Dispatcher::SetWake(std::function<void()> wake) {
  std::lock_guard guard(mutex_);
  wake_ = std::move(wake);
  if (wake_ && !queue_.empty()) wake_();
}

void Dispatcher::Post(Work work) {
  std::lock_guard guard(mutex_);
  queue_.push_back(std::move(work));
  posted_.notify_one();
  if (wake_) wake_();
}

// What is posted meanwhile waits for its own wake call, so that the windows get their turn.
void Dispatcher::RunPending() {
  std::unique_lock guard(mutex_);
  for (std::size_t left = queue_.size(); left > 0 && !queue_.empty(); --left) {
    Work work = std::move(queue_.front());
    queue_.pop_front();
    guard.unlock();
    work();
    work = nullptr;
    guard.lock();
  }
}

void Dispatcher::WaitForWork(std::chrono::milliseconds longest) {
  std::unique_lock guard(mutex_);
  posted_.wait_for(guard, longest, [this] { return !queue_.empty(); });
}

// Never destroyed: a name lookup may still answer while the program ends.
Dispatcher& GetDispatcher() {
  static auto& dispatcher = *new Dispatcher;
  return dispatcher;
}

void Lifetime::Poster::operator()(Dispatcher::Work work) const {
  GetDispatcher().Post([alive = alive_, work = std::move(work)] {
    if (!alive.expired()) work();
  });
}

Lifetime::Poster Lifetime::poster() const {
  Poster poster;
  poster.alive_ = alive_;
  return poster;
}

}  // namespace duvariv
