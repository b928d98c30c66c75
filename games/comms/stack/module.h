// A layer of the line. A stack of them is, from its head: a dialler, the read buffer, the multiplexer, the device.
//
// Results are negative for failure. One thread at a time uses a stack.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "games/protocol/line_clock.h"
#include "outside/line/line_codes.h"

namespace games {

using outside::ConfigCode;
using outside::IoctlCode;

// What a dialler's Connect returns.
enum DialResult : int {
  kDialConnected = 0,
  kDialFailed = -1,
  kDialBusy = -2,
  kDialNoCarrier = -3,
  kDialNoDialTone = -4,
  kDialBadSetup = -5,
  kDialPortUnavailable = -15,
  kDialOtherEntryActive = -16,
  kDialHostUnreachable = -17,
  kDialLoginRefused = -18,
};

// On its own it is the bottom of a stack, which no call should reach: each one ends the program.
class CModule {
 public:
  CModule() = default;
  CModule(const CModule&) = delete;
  CModule& operator=(const CModule&) = delete;
  virtual ~CModule() = default;

  virtual int Attach() { return 0; }  // when it is pushed
  virtual int Detach() { return 0; }  // when it is popped
  virtual int Start();
  virtual int Stop();
  virtual int Suspend();
  virtual int Resume();
  virtual int Read(std::span<char> buffer);   // waits for data
  virtual int Fetch(std::span<char> buffer);  // returns 0 when nothing is there
  virtual int Write(std::string_view data);
  virtual int Writev(std::span<const std::string_view> pieces);  // as one packet
  virtual int Nread();
  virtual int Nwrite();
  // Not 0 once the line has ended or failed and all that it brought has been read.
  virtual int Eof();
  virtual int Process();
  virtual int Connect();
  virtual int Disconnect();
  // Positive when data is there, 0 after the time, negative when the line has ended.
  virtual int Wait(Seconds time);
  virtual int Config(ConfigCode code, std::string_view text);
  virtual int Ioctl(IoctlCode code, int value = 0);
  virtual int GetCommString(std::string& text);
  virtual int SetCommString(std::string_view text);
  virtual int Control(IoctlCode code, int value);
  virtual int Control(ConfigCode code, std::string_view text);

 protected:
  CModule& next() const { return *next_; }
  bool started_ = false;

 private:
  friend class ModuleStack;
  CModule* next_ = nullptr;
};

// What Writev writes.
std::string JoinPieces(std::span<const std::string_view> pieces);

}  // namespace games
