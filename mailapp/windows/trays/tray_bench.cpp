// An in tray with years of mail. Each measurement includes the painting.
#include <benchmark/benchmark.h>

#include "mailapp/windows/trays/testing/tray_fixture.h"

namespace mailapp {
namespace {

class FullTray : public TrayFixture {
 public:
  static void Measure(benchmark::State& state, void (FullTray::*action)(benchmark::State&)) {
    FullTray tray;
    if (!tray.Start() || !tray.Fill(int(state.range(0)))) return state.SkipWithError("The tray could not be filled.");
    for (auto _ : state) {
      (tray.*action)(state);
      tray.Settle();
      tray.round_++;
    }
  }

  void ShowAnew(benchmark::State&) { box().SetOrder(store::TrayOrder((round_ + 1) % 2)); }
  void JumpToAnEnd(benchmark::State&) { InTray().SendMessage(WM_KEYDOWN, round_ % 2 ? VK_HOME : VK_END); }
  void JumpByThumb(benchmark::State&) { MoveThumb(InTray(), (round_ * 37 % 97 + 1) / 99.0); }
  void RepaintChangedRow(benchmark::State&) {
    const items::MessageItem item = *InTray().CurrentItem();
    NotifyItemsChanged({{box().box_id()}}, kInTraysChanged, &item);
  }
  void DeleteAThousand(benchmark::State& state) {
    state.PauseTiming();
    InTray().SelectOnly(0);
    for (int row = 1; row < 1000; row++) PressKey(VK_DOWN, MK_SHIFT);
    state.ResumeTiming();
    RunCommand(command::kDeleteMessage);
  }

 private:
  void TestBody() override {}

  int round_ = 0;
};

void Tray(benchmark::State& state, void (FullTray::*action)(benchmark::State&)) { FullTray::Measure(state, action); }
void Sizes(benchmark::internal::Benchmark* run) {
  run->Arg(5000)->Arg(100000)->UseRealTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(Tray, ShowAnew, &FullTray::ShowAnew)->Apply(Sizes)->Iterations(20);
BENCHMARK_CAPTURE(Tray, JumpToAnEnd, &FullTray::JumpToAnEnd)->Apply(Sizes)->Iterations(50);
BENCHMARK_CAPTURE(Tray, JumpByThumb, &FullTray::JumpByThumb)->Apply(Sizes)->Iterations(50);
BENCHMARK_CAPTURE(Tray, RepaintChangedRow, &FullTray::RepaintChangedRow)->Apply(Sizes)->Iterations(200);
BENCHMARK_CAPTURE(Tray, DeleteAThousand, &FullTray::DeleteAThousand)->Apply(Sizes)->Iterations(2);

}  // namespace
}  // namespace mailapp
