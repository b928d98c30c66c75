// How long one pass over 1,000 servers takes, with all of them in the window's tree.
#include <benchmark/benchmark.h>

#include "Tools/QuorView/config.h"
#include "Tools/QuorView/dialogs.h"
#include "Tools/QuorView/main_wnd.h"
#include "games/simulator/game_servers.h"
#include "platform/base/system_info.h"
#include "platform/window/controls.h"
#include "platform/window/dialog.h"
#include "testkit/test_folder.h"

namespace {

void QueryThousandServers(benchmark::State& state) {
  SetHandleCount(4000);
  RegisterStandardControls();
  GameServers servers;
  for (int i = 0; i < 1000; ++i) {
    SimulatedServer server = SampleServers()[std::size_t(i) % SampleServers().size()];
    server.name += " " + std::to_string(i);
    if (servers.Add(std::move(server)) == 0) return state.SkipWithError("no port is free");
  }
  TestFolder folder;
  folder.Write("list", servers.Configuration());
  ShowWindow(quorview::CreateMainWindow(), SW_SHOW);
  quorview::LoadConfigProc({.path = folder.path(), .file = "list"});
  quorview::StartWorkerThreads();
  HWND tree = GetDlgItem(quorview::MainWindow(), quorview::IDC_TREE);
  PumpMessagesUntil([&] { return SendMessage(tree, TVM_GETCOUNT) > 1000 && !quorview::QueriesRun(); });
  for (auto _ : state) {
    quorview::ReCalcTree("");
    PumpMessagesUntil([] { return !quorview::QueriesRun(); });
  }
  DestroyWindow(quorview::MainWindow());
}
BENCHMARK(QueryThousandServers)->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
