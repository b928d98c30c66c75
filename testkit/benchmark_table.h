// Runs the benchmarks and prints each as a row of a table, as BENCHMARKS.md has them:
//
//   | routing a message by 200 rules | 61 µs | |
//   | decoding Base64 | 0.41 ms | 2.4 GB/s |
//   | importing 20,000 messages | 1.9 s | 2.4 times as long as `inc` |
//
// Each "#" in a benchmark's name stands for its next argument.
#pragma once

namespace testkit {

void PrintBenchmarkTable();

}  // namespace testkit
