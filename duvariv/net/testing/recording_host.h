// For tests: the program around the network services, and the windows' thread's work.
#pragma once

#include <chrono>
#include <functional>
#include <string>
#include <vector>

#include "duvariv/net/session/dispatcher.h"
#include "duvariv/net/session/net_host.h"

namespace duvariv {

// Serves the dispatcher until the condition holds. False when it never does.
[[nodiscard]] inline bool RunUntil(const std::function<bool()>& condition) {
  // Longer than the 150 seconds that RunCommand gives its command, so that such a command ends
  // before the wait for it does.
  const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(200);
  // Pending work is run before each look at the condition, even the first. The deadline counts
  // only after the condition has failed.
  for (GetDispatcher().RunPending(); !condition(); GetDispatcher().RunPending()) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    // The wait is short because some conditions come true without any work for the dispatcher,
    // such as a child process opening its port.
    GetDispatcher().WaitForWork(std::chrono::milliseconds(20));
  }
  return true;
}

class RecordingHost : public NetHost {
 public:
  void Log(std::string_view text, Stamp) override { log += text; }
  void Warn(const core::Alert& alert) override {
    warnings.push_back(alert.title);
    for (const std::string& line : alert.lines) warnings.back() += "\n" + line;
  }
  std::unique_ptr<SessionWindow> OpenSessionWindow(const std::string&, const std::string&,
                                                   std::function<void()>) override {
    return std::make_unique<Window>(windows);
  }

  std::string log, windows;
  std::vector<std::string> warnings;

 private:
  // Each window appends to the host's one string, so the text outlasts the window, but the host
  // must outlive its windows.
  struct Window : SessionWindow {
    explicit Window(std::string& text) : text(text) {}
    void Append(std::string_view lines) override { text += lines; }
    std::string& text;
  };
};

}  // namespace duvariv
