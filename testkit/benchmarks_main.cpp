/*
 * Sets up a private session, reads the benchmark options and prints the table.
 */
#include <benchmark/benchmark.h>

#include "testkit/benchmark_table.h"
#include "testkit/private_session.h"

int main(int argc, char** argv) {
  PrivateSession session;
  benchmark::Initialize(&argc, argv);
  testkit::PrintBenchmarkTable();
}
