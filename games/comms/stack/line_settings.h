// What the binding calls hand to the diallers. It outlives every line.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>

namespace games {

struct LineSettings {
  // What becomes of a dial-up connection when the line ends. Any other letter closes it.
  static constexpr char kAskToClose = 'A', kLeaveOpen = 'L';

  std::string phone_number, init_string, hang_up_string, dial_prefix;
  std::array<std::string, 4> expected;  // the login script
  std::array<std::string, 3> replies;
  std::string chap_name, chap_secret;
  char close_policy = 0;
  std::string connect_text;  // left by the dialler that connects

  // Whether TS_ABORT is set. Every long wait looks at it.
  std::function<bool()> aborted = [] { return false; };
  // The diallers' message boxes, top-most and task-modal. `ask` has Yes and No.
  std::function<void(std::string_view title, std::string_view text)> warn = [](auto, auto) {};
  std::function<bool(std::string_view title, std::string_view text)> ask = [](auto, auto) { return true; };
};

}  // namespace games
