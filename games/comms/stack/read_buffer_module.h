// Holds one record of the multiplexer, or in play mode one packet, and serves it byte by byte.
//
// Process fetches the next one when the last is used up. So Process, then Fetch with room for kMostPacket bytes, reads
// exactly one game frame.
#pragma once

#include <array>

#include "games/comms/stack/pass_through_module.h"
#include "outside/line/framing.h"

namespace games {

class CReadBufferModule : public PassThroughModule {
 public:
  int Process() override;
  int Read(std::span<char> buffer) override;
  int Fetch(std::span<char> buffer) override;
  int Nread() override;
  int Eof() override;
  int Wait(Seconds time) override;
  int Ioctl(IoctlCode code, int value = 0) override;

 private:
  bool IsBuffering() const { return enabled_ && !transparent_; }
  bool IsHolding() const { return IsBuffering() && !held_.empty(); }
  bool Hold(int size);

  std::array<char, outside::kMostPacket> buffer_;
  std::string_view held_;
  bool enabled_ = true, transparent_ = false;
};

}  // namespace games
