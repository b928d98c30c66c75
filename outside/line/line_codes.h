// The codes that travel down a line's modules to the virtual device.
#pragma once

namespace outside {

enum class ConfigCode {
  kSerialLine = 1,   // "device name|speed" or "port number|speed|option"
  kDialUpEntry = 2,  // its name
  kTcpAddress = 4,   // "port|host"
};

enum class IoctlCode {
  // The multiplexer's.
  kLoggedIn = 2,
  kDrain = 3,  // waits until all that was sent is acknowledged; the value adds seconds
  kGetDataMode = 4,
  kSetDataMode = 5,
  kGetCredit = 6,
  kSetCredit = 7,
  kEndPlay = 20,
  kStartPlay = 21,
  kAnswerEndPlay = 24,
  kMuxRawMode = 25,
  // The read buffer's.
  kBufferingOn = 22,
  kBufferingOff = 23,
  // These reach the device.
  kRawMode = 8,  // bytes instead of packets, for a modem's commands
  kUnsentBytes = 13,
  kCommsOwner = 100,  // the process id of the game that has taken the line; 0 when none has
  // The serial bridge's.
  kEnableBridge = 103,
  kHasBridge = 104,
  kBridgeFailed = 105,
  kStopBridge = 106,
  kBridgePriority = 107,
};

}  // namespace outside
