// What the user waits for in lists and texts.
#include <benchmark/benchmark.h>

#include "platform/frame/frame_wnd.h"
#include "platform/frame/win_app.h"
#include "testkit/letter_list.h"
#include "testkit/windows.h"
#include "uikit/views/styled_layout.h"

namespace {

using namespace uikit;

// 40 rows of 5 cells in a view of 1000 by 640.
struct Shown {
  Shown() {
    app.m_pMainWnd = frame = new CFrameWnd;
    // The frame makes its view through this callback, which is how `list` gets its value before it
    // is used below.
    CCreateContext context{nullptr, [this] { return list = new testkit::LetterList; }};
    frame->Create({.name = "Letters", .style = WS_OVERLAPPEDWINDOW, .cx = 1022, .cy = 690, .parameter = &context});
    frame->InitialUpdateFrame();
    LOGFONT font{.lfHeight = 13 - 3, .lfFaceName = "MS Sans Serif"};
    list->SetViewFont(font);
    // Messages left from the set-up would otherwise be handled within the timed loop.
    testkit::WaitUntilIdle();
  }
  ~Shown() {
    frame->DestroyWindow();
    MSG quit;
    // A WM_QUIT left behind by closing the main window would end the message loop of the next
    // benchmark, so it is taken out of the queue.
    PeekMessage(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
  }
  CWinApp app;
  CFrameWnd* frame;
  testkit::LetterList* list = nullptr;
};

void BM_ListRepaint(benchmark::State& state) {
  Shown shown;
  const RECT rows{0, 0, 1000, 40 * shown.list->GetRowHeight()};
  for (auto _ : state) {
    shown.list->InvalidateRect(&rows, false);
    // Paints at once. Otherwise the invalid areas of many turns would merge into one later
    // repaint.
    shown.list->UpdateWindow();
  }
}
BENCHMARK(BM_ListRepaint)->Name("repainting a list of 40 rows");

void BM_ListScrollByRow(benchmark::State& state) {
  Shown shown;
  for (auto _ : state) shown.list->SendMessage(WM_VSCROLL, SB_LINEDOWN);
}
BENCHMARK(BM_ListScrollByRow)->Name("scrolling it by one row");

void BM_ListToTheEndAndBack(benchmark::State& state) {
  Shown shown;
  // Going there and back lets each turn begin at the same place.
  for (auto _ : state) {
    shown.list->SendMessage(WM_KEYDOWN, VK_END);
    shown.list->SendMessage(WM_KEYDOWN, VK_HOME);
  }
}
BENCHMARK(BM_ListToTheEndAndBack)->Name("the End key and the Home key in it");

void BM_StyledTextOf100KB(benchmark::State& state) {
  std::string text;
  while (text.size() < 100'000)
    text += "A walk over the <b>moor</b> takes half a day, or <i>longer</i> when it rains. ";
  HDC dc = CreateDC(nullptr);
  StyledLayout layout;
  for (auto _ : state) {
    // Has to be in the loop: once a text is laid out, LayoutText returns at once for the same
    // width and font.
    layout.SetText(text);
    layout.LayoutText(dc, GetStockObject(SYSTEM_FONT), 600);
  }
  // Counts the lines of the last turn, since each SetText clears those before it.
  state.counters["lines"] = double(layout.lines().size());
  DeleteDC(dc);
}
BENCHMARK(BM_StyledTextOf100KB)->Name("laying out 100 KB of marked-up text");

}  // namespace
