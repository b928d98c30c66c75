// An in tray with years of mail. Each measurement includes the painting.
#include <benchmark/benchmark.h>

#include "mailapp/windows/trays/testing/tray_fixture.h"
#include "testkit/yardstick.h"

namespace mailapp {
namespace {

// A fixture used as a plain object: each benchmark run makes its own tray, so no run sees the
// changes of another.
class FullTray : public TrayFixture {
 public:
  static void Measure(benchmark::State& state, void (FullTray::*action)(benchmark::State&)) {
    FullTray tray;
    if (!tray.Start() || !tray.Fill(int(state.range(0)))) return state.SkipWithError("The tray could not be filled.");
    // Starting and filling lie outside the loop and aren't timed, but Settle is, so the work that
    // an action leaves in the message queue counts. The round number lets an action differ from
    // the one before.
    for (auto _ : state) {
      (tray.*action)(state);
      tray.Settle();
      tray.round_++;
    }
  }

  // Round 0 asks for order 1, round 1 for order 0 and so on, so that each round really changes the
  // order set by the last.
  void ShowAnew(benchmark::State&) { box().SetOrder(store::TrayOrder((round_ + 1) % 2)); }
  // Even rounds press End and odd ones Home; pressing the same key again would find the row
  // already there.
  void JumpToAnEnd(benchmark::State&) { InTray().SendMessage(WM_KEYDOWN, round_ % 2 ? VK_HOME : VK_END); }
  // Rounds 0, 1, 2 and 3 give 1/99, 38/99, 75/99 and 15/99. As 37 and 97 have no common factor, 97
  // rounds pass without a repeat, and neither end is reached.
  void JumpByThumb(benchmark::State&) { MoveThumb(InTray(), (round_ * 37 % 97 + 1) / 99.0); }
  void RepaintChangedRow(benchmark::State&) {
    const items::MessageItem item = *InTray().CurrentItem();
    NotifyItemsChanged({{box().box_id()}}, kInTraysChanged, &item);
  }
  static void DeleteAll(benchmark::State& state) {
    FullTray tray;
    if (!tray.Start() || !tray.Fill(int(state.range(0)))) return state.SkipWithError("The tray could not be filled.");
    const std::string nmh = "MH=" + tray.folder.Path("profile") + " /usr/bin/mh/", quiet = " >/dev/null 2>&1";
    tray.folder.Write("profile", "Path: " + tray.folder.Path("nmh") + "\n");
    // nmh asks before it creates a folder, so both exist before its commands run.
    for (const char* inner : {"nmh/inbox", "nmh/trash"}) std::filesystem::create_directories(tray.folder.Path(inner));
    // nmh gets the same messages from the file that Fill wrote; -notruncate keeps inc from
    // emptying it.
    static_cast<void>(
        testkit::SecondsOfCommand(nmh + "inc -silent -notruncate +inbox -file " + tray.folder.Path("filling") + quiet));
    testkit::Yardstick refile(state, "`refile`, which renames files");
    for (auto _ : state) {
      tray.InTray().SelectOnly(0);
      tray.PressKey(VK_END, MK_SHIFT);
      refile.Compare(testkit::SecondsOf([&] {
                       tray.RunCommand(command::kDeleteMessage);
                       tray.Settle();
                     }),
                     testkit::SecondsOfCommand(nmh + "refile all -src +inbox +trash" + quiet));
      if (tray.InTray().row_count() > 0) state.SkipWithError("Messages are left.");
    }
  }
  void DeleteAThousand(benchmark::State& state) {
    state.PauseTiming();
    InTray().SelectOnly(0);
    // Row 0 and 999 steps with Shift make 1,000 selected rows. The key presses are kept out of the
    // time.
    for (int row = 1; row < 1000; row++) PressKey(VK_DOWN, MK_SHIFT);
    state.ResumeTiming();
    RunCommand(command::kDeleteMessage);
  }

 private:
  // The fixture's test body has nothing to do, as the benchmarks call the actions themselves.
  void TestBody() override {}

  int round_ = 0;
};

void Tray(benchmark::State& state, void (FullTray::*action)(benchmark::State&)) { FullTray::Measure(state, action); }
void Sizes(benchmark::internal::Benchmark* run) { run->Arg(5000)->Arg(100000)->UseRealTime(); }

BENCHMARK_CAPTURE(Tray, ShowAnew, &FullTray::ShowAnew)
    ->Name("showing a tray of # messages in another order")
    ->Apply(Sizes)
    ->Iterations(20);
BENCHMARK_CAPTURE(Tray, JumpToAnEnd, &FullTray::JumpToAnEnd)
    ->Name("the End key in a tray of # messages")
    ->Apply(Sizes)
    ->Iterations(50);
BENCHMARK_CAPTURE(Tray, JumpByThumb, &FullTray::JumpByThumb)
    ->Name("a jump by the thumb in a tray of # messages")
    ->Apply(Sizes)
    ->Iterations(50);
BENCHMARK_CAPTURE(Tray, RepaintChangedRow, &FullTray::RepaintChangedRow)
    ->Name("a changed row in a tray of # messages")
    ->Apply(Sizes)
    ->Iterations(200);
// Each iteration takes 1,000 messages away for good, so their number is fixed: after two, the
// smaller tray still has 3,000 of its 5,000.
BENCHMARK_CAPTURE(Tray, DeleteAThousand, &FullTray::DeleteAThousand)
    ->Name("deleting 1,000 of # messages")
    ->Apply(Sizes)
    ->Iterations(2);
// One iteration is all there can be, since it leaves both the tray and nmh's inbox empty.
BENCHMARK(FullTray::DeleteAll)->Name("deleting # messages")->Arg(10'000)->Iterations(1)->UseManualTime();

}  // namespace
}  // namespace mailapp
