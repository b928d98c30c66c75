/*
 * Checks a splitter of two rows in a frame window: the first layout, dragging the bar, Tab within
 * a form pane and the change to the next pane. The steps build on each other, since the drag
 * leaves sizes behind that have to be put back for the later ones.
 */
#include "platform/frame/splitter_wnd.h"

#include <gtest/gtest.h>

#include "platform/dialogs/dialog_table.h"
#include "platform/frame/form_view.h"
#include "platform/frame/win_app.h"
#include "testkit/windows.h"

using testkit::WaitUntilIdle;

namespace {

using namespace layout;
const DialogTable kForm{20020, "", {.page = true}, Row{Label{"&Name"}, Edit{301}}, Row{Label{"&City"}, Edit{302}}};

struct Pane : CView {
  void OnDraw(HDC) override {}
};

struct Address : CFormView {
  Address() : CFormView(20020) {}
  void DoDataExchange(CDataExchange* exchange) override { DDX_Text(exchange, 301, name); }
  std::string name = "Ann";
};

struct Frame : CFrameWnd {
  bool OnCreateClient(CREATESTRUCT&, CCreateContext*) override {
    splitter.CreateStatic(m_hWnd, 2, 1);
    splitter.SetRowInfo(0, 100, 20);
    CCreateContext list{nullptr, [] { return new Pane; }}, form{nullptr, [] { return new Address; }};
    return splitter.CreateView(0, 0, list) && splitter.CreateView(1, 0, form);
  }
  CSplitterWnd splitter;
};

TEST(SplitterWnd, DividesItsPanes) {
  CWinApp app;
  auto* frame = new Frame;
  app.m_pMainWnd = nullptr;
  ASSERT_TRUE(frame->Create({.name = "Split", .style = WS_OVERLAPPEDWINDOW, .x = 0, .y = 0, .cx = 400, .cy = 360}));
  frame->InitialUpdateFrame();
  WaitUntilIdle();
  CSplitterWnd& splitter = frame->splitter;
  const auto height = [&](int row) { return Height(GetWindowRect(splitter.GetPane(row, 0))); };
  // What the two panes leave of the client height is the bar's thickness.
  const int all = splitter.GetClientRect().bottom, bar = all - height(0) - height(1);
  EXPECT_EQ(height(0), 100);
  EXPECT_GT(bar, 2);

  // With the bar at 100 to 104, y 102 is its middle; 60 further down is 162, less half the bar
  // 160.
  const POINT start = splitter.ClientToScreen({50, 102});
  inject::PressMouse(start);
  inject::MoveMouse({start.x, start.y + 60});
  WaitUntilIdle();
  EXPECT_EQ(height(0), 160);
  inject::MoveMouse({start.x, start.y + 2000});  // not out of the window
  inject::ReleaseMouse({start.x, start.y + 2000});
  WaitUntilIdle();
  EXPECT_EQ(height(0), all - bar);
  EXPECT_FALSE(GetCapture());

  const HWND form = splitter.GetPane(1, 0);
  EXPECT_EQ(GetDlgItemText(form, 301), "Ann") << "filled when it is shown first";
  // The drag has overwritten the ideal height and left the form no room, so the height is put back
  // before the form gets the focus.
  splitter.SetRowInfo(0, 100, 20);
  splitter.RecalcLayout();
  SetFocus(GetDlgItem(form, 301));
  inject::PressKey(VK_TAB);
  for (MSG next; PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);) app.PumpMessage();
  EXPECT_EQ(GetFocus(), GetDlgItem(form, 302));

  frame->SetActiveView(CWnd::FromHandle<CView>(form));
  // The form is the last pane, so the next one wraps round to row 0: (1 + 1) % 2.
  frame->SendMessage(WM_COMMAND, ID_NEXT_PANE);
  EXPECT_EQ(frame->GetActiveView()->m_hWnd, splitter.GetPane(0, 0));
  EXPECT_EQ(GetFocus(), splitter.GetPane(0, 0));
  frame->DestroyWindow();
}

}  // namespace
