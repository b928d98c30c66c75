// Commands, replies and dot-ended texts over a channel, as POP3, SMTP and NNTP have them.
//
// Output is gathered, and leaves before input is waited for. Once the channel has failed, every call fails at once.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "duvariv/net/session/channel.h"
#include "duvariv/net/session/pipe_line_reader.h"

namespace duvariv {

class Dialogue {
 public:
  explicit Dialogue(Channel& channel) : channel_(channel) {}

  // How long the peer may keep us waiting, from now on.
  void SetTimeout(unsigned seconds) { timeout_ = Seconds(seconds); }
  // What is done each time the peer keeps us waiting for a second. It must not use the dialogue.
  void SetIdleWork(std::function<void()> work) { idle_work_ = std::move(work); }

  // Line ends within it become blanks, so that it stays one line. A secret is sent behind it and shown as "*****".
  void SendLine(std::string_view line);
  void SendSecret(std::string_view line, std::string_view secret);
  // Sends a line of a text, which the log doesn't show. Returns whether the channel still works.
  bool SendTextLine(std::string_view line);
  void EndText();
  bool Flush();
  bool Drain();  // waits until all has left

  // Returns the line without its end. A server masks passwords, so it shows the commands itself. A peer that has sent
  // more than a megabyte since our last line is taken to go on for ever, and the dialogue is abandoned.
  enum class Echo { kShow, kHide };
  [[nodiscard]] std::optional<std::string> ReadLine(Echo echo = Echo::kShow);
  void ShowReceived(std::string_view line);
  // The line that the peer sent before it hung up on us while we were sending.
  [[nodiscard]] std::optional<std::string> ReadParting();
  // Hands over each line. False when the text broke off.
  [[nodiscard]] bool ReadText(const std::function<void(std::string_view line)>& take, Echo echo = Echo::kHide);
  // Whether that line was too long, and the next one continues it.
  bool LineGoesOn() const { return reader_.GoesOn(); }
  void Abandon() { result_ = Channel::Result::kClosed; }
  // Abandons it as timed out, if the peer has used up its time since then with a reply in several lines.
  void EndWait(std::chrono::steady_clock::time_point since);

  Channel& channel() const { return channel_; }
  bool IsBroken() const { return result_ != Channel::Result::kDone; }
  bool WasStopped() const { return result_ == Channel::Result::kStopped; }
  bool TimedOut() const { return result_ == Channel::Result::kTimedOut; }
  std::string FailureText() const;                             // "timed out"
  const std::string& last_sent() const { return last_sent_; }  // as it was shown

 private:
  void Put(std::string_view line, std::string shown);
  bool NextLine(std::string_view& line);
  bool Fill();

  Channel& channel_;
  PipeLineReader reader_;
  std::string output_, last_sent_;
  Seconds timeout_{60};
  std::function<void()> idle_work_;
  Channel::Result result_ = Channel::Result::kDone;
};

// Takes the first word, and the blanks around it, from the text.
std::string_view TakeWord(std::string_view& text);

}  // namespace duvariv
