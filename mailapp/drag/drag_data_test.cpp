/*
 * Checks how an effect is chosen, and which windows hear of a drag in what order. A frame holds a
 * source and, to the right of it, a target, and all three write to one log. The tests begin a
 * drag, call its mouse and key methods directly and compare the log.
 */
#include "mailapp/drag/drag_data.h"

#include <gtest/gtest.h>

#include "mailapp/drag/file_drag.h"
#include "platform/frame/wnd.h"
#include "testkit/windows.h"

namespace mailapp {
namespace {

// Writes down what drags ask of it.
struct Party : CWnd {
  Party(std::string name, std::string& log, HWND parent, int x) : name(std::move(name)), log(log) {
    const DWORD style = WS_VISIBLE | (parent ? WS_CHILD : WS_POPUP);
    Create({.style = style, .x = x, .cx = parent ? 100 : 300, .cy = 100, .parent = parent});
  }
  LRESULT WindowProc(UINT message, WPARAM wparam, LPARAM lparam) override {
    if (message != DragDropMessage()) return CWnd::WindowProc(message, wparam, lparam);
    DragData* drag = DragData::FromMessage(lparam);
    if (!drag) return 0;
    // Indexed by the value of DragOperation, so the names must keep its order.
    constexpr const char* kNames[] = {"end", "query", "copy", "move", "leave"};
    log += name + " " + kNames[int(drag->operation())] + ", ";
    if (takes_files) log += drag->GetSingleFile().value_or("nothing") + ", ";
    return answer;
  }
  POINT Middle() const { return ClientToScreen({50, 50}); }

  const std::string name;
  std::string& log;
  LRESULT answer = 0;
  bool takes_files = false;
};

struct PlainDrag : DragData {
  PlainDrag() : DragData(DragKind::kMessages) {}
};

class DragTest : public testing::Test {
 protected:
  DragData& Begin() {
    testkit::WaitUntilIdle();
    // Three dots around the middle of the source: Middle() at 50 is still the start, while 80 lies
    // outside.
    DragData::Begin(std::make_shared<PlainDrag>(), {.capture = frame, .source = source, .rect = {47, 47, 53, 53}});
    return *GetCurrentDrag();
  }
  std::string log;
  // The log comes first because the windows refer to it, and the frame before the two that need it
  // as their parent.
  Party frame{"frame", log, 0, 0}, source{"source", log, frame, 0}, target{"target", log, frame, 100};
};

TEST(DragEffects, FollowTheAnswerAndTheKeys) {
  using enum DragEffect;
  struct Case {
    LRESULT answer;
    DragEffect plain, control, shift;
  };
  // The keys only choose among what the answer permits: where nothing but a copy is allowed, Shift
  // copies too.
  for (const Case& c : {Case{0, kNone, kNone, kNone},
                        {kMovePreferred | kCopyAllowed, kMove, kCopy, kMove},
                        {kCopyPreferred | kMoveAllowed, kCopy, kCopy, kMove},
                        {kCopyPreferred | kMovePreferred, kCopy, kCopy, kMove},
                        {kCopyAllowed, kNone, kCopy, kCopy},
                        {kMovePreferred, kMove, kMove, kMove},
                        {kCopyPreferred | kStartsMessage, kCopy, kCopy, kCopy}}) {
    EXPECT_EQ(ChooseDragEffect(c.answer, 0), c.plain) << c.answer;
    EXPECT_EQ(ChooseDragEffect(c.answer, MK_CONTROL), c.control) << c.answer;
    EXPECT_EQ(ChooseDragEffect(c.answer, MK_SHIFT), c.shift) << c.answer;
  }
}

TEST_F(DragTest, AReleaseAtTheStartOnlyEndsIt) {
  Begin().Drop(source.Middle(), 0);
  // The mouse never left the start, so no window was asked.
  EXPECT_EQ(log, "source end, ");
  EXPECT_EQ(GetCapture(), HWND(0));
}

TEST_F(DragTest, ADropGoesToTheWindowUnderTheMouse) {
  target.answer = kMovePreferred | kCopyAllowed;
  DragData& drag = Begin();
  // Outside the start but still over the source, which is therefore asked like any other window.
  drag.MouseMove(source.ClientToScreen({80, 50}), 0);
  drag.Drop(target.Middle(), MK_CONTROL);
  EXPECT_EQ(log, "source query, source leave, target query, target copy, source end, ");
  EXPECT_EQ(GetCurrentDrag(), nullptr);
}

TEST_F(DragTest, EscapeCancels) {
  DragData& drag = Begin();
  drag.MouseMove(target.Middle(), 0);
  drag.OnKey(VK_ESCAPE);
  EXPECT_EQ(log, "target query, target leave, source end, ");
}

TEST_F(DragTest, MessagesOfOthersAreIgnored) {
  DragData& drag = Begin();
  target.SendMessage(DragDropMessage(), WPARAM(DragKind::kFiles), 0x1234);
  // The right pointer is refused too, as the drag is not sending anything at this moment.
  target.SendMessage(DragDropMessage(), WPARAM(DragKind::kFiles), LPARAM(&drag));
  EXPECT_EQ(log, "");
  // The current drag is global, and would otherwise outlive the windows of this test.
  EndCurrentDrag();
}

TEST_F(DragTest, AFileThatNobodyTakesGoesToTheFrame) {
  testkit::WaitUntilIdle();
  frame.takes_files = true;
  DropFilesAtPoint({{150, 50}, {"/a.txt"}}, frame);
  // The target was asked but took no file, so the frame gets the copy. The log is emptied for the
  // second half.
  EXPECT_EQ(std::exchange(log, ""), "target query, frame copy, /a.txt, ");
  target.takes_files = true;
  DropFilesAtPoint({{150, 50}, {"/a.txt"}}, frame);
  // This time the target takes the file during the query, and nothing is left for the frame.
  EXPECT_EQ(log, "target query, /a.txt, ");
}

}  // namespace
}  // namespace mailapp
