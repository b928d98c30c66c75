/*
 * Runs the registered benchmarks with a reporter that prints Markdown rows in place of the
 * library's own output. For each run the reporter fills the arguments into the name, divides the
 * time by the iterations and turns label and counters into a remark. A failed run gets a row with
 * its error message.
 */
#include "testkit/benchmark_table.h"

#include <benchmark/benchmark.h>

#include <cctype>
#include <cmath>
#include <cstdio>
#include <string>
#include <utility>

#include "testkit/yardstick.h"

namespace testkit {

namespace {

// Divides until the value is below `factor` or the last unit is reached: 61,000 ns becomes 61 µs,
// while 5,000 s stays in seconds.
std::string InUnits(double value, double factor, std::initializer_list<const char*> units) {
  auto unit = units.begin();
  for (; value >= factor && unit + 1 != units.end(); ++unit) value /= factor;
  return TwoDigits(value) + " " + *unit;
}

std::string DurationText(double seconds) { return InUnits(seconds * 1e9, 1000, {"ns", "µs", "ms", "s"}); }

// "keys:5000/blocks:8" has two arguments.
std::string NameOf(const benchmark::BenchmarkName& name) {
  // The added slash ends the last argument like the others, so one search finds each end.
  std::string text = name.function_name, arguments = name.args + "/";
  for (std::size_t hash; (hash = text.find('#')) != text.npos && !arguments.empty();) {
    const std::size_t end = arguments.find('/');
    const std::string argument = arguments.substr(0, end);
    // Without a colon, npos + 1 is 0 and the whole argument is the number. "keys:5000" gives
    // 5,000.
    text.replace(hash, 1, WithCommas(std::stoll(argument.substr(argument.find(':') + 1))));
    arguments.erase(0, end + 1);
  }
  return text;
}

class Table : public benchmark::BenchmarkReporter {
 public:
  bool ReportContext(const Context&) override { return true; }
  void ReportRuns(const std::vector<Run>& runs) override {
    // Some benchmarks run this program again, which then prints nothing.
    if (!std::exchange(is_begun_, true)) std::puts("| | | |\n|---|---|---|");
    for (const Run& run : runs) {
      const std::string name = NameOf(run.run_name) + (run.aggregate_name.empty() ? "" : ", " + run.aggregate_name);
      if (run.error_occurred)
        std::printf("| %s | failed | %s |\n", name.c_str(), run.error_message.c_str());
      else
        std::printf("| %s | %s | %s |\n", name.c_str(),
                    DurationText(run.real_accumulated_time / double(run.iterations)).c_str(), Remark(run).c_str());
    }
    // Shows finished rows at once, even when the output goes to a pipe or file.
    std::fflush(stdout);
  }

 private:
  // Joins the label and the counters with commas. Rates get units of their own, other counters
  // their name.
  static std::string Remark(const Run& run) {
    std::string text = run.report_label;
    for (const auto& [name, counter] : run.counters) {
      if (!text.empty()) text += ", ";
      if (name == "bytes_per_second")
        text += InUnits(counter, 1000, {"B/s", "KB/s", "MB/s", "GB/s"});
      else if (name == "items_per_second")
        text += TwoDigits(counter) + " a second";
      else
        text += TwoDigits(counter) + " " + name;
    }
    return text;
  }

  bool is_begun_ = false;
};

}  // namespace

void PrintBenchmarkTable() {
  Table table;
  benchmark::RunSpecifiedBenchmarks(&table);
}

}  // namespace testkit
