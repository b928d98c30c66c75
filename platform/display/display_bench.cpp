// How fast windows appear, draw and answer. The figures of the README.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/display/display.h"
#include "platform/draw/screen.h"
#include "platform/window/window.h"
#include "testkit/test_folder.h"
#include "testkit/windows.h"

// AskChild hands these inherited variables on to the program it starts.
extern char** environ;

namespace {

// The list fills it exactly: 50 rows of 16 dots make the height of 800, four columns of 300 the
// width of 1200.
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

// A window without a caption keeps its size on the small screen that the benchmarks have.
HWND ShowList() {
  RegisterClass({.name = "List",
                 .procedure = [](HWND window, UINT message, WPARAM wparam, LPARAM lparam) -> LRESULT {
                   // The comma runs the painting and then yields 0 as the message's result.
                   if (message == WM_PAINT) return PaintList(window), 0;
                   // The key changes nothing in the list; it marks the window for repainting, so
                   // that KeyToPaint has a paint to wait for.
                   if (message == WM_KEYDOWN) InvalidateRect(window, nullptr);
                   return DefWindowProc(window, message, wparam, lparam);
                 },
                 .background = GetSysColorBrush(COLOR_WINDOW)});
  return CreateWindowEx({.class_name = "List",
                         .name = "List",
                         .style = WS_POPUP | WS_VISIBLE,
                         .x = kPlace.left,
                         .y = kPlace.top,
                         .cx = Width(kPlace),
                         .cy = Height(kPlace)});
}

double SecondsSince(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Some figures need a process of their own. It runs the benchmark of that name, finds a pipe in its environment, and
// answers through it.
constexpr char kPipeVariable[] = "BENCHMARK_PIPE";
// This name and the next serve twice, as a benchmark's name and as the filter in AskChild. The
// filter is a regular expression held at the front alone, because the library appends
// "/iterations:5" and the like. So neither may hold special characters or be the beginning of
// another benchmark's name.
constexpr char kFirstPaint[] = "first paint of a new program";
constexpr char kRedrawDense[] = "redrawing it on a screen twice as dense";

bool IsChild() { return std::getenv(kPipeVariable); }

// The variable holds the number of the pipe's writing end, which stays open across the start of
// the new process. _exit ends the child at once, before the library goes on measuring or prints a
// report.
[[noreturn]] void AnswerParent(double figure) {
  _exit(write(std::atoi(std::getenv(kPipeVariable)), &figure, sizeof figure) == sizeof figure ? 0 : 1);
}

struct Answer {
  double figure = 0;
  double seconds = 0;  // from the start until the figure came
};

// Starts this same program again with one benchmark and waits for its figure. Returns nothing if
// the pipe or the start fails, or if the child ends without answering.
std::optional<Answer> AskChild(const std::string& name, std::vector<std::string> variables = {}) {
  int ends[2];
  if (pipe(ends)) return std::nullopt;
  variables.push_back(std::string(kPipeVariable) + "=" + std::to_string(ends[1]));
  std::vector<char*> environment;
  // The pointers lead into the strings themselves, so `variables` must not change from here until
  // the child has started. The new variables come before the inherited ones, where getenv finds
  // them first if a name occurs twice.
  for (std::string& variable : variables) environment.push_back(variable.data());
  for (char** inherited = environ; *inherited; inherited++) environment.push_back(*inherited);
  environment.push_back(nullptr);
  std::string self = "/proc/self/exe", filter = "--benchmark_filter=^" + name;
  char* arguments[] = {self.data(), filter.data(), nullptr};

  pid_t child;
  const auto start = std::chrono::steady_clock::now();
  const bool started = posix_spawn(&child, self.c_str(), nullptr, nullptr, arguments, environment.data()) == 0;
  // With this end still open here, the read below would wait forever for a child that died without
  // answering. Closed, it makes the read return 0 bytes.
  close(ends[1]);
  Answer answer;
  const bool answered = read(ends[0], &answer.figure, sizeof answer.figure) == sizeof answer.figure;
  // Taken before waitpid, so that the child's ending isn't counted.
  answer.seconds = SecondsSince(start);
  close(ends[0]);
  if (started) waitpid(child, nullptr, 0);
  return answered ? std::optional(answer) : std::nullopt;
}

void FirstPaint(benchmark::State& state) {
  // In the child the whole benchmark is this one showing. The empty task holds the program thread
  // until the display thread has got round to it. The 0 is a mere signal, as the parent uses the
  // seconds it measured itself.
  if (IsChild()) {
    ShowList();
    testkit::WaitUntilIdle();
    OnDisplayAndWait([] {});
    AnswerParent(0);
  }
  for (auto _ : state) {
    const std::optional<Answer> answer = AskChild(kFirstPaint);
    if (!answer) return state.SkipWithError("nothing shown");
    state.SetIterationTime(answer->seconds);
  }
}
BENCHMARK(FirstPaint)->Name(kFirstPaint)->UseManualTime()->Iterations(5);

HWND ShowPaintedList() {
  const HWND window = ShowList();
  testkit::WaitUntilIdle();
  return window;
}

// UpdateWindow paints at once instead of waiting for the queue, and the empty task then waits for
// the display thread, so its share is counted too.
void Redraw(HWND window) {
  InvalidateRect(window, nullptr);
  UpdateWindow(window);
  OnDisplayAndWait([] {});
}

void RedrawWhole(benchmark::State& state) {
  const HWND window = ShowPaintedList();
  for (auto _ : state) Redraw(window);
  DestroyWindow(window);
}
// Real time, because by default the library goes by the processor time of the measuring thread,
// which would leave out the display thread's work.
BENCHMARK(RedrawWhole)->Name("redrawing 1200 x 800 whole")->UseRealTime();

// The same with four times as many dots. A process keeps the scale that it started with.
void RedrawWholeOnDenseScreen(benchmark::State& state) {
  if (IsChild()) {
    constexpr int kRounds = 100;
    const HWND window = ShowPaintedList();
    // Measures nothing unless the scale is really 2 and the window has kept its width. Leaving
    // without an answer makes the parent report "no dense screen".
    if (GetScreen().fineness != 2 || Width(GetWindowRect(window)) != Width(kPlace)) _exit(1);
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < kRounds; round++) Redraw(window);
    // The mean of the rounds: 0.5 seconds for 100 would give 0.005. The parent takes this figure
    // and not the seconds, which include the start of the process.
    AnswerParent(SecondsSince(start) / kRounds);
  }
  // On the usual small screen, the programs would choose a lower scale.
  const TestFolder folder;
  // At a scale of 2 these dots make a screen of 1280 x 900, just enough for a window that reaches
  // to 1220 and 820.
  folder.Write("screen",
               R"({"screens": [{"name": "large", "x": 0, "y": 0, "width": 2560, "height": 1800, "dpr": 1}]})");
  const std::string screen = "QT_QPA_PLATFORM=offscreen:configfile=" + folder.Path("screen");
  for (auto _ : state) {
    const std::optional<Answer> answer = AskChild(kRedrawDense, {"QT_SCALE_FACTOR=2", screen});
    if (!answer) return state.SkipWithError("no dense screen");
    state.SetIterationTime(answer->figure);
  }
}
BENCHMARK(RedrawWholeOnDenseScreen)->Name(kRedrawDense)->UseManualTime()->Iterations(3);

void KeyToPaint(benchmark::State& state) {
  const HWND window = ShowPaintedList();
  for (auto _ : state) {
    inject::PressKey(VK_F2);
    testkit::WaitUntilIdle();
    OnDisplayAndWait([] {});
  }
  DestroyWindow(window);
}
BENCHMARK(KeyToPaint)->Name("from a key to its paint")->UseRealTime();

void MessageAcrossThreads(benchmark::State& state) {
  std::atomic<HWND> window = 0;
  // The window belongs to the thread that creates it, so that thread must also serve its messages
  // and destroy it.
  std::thread other([&] {
    RegisterClass({.name = "Answers"});
    const HWND mine = CreateWindowEx({.class_name = "Answers", .style = WS_POPUP});
    window = mine;
    window.notify_all();
    for (MSG message; GetMessage(&message);) DispatchMessage(message);
    DestroyWindow(mine);
  });
  // Sleeps until the other thread has stored its window in place of the 0.
  window.wait(0);
  for (auto _ : state) SendMessage(window, WM_USER);
  // WM_QUIT ends the GetMessage loop. The join must follow before `window` goes, since the thread
  // refers to it.
  PostThreadMessage(GetWindowThreadId(window), WM_QUIT);
  other.join();
}
BENCHMARK(MessageAcrossThreads)->Name("a message to another thread and back")->UseRealTime();

}  // namespace
