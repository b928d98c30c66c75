// linehop: brings up a dial-up networking connection for the games line, and hangs it up when it is destroyed. A call
// that another program made is used, too, but stays up.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/lines/ras.h"

namespace outside {

// Of any program. Calls that have failed or were dropped stay listed for a while, but don't count.
std::vector<RASCONN> CallsThatAreUp();

// What to dial for that entry behind a prefix for an outside line. An empty number stands for the entry's own. Returns
// "" where that is dialled as it is: without a prefix, or when the user's dialling location brings one.
std::string NumberBehindPrefix(const std::string& prefix, const std::string& number, std::string_view entry);

class DialUp {
 public:
  enum Result {
    kAborted = -1,
    kConnected = 0,
    kNoDevice = 1,
    kOtherEntryActive = 2,
    kPortInUse = 3,
    kDeviceError = 4,
    kNoDialTone = 5,
    kBusy = 6,
    kLoginRefused = 7,
    kNoAnswer = 8,
    kNoCarrier = 9,
    kOtherFailure = 16,  // error() tells which
  };

  // `ends_with_program` hangs up also when the program is killed. Without it, a call can be left open.
  explicit DialUp(bool ends_with_program) : ends_with_program_(ends_with_program) {}
  DialUp(const DialUp&) = delete;
  DialUp& operator=(const DialUp&) = delete;
  ~DialUp();

  // Waits for the outcome. A connection of that entry that is already up is used. An empty number dials the entry's.
  [[nodiscard]] Result Dial(std::string_view entry, std::string_view user, std::string_view password,
                            std::string_view number, const std::function<bool()>& aborted);
  std::uint32_t error() const { return error_; }
  void LeaveOpen();

 private:
  const bool ends_with_program_;
  HRASCONN connection_ = 0;  // only one that this program has made
  std::uint32_t error_ = 0;
};

}  // namespace outside
