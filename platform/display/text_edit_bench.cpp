// Qt's own text widget, as the yardstick for the editor's benchmarks of the same names.
#include <benchmark/benchmark.h>

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTextBlock>

#include "platform/display/display.h"
#include "testkit/prose.h"

namespace {

constexpr std::size_t kTextSize = 1 << 20;
constexpr int kWidth = 600, kHeight = 600;

// Each method ends by running the waiting events, so the repainting that a step causes falls
// within its measured time.
class Yardstick {
 public:
  Yardstick() {
    QFont font("Liberation Mono");
    font.setPixelSize(13);
    edit_.setFont(font);
    edit_.resize(kWidth, kHeight);
    edit_.show();
  }

  void Load(const QString& text) {
    edit_.setPlainText(text);
    // The widget itself lays out only what it shows.
    const QTextDocument& document = *edit_.document();
    // Asking for a block's rectangle makes the layout work it out, so the whole text is laid out
    // here and not later, during a key.
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
      document.documentLayout()->blockBoundingRect(block);
    QApplication::processEvents();
  }
  void GoTo(int position) {
    QTextCursor cursor = edit_.textCursor();
    cursor.setPosition(position);
    edit_.setTextCursor(cursor);
    QApplication::processEvents();
  }
  // The event goes straight to the widget, so it needs no keyboard focus. No release follows.
  void Press(int key, const QString& text = {}) {
    QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, text);
    QApplication::sendEvent(&edit_, &event);
    QApplication::processEvents();
  }

 private:
  QPlainTextEdit edit_;
};

QString Prose() { return QString::fromStdString(testkit::MakeProse(kTextSize, "\n")); }

// Each round makes a new widget, whose creation, showing and destruction count too. The prose is
// made once, outside the loop.
void EditorLoadOfQt(benchmark::State& state) {
  OnDisplayAndWait([&] {
    const QString prose = Prose();
    for (auto _ : state) Yardstick().Load(prose);
  });
}
BENCHMARK(EditorLoadOfQt)->Name("the same text in a `QPlainTextEdit`")->UseRealTime();

void EditorKeyOfQt(benchmark::State& state) {
  OnDisplayAndWait([&] {
    Yardstick edit;
    edit.Load(Prose());
    edit.GoTo(kTextSize / 2);
    int count = 0;
    // Counts 1 to 5 type "a" and 6 a space, so the new text has words of five letters and lines
    // can still wrap.
    for (auto _ : state) ++count % 6 ? edit.Press(Qt::Key_A, "a") : edit.Press(Qt::Key_Space, " ");
  });
}
BENCHMARK(EditorKeyOfQt)->Name("a key in the middle of a `QPlainTextEdit`")->UseRealTime()->Iterations(300);

// The cursor starts at the top and isn't put back between rounds, so the fixed 300 rounds limit
// how far it travels.
void EditorPageDownOfQt(benchmark::State& state) {
  OnDisplayAndWait([&] {
    Yardstick edit;
    edit.Load(Prose());
    for (auto _ : state) edit.Press(Qt::Key_PageDown);
  });
}
BENCHMARK(EditorPageDownOfQt)->Name("Page Down in a `QPlainTextEdit`")->UseRealTime()->Iterations(300);

}  // namespace
