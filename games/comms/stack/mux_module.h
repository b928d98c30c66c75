// Runs the multiplexer on the device's packets, and switches the line into play mode and back. In play mode and in raw
// mode, reads and writes go straight to the device.
#pragma once

#include "games/comms/stack/line_settings.h"
#include "games/comms/stack/pass_through_module.h"
#include "games/protocol/multiplexer.h"

namespace games {

class CMuxModule : public PassThroughModule {
 public:
  // Of the settings it uses only `aborted`, which ends its waits.
  explicit CMuxModule(const LineSettings& settings) : settings_(settings) {}

  int Start() override;
  int Read(std::span<char> buffer) override;
  int Fetch(std::span<char> buffer) override;
  int Write(std::string_view data) override;
  int Writev(std::span<const std::string_view> pieces) override;
  int Nread() override;
  int Nwrite() override;
  int Eof() override;
  int Process() override;
  // Returns early, with 0, when Process has to poll the peer.
  int Wait(Seconds time) override;
  int Ioctl(IoctlCode code, int value = 0) override;
  int Control(IoctlCode code, int value) override;
  int Control(ConfigCode code, std::string_view text) override;

 private:
  bool IsBypassed() const { return raw_ || !message_mode_; }
  int WaitUntil(LineClock::time_point deadline);
  std::optional<std::string> FetchPacket();
  bool WritePacket(std::string_view packet);
  bool AwaitCredit();
  int Drain(int extra_seconds);

  // In mux_module_play.cpp.
  int StartPlay();
  int AnswerStartOfPlay();
  int EndPlay();
  int AnswerEndOfPlay();
  bool Propose(Handshake request, Handshake agreed, Seconds patience);
  std::optional<Handshake> AwaitHandshake(Handshake one, Handshake other, LineClock::time_point deadline);
  int Agree(Handshake request, Handshake agreed);

  const LineSettings& settings_;
  Multiplexer mux_;
  bool message_mode_ = true, raw_ = false, data_mode_ = false;
};

}  // namespace games
