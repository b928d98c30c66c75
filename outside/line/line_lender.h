// Lends the suspended device's line to one game at a time (see lending_protocol.h). The game has it until it returns
// it, ends, or the lender is destroyed.
#pragma once

#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/base/socket.h"

namespace outside {

class VirtualDevice;

class LineLender {
 public:
  // Null when another line of this session is on offer.
  static std::unique_ptr<LineLender> Start(VirtualDevice& device);
  LineLender(VirtualDevice& device, SOCKET listener);
  ~LineLender();

 private:
  void Run();
  bool Serve(SOCKET caller);
  std::optional<std::string> Answer(SOCKET caller, char request, std::string_view data);
  void Drop(SOCKET caller);
  void SetOwner(SOCKET caller);

  VirtualDevice& device_;
  const SOCKET listener_;
  std::vector<SOCKET> callers_;
  SOCKET owner_ = INVALID_SOCKET;
  std::atomic<bool> stopping_ = false;
  std::thread thread_;
};

}  // namespace outside
