/*
 * Runs one line at a time: Connect takes an offered carrier or opens the serial port, and starts a
 * thread that reads it until the end. That thread stores raw bytes, or packets from the deframer,
 * for the client to read, or for TakePacket while a game owns the line. mutex_ guards this state
 * and changed_ announces its changes; sending has a mutex of its own. Readers learn of the line's
 * end only when nothing is left to read. A new Connect needs a Disconnect first, even after the
 * line has ended by itself.
 */
#include "outside/line/virtual_device.h"

#include <array>
#include <utility>

#include "outside/line/bridge_carrier.h"
#include "outside/line/line_lender.h"
#include "outside/line/serial_carrier.h"

namespace outside {
namespace {

constexpr int kMostWrite = 4096;
// Beyond these, the line isn't read until somebody takes what waits.
constexpr std::size_t kMostWaitingPackets = 1024, kMostWaitingBytes = 64 * 1024;

}  // namespace

std::shared_ptr<VirtualDevice> VirtualDevice::Open() {
  static std::mutex mutex;
  // The weak pointer lets the device go with its last holder; the next Open then makes a new one.
  static std::weak_ptr<VirtualDevice> instance;
  std::lock_guard lock(mutex);
  std::shared_ptr<VirtualDevice> device = instance.lock();
  if (!device) instance = device = std::make_shared<VirtualDevice>();
  return device;
}

VirtualDevice::VirtualDevice() = default;

VirtualDevice::~VirtualDevice() { Disconnect(); }

int VirtualDevice::Start() { return std::exchange(started_, true) ? -1 : 0; }

int VirtualDevice::Stop() {
  Disconnect();
  return std::exchange(started_, false) ? 0 : -1;
}

int VirtualDevice::Suspend() {
  if (!lender_) lender_ = LineLender::Start(*this);
  return lender_ ? 0 : -1;
}

int VirtualDevice::Resume() {
  lender_.reset();
  return 0;
}

int VirtualDevice::Config(ConfigCode code, std::string_view text) {
  if (code != ConfigCode::kSerialLine) return -1;
  std::lock_guard lock(mutex_);
  serial_line_ = text;
  return 0;
}

int VirtualDevice::Ioctl(IoctlCode code, int value) {
  switch (code) {
    case IoctlCode::kRawMode:
      SetRawMode(value != 0);
      return 0;
    case IoctlCode::kUnsentBytes:
      return 0;  // a write returns only when the carrier has all of it
    case IoctlCode::kCommsOwner: {
      std::lock_guard lock(mutex_);
      return owner_;
    }
    case IoctlCode::kHasBridge:
      return 1;
    case IoctlCode::kEnableBridge:
      return EnableBridge();
    case IoctlCode::kBridgePriority:
      return 0;
    case IoctlCode::kBridgeFailed:
    case IoctlCode::kStopBridge:
      if (const auto carrier = bridge()) carrier->End();
      return 0;
    default:
      return -1;
  }
}

void VirtualDevice::SetRawMode(bool on) {
  std::lock_guard lock(mutex_);
  if (std::exchange(raw_, on) == on) return;
  if (carrier_) carrier_->SetRawMode(on);
  deframer_ = {};
  packets_.clear();
  // On leaving raw mode, bytes that came early are deframed now, so a packet that arrived right
  // behind a modem's last raw reply isn't lost.
  deframer_.Feed(std::exchange(raw_bytes_, {}), packets_);
  changed_.notify_all();
}

void VirtualDevice::Offer(std::shared_ptr<Carrier> carrier) {
  std::lock_guard lock(mutex_);
  offered_ = std::move(carrier);
}

int VirtualDevice::Connect() {
  std::lock_guard lock(mutex_);
  if (!started_ || carrier_) return -1;
  carrier_ = std::exchange(offered_, nullptr);
  if (!carrier_) carrier_ = SerialCarrier::Open(serial_line_);
  if (!carrier_) return -1;
  connected_ = true;
  // The thread's own reference keeps the carrier alive after Disconnect drops carrier_. Disconnect
  // also joins the thread, so receiver_ is free here; assigning over a joinable one would
  // terminate the program.
  receiver_ = std::thread([this, carrier = carrier_] { ReceiveUntilEnd(*carrier); });
  return 0;
}

int VirtualDevice::Disconnect() {
  std::unique_lock lock(mutex_);
  if (carrier_) carrier_->End();
  carrier_.reset();
  connected_ = false;
  changed_.notify_all();
  // The receiver needs the mutex to notice the end, so joining it with the mutex held would
  // deadlock.
  lock.unlock();

  lender_.reset();
  if (receiver_.joinable()) receiver_.join();

  lock.lock();
  // Cleared only after the join, since the receiver may still store a last block before it stops.
  deframer_ = {};
  packets_.clear();
  raw_bytes_.clear();
  raw_ = false;
  return 0;
}

void VirtualDevice::ReceiveUntilEnd(Carrier& carrier) {
  std::array<char, 8192> buffer;
  for (;;) {
    const std::string_view bytes(buffer.data(), carrier.Receive(buffer));
    std::unique_lock lock(mutex_);
    if (bytes.empty())
      connected_ = false;
    else if (raw_)
      raw_bytes_ += bytes;
    else
      deframer_.Feed(bytes, packets_);
    changed_.notify_all();
    // The limits are checked after a block is stored, so one block can pass them: 65,535 raw bytes
    // may become 73,727.
    changed_.wait(lock, [this] {
      return !connected_ || (packets_.size() < kMostWaitingPackets && raw_bytes_.size() < kMostWaitingBytes);
    });
    if (!connected_) return;
  }
}

std::size_t VirtualDevice::Waiting() const {
  if (owner_) return 0;
  return raw_ ? raw_bytes_.size() : packets_.empty() ? 0 : packets_.front().size();
}

int VirtualDevice::Read(std::span<char> buffer) {
  for (;;) {
    // Only 0, nothing yet, keeps the loop going; the -1 at the line's end is returned like a
    // count.
    if (const int count = Fetch(buffer)) return count;
    Wait(std::chrono::seconds(1));
  }
}

int VirtualDevice::Fetch(std::span<char> buffer) {
  std::lock_guard lock(mutex_);
  // With room for 100 bytes and packets of 200 and 50 waiting, the first is dropped and the second
  // returned.
  while (Waiting()) {
    changed_.notify_all();
    if (raw_) {
      const std::size_t count = raw_bytes_.copy(buffer.data(), buffer.size());
      raw_bytes_.erase(0, count);
      return int(count);
    }
    const std::string packet = std::move(packets_.front());
    packets_.pop_front();
    if (packet.size() <= buffer.size()) return int(packet.copy(buffer.data(), packet.size()));
  }
  return HasEnded() ? -1 : 0;
}

int VirtualDevice::Write(std::string_view data) { return Nwrite() > 0 ? Send(data) : -1; }

int VirtualDevice::Send(std::string_view data) {
  std::unique_lock lock(mutex_);
  const std::shared_ptr<Carrier> carrier = carrier_;
  const bool raw = raw_;
  // Sending may block, so it goes on without mutex_ and holds up neither the receiver nor the
  // readers. The copied pointer keeps the carrier alive meanwhile.
  lock.unlock();
  if (!carrier || (!raw && (data.size() < kLeastPacket || data.size() > kMostPacket))) return -1;

  // Keeps the bytes of two threads' packets from mixing.
  std::lock_guard sending(send_mutex_);
  if (raw ? carrier->Send(data) : carrier->Send(FramePacket(data))) return int(data.size());
  // Ending the carrier lets the receiver see the end and clear connected_, so readers learn of the
  // failure too.
  carrier->End();
  return -1;
}

int VirtualDevice::Nread() {
  std::lock_guard lock(mutex_);
  return HasEnded() ? -1 : int(Waiting());
}

int VirtualDevice::Nwrite() {
  std::lock_guard lock(mutex_);
  return !connected_ ? -1 : owner_ ? 0 : kMostWrite;
}

int VirtualDevice::Wait(Seconds time) {
  std::unique_lock lock(mutex_);
  changed_.wait_for(lock, time, [this] { return Waiting() || HasEnded(); });
  return HasEnded() ? -1 : int(Waiting());
}

int VirtualDevice::Eof() {
  std::lock_guard lock(mutex_);
  return HasEnded();
}

std::optional<std::string> VirtualDevice::TakePacket(Seconds time) {
  std::unique_lock lock(mutex_);
  changed_.wait_for(lock, time, [this] { return !packets_.empty() || !connected_; });
  // Packets that came before the end are still handed out; only after them does the game learn
  // that the line is lost.
  if (packets_.empty()) return connected_ ? std::optional<std::string>("") : std::nullopt;
  std::string packet = std::move(packets_.front());
  packets_.pop_front();
  changed_.notify_all();
  return packet;
}

void VirtualDevice::SetOwner(int process) {
  std::lock_guard lock(mutex_);
  owner_ = process;
  // Packets hidden from the client while a game was the owner count again at 0, so waiting readers
  // must look anew.
  changed_.notify_all();
}

std::string VirtualDevice::GetCommString() {
  std::lock_guard lock(mutex_);
  return comm_string_;
}

int VirtualDevice::SetCommString(std::string_view text) {
  if (text.size() > kMostCommString) return -1;
  std::lock_guard lock(mutex_);
  comm_string_ = text;
  return 0;
}

int VirtualDevice::EnableBridge() {
  std::lock_guard lock(mutex_);
  if (carrier_) return -1;
  offered_ = bridge_ = std::make_shared<BridgeCarrier>();
  return 0;
}

std::shared_ptr<BridgeCarrier> VirtualDevice::bridge() {
  std::lock_guard lock(mutex_);
  return bridge_;
}

int VirtualDevice::ReadForPort(std::span<char> buffer) {
  // Works on a copied pointer, as waiting for bytes with mutex_ held would block the whole device.
  const auto carrier = bridge();
  return carrier ? int(carrier->TakeForPort(buffer)) : -1;
}

int VirtualDevice::WriteFromPort(std::string_view bytes) {
  const auto carrier = bridge();
  return carrier && carrier->PutFromPort(bytes) ? int(bytes.size()) : -1;
}

}  // namespace outside
