// Tests that run the real programs as processes of their own, on a virtual screen, and press real keys.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/clock.h"
#include "platform/base/file.h"
#include "platform/base/process.h"
#include "platform/base/sync.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

namespace testkit {

// How long another process may take, in milliseconds. Only a test that fails waits so long.
constexpr DWORD kPatience = 90000;

// Nothing tells this process of changes in another, so it looks again and again.
inline bool Eventually(const std::function<bool()>& holds) {
  constexpr DWORD kPause = 50;
  for (const DWORD start = GetTickCount(); GetTickCount() - start < kPatience; Sleep(kPause)) {
    WaitUntilIdle();
    if (holds()) return true;
  }
  return false;
}

// A running program. It is ended with this object.
class Program {
 public:
  explicit Program(const std::vector<std::string>& arguments) : process_(CreateProcess(arguments)) {}
  Program(const Program&) = delete;
  ~Program() {
    if (!process_) return;
    TerminateProcess(process_);
    WaitForSingleObject(process_, kPatience);
    CloseHandle(process_);
  }

  // Waits for the end and returns the exit code.
  DWORD Wait() {
    DWORD code = STILL_ACTIVE;
    if (process_ && WaitForSingleObject(process_, kPatience) == WAIT_OBJECT_0) GetExitCodeProcess(process_, &code);
    return code;
  }

 private:
  const HANDLE process_;
};

// An X server with a window manager. Programs that are started afterwards appear on it.
class VirtualScreen {
 public:
  bool Start(const TestFolder& folder) {
    server_.emplace(std::vector<std::string>{"sh", "-c", "exec Xvfb -displayfd 3 -screen 0 1280x800x24 3>\"$0\"",
                                             folder.Path("display")});
    if (!Eventually([&] { return folder.Read("display").ends_with('\n'); })) return false;
    setenv("DISPLAY", (":" + std::to_string(std::stoi(folder.Read("display")))).c_str(), 1);
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    desktop_.emplace(std::vector<std::string>{"openbox", "--startup", "touch " + folder.Path("desktop")});
    return Eventually([&] { return std::filesystem::exists(folder.Path("desktop")); });
  }

  // Waits for a window whose title fits the regular expression, brings it to the front and presses the keys.
  bool Keys(const std::string& title, std::vector<std::string> keys) const {
    // The search fails when a window vanishes under it, so it is tried again.
    const std::vector<std::string> activate{"xdotool", "search",         "--onlyvisible", "--name",
                                            title,     "windowactivate", "--sync"};
    keys.insert(keys.begin(), {"xdotool", "key", "--delay", "100"});
    return Eventually([&] { return Program(activate).Wait() == 0; }) && Program(keys).Wait() == 0;
  }

  // Presses a key in the window that has the focus.
  bool Press(const std::string& key) const { return Program({"xdotool", "key", "--delay", "100", key}).Wait() == 0; }

 private:
  std::optional<Program> server_, desktop_;
};

}  // namespace testkit
