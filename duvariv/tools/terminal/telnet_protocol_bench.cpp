// The output of "seq 1000000" on its way through the protocol, a VT100's screen and the history. Painting is left out:
// the window paints at most every 50 ms, however much arrives.
#include <benchmark/benchmark.h>

#include "duvariv/tools/terminal/telnet_protocol.h"

namespace duvariv {
namespace {

void BM_TerminalScrolls(benchmark::State& state) {
  constexpr std::size_t kReadSize = 4096;
  std::string output;
  for (int number = 1; number <= state.range(0); ++number) output += std::to_string(number) + "\r\n";
  for (auto _ : state) {
    LineStore lines;
    TelnetProtocol protocol({}, lines);
    protocol.Start();
    protocol.SetOptions({.emulation = EmulationSetting::kVt100});
    for (std::size_t place = 0; place < output.size(); place += kReadSize) {
      std::string_view bytes = std::string_view(output).substr(place, kReadSize);
      benchmark::DoNotOptimize(protocol.Receive(bytes));
    }
    if (!protocol.screen()) state.SkipWithError("no terminal is emulated");
  }
}
BENCHMARK(BM_TerminalScrolls)->Name("emulating a terminal for # lines")->Arg(1'000'000);

}  // namespace
}  // namespace duvariv
