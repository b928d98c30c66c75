// The lowest working module: every operation is a request to the virtual device.
#pragma once

#include <memory>

#include "games/comms/stack/module.h"

namespace outside {
class VirtualDevice;
}

namespace games {

class CDeviceModule : public CModule {
 public:
  int Attach() override;
  int Detach() override;
  int Start() override;
  int Stop() override;
  int Suspend() override;
  int Resume() override;
  int Read(std::span<char> buffer) override;
  int Fetch(std::span<char> buffer) override;
  int Write(std::string_view data) override;
  int Writev(std::span<const std::string_view> pieces) override;
  int Nread() override;
  int Nwrite() override;
  int Eof() override;
  int Process() override { return 0; }
  int Connect() override;
  int Disconnect() override;
  int Wait(Seconds time) override;
  int Config(ConfigCode code, std::string_view text) override;
  int Ioctl(IoctlCode code, int value = 0) override;
  int GetCommString(std::string& text) override;
  int SetCommString(std::string_view text) override;

 private:
  std::shared_ptr<outside::VirtualDevice> device_;  // while it is on a stack
  bool suspended_ = false;
};

}  // namespace games
