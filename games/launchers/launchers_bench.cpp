#include <benchmark/benchmark.h>

#include "games/launchers/testing/launcher_window.h"
#include "games/launchers/windows/download_dialog.h"
#include "testkit/web_server.h"

namespace games {
namespace {

// From nothing to the painted local page, without the start of the process. The target is 0.3 s.
void LauncherShowsLocalPage(benchmark::State& state) {
  const CWinApp app;
  for (auto _ : state) {
    const testing_support::LauncherWindow window("");
    while (window.status() != "Page Loaded") testkit::WaitUntilIdle();
  }
}
BENCHMARK(LauncherShowsLocalPage)->Name("the browser shows a local page")->UseRealTime();

// 100 MB on loopback, until they are on the disk. The target is 1 s.
void LauncherDownloads(benchmark::State& state) {
  constexpr std::size_t kSize = 100'000'000;
  const CWinApp app;
  const testkit::WebServer server;
  server.folder.Write("large.zip", std::string(kSize, 'x'));
  for (auto _ : state)
    if (DownloadDialog(0, server.Address("large.zip"), server.folder.Path("copy")).DoModal() != IDOK)
      state.SkipWithError("The download failed.");
  state.SetBytesProcessed(state.iterations() * std::int64_t{kSize});
}
BENCHMARK(LauncherDownloads)->Name("a download of 100 MB")->UseRealTime();

}  // namespace
}  // namespace games
