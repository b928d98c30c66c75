/*
 * Passes the stack's operations on to one virtual device, which the module holds from Attach until
 * Detach. The other calls use that device directly, so the module has to be attached first. Only
 * Start, Stop, Suspend and Resume keep state of their own, in two flags that hold back calls out
 * of turn.
 */
#include "games/comms/stack/device_module.h"

#include <utility>

#include "outside/line/virtual_device.h"

namespace games {

int CDeviceModule::Attach() {
  device_ = outside::VirtualDevice::Open();
  return 0;
}

// Stops first, because Stop still needs the device that reset lets go. The -1 of a line that
// wasn't running is ignored, so an idle module detaches with 0.
int CDeviceModule::Detach() {
  Stop();
  device_.reset();
  return 0;
}

// started_ stays false when the device refuses, so Start may be tried again.
int CDeviceModule::Start() {
  if (started_ || device_->Start() != 0) return -1;
  started_ = true;
  return 0;
}

// Also a suspended line is stopped, or it would outlive its stack.
int CDeviceModule::Stop() {
  suspended_ = false;
  return std::exchange(started_, false) ? device_->Stop() : -1;
}

// The flag is set before the device answers, so after a failed Suspend another one returns -1,
// while Resume still reaches the device.
int CDeviceModule::Suspend() { return started_ && !std::exchange(suspended_, true) ? device_->Suspend() : -1; }
int CDeviceModule::Resume() { return std::exchange(suspended_, false) ? device_->Resume() : -1; }
int CDeviceModule::Read(std::span<char> buffer) { return device_->Read(buffer); }
int CDeviceModule::Fetch(std::span<char> buffer) { return device_->Fetch(buffer); }
int CDeviceModule::Write(std::string_view data) { return device_->Write(data); }
int CDeviceModule::Writev(std::span<const std::string_view> pieces) { return Write(JoinPieces(pieces)); }
int CDeviceModule::Nread() { return device_->Nread(); }
int CDeviceModule::Nwrite() { return device_->Nwrite(); }
int CDeviceModule::Eof() { return device_->Eof(); }
int CDeviceModule::Connect() { return device_->Connect(); }
int CDeviceModule::Disconnect() { return device_->Disconnect(); }
int CDeviceModule::Wait(Seconds time) { return device_->Wait(time); }
int CDeviceModule::Config(ConfigCode code, std::string_view text) { return device_->Config(code, text); }
int CDeviceModule::Ioctl(IoctlCode code, int value) { return device_->Ioctl(code, value); }
int CDeviceModule::SetCommString(std::string_view text) { return device_->SetCommString(text); }

int CDeviceModule::GetCommString(std::string& text) {
  text = device_->GetCommString();
  return 0;
}

}  // namespace games
