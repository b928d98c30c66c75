/*
 * Measures reading by lines: the file is written once, and each iteration opens it anew and goes
 * through it to the end, so the time of opening counts too.
 */
#include <benchmark/benchmark.h>

#include "core/file/line_file.h"
#include "testkit/test_folder.h"

namespace core {
namespace {

// Importing mail reads files of gigabytes this way.
void BM_ReadLines(benchmark::State& state) {
  TestFolder folder;
  std::string text;
  while (text.size() < 20'000'000) text += "A line of a message, as long as such lines mostly are.\r\n";
  folder.Write("mail", text);
  for (auto _ : state) {
    LineFile file(folder.Path("mail"));
    while (file.NextLine()) benchmark::DoNotOptimize(file.line());
  }
  state.SetBytesProcessed(std::int64_t(state.iterations() * text.size()));
}
BENCHMARK(BM_ReadLines)->Name("reading a file of 20 MB by lines");

}  // namespace
}  // namespace core
