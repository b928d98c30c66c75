// The editor with a megabyte of text. The benchmarks whose names end in "OfQt" do the same with Qt's text widget.
#include <benchmark/benchmark.h>

#include "mailapp/editor/spelling/windows/view_spelling.h"
#include "mailapp/editor/view/testing/editor_window.h"
#include "testkit/prose.h"

namespace mailapp {
namespace {

constexpr std::size_t kTextSize = 1 << 20;
constexpr SIZE kWindowSize{600, 600};

void Load(DocumentText& text, const std::string& prose, bool is_writer) {
  text.settings() = {.writer_text = is_writer, .read_only = !is_writer};
  text.InsertConverted(prose);
}

// The prose is made outside the loop and isn't timed. Each pass does include destroying the window
// and the text.
void EditorLoad(benchmark::State& state) {
  const std::string prose = testkit::MakeProse(kTextSize, "\r\n");
  for (auto _ : state) {
    DocumentText text;
    Load(text, prose, false);
    const EditorWindow window(new EditorDocument(text), kWindowSize);
  }
}
BENCHMARK(EditorLoad)->Name("loading a text of 1 MB into the editor")->UseRealTime();

void EditorKey(benchmark::State& state) {
  InstallEditorSpelling();
  DocumentText text;
  Load(text, testkit::MakeProse(kTextSize, "\r\n"), true);
  const EditorWindow window(new EditorDocument(text), kWindowSize);
  // Start and end are equal, so this sets the caret without selecting text.
  window.view().SelectRange({kTextSize / 2, kTextSize / 2});
  int count = 0;
  for (auto _ : state) {
    // Sends five letters and then a space, so that words keep being finished: counts 1 to 5 give
    // 'a', 6 gives ' '.
    window.view().SendMessage(WM_CHAR, ++count % 6 ? 'a' : ' ', 1);
    // No message loop runs here, so the painting must be forced to be part of the measured time.
    window.view().UpdateWindow();
  }
}
BENCHMARK(EditorKey)->Name("a key in its middle, painted")->UseRealTime()->Iterations(300);

void EditorPageDown(benchmark::State& state) {
  DocumentText text;
  Load(text, testkit::MakeProse(kTextSize, "\r\n"), false);
  const EditorWindow window(new EditorDocument(text), kWindowSize);
  for (auto _ : state) {
    window.view().SendMessage(WM_KEYDOWN, VK_NEXT, 1);
    window.view().UpdateWindow();
  }
}
// With a fixed number of passes, fast and slow builds go through the same pages.
BENCHMARK(EditorPageDown)->Name("Page Down, painted")->UseRealTime()->Iterations(300);

}  // namespace
}  // namespace mailapp
