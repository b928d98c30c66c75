/*
 * Runs the clipboard against a window that promises text and against a simulated desktop. The
 * window procedure logs the messages it gets in asked, so the tests check when and how often the
 * owner is called as well as the text itself.
 */
#include "platform/window/clipboard.h"

#include <gtest/gtest.h>

#include <thread>

#include "testkit/windows.h"

namespace {

// Promises text, as the programs do, and keeps a list of what it is asked.
class ClipboardTest : public testing::Test {
 protected:
  void SetUp() override {
    RegisterClass({.name = "Owner"});
    window = CreateWindowEx({.class_name = "Owner", .style = WS_POPUP, .cx = 10, .cy = 10});
    SetWindowProc(window, [this](HWND w, UINT message, WPARAM wparam, LPARAM lparam) {
      if (message == WM_DESTROYCLIPBOARD) asked += "destroy ";
      if (message == WM_RENDERFORMAT) {
        asked += "render ";
        // Byte F6 is ö in Windows-1252, which must reach the desktop as UTF-8.
        SetClipboardData(UINT(wparam), "one\r\ntw\xF6");
      }
      return DefWindowProc(w, message, wparam, lparam);
    });
  }
  void TearDown() override { DestroyWindow(window); }

  void Promise() {
    ASSERT_TRUE(OpenClipboard(window));
    EXPECT_TRUE(EmptyClipboard());
    EXPECT_TRUE(SetClipboardData(CF_TEXT, std::nullopt));
  }
  HWND window = 0;
  std::string asked;
};

TEST_F(ClipboardTest, APromiseIsKeptForOurselvesAndForOthers) {
  Promise();
  EXPECT_EQ(GetClipboardData(CF_TEXT), "one\r\ntw\xF6");
  CloseClipboard();
  testkit::WaitUntilIdle();
  EXPECT_EQ(inject::GetClipboard(), "one\ntwö");
  // Reading already rendered the text, so the action posted on closing finds it and doesn't ask
  // again.
  EXPECT_EQ(asked, "render ");
}

TEST_F(ClipboardTest, TheOwnerLearnsThatAnotherProgramCopied) {
  Promise();
  CloseClipboard();
  // Lets the posted offer run first; otherwise the foreign copy would clear the promise before it
  // was rendered.
  testkit::WaitUntilIdle();
  inject::SetClipboard("drei\nvier €");
  testkit::WaitUntilIdle();
  EXPECT_EQ(asked, "render destroy ");
  EXPECT_EQ(GetClipboardOwner(), 0u);
  EXPECT_TRUE(IsClipboardFormatAvailable(CF_TEXT));
  ASSERT_TRUE(OpenClipboard(window));
  // The LF gains a CR, and the euro sign becomes byte 80 of Windows-1252.
  EXPECT_EQ(GetClipboardData(CF_TEXT), "drei\r\nvier \x80");
  CloseClipboard();
}

TEST_F(ClipboardTest, OneThreadAtATime) {
  ASSERT_TRUE(OpenClipboard(window));
  // Joined before CloseClipboard, so the attempt surely falls while this thread has it open.
  std::thread([] { EXPECT_FALSE(OpenClipboard(0)); }).join();
  CloseClipboard();
  std::thread([] {
    EXPECT_TRUE(OpenClipboard(0));
    CloseClipboard();
  }).join();
}

}  // namespace
