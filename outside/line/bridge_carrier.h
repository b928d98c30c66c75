// The virtual device's line during a TAPI call: two queues, which the serial bridge connects to the call's port.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "outside/line/carrier.h"

namespace outside {

class BridgeCarrier : public Carrier {
 public:
  std::size_t Receive(std::span<char> buffer) override { return Take(from_port_, buffer); }
  bool Send(std::string_view bytes) override { return Put(for_port_, bytes); }
  void End() override;

  // The bridge's side.
  std::size_t TakeForPort(std::span<char> buffer) { return Take(for_port_, buffer); }
  bool PutFromPort(std::string_view bytes) { return Put(from_port_, bytes); }

 private:
  std::size_t Take(std::string& queue, std::span<char> buffer);
  bool Put(std::string& queue, std::string_view bytes);

  std::mutex mutex_;
  std::condition_variable changed_;
  std::string from_port_, for_port_;
  bool ended_ = false;
};

}  // namespace outside
