// How a game's TSGAPI talks to the suspended device of the games client, over a local socket.
//
// Each request is one message, a letter and its data. Each gets one answer: kDone and its data, or kRefused.
#pragma once

#include <chrono>
#include <string_view>

#include "outside/line/framing.h"

namespace outside::lending {

constexpr std::string_view kSocketName = "TessarilLine";
constexpr std::size_t kMostMessage = 1 + kMostPacket;

enum Request : char {
  kTake = 'T',
  kReturn = 'Q',
  kSend = 'S',     // a frame
  kReceive = 'R',  // one byte, the milliseconds to wait; answers a frame or nothing
  kGetCommString = 'G',
  kSetCommString = 'C',
};
enum Answer : char { kDone = '+', kRefused = '-' };

// The longest wait of one request, so that others get their turn.
constexpr std::chrono::milliseconds kMostWait{50};

}  // namespace outside::lending
