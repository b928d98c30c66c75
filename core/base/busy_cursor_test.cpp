/*
 * Records what BusyCursor tells its display and compares the whole sequence. Trace must outlive
 * the cursors of its test, since its destructor takes the display away.
 */
#include "core/base/busy_cursor.h"

#include <gtest/gtest.h>

#include <optional>
#include <string>

namespace core {
namespace {

struct Trace : BusyDisplay {
  std::string text;
  bool wait = false;
  Trace() { BusyCursor::SetDisplay(this); }
  ~Trace() override { BusyCursor::SetDisplay(nullptr); }
  void ShowWaitCursor(bool now) override {
    if (wait != now) text += now ? "wait " : "normal ";
    wait = now;
  }
  void TellWindow(HWND window, bool busy) override { text += std::to_string(window) + (busy ? "+ " : "- "); }
};

TEST(BusyCursor, NestsWithDialogsBetween) {
  Trace trace;
  {
    BusyCursor outer(7);
    // Window 7 was told first and is still busy, so 8 never appears in the text.
    BusyCursor inner(8);
    {
      BusyCursor dialog(kSuspended);
      BusyCursor within;
    }
  }
  EXPECT_EQ(trace.text, "wait 7+ normal wait normal 7- ");
}

TEST(BusyCursor, LetsItsWindowGoEarly) {
  Trace trace;
  std::optional<BusyCursor> outer(std::in_place), busy(std::in_place, HWND{7});
  BusyCursor::LetWindowReact(true);
  BusyCursor::LetWindowReact(false);
  BusyCursor::Release();
  // Release added a suspension, which this ends: the wait cursor returns for outer, and no window
  // is left to tell.
  busy.reset();
  outer.reset();
  EXPECT_EQ(trace.text, "wait 7+ 7- 7+ 7- normal wait normal ");
}

}  // namespace
}  // namespace core
