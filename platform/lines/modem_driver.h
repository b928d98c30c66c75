// Dials and hangs up with AT commands, for remote access and telephony alike. Its calls wait; errors are those of
// ras.h.
#pragma once

#include "platform/lines/modem_list.h"
#include "platform/lines/terminal.h"

// Whether the number has a digit, and nothing that would end the dial command or begin another.
bool IsDialable(std::string_view number);

class ModemDriver {
 public:
  // Raising `stop` ends Dial with ERROR_USER_DISCONNECTION.
  ModemDriver(ModemInfo modem, const PollFlag& stop) : modem_(std::move(modem)), stop_(stop) {}

  [[nodiscard]] DWORD Open(const DCB& state);
  // Returns when the other modem has answered. What it sends after that is left on the line.
  [[nodiscard]] DWORD Dial(std::string_view number);
  // Ends the call or the attempt, and lets the port go.
  void HangUp();

  const std::shared_ptr<Terminal>& terminal() const { return terminal_; }
  DWORD rate() const { return rate_; }  // as the modem reported it, or 0

  // For those who poll the line during the call: when to look at the carrier next, and the look itself.
  Deadline NextCarrierCheck() const;
  bool CarrierLost() const;

 private:
  enum class Phase { kCommands, kDialling, kOnline };
  enum class Stoppable { kNo, kYes };

  DWORD Command(std::string_view text, std::chrono::milliseconds patience, Stoppable stoppable);
  DWORD Wait(short events, Deadline deadline, Stoppable stoppable);
  DWORD ReadLine(std::string* line, Deadline deadline, Stoppable stoppable);
  void LeaveDataMode();
  void Pause(std::chrono::milliseconds time);

  const ModemInfo modem_;
  const PollFlag& stop_;
  std::shared_ptr<Terminal> terminal_;
  Phase phase_ = Phase::kCommands;
  DWORD rate_ = 0;
  bool reports_carrier_ = false;  // a cable or a modem may lack the signal
};
