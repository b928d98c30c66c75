#include <benchmark/benchmark.h>

#include <QFont>
#include <QFontMetrics>

#include "platform/draw/gdi.h"

namespace {

constexpr std::string_view kSubject = "Re: The meeting on Thursday, and what to bring";

// A memory context with the pixels of a large window.
class Window {
 public:
  Window() : dc(CreateCompatibleDC(nullptr)), bitmap_(CreateCompatibleBitmap(nullptr, 1200, 800)) {
    SelectObject(dc, bitmap_);
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  }
  ~Window() {
    DeleteDC(dc);
    DeleteObject(bitmap_);
  }
  const HDC dc;

 private:
  HBITMAP bitmap_;
};

void TextExtent(benchmark::State& state) {
  Window window;
  for (auto _ : state) benchmark::DoNotOptimize(GetTextExtent(window.dc, kSubject));
}
BENCHMARK(TextExtent)->Name("the width of a text of 46 characters");

void TextExtentOfQt(benchmark::State& state) {
  QFont font("Liberation Sans");
  font.setPixelSize(11);
  QFontMetrics metrics(font);
  for (auto _ : state)
    benchmark::DoNotOptimize(metrics.horizontalAdvance(QString::fromLatin1(kSubject.data(), kSubject.size())));
}
BENCHMARK(TextExtentOfQt)->Name("the same by `QFontMetrics`");

// 40 rows of 5 cells, as a list of messages paints them.
void ListRows(benchmark::State& state) {
  Window window;
  for (auto _ : state)
    for (int row = 0; row < 40; ++row)
      for (int cell = 0; cell < 5; ++cell) {
        RECT r{cell * 120, row * 15, cell * 120 + 120, row * 15 + 15};
        SetTextColor(window.dc, GetSysColor(COLOR_WINDOWTEXT));
        FillSolidRect(window.dc, r, GetSysColor(COLOR_WINDOW));
        SetBkMode(window.dc, TRANSPARENT);
        TextOut(window.dc, r.left + 2, r.top + 1, kSubject.substr(cell * 4, 18));
      }
}
BENCHMARK(ListRows)->Name("painting 40 rows of 5 cells");

// The same with what list controls ask for: one line in the middle, cut with dots where it is too long.
void ListRowsWithDots(benchmark::State& state) {
  Window window;
  SetBkMode(window.dc, TRANSPARENT);
  for (auto _ : state)
    for (int row = 0; row < 40; ++row)
      for (int cell = 0; cell < 5; ++cell) {
        RECT r{cell * 120, row * 15, cell * 120 + 120, row * 15 + 15};
        FillSolidRect(window.dc, r, GetSysColor(COLOR_WINDOW));
        DrawText(window.dc, kSubject.substr(cell * 5), &r, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX | DT_END_ELLIPSIS);
      }
}
BENCHMARK(ListRowsWithDots)->Name("painting 40 rows whose cells may be cut");

void FillWindow(benchmark::State& state) {
  Window window;
  for (auto _ : state) FillSolidRect(window.dc, {0, 0, 1200, 800}, GetSysColor(COLOR_BTNFACE));
}
BENCHMARK(FillWindow)->Name("filling 1200 x 800");

void CopyWindow(benchmark::State& state) {
  Window window, behind;
  for (auto _ : state) BitBlt(window.dc, 0, 0, 1200, 800, behind.dc, 0, 0, SRCCOPY);
}
BENCHMARK(CopyWindow)->Name("copying 1200 x 800");

// Everything that a full window shows: a background and 50 lines of text from edge to edge.
void RedrawWindow(benchmark::State& state) {
  Window window;
  const std::string line(200, 'e');
  for (auto _ : state) {
    FillSolidRect(window.dc, {0, 0, 1200, 800}, GetSysColor(COLOR_WINDOW));
    for (int row = 0; row < 50; ++row) TextOut(window.dc, 0, row * 16, line);
  }
}
BENCHMARK(RedrawWindow)->Name("painting 50 long lines");

}  // namespace
