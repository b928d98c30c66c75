#include <benchmark/benchmark.h>

#include "core/base/time_value.h"

namespace core {
namespace {

// One for every row of a list.
void BM_FormatDate(benchmark::State& state) {
  TimeValue time(920547416);
  for (auto _ : state) benchmark::DoNotOptimize(time.FormatRfc822());
}
BENCHMARK(BM_FormatDate)->Name("writing a date");

}  // namespace
}  // namespace core
