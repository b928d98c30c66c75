/*
 * Passes bytes between threads through two queues under one mutex; readers and writers of both
 * wait on the same condition variable, so each change wakes them all.
 */
#include "outside/line/bridge_carrier.h"

namespace outside {

void BridgeCarrier::End() {
  std::lock_guard lock(mutex_);
  ended_ = true;
  changed_.notify_all();
}

std::size_t BridgeCarrier::Take(std::string& queue, std::span<char> buffer) {
  std::unique_lock lock(mutex_);
  // After End, bytes left in the queue are still handed out before the 0.
  changed_.wait(lock, [&] { return ended_ || !queue.empty(); });
  const std::size_t count = queue.copy(buffer.data(), buffer.size());
  queue.erase(0, count);
  changed_.notify_all();
  return count;
}

bool BridgeCarrier::Put(std::string& queue, std::string_view bytes) {
  constexpr std::size_t kFull = 16 * 1024;
  std::unique_lock lock(mutex_);
  // Room is checked before the bytes go in whole, so 16,383 queued bytes and 2,000 more make
  // 18,383.
  const auto may_go_on = [&] { return ended_ || queue.size() < kFull; };
  if (!changed_.wait_for(lock, std::chrono::milliseconds(kSendTimeOutMs), may_go_on) || ended_) return false;
  queue += bytes;
  changed_.notify_all();
  return true;
}

}  // namespace outside
