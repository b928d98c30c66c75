// What the real programs cost while nobody uses them. Below 1% of a processor is the target.
#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <sstream>

#include "samples/provider/provider.h"
#include "testkit/real_programs.h"

namespace {

// The processor time of this process's children, from the system's table.
double SecondsOfChildren() {
  // The piece behind the name begins with the state as field 0, so the parent's number is field 1.
  constexpr int kParent = 1, kUserTime = 11, kSystemTime = 12;  // counted behind the program's name
  long ticks = 0;
  for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
    std::ifstream file(entry.path() / "stat");
    std::string line;
    // Entries that aren't processes have no such file, and a process can end between the listing
    // and the reading.
    if (!std::getline(file, line)) continue;
    // The name may itself hold blanks and brackets, so the split starts behind the last closing
    // bracket.
    std::istringstream text(line.substr(line.rfind(')') + 1));
    const std::vector<std::string> fields(std::istream_iterator<std::string>(text), {});
    if (fields[kParent] == std::to_string(getpid()))
      ticks += std::stol(fields[kUserTime]) + std::stol(fields[kSystemTime]);
  }
  // With 100 ticks a second, 250 ticks are 2.5 seconds.
  return double(ticks) / double(sysconf(_SC_CLK_TCK));
}

// Compares two sums over the children present at each moment, so the program watched has to live
// through the whole wait.
double SecondsUsedIn(DWORD milliseconds) {
  const double before = SecondsOfChildren();
  Sleep(milliseconds);
  return SecondsOfChildren() - before;
}

void IdleProgram(benchmark::State& state, const std::string& name) {
  // The window of ten seconds evens out work that comes only now and then.
  constexpr DWORD kSecond = 1000, kWatched = 10 * kSecond;
  for (auto _ : state) {
    const TestFolder home;
    // Children inherit the environment, so both variables are set before the first program starts.
    setenv("XDG_CONFIG_HOME", home.Path("config").c_str(), 1);
    setenv("XDG_DATA_HOME", home.Path("data").c_str(), 1);
    const samples::Provider provider(home.Path("provider"), samples::Provider::Contents::kNothing);
    testkit::Program({"sample_installation", home.path()}).Wait();
    const testkit::Program program({name});
    // It has started once it has worked and then come to rest.
    if (!testkit::Eventually([] { return SecondsOfChildren() > 0; }) ||
        !testkit::Eventually([] { return SecondsUsedIn(kSecond) < 0.05; }))
      return state.SkipWithError("it doesn't come to rest");
    // Divides by the ten seconds watched: 0.05 seconds used in that time are reported as 0.005,
    // half a percent of one processor.
    state.SetIterationTime(SecondsUsedIn(kWatched) / (kWatched / kSecond));
  }
}
BENCHMARK_CAPTURE(IdleProgram, larkmoor, "larkmoor")
    ->Name("processor time a second of larkmoor while nobody uses it")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(IdleProgram, duvariv, "duvariv")
    ->Name("processor time a second of duvariv while nobody uses it")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(IdleProgram, tstool, "tstool")
    ->Name("processor time a second of tstool while nobody uses it")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(IdleProgram, quorwgl, "quorwgl")
    ->Name("processor time a second of quorwgl while nobody uses it")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace
