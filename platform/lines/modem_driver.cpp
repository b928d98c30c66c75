/*
 * Opens a modem's terminal, dials and hangs up. Command sends a text and reads lines until one
 * begins with a known result; ReadLine and Wait beneath it share its deadline and may end early
 * through the stop flag. phase_ tells whether the modem takes commands, dials or is online, and
 * HangUp chooses its steps by it. Dial needs a successful Open before it, and HangUp closes the
 * terminal.
 */
#include "platform/lines/modem_driver.h"

#include <poll.h>

#include <algorithm>

#include "platform/base/letters.h"
#include "platform/lines/ras.h"

namespace {

using namespace std::chrono_literals;

constexpr auto kCommandPatience = 5s, kDialPatience = 90s, kHangUpPatience = 2s;
constexpr auto kDtrPause = 500ms;
constexpr auto kGuardTime = 1100ms;  // the silence that a modem wants before the escape
constexpr std::size_t kLongestAnswer = 256;
constexpr std::string_view kConnected = "CONNECT", kEscape = "+++";
constexpr std::string_view kDialCharacters = "0123456789*#,!@WwTtPp", kPunctuation = " -().";

// Compared with the beginning of a line, so "CONNECT 33600" counts as CONNECT. Lines that match
// nothing, such as the echo of a command, are passed over.
constexpr std::pair<std::string_view, DWORD> kResults[] = {
    {"OK", ERROR_SUCCESS},
    {kConnected, ERROR_SUCCESS},
    {"BUSY", ERROR_LINE_BUSY},
    {"NO ANSWER", ERROR_NO_ANSWER},
    {"NO DIALTONE", ERROR_NO_DIALTONE},
    {"NO DIAL TONE", ERROR_NO_DIALTONE},
    {"NO CARRIER", ERROR_NO_CARRIER},
    {"ERROR", ERROR_FROM_DEVICE},
    {"DELAYED", ERROR_FROM_DEVICE},
    {"BLACKLISTED", ERROR_FROM_DEVICE},
};

bool IsAmong(std::string_view characters, char c) { return characters.find(c) != std::string_view::npos; }

}  // namespace

// At least one digit is required, so "-()" alone is refused. A carriage return is in neither set,
// so a number cannot end the dial command early.
bool IsDialable(std::string_view number) {
  return std::ranges::any_of(number, IsDigit) &&
         std::ranges::all_of(number, [](char c) { return IsAmong(kDialCharacters, c) || IsAmong(kPunctuation, c); });
}

DWORD ModemDriver::Open(const DCB& state) {
  terminal_ = Terminal::Open(modem_.device, state);
  if (terminal_) return ERROR_SUCCESS;
  return GetLastError() == ERROR_SHARING_VIOLATION ? ERROR_PORT_ALREADY_OPEN : ERROR_PORT_NOT_AVAILABLE;
}

DWORD ModemDriver::Dial(std::string_view number) {
  if (!IsDialable(number)) return ERROR_BAD_PHONE_NUMBER;
  for (const std::string& command : modem_.init_commands) {
    DWORD error = Command(command + '\r', kCommandPatience, Stoppable::kYes);
    // Half a command of another program may spoil the first try.
    if (error == ERROR_FROM_DEVICE) error = Command(command + '\r', kCommandPatience, Stoppable::kYes);
    // Silence here comes from the modem itself, not from a called party, and so is reported as a
    // hardware failure.
    if (error != ERROR_SUCCESS) return error == ERROR_NO_ANSWER ? DWORD{ERROR_HARDWARE_FAILURE} : error;
  }
  std::string digits(number);
  // "(0113) 496-0000" is sent as 01134960000.
  std::erase_if(digits, [](char c) { return IsAmong(kPunctuation, c); });
  // Must be set before the command: it lets Command accept NO CARRIER as the result of this call,
  // and tells HangUp that there is an attempt to break off.
  phase_ = Phase::kDialling;
  const DWORD error = Command(modem_.dial_command + digits + '\r', kDialPatience, Stoppable::kYes);
  if (error != ERROR_SUCCESS) return error;
  // An "OK" also counts as success in Command, but leaves the modem in its command phase without a
  // connection.
  if (phase_ != Phase::kOnline) return ERROR_NO_CARRIER;
  // Notes whether the carrier shows at all once connected; CarrierLost relies on it.
  reports_carrier_ = terminal_->HasCarrier();
  return ERROR_SUCCESS;
}

