#include <benchmark/benchmark.h>

#include "platform/frame/wnd.h"

namespace {

struct Counter : CWnd {
  const MessageMap& Messages() override {
    static const MessageMap map{CWnd::Messages(), {On(WM_MOUSEMOVE, &Counter::OnMouseMove)}};
    return map;
  }
  void OnMouseMove(UINT, POINT at) { sum += at.x; }
  long sum = 0;
};

void HandleMessage(benchmark::State& state) {
  Counter window;
  window.Create({.style = WS_POPUP});
  for (auto _ : state) window.SendMessage(WM_MOUSEMOVE, 0, MAKELPARAM(3, 4));
  benchmark::DoNotOptimize(window.sum);
}
BENCHMARK(HandleMessage)->Name("a message to a window");

}  // namespace
