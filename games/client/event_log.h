// The client's diagnostic trace, collected in memory while the debug window is open. Any thread may write to it.
//
//   ! where : text                 an error
//   + Class::operation : text      an event of a window
//   $ operation : text             an error of the communications API
//   0xAC and a number              a received event of that kind
#pragma once

#include <mutex>
#include <string>
#include <string_view>
#include <vector>

class CWnd;

namespace games {

// The name of the object's class, without its namespace.
std::string RuntimeClassName(const CWnd& window);

class CTSEventLog {
 public:
  static constexpr char kEventMark = '\xAC';

  void EnableLogging(bool on);

  void LogError(std::string_view text, std::string_view where);
  void LogError(const CWnd* window, std::string_view operation, std::string_view text);
  void LogEvent(const CWnd* window, std::string_view operation, std::string_view text);
  void LogApiError(std::string_view operation, std::string_view text);
  void LogMessage(unsigned kind);
  void LogMessage(std::string line);

  // The lines since the last call, oldest first.
  std::vector<std::string> TakeLines();

 private:
  std::mutex mutex_;
  std::vector<std::string> lines_;
  bool logging_ = false;
};

}  // namespace games
