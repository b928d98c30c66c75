// The kinds of terminal, and the events that the telnet engine hands to them.
#pragma once

namespace duvariv {

enum class Emulation { kNvt, kAnsi, kVt52, kVt100 };

// An output event is a character from 0 to 255, or one of these.
namespace event {
enum : int {
  kNewLine = 256,
  kBell,
  kBackspace,
  kTab,
  kLineFeed,
  kVerticalTab,
  kFormFeed,
  kCarriageReturn,
  kEraseCharacter,
  kEraseLine,
  kFreshLine = 272,  // a new line, unless the column is 0
};

// The control characters from BEL to CR have events of their own.
constexpr int Of(unsigned char byte) { return byte >= '\a' && byte <= '\r' ? kBell + (byte - '\a') : byte; }
}  // namespace event

constexpr char kEscape = '\x1b';
constexpr int kTabWidth = 8;

}  // namespace duvariv
