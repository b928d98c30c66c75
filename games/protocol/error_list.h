// The failures of the link's layers. One report stops the engine until the next connect clears the list.
#pragma once

#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace games {

enum class ErrorCode {
  kGeneral = 0,
  kNotImplemented = 1,
  kOutOfMemory = 2,
  kInternal = 3,
  kCommunication = 5,
  kBuffer = 6,
  kMessage = 7,
  kParameter = 8,
  kNoticeboard = 9,
};

class ErrorList {
 public:
  // Returns the code's result, -1 to -9.
  int Report(ErrorCode code, std::string_view text);
  bool HasError() const { return last_result_ != 0; }
  std::size_t count() const { return reports_.size(); }
  // Removes the oldest report and returns it in square brackets.
  std::optional<std::string> PopErrorText();
  void Clear();

 private:
  std::deque<std::string> reports_;
  int last_result_ = 0;
};

}  // namespace games
