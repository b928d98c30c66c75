/*
 * Starts the program and runs the message loop on the first thread, while a detached thread loads
 * the list of servers and the workers query them. Whether to trace is settled before those threads
 * start.
 */
#include "Tools/QuorView/quorview.h"

#include <atomic>
#include <thread>

#include "Tools/QuorView/config.h"
#include "Tools/QuorView/main_wnd.h"
#include "Tools/Shared/shedwork_util.h"
#include "platform/base/letters.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"
#include "platform/menus/menu.h"

namespace quorview {
namespace {
std::atomic<bool> tracing = false;
}

void SetTracing(bool on) { tracing = on; }

void ViewTrace(TraceTexts texts, std::source_location where) {
  if (tracing) AppendTraceLine("QuorView.log", texts, where, ", ThreadId " + std::to_string(GetCurrentThreadId()));
}

int WinMain(std::span<const std::string> arguments) {
  const auto debug = CShedworkUtil().ReadCacheValue("Debug");
  // A missing value means off; case doesn't matter, so "On" counts too.
  SetTracing(debug && CompareNoCase(*debug, "on") == 0);
  RegisterStandardControls();
  RegisterMenus();

  HWND window = CreateMainWindow();
  ShowWindow(window, SW_SHOWNORMAL);
  std::thread(LoadConfigProc, ReadOptions(arguments)).detach();
  StartWorkerThreads();
  for (MSG message; GetMessage(&message);) {
    // Keys such as Tab and Enter are used up here to work the controls; a message handled this way
    // must not be dispatched again.
    if (IsDialogMessage(window, message)) continue;
    TranslateMessage(message);
    DispatchMessage(message);
  }
  DestroyWindow(window);
  return 0;
}

}  // namespace quorview
