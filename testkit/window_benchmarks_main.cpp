// As windows_main.cpp, for the benchmarks.
#include <benchmark/benchmark.h>

#include <cstdlib>

#include "platform/display/display.h"

int main(int argc, char** argv) {
  setenv("QT_QPA_PLATFORM", "offscreen", 0);
  benchmark::Initialize(&argc, argv);
  return RunWithDisplay(argc, argv, [](auto) {
    benchmark::RunSpecifiedBenchmarks();
    return 0;
  });
}