void ModemDriver::HangUp() {
  if (!terminal_) return;
  // Any character ends an attempt; but the other modem may just have answered.
  if (phase_ == Phase::kDialling) Command("\r", kHangUpPatience, Stoppable::kNo);
  // Not an else: a CONNECT that crossed the abort has just set the phase to kOnline, and that
  // connection must be ended too.
  if (phase_ == Phase::kOnline) LeaveDataMode();
  terminal_->DropOutput();  // closing would wait for it
  terminal_.reset();
}

Deadline ModemDriver::NextCarrierCheck() const {
  return reports_carrier_ && terminal_->has_modem_lines() ? After(Terminal::kCarrierInterval) : kNoDeadline;
}

bool ModemDriver::CarrierLost() const {
  // If the terminal has modem lines but showed no carrier after CONNECT, its absence means nothing
  // and is never taken as a loss.
  return (reports_carrier_ || !terminal_->has_modem_lines()) && !terminal_->HasCarrier();
}

// Sends the text and waits for a result code. Silence counts as ERROR_NO_ANSWER.
DWORD ModemDriver::Command(std::string_view text, std::chrono::milliseconds patience, Stoppable stoppable) {
  // One deadline covers both the sending and the answer, however many lines arrive.
  const Deadline deadline = After(patience);
  while (!text.empty()) {
    if (const DWORD error = Wait(POLLOUT, deadline, stoppable)) return error;
    const std::optional<std::size_t> sent = terminal_->Write(text);
    if (!sent) return ERROR_HARDWARE_FAILURE;
    text.remove_prefix(*sent);
  }
  for (std::string line;;) {
    if (const DWORD error = ReadLine(&line, deadline, stoppable)) return error;
    for (const auto& [word, result] : kResults) {
      if (!line.starts_with(word)) continue;
      // Leaves only the search through the words; the next line is then read.
      if (result == ERROR_NO_CARRIER && phase_ == Phase::kCommands) break;  // the end of an earlier call
      phase_ = word == kConnected ? Phase::kOnline : Phase::kCommands;
      // "CONNECT 33600" gives 33600, a bare "CONNECT" 0.
      if (word == kConnected) rate_ = DWORD(std::strtoul(line.c_str() + word.size(), nullptr, 10));
      return result;
    }
  }
}

DWORD ModemDriver::Wait(short events, Deadline deadline, Stoppable stoppable) {
  // poll ignores a descriptor of -1, so the second element can stay and reports nothing.
  pollfd watched[] = {{terminal_->fd(), events, 0}, {stoppable == Stoppable::kYes ? stop_.fd() : -1, POLLIN, 0}};
  // The deadline is checked first, so that a modem that keeps sending cannot prolong the wait.
  if (HasPassed(deadline) || !PollUntil(watched, deadline)) return ERROR_NO_ANSWER;
  return watched[1].revents ? DWORD{ERROR_USER_DISCONNECTION} : ERROR_SUCCESS;
}

// Reads byte by byte, so that nothing behind the line is taken from the caller.
DWORD ModemDriver::ReadLine(std::string* line, Deadline deadline, Stoppable stoppable) {
  line->clear();
  for (;;) {
    if (const DWORD error = Wait(POLLIN, deadline, stoppable)) return error;
    char byte = 0;
    const std::optional<std::size_t> got = terminal_->Read(&byte, 1);
    if (!got) return ERROR_HARDWARE_FAILURE;
    if (byte == '\n') return ERROR_SUCCESS;
    // Other answers end at the carriage return, and the line feed left over only makes an empty
    // line. After CONNECT the line feed must be read as well, or it would stand before the first
    // data of the call.
    if (byte == '\r' && !line->starts_with(kConnected)) return ERROR_SUCCESS;
    // Longer answers are cut but still read to their end.
    if (*got > 0 && line->size() < kLongestAnswer) *line += byte;
  }
}

void ModemDriver::LeaveDataMode() {
  terminal_->DropOutput();
  if (terminal_->has_modem_lines()) {
    terminal_->SetDtr(false);
    Pause(kDtrPause);
    terminal_->SetDtr(true);
  }
  // If dropping DTR has ended the connection, the escape is not needed. Where the carrier tells
  // nothing, the commands below follow in any case.
  if (CarrierLost()) return;
  Pause(kGuardTime);
  // Discards data of the call, which could otherwise be taken for the answer to the escape.
  terminal_->DropInput();
  // The escape goes without a carriage return, and its result is ignored, so the hang-up command
  // follows even after silence.
  Command(kEscape, kHangUpPatience, Stoppable::kNo);
  Command(modem_.hang_up_command + '\r', kHangUpPatience, Stoppable::kNo);
}

// Ends early when the other end closes.
void ModemDriver::Pause(std::chrono::milliseconds time) { Wait(0, After(time), Stoppable::kNo); }
