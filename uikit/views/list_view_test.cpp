/*
 * Runs a list in a real frame window, drives it with injected keys and mouse input, and checks
 * pixels, scroll positions and messages. Input and repaints go through the message queue, so the
 * tests wait until it is idle before they look at results. The printing tests send the print
 * command with scripted dialog answers, write a PDF and read its text back with pdftotext.
 */
#include "uikit/views/list_view.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "core/app/window_messages.h"
#include "platform/frame/frame_wnd.h"
#include "platform/frame/win_app.h"
#include "testkit/letter_list.h"
#include "testkit/scripted_dialogs.h"
#include "testkit/windows.h"
#include "uikit/views/xpreview_view.h"

using testkit::LetterList;
using testkit::MessageTrace;
using testkit::WaitUntilIdle;

namespace uikit {
namespace {

class Letters : public testing::Test {
 protected:
  explicit Letters(int count = 50'000) {
    app.m_pMainWnd = frame = new CFrameWnd;
    // The list is made by this callback while frame->Create runs, so `list` is null until then.
    CCreateContext context{nullptr, [=, this] { return list = new LetterList(count); }};
    frame->Create({.name = "Letters", .style = WS_OVERLAPPEDWINDOW, .cx = 600, .cy = 400, .parameter = &context});
    frame->InitialUpdateFrame();
    list->SetFocus();
    WaitUntilIdle();
  }
  ~Letters() override {
    frame->DestroyWindow();
    WaitUntilIdle();
    MSG quit;
    // Closing the main window can leave a WM_QUIT in the queue, which would end the message loop
    // of the next test.
    PeekMessage(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
  }
  void Press(int key) {
    inject::PressKey(key);
    WaitUntilIdle();
  }
  COLORREF PixelAt(POINT point) const {
    CClientDC dc(*list);
    return GetPixel(dc, point.x, point.y);
  }
  // Of the row's left end.
  bool LooksChosen(int row) const {
    // One dot below the row's top, turned from a document place into a window place by taking off
    // the scroll position.
    const int y = row * list->GetRowHeight() + 1 - list->GetScrollPosition().y;
    return PixelAt({1, y}) == GetSysColor(COLOR_HIGHLIGHT);
  }

  CWinApp app;
  CFrameWnd* frame;
  LetterList* list = nullptr;
};

TEST_F(Letters, GoesWhereKeysAndMouseLead) {
  EXPECT_TRUE(LooksChosen(0));
  Press(VK_END);
  // Rows count from 0, so the last of 50,000 is 49,999.
  EXPECT_EQ(list->current, 49'999);
  EXPECT_TRUE(LooksChosen(49'999));
  const SCROLLINFO bar = [&] {
    SCROLLINFO info;
    GetScrollInfo(*list, SB_VERT, &info);
    return info;
  }();
  EXPECT_EQ(bar.nPos, ScrollAxis::kBarRange);

  Press(VK_HOME);
  EXPECT_EQ(list->GetScrollPosition(), (POINT{0, 0}));
  // Three dots into row 5. This holds only because Home has scrolled the list back to the top.
  testkit::Click(*list, {40, 5 * list->GetRowHeight() + 3});
  WaitUntilIdle();
  EXPECT_EQ(list->current, 5);
  EXPECT_TRUE(LooksChosen(5));
  EXPECT_FALSE(LooksChosen(0));
}

TEST_F(Letters, TheHeaderFollowsSideways) {
  list->ScrollToPoint({60, 0});
  EXPECT_EQ(list->bar.GetOriginDoc().x, 60);
  const RECT column = MapWindowRect(list->bar, 0, list->bar.DocToBar(list->bar.GetColumnRect(1)));
  // Both sides are compared on the screen, so a difference between the corners of bar and view
  // would show even if the origins agree.
  EXPECT_EQ(column.left, list->DocToScreen({230, 0, 231, 1}).left) << "above its cells";
}

TEST_F(Letters, DragsAColumn) {
  const auto on_bar = [&](int x) {
    const RECT at = list->bar.DocToBar({x, 0, x, 0});
    return ClientToScreen(list->bar, {at.left, 8});
  };
  // Column 1 begins at 230, so the press takes hold of its left edge.
  inject::PressMouse(on_bar(230));
  WaitUntilIdle();
  inject::MoveMouse(on_bar(200));
  WaitUntilIdle();
  EXPECT_EQ(PixelAt({200, 30}), 0u) << "the line in the list";
  // Released at 190 after the last move to 200, so the column must take the place of the release.
  // The line at 200 has to be gone and the mouse capture given up.
  inject::ReleaseMouse(on_bar(190));
  WaitUntilIdle();
  EXPECT_EQ(list->bar.GetColumnLeft(1), 190);
  EXPECT_NE(PixelAt({200, 30}), 0u);
  EXPECT_EQ(GetCapture(), 0u);
}

TEST_F(Letters, AViewMayCloseWhileItsContextMenuIsOpen) {
  struct Closing : LetterList {
    using LetterList::LetterList;
    // Destroys the window in the middle of handling WM_RBUTTONUP. The view must notice this
    // afterwards and not go on to OnDocRButtonUp.
    LRESULT DoContextMenu(HWND, POINT) override { return DestroyWindow(); }
    void OnDocRButtonUp(UINT, POINT) override { ADD_FAILURE() << "called for a view that is gone"; }
  };
  auto* closing = new Closing(1);
  const HWND window = closing->Create({.style = WS_CHILD | WS_VISIBLE, .parent = *frame}) ? closing->m_hWnd : 0;
  ASSERT_TRUE(window);
  SendMessage(window, WM_RBUTTONUP, 0, 0);
  EXPECT_FALSE(IsWindow(window));
}

TEST_F(Letters, ManyChangesAreDrawnOnce) {
  MessageTrace trace{{{list->m_hWnd, "list"}}, {0x83D6}};
  // Three posts before the queue runs must give one message. The single post further down shows
  // that the pending flag was reset by the handler.
  for (int i = 0; i < 3; i++) list->PostRefresh();
  WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "list 0x83D6 0 0\n");
  list->PostRefresh();
  WaitUntilIdle();
  EXPECT_EQ(trace.Take(), "list 0x83D6 0 0\n");
}

TEST_F(Letters, TheSameFontIsNoChange) {
  LOGFONT font{.lfHeight = -16, .lfFaceName = "Arial"};
  EXPECT_TRUE(list->SetViewFont(font));
  EXPECT_FALSE(list->SetViewFont(font));
}

TEST_F(Letters, MeasuresDateFields) {
  const DrawContext context = list->GetDrawContext();
  const auto fields = ListView::MeasureDateFields(context, [](TimeValue time) {
    // The wide text comes only in May, so the width has to be the largest of all samples and not
    // that of the first. The double tab must not make an empty third field.
    const auto date = time.Split();
    return std::string(date->month == 5 ? "WWWW" : "May") + "\t\t" + std::to_string(date->hour);
  });
  ASSERT_EQ(fields.size(), 2u);
  EXPECT_GT(fields[0].end, context.GetTextExtent("WWWW").cx);
  EXPECT_GT(fields[1].end - fields[0].end, context.GetTextExtent("22").cx);
  // The second field begins one digit's width after the end of the first.
  EXPECT_EQ(fields[1].begin, fields[0].end + context.GetTextExtent("0").cx);
}

// ---- Paper

class Paper : public Letters {
 protected:
  Paper() : Letters(100) {}
  ~Paper() override { std::filesystem::remove(file); }

  // What the pages say at their foot, in the order in which they were printed.
  std::string Print(int copies, bool collate, int from = 0, int to = 0) {
    testkit::ScriptedDialogs user;
    user.print = {[=, this](PrintDialogState& state) {
      state.settings = {.file = file, .paper = "A4", .copies = copies, .collate = collate};
      state.all_pages = !from;
      if (from) state.from_page = from, state.to_page = to;
      return DialogEvent::kAccepted;
    }};
    frame->SendMessage(WM_COMMAND, ID_FILE_PRINT);
    text = Run("pdftotext -layout " + file + " -");
    std::string pages;
    // Takes the single character after each "Page ", so two pages give "12"; page numbers of two
    // digits would be cut to their first.
    for (size_t at = 0; (at = text.find("Page ", at)) != text.npos; at++) pages += text[at + 5];
    return pages;
  }
  static std::string Run(const std::string& command) {
    std::string out;
    FILE* pipe = popen(command.c_str(), "r");
    for (char buffer[4096]; const size_t size = fread(buffer, 1, sizeof buffer, pipe);) out.append(buffer, size);
    pclose(pipe);
    return out;
  }
  // The process id keeps test runs that go on at the same time from sharing a file.
  const std::string file = std::filesystem::temp_directory_path() / ("letters" + std::to_string(getpid()) + ".pdf");
  std::string text;
};

TEST_F(Paper, PrintsEachRowOnce) {
  EXPECT_EQ(Print(1, true), "12");
  for (int row = 0; row < 100; row++) {
    const std::string cell = list->Cell(row, 0);
    const size_t at = text.find(cell);
    ASSERT_NE(at, text.npos) << cell;
    // Looks for the cell again at the start of a line, where a row printed a second time, say at a
    // page break, would show.
    EXPECT_EQ(text.find("\n" + cell, at + 1), text.npos) << "twice: " << cell;
  }
  EXPECT_NE(text.find("Subject"), text.npos);
}

TEST_F(Paper, MakesCopies) {
  EXPECT_EQ(Print(3, true), "121212");
  EXPECT_EQ(Print(3, false), "111222");
  // A range from 2 to 1 prints backwards, and the collated copies repeat that order.
  EXPECT_EQ(Print(2, true, 2, 1), "2121");
}

TEST_F(Paper, AnEmptyListPrintsNothing) {
  // No rows make GetPageCount return 0, and then no file may be created at all.
  list->count = 0;
  EXPECT_EQ(Print(1, true), "");
  EXPECT_FALSE(std::filesystem::exists(file));
}

TEST_F(Paper, TheListOnTheScreenIsDrawnMeanwhile) {
  // Forces a screen paint while a page is being drawn. DrawContent turns it away and invalidates
  // the list afterwards, so the highlight must be there once the queue is empty.
  list->while_printing = [this] {  // as when the Cancel window moves
    list->Invalidate();
    list->UpdateWindow();
  };
  Print(1, true);
  WaitUntilIdle();
  EXPECT_TRUE(LooksChosen(0));
}

TEST_F(Paper, ThePreviewShowsTheSamePages) {
  frame->SendMessage(WM_COMMAND, ID_FILE_PRINT_PREVIEW);
  auto* preview = dynamic_cast<XPreviewView*>(frame->GetActiveView());
  ASSERT_TRUE(preview);
  WaitUntilIdle();

  testkit::ScriptedDialogs user;
  int pages = 0;
  user.print = {[&](PrintDialogState& state) {
    // Stays 0 if the dialog never opens, which the last check relies on.
    pages = state.last_page;
    return DialogEvent::kCancelled;
  }};
  frame->SendMessage(WM_COMMAND, AFX_ID_PREVIEW_PRINT);
  // Printing from the preview closes it, and the list must be the active view again even though
  // the dialog was cancelled.
  EXPECT_EQ(frame->GetActiveView(), list);
  EXPECT_TRUE(list->IsWindowVisible());
  EXPECT_NE(pages, 0) << "the dialog came";
}

}  // namespace
}  // namespace uikit
