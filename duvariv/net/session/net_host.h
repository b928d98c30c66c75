// What the network services need of the program around them. It is called on the windows' thread only.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "core/base/prompts.h"

namespace duvariv {

// Shows one conversation with a peer. The object ends with the conversation.
class SessionWindow {
 public:
  virtual ~SessionWindow() = default;
  // Whole lines, each ended by "\n"; called at most every 50 ms. Passwords are masked already.
  virtual void Append(std::string_view lines) = 0;
};

class NetHost {
 public:
  virtual ~NetHost() = default;

  // For the log window. The text may have several lines, and ends with "\n".
  enum class Stamp { kNone, kTime };
  virtual void Log(std::string_view text, Stamp stamp) = 0;
  // For a message that the user hasn't asked for. Returns at once; the message may wait until nobody is typing.
  virtual void Warn(const core::Alert& alert) = 0;

  // The kind is "POP3 client" or the like, the detail the peer. `stop` ends the conversation, for a user who closes the
  // window; it may be called as long as the object lives. Null for no window.
  virtual std::unique_ptr<SessionWindow> OpenSessionWindow(const std::string& kind, const std::string& detail,
                                                           std::function<void()> stop) = 0;
};

}  // namespace duvariv
