// The commands and options of the Telnet protocol (RFC 854 and its companions).
#pragma once

#include <cstdint>

namespace duvariv::telnet {

enum Command : std::uint8_t {
  kEor = 239,
  kSe = 240,
  kDataMark = 242,
  kInterruptProcess = 244,
  kAbortOutput = 245,
  kAreYouThere = 246,
  kEraseCharacter = 247,
  kEraseLine = 248,
  kSb = 250,
  kWill = 251,
  kWont = 252,
  kDo = 253,
  kDont = 254,
  kIac = 255,
};

enum Option : std::uint8_t {
  kBinary = 0,
  kEcho = 1,
  kSuppressGoAhead = 3,
  kStatus = 5,
  kTimingMark = 6,
  kTerminalType = 24,
  kEndOfRecord = 25,
  kWindowSize = 31,
  kLineMode = 34,
};

enum Verb : std::uint8_t { kIs = 0, kSend = 1 };  // of a subnegotiation

}  // namespace duvariv::telnet
