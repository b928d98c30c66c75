// A million lines through the telnet window of the real program. tmux does the same.
#include <benchmark/benchmark.h>

#include "duvariv/net/testing/real_server.h"
#include "samples/provider/provider.h"
#include "testkit/real_programs.h"
#include "testkit/yardstick.h"

namespace {

// Measures how long a terminal takes to swallow a flood of lines, first in the telnet window and
// then in tmux. Both run the same script, which times itself and leaves its nanoseconds in a file;
// the benchmark waits for that file, turns it into seconds and hands both figures to the
// yardstick.
constexpr char kFlood[] = "seq 1000000";

// The shell times itself, up to the terminal's answer to an inquiry that follows the last line.
std::string TimedFlood(const std::string& result) {
  // The inquiry asks for the cursor's position, and the answer ends with R, where read stops. A
  // terminal answers in the order of its input, so the lines before it have been taken in by then.
  return std::string("#!/bin/bash\nstart=$(date +%s%N)\n") + kFlood +
         "\nread -s -d R -p $'\\e[6n'\necho $(($(date +%s%N) - start)) >" + result + "\n";
}

double SecondsIn(const TestFolder& folder, const std::string& name) {
  // The shell creates the file before it writes the figure, so only the line's end shows that it
  // is complete. Zero stands for a figure that didn't come.
  if (!testkit::Eventually([&] { return folder.Read(name).ends_with('\n'); })) return 0;
  return std::chrono::duration<double>(std::chrono::nanoseconds(std::stoll(folder.Read(name)))).count();
}

void BM_TelnetMillionLines(benchmark::State& state) {
  for (auto _ : state) {
    const TestFolder home;
    setenv("XDG_CONFIG_HOME", home.Path("config").c_str(), 1);
    setenv("XDG_DATA_HOME", home.Path("data").c_str(), 1);
    const samples::Provider provider(home.Path("provider"), samples::Provider::Contents::kNothing);
    testkit::Program({"sample_installation", home.path()}).Wait();
    const duvariv::RealServer server(
        "telnet", nullptr, [](const TestFolder& folder) { folder.Write("session", TimedFlood(folder.Path("time"))); });
    const testkit::Program program({"duvariv", "telnet://" + server.address()});
    const double ours = SecondsIn(server.folder, "time");

    home.Write("flood", TimedFlood(home.Path("time")));
    testkit::Program({"tmux", "-S", home.Path("tmux"), "new-session", "-d", "bash " + home.Path("flood")}).Wait();
    const double theirs = SecondsIn(home, "time");
    if (ours == 0 || theirs == 0) return state.SkipWithError("the lines didn't arrive");
    testkit::Yardstick(state, "`tmux`").Compare(ours, theirs);
  }
}
BENCHMARK(BM_TelnetMillionLines)->Name("a million lines in the telnet window")->Iterations(1)->UseManualTime();

}  // namespace
