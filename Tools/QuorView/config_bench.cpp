// How long one pass over 1,000 servers takes, with all of them in the window's tree.
#include <benchmark/benchmark.h>

#include "Tools/QuorView/config.h"
#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/main_wnd.h"
#include "games/simulator/game_servers.h"
#include "platform/base/system_info.h"
#include "platform/controls/controls.h"
#include "platform/dialogs/dialog.h"
#include "testkit/test_folder.h"

namespace {

// The window has to exist before the list is loaded, because updates posted without one are
// dropped. The servers are never freed, so they can still answer after this function returns.
bool StartBrowser() {
  SetHandleCount(4000);
  RegisterStandardControls();
  static auto* servers = new GameServers;
  for (int i = 0; i < 1000; ++i) {
    SimulatedServer server = SampleServers()[std::size_t(i) % SampleServers().size()];
    server.name += " " + std::to_string(i);
    if (servers->Add(std::move(server)) == 0) return false;
  }
  TestFolder folder;
  folder.Write("list", servers->Configuration());
  ShowWindow(quorview::CreateMainWindow(), SW_SHOW);
  quorview::StartWorkerThreads();
  quorview::LoadConfigProc({.path = folder.path(), .file = "list"});
  HWND tree = GetDlgItem(quorview::MainWindow(), quorview::IDC_TREE);
  // The root and the games have items too, so the count passes 1,000 once all servers are in the
  // tree.
  return PumpMessagesUntil([&] { return SendMessage(tree, TVM_GETCOUNT) > 1000 && !quorview::QueriesRun(); });
}

void QueryThousandServers(benchmark::State& state) {
  // Static, because the library may call this function several times in one run.
  static const bool started = StartBrowser();
  if (!started) state.SkipWithError("no port is free");
  for (auto _ : state) {
    // The entries are queued before this returns, so the wait below can't end ahead of the pass.
    quorview::ReCalcTree("");
    PumpMessagesUntil([] { return !quorview::QueriesRun(); });
  }
}
// The queries run on the worker threads, whose work this thread's CPU time would leave out.
BENCHMARK(QueryThousandServers)->Name("QuorView: a pass over 1,000 servers on this machine")->UseRealTime();

}  // namespace
