// The virtual device's line on a modem's serial port.
#pragma once

#include <atomic>
#include <memory>

#include "outside/line/carrier.h"
#include "platform/base/types.h"

namespace outside {

class SerialCarrier : public Carrier {
 public:
  // For the text of ConfigCode::kSerialLine. Null when there is no such port, or it is in use.
  static std::shared_ptr<Carrier> Open(std::string_view configuration);
  explicit SerialCarrier(HANDLE port) : port_(port) {}
  ~SerialCarrier() override;  // closes the port, at which the modem hangs up

  std::size_t Receive(std::span<char> buffer) override;
  bool Send(std::string_view bytes) override;
  void End() override;
  void SetRawMode(bool on) override { in_call_ = !on && HasCarrier(); }

 private:
  bool HasCarrier() const;

  const HANDLE port_;
  std::atomic<bool> ended_ = false;
  // The carrier signal counts only between the modem's dialogues: its commands can change what the signal means.
  std::atomic<bool> in_call_ = false;
};

}  // namespace outside
