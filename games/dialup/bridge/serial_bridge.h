// The serial bridge: one thread for each direction.
#pragma once

#include <memory>
#include <thread>

#include "games/dialup/bridge/comm_helper.h"
#include "outside/line/virtual_device.h"
#include "platform/lines/serial_port.h"

namespace games {

class SerialBridge : public COMM_Helper {
 public:
  SerialBridge();
  ~SerialBridge() override;

  bool Connect(HANDLE port) override;
  void Disconnect() override;

 private:
  enum class State { kNoDevice, kReady, kConnected, kStopping };
  struct Operation;

  bool Fail(ErrorCode code, const char* text);
  void StopThreads();

  // The threads, and their steps. They return the text of their failure, or null.
  const char* DeviceToPort();
  const char* PortToDevice();
  const char* DrainPort();
  void Run(const char* (SerialBridge::*direction)(), ErrorCode code);
  DWORD Await(const Operation& operation, DWORD timeout) const;

  std::atomic<State> state_ = State::kNoDevice;
  std::shared_ptr<outside::VirtualDevice> device_;
  HANDLE port_ = nullptr;
  HANDLE stopping_;  // an event
  std::thread device_to_port_, port_to_device_;
};

}  // namespace games
