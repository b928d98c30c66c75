// The virtual device, which owns the games line: it moves packets over TCP, a serial port or the serial bridge, keeps
// the comm string, and lends the line to a game while it is suspended.
//
// A process has one, for as long as somebody holds it. Results are negative for failure. Start, Stop, Suspend, Resume,
// Connect and Disconnect are called by one thread at a time, all else from any thread.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>

#include "outside/line/framing.h"
#include "outside/line/line_codes.h"

namespace outside {

class BridgeCarrier;
class Carrier;
class LineLender;

class VirtualDevice {
 public:
  using Seconds = std::chrono::duration<double>;
  static constexpr std::size_t kMostCommString = 255;

  static std::shared_ptr<VirtualDevice> Open();
  VirtualDevice();
  ~VirtualDevice();

  int Start();
  int Stop();  // disconnects too
  int Suspend();
  int Resume();  // takes the line back from a game that still has it
  int Config(ConfigCode code, std::string_view text);
  int Ioctl(IoctlCode code, int value);

  // The next Connect takes this carrier instead of opening the serial port. Null withdraws it.
  void Offer(std::shared_ptr<Carrier> carrier);
  int Connect();
  int Disconnect();

  // One packet, or in raw mode bytes. A packet that doesn't fit the buffer is dropped. While a game has the line, these
  // find nothing to read and can't write.
  int Read(std::span<char> buffer);
  int Fetch(std::span<char> buffer);
  int Write(std::string_view data);
  int Nread();
  int Nwrite();
  int Wait(Seconds time);
  int Eof();  // Returns 1 once the line has ended and all is read.

  std::string GetCommString();
  int SetCommString(std::string_view text);

  // For the serial bridge, after IoctlCode::kEnableBridge. The first waits for bytes, and returns 0 at the end.
  int ReadForPort(std::span<char> buffer);
  int WriteFromPort(std::string_view bytes);

 private:
  friend class LineLender;

  void ReceiveUntilEnd(Carrier& carrier);
  void SetRawMode(bool on);
  int EnableBridge();
  std::shared_ptr<BridgeCarrier> bridge();
  int Send(std::string_view data);
  // For the game that has the line: "" after the time, nothing when the line has ended.
  std::optional<std::string> TakePacket(Seconds time);
  void SetOwner(int process);

  // These need the mutex.
  std::size_t Waiting() const;
  bool HasEnded() const { return !connected_ && packets_.empty() && raw_bytes_.empty(); }

  std::mutex mutex_;
  std::condition_variable changed_;
  bool started_ = false, connected_ = false, raw_ = false;
  int owner_ = 0;
  std::string serial_line_, comm_string_;
  std::shared_ptr<Carrier> offered_, carrier_;
  std::shared_ptr<BridgeCarrier> bridge_;
  Deframer deframer_;
  std::deque<std::string> packets_;
  std::string raw_bytes_;

  std::mutex send_mutex_;
  std::thread receiver_;
  std::unique_ptr<LineLender> lender_;
};

}  // namespace outside
