// All that opening the call cost window does but paint its first rows: the calls are read, costed, sorted, given
// subtotals, and saved with their new costs.
#include <benchmark/benchmark.h>

#include "core/app/user_rights.h"
#include "duvariv/costs/ledger/call_ledger.h"
#include "testkit/test_folder.h"

namespace duvariv {
namespace {

// The ident has to equal the carrier name that WriteLog gives the calls. Otherwise no call finds a
// tariff, no cost changes and the benchmark reports an error.
constexpr char kTariff[] =
    "[Title]\nident=Line\n"
    "[DATA week]\nvalidFrom=1/1/1999\nDays=1,2,3,4,5\nCostFunction=ceil(l/60)*60*t\nBand=0;150\nBand=28800;395\n"
    "[DATA weekend]\nvalidFrom=1/1/1999\nDays=6,7\nAlso=25/12,1/1\nMoveable=GdFri,EMon\nBand=0;100\n";

// Out of order, and without costs.
bool WriteLog(CallLog& log, int count) {
  // The stride is a prime that divides neither run size, so each call gets a start of its own, in
  // scattered order: with 100000 calls, number 1 takes place 7919 and number 13 takes place 2947.
  constexpr int kSecondsApart = 2411, kStride = 7919;
  const CarrierId carrier = log.carriers().FindOrAdd("Line");
  std::vector<CallRecord> calls;
  for (int i = 0; i < count; ++i)
    calls.push_back({.start = TimeValue(930'000'000) + std::int64_t{i} * kStride % count * kSecondsApart,
                     .duration = i % 3000,
                     .seat = static_cast<std::uint16_t>(1 + i % 4),
                     .carrier = carrier,
                     .state = CallRecord::State::kCompleted,
                     .number = "0845 555 010" + std::to_string(i % 5),
                     .connection = "Home"});
  return log.Rewrite(calls);
}

void BM_OpenCallCosts(benchmark::State& state) {
  GetUserRights().SignOn(1, kAdministrateDuvariv);
  const TestFolder folder;
  folder.Write("LINE.CST", kTariff);
  const ProfileStore settings;
  CallLog log(folder.path(), settings);
  for (auto _ : state) {
    state.PauseTiming();
    // The last iteration saved its costs, so the log is written afresh without them, outside the
    // measured time.
    const bool is_written = WriteLog(log, static_cast<int>(state.range(0)));
    state.ResumeTiming();
    TariffCache tariffs(folder.path(), log.carriers());
    CallLedger ledger(log, tariffs, [](std::uint16_t) { return ""; });
    ledger.Load({.grouping = {SubtotalOpt::kMonthly}}, CallLedger::Costs::kRecompute);
    // More rows than calls shows that subtotals were built, and a changed ledger that costs were
    // computed. A run that skipped either step would otherwise pass as a fast one.
    if (!is_written || std::ssize(ledger.rows()) <= state.range(0) || !ledger.is_changed() ||
        !ledger.Save(CallLedger::Saving::kAutomatic))
      state.SkipWithError("the calls were not costed and saved");
  }
  GetUserRights() = {};
}
BENCHMARK(BM_OpenCallCosts)
    ->Name("reading, costing and sorting # calls")
    ->Arg(100000)
    ->Arg(200000)
    ->Iterations(3)
    ->UseRealTime();

}  // namespace
}  // namespace duvariv
