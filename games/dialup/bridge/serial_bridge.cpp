/*
 * Carries bytes both ways between an open serial port and the virtual device, with one thread for
 * each direction. Connect enables the bridge in the device and starts both threads through Run.
 * They share state_ with the caller: their loops go on only while it is kConnected, and
 * StopThreads changes it before it wakes and joins them. A thread that fails records its error and
 * tells the device, but the object stays connected until Disconnect or the destructor.
 */
#include "games/dialup/bridge/serial_bridge.h"

#include <array>
#include <new>
#include <system_error>
#include <utility>

#include "platform/base/sync.h"

namespace games {
namespace {

using outside::IoctlCode;

constexpr DWORD kBufferSize = 4101;
constexpr int kTimeCriticalBoost = 0x400000;
// Only the end of a packet raises an event. Other bytes are read when the wait for it times out.
constexpr DWORD kFirstEventTimeout = 5000, kEventTimeout = 30;

}  // namespace

// The record of an overlapped operation, with its event.
struct SerialBridge::Operation : OVERLAPPED {
  // The event is reset by hand, so it is still set for GetOverlappedResult after Await has seen
  // it.
  Operation() { hEvent = CreateEvent(true, true); }
  Operation(const Operation&) = delete;
  ~Operation() { CloseHandle(hEvent); }
};

SerialBridge::SerialBridge() : device_(outside::VirtualDevice::Open()), stopping_(CreateEvent(true, false)) {
  if (!device_) {
    Fail(kNoDevice, "Cannot connect to Tessaril.VxD");
  } else if (device_->Ioctl(IoctlCode::kHasBridge, 0) != 1) {
    device_.reset();
    Fail(kNoBridgeInDevice, "Tessaril.VxD does not support PFS_READ/WRITE interface");
  } else {
    state_ = State::kReady;
  }
}

SerialBridge::~SerialBridge() {
  if (state_ == State::kConnected) StopThreads();
  CloseHandle(stopping_);
}

// Stores the code before the text, because readers go by the text. The result is always false, so
// Connect can return it directly.
bool SerialBridge::Fail(ErrorCode code, const char* text) {
  error_code_ = code;
  error_text_ = text;
  return false;
}

bool SerialBridge::Connect(HANDLE port) {
  error_text_ = nullptr;
  if (state_ == State::kNoDevice) return Fail(kNotInitialised, "COMM_Helper object not initialized");
  if (state_ != State::kReady) return Fail(kWrongState, "COMM_Helper object already connected");
  if (device_->Ioctl(IoctlCode::kEnableBridge, true) != 0)
    return Fail(kNotEnabled, "Cannot enable PFS_READ/WRITE support in VxD");
  port_ = port;
  SetCommMask(port_, EV_RXFLAG | EV_RLSD | EV_ERR);
  // An earlier StopThreads left this event set, which would end the new threads' waits at once.
  ResetEvent(stopping_);
  // Must come before the threads start, since their loops end in any other state.
  state_ = State::kConnected;
  try {
    device_to_port_ = std::thread(&SerialBridge::Run, this, &SerialBridge::DeviceToPort, kDeviceToPortFailed);
    port_to_device_ = std::thread(&SerialBridge::Run, this, &SerialBridge::PortToDevice, kPortToDeviceFailed);
    return true;
  } catch (const std::system_error&) {
    StopThreads();
    return Fail(kNoThreads, "Failed to start threads");
  }
}

void SerialBridge::Disconnect() {
  error_text_ = nullptr;
  if (state_ == State::kConnected)
    StopThreads();
  else
    Fail(kWrongState, "Not in connected state");
}

// Each thread aborts what it has pending on the port. Done from here, that could come just before it begins the next.
void SerialBridge::StopThreads() {
  state_ = State::kStopping;
  SetEvent(stopping_);
  device_->Ioctl(IoctlCode::kStopBridge, 0);
  for (std::thread* thread : {&device_to_port_, &port_to_device_}) {
    // After a failed start in Connect, one or both of the threads may not exist.
    if (thread->joinable()) thread->join();
  }
  state_ = State::kReady;
}

void SerialBridge::Run(const char* (SerialBridge::*direction)(), ErrorCode code) {
  device_->Ioctl(IoctlCode::kBridgePriority, kTimeCriticalBoost);
  const char* failure = (this->*direction)();
  // Stopping aborts pending operations, and these then look like failures. The state tells them
  // from real ones, so a normal Disconnect leaves no error.
  if (!failure || state_ != State::kConnected) return;
  Fail(code, failure);
  device_->Ioctl(IoctlCode::kBridgeFailed, true);
}

// WAIT_OBJECT_0 when the operation has ended. Stopping ends the wait too.
DWORD SerialBridge::Await(const Operation& operation, DWORD timeout) const {
  // If both events are set, the lower index wins, so an operation that has ended counts as ended
  // even during a stop.
  return WaitForMultipleObjects(std::array{operation.hEvent, stopping_}, false, timeout);
}

const char* SerialBridge::DeviceToPort() {
  std::array<char, kBufferSize> buffer;
  Operation write;
  while (state_ == State::kConnected) {
    const int count = device_->ReadForPort(buffer);
    if (count < 0) return "read VXD failed";
    if (count == 0) break;
    if (WriteFile(port_, buffer.data(), DWORD(count), nullptr, &write)) continue;
    const bool pending = GetLastError() == ERROR_IO_PENDING;
    // After the abort, GetOverlappedResult still waits for the end of the write, because buffer
    // and record live on this stack.
    if (pending && Await(write, INFINITE) != WAIT_OBJECT_0) PurgeComm(port_, PURGE_TXABORT);
    if (DWORD written = 0; !pending || !GetOverlappedResult(port_, &write, &written, true)) return "write COMM failed";
  }
  return nullptr;
}

const char* SerialBridge::PortToDevice() {
  Operation wait;
  // The first pending wait lasts up to 5000 ms and each later one up to 30 ms, as the exchange
  // below replaces the value once it is used.
  for (DWORD timeout = kFirstEventTimeout; state_ == State::kConnected;) {
    DWORD events = 0;
    if (!WaitCommEvent(port_, &events, &wait)) {
      const bool pending = GetLastError() == ERROR_IO_PENDING;
      // Setting the mask ends the wait without an event.
      if (pending && Await(wait, std::exchange(timeout, kEventTimeout)) != WAIT_OBJECT_0)
        SetCommMask(port_, EV_RXFLAG | EV_RLSD | EV_ERR);
      if (DWORD unused = 0; !pending || !GetOverlappedResult(port_, &wait, &unused, true))
        return "wait COMM event failed";
    }
    // What came before the carrier went is still passed on.
    const char* failure = DrainPort();
    // Loss of carrier ends the bridge in any combination of events, a line error only when it
    // comes alone.
    if (events & EV_RLSD || events == EV_ERR) return "Carrier loss or h/ware error";
    if (failure) return failure;
  }
  return nullptr;
}

const char* SerialBridge::DrainPort() {
  std::array<char, kBufferSize> buffer;
  // Reads until the port is empty: 5000 waiting bytes come as 4101, then 899, then a count of 0
  // that ends the loop.
  while (state_ == State::kConnected) {
    ClearCommError(port_, nullptr, nullptr);
    DWORD count = 0;
    if (!ReadFile(port_, buffer.data(), kBufferSize, &count, nullptr)) return "read COMM failed";
    if (count == 0) break;
    device_->WriteFromPort({buffer.data(), count});
  }
  return nullptr;
}

}  // namespace games

extern "C" [[gnu::visibility("default")]] games::COMM_Helper* COMM_HelperInit() {
  // Null means that there was no memory. A missing device still gives an object, with its error
  // text set.
  return new (std::nothrow) games::SerialBridge;
}
