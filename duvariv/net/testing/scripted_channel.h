// For tests: a peer that is a function from each line that it gets to its answer.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "duvariv/net/session/channel.h"

namespace duvariv {

class ScriptedChannel : public Channel {
 public:
  // Within an answer: the line drops here.
  static constexpr std::string_view kDrop = "<drop>";
  using Peer = std::function<std::string(const std::string& line)>;

  explicit ScriptedChannel(std::string opening, Peer peer = {}) : input_(std::move(opening)), peer_(std::move(peer)) {}

  Connection Connect(Seconds) override { return {}; }

  // In small pieces, so that lines are cut at all sorts of places. A peer with nothing to say times out.
  Result Receive(std::string& bytes, Seconds timeout) override {
    longest_timeout = std::max(longest_timeout, timeout);
    const std::size_t count = std::min({input_.find(kDrop), input_.size(), piece});
    if (count == 0) return input_.empty() ? Result::kTimedOut : drop;
    bytes.append(input_, 0, count);
    input_.erase(0, count);
    return Result::kDone;
  }

  Result Send(std::string_view bytes, Seconds) override {
    if (peer_ && input_.find(kDrop) != input_.npos) return Result::kClosed;
    for (std::size_t end; (end = bytes.find("\r\n")) != bytes.npos; bytes.remove_prefix(end + 2)) {
      sent.emplace_back(bytes.substr(0, end));
      if (peer_ && input_.find(kDrop) == input_.npos) input_ += peer_(sent.back());
    }
    return Result::kDone;
  }

  Result Drain(Seconds) override { return Result::kDone; }
  void DelayStop(bool) override {}
  void Show(std::string_view line) override { shown += std::string(line) + "\n"; }

  std::size_t piece = 61;
  Seconds longest_timeout{0};
  Result drop = Result::kClosed;
  std::vector<std::string> sent;
  std::string shown;

 private:
  std::string input_;
  Peer peer_;
};

}  // namespace duvariv
