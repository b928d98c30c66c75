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

// The commands of the window managers under which the walks run. These differ in what they report, in which order, and
// in what they do. The variable names another one, such as "dbus-run-session xfwm4 --compositor=off".
inline std::vector<std::string> WindowManagers() {
  const char* const chosen = std::getenv("WINDOW_MANAGER");
  if (chosen) return {chosen};
  return {"openbox", "metacity --no-composite"};
}

// An X server with a window manager. Programs that are started afterwards appear on it.
class VirtualScreen {
 public:
  bool Start(const TestFolder& folder, const std::string& window_manager = WindowManagers().front()) {
    picture_ = folder.Path("picture");
    server_.emplace(std::vector<std::string>{
        "sh", "-c", "exec Xvfb -noreset -displayfd 3 -screen 0 1280x800x24 3>\"$0\"", folder.Path("display")});
    if (!Eventually([&] { return folder.Read("display").ends_with('\n'); })) return false;
    setenv("DISPLAY", (":" + std::to_string(std::stoi(folder.Read("display")))).c_str(), 1);
    setenv("QT_QPA_PLATFORM", "xcb", 1);
    desktop_id_ = folder.Path("desktop");
    desktop_.emplace(std::vector<std::string>{"sh", "-c", "echo $$ >\"$0\"; exec " + window_manager, desktop_id_});
    return Eventually([] { return Program({"sh", "-c", "xdotool get_desktop >/dev/null 2>&1"}).Wait() == 0; });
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

  void Kill() { server_.reset(); }

  // Runs the shell's commands while the window manager stands still. Returns whether the last one succeeds.
  bool WithoutDesktop(const std::string& commands) const {
    constexpr char kStop[] = "desktop=$(cat \"$0\"); kill -s STOP -- -$desktop\n",
                   kGoOn[] = "\nresult=$?; kill -s CONT -- -$desktop; exit $result";
    return Program({"sh", "-c", kStop + commands + kGoOn, desktop_id_}).Wait() == 0;
  }

  // Moves the active window as desktops do it with Alt and the mouse, at the right end of its menu bar.
  bool DragWithAlt() const {
    return UseMouseWithAlt(
        "getactivewindow mousemove --window %1 700 8",
        "mousedown 1 mousemove_relative 10 10 sleep 0.1 mousemove_relative 20 20 sleep 0.1 mouseup 1");
  }
  // Beside the windows, where programs get nothing of it. Some desktops go to the next workspace and back.
  bool TurnWheelWithAlt() const { return UseMouseWithAlt("mousemove 1 1", "click 5 sleep 0.1 click 4"); }

  // Minimizes the active window and brings it back as a panel does. Returns whether it then shows what the key changes.
  bool IsDrawnAfterRestoring(const std::string& key) const {
    constexpr char kRestore[] =
        "id=$(xdotool getactivewindow) && xdotool windowminimize --sync $id && xdotool windowactivate --sync $id";
    if (Program({"sh", "-c", kRestore}).Wait() != 0) return false;
    std::string before;
    const auto is_still = [&] {
      const std::string last = std::exchange(before, Picture());
      return before == last;
    };
    if (!Eventually(is_still)) return false;
    return Press(key) && Eventually([&] { return Picture() != before; });
  }

 private:
  static bool UseMouseWithAlt(const std::string& go, const std::string& use) {
    return Program({"sh", "-c", "xdotool " + go + " && xdotool keydown alt sleep 0.1 " + use + " sleep 0.1 keyup alt"})
               .Wait() == 0;
  }

  // A sum over the active window's pixels.
  std::string Picture() const {
    constexpr char kSum[] = "import -window $(xdotool getactivewindow) -depth 8 rgb:- | md5sum >\"$0\"";
    Program({"sh", "-c", kSum, picture_}).Wait();
    std::ifstream in(picture_);
    return {std::istreambuf_iterator<char>(in), {}};
  }

  std::string picture_, desktop_id_;
  std::optional<Program> server_, desktop_;
};

}  // namespace testkit
