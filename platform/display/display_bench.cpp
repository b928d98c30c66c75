// How fast windows appear, draw and answer. The figures of the README.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <thread>

#include "platform/display/display.h"
#include "platform/window/window.h"
#include "testkit/windows.h"

extern char** environ;

namespace {

constexpr RECT kPlace{20, 20, 1220, 820};

// A list of 50 rows in four columns.
void PaintList(HWND window) {
  PAINTSTRUCT paint;
  HDC dc = BeginPaint(window, &paint);
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  SetBkMode(dc, TRANSPARENT);
  for (int row = 0; row < 50; row++) {
    if (row % 2) FillSolidRect(dc, {0, row * 16, Width(kPlace), row * 16 + 16}, RGB(240, 244, 250));
    for (int column = 0; column < 4; column++)
      TextOut(dc, column * 300 + 4, row * 16 + 1, "A subject as they are written");
  }
  EndPaint(window, paint);
}

HWND ShowList() {
  RegisterClass({.name = "List",
                 .procedure = [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
                   if (message == WM_PAINT) return PaintList(window), 0;
                   if (message == WM_KEYDOWN) InvalidateRect(window, nullptr);
                   return DefWindowProc(window, message, wparam, lparam);
                 },
                 .background = GetSysColorBrush(COLOR_WINDOW)});
  return CreateWindowEx({.class_name = "List",
                         .name = "List",
                         .style = WS_OVERLAPPEDWINDOW | WS_VISIBLE,
                         .x = kPlace.left,
                         .y = kPlace.top,
                         .cx = Width(kPlace),
                         .cy = Height(kPlace)});
}

// Started anew for each measurement; the new process says through a pipe when its window is on the screen.
void FirstPaint(benchmark::State& state) {
  if (const char* pipe = std::getenv("FIRST_PAINT")) {
    ShowList();
    testkit::WaitUntilIdle();
    OnDisplayAndWait([] {});
    _exit(write(std::atoi(pipe), "", 1) == 1 ? 0 : 1);
  }
  for (auto _ : state) {
    int ends[2];
    if (pipe(ends)) return state.SkipWithError("no pipe");
    setenv("FIRST_PAINT", std::to_string(ends[1]).c_str(), 1);
    std::string self = "/proc/self/exe", filter = "--benchmark_filter=^FirstPaint";
    char* arguments[] = {self.data(), filter.data(), nullptr};
    pid_t child;
    const auto start = std::chrono::steady_clock::now();
    if (posix_spawn(&child, self.c_str(), nullptr, nullptr, arguments, environ)) return state.SkipWithError("no start");
    unsetenv("FIRST_PAINT");
    close(ends[1]);
    char byte;
    if (read(ends[0], &byte, 1) != 1) state.SkipWithError("nothing shown");
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    close(ends[0]);
    waitpid(child, nullptr, 0);
  }
}
BENCHMARK(FirstPaint)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

void RedrawWhole(benchmark::State& state) {
  const HWND window = ShowList();
  testkit::WaitUntilIdle();
  for (auto _ : state) {
    InvalidateRect(window, nullptr);
    UpdateWindow(window);
    OnDisplayAndWait([] {});
  }
  DestroyWindow(window);
}
BENCHMARK(RedrawWhole)->UseRealTime()->Unit(benchmark::kMillisecond);

void KeyToPaint(benchmark::State& state) {
  const HWND window = ShowList();
  testkit::WaitUntilIdle();
  for (auto _ : state) {
    inject::PressKey(VK_F2);
    testkit::WaitUntilIdle();
    OnDisplayAndWait([] {});
  }
  DestroyWindow(window);
}
BENCHMARK(KeyToPaint)->UseRealTime()->Unit(benchmark::kMillisecond);

void MessageAcrossThreads(benchmark::State& state) {
  std::atomic<HWND> window = 0;
  std::thread other([&] {
    RegisterClass({.name = "Answers"});
    const HWND mine = CreateWindowEx({.class_name = "Answers", .style = WS_POPUP});
    window = mine;
    window.notify_all();
    for (MSG message; GetMessage(&message);) DispatchMessage(message);
    DestroyWindow(mine);
  });
  window.wait(0);
  for (auto _ : state) SendMessage(window, WM_USER);
  PostThreadMessage(GetWindowThreadId(window), WM_QUIT);
  other.join();
}
BENCHMARK(MessageAcrossThreads)->UseRealTime()->Unit(benchmark::kMicrosecond);

}  // namespace
