// As benchmarks_main.cpp, with windows.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "platform/display/display.h"
#include "testkit/benchmark_table.h"
#include "testkit/private_session.h"

// Runs the benchmarks with a display and prints their results as a table. The session comes first,
// so that its environment is set before the display starts.
int main(int argc, char** argv) {
  PrivateSession session;
  // The final 0 keeps a platform that the caller has already chosen.
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  benchmark::Initialize(&argc, argv);
  return RunWithDisplay(argc, argv, [](auto) {
    testkit::PrintBenchmarkTable();
    return 0;
  });
}
