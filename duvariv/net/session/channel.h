// The line to a peer as a protocol sees it: calls that wait, and no sockets. In the program a SessionTask is behind it,
// in tests a script.
#pragma once

#include <chrono>
#include <string>
#include <string_view>

namespace duvariv {

using Seconds = std::chrono::seconds;

class Channel {
 public:
  enum class Result { kDone, kClosed, kTimedOut, kStopped };
  struct Connection {
    Result result = Result::kDone;  // kClosed when it could not be made
    std::string report;             // of the failure, in several lines
    std::string reason;             // the same in a few words
  };

  virtual ~Channel() = default;

  virtual Connection Connect(Seconds timeout) = 0;
  // Appends at least one byte.
  virtual Result Receive(std::string& bytes, Seconds timeout) = 0;
  // Waits while much is still to be sent.
  virtual Result Send(std::string_view bytes, Seconds timeout) = 0;
  // Waits until all has left.
  virtual Result Drain(Seconds timeout) = 0;
  // While this is on, a stop takes effect only after a while: the peer is taking a message, or about to say that it has
  // it.
  virtual void DelayStop(bool on) = 0;
  // For the conversation's window; without a line end.
  virtual void Show(std::string_view line) = 0;
};

// One side of a protocol. It runs on a thread of its own, from the connection to the farewell.
class Conversation {
 public:
  virtual ~Conversation() = default;
  virtual void Talk(Channel& channel) = 0;
  // Whether it has been of use since the last call, which comes from another thread. If not, it may be stopped for a
  // client that waits.
  virtual bool TakeUse() { return true; }
};

}  // namespace duvariv
