// What the user waits for in a list of 50,000 rows.
#include <benchmark/benchmark.h>

#include "platform/dialogs/dialog_table.h"
#include "testkit/name_list.h"
#include "testkit/windows.h"
#include "uikit/dialogs/xdialog.h"
#include "uikit/lists/model_list_box.h"

namespace {

using namespace uikit;

// Shown uses the same 3 and 302. The list must be owner-drawn, because ModelListBox puts empty
// strings into the control and paints the rows itself.
const DialogTable kNames{3, "Names", layout::List{302}.Multiple().Lines(20).Width(40).Style(LBS_OWNERDRAWFIXED)};

// Rows come in blocks of a hundred, or each is read by itself.
std::vector<std::string> Names(bool blocks) {
  std::vector<std::string> names = testkit::ManyNames(50'000);
  // 100,000 + i has six digits for all 50,000 names, so no two begin alike and none shares a block
  // with another.
  if (!blocks)
    for (size_t i = 0; i < names.size(); i++) names[i] = std::to_string(100'000 + i) + names[i];
  return names;
}

struct Shown : XDialog {
  explicit Shown(bool blocks) : XDialog(3), model(Names(blocks)) {
    // The control must exist before AttachList measures it. There is no model yet at that point,
    // so SetModel loads the first rows.
    Create(3);
    ShowWindow(SW_SHOW);
    list.AttachList();
    list.SetModel(&model);
    list.UpdateWindow();
  }
  ~Shown() override { DestroyWindow(); }
  // Declared before the list, so that it is destroyed after it.
  testkit::NameList model;
  ModelListBox list{*this, 302};
};

// Opened anew each time; the key, its reading and its painting.
void BM_End(benchmark::State& state) {
  Shown shown(state.range(0));
  int blocks = 0;
  for (auto _ : state) {
    state.PauseTiming();
    // Not timed: the list is put back to its start and the counter to 0, so that the count covers
    // the key and its painting alone.
    shown.model.Clear();
    shown.list.SetModel(&shown.model);
    shown.list.UpdateWindow();
    shown.model.blocks_read = 0;
    state.ResumeTiming();
    shown.list.SendMessage(WM_KEYDOWN, VK_END);
    shown.list.UpdateWindow();
    blocks = shown.model.blocks_read;
  }
  state.counters["blocks read"] = blocks;
}
BENCHMARK(BM_End)->Name("the End key in a list of 50,000 names that are read from a file")->Arg(1);
BENCHMARK(BM_End)->Name("the same when each name is read by itself")->Arg(0);

void BM_OpenList(benchmark::State& state) {
  Shown shown(true);
  for (auto _ : state) {
    shown.model.Clear();
    shown.list.SetModel(&shown.model);
    shown.list.UpdateWindow();
  }
}
BENCHMARK(BM_OpenList)->Name("opening a list of 50,000 names");

void BM_PageDown(benchmark::State& state) {
  // The list isn't reset between the presses, so they go on downwards into rows that are still to
  // be read.
  Shown shown(false);
  for (auto _ : state) {
    shown.list.SendMessage(WM_KEYDOWN, VK_NEXT);
    shown.list.UpdateWindow();
  }
}
BENCHMARK(BM_PageDown)->Name("Page Down in it");

// Through all names, for one that isn't there.
void BM_SearchAll(benchmark::State& state) {
  Shown shown(true);
  for (auto _ : state) {
    // Without this, later rounds would search rows that are already in memory.
    shown.model.Clear();
    benchmark::DoNotOptimize(
        shown.model.SearchNext({.matches = [](const std::string& text) { return text.ends_with("walrus"); }}, {}));
  }
}
BENCHMARK(BM_SearchAll)->Name("searching all its names");

}  // namespace
