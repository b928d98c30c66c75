#include "platform/frame/wnd.h"

#include <gtest/gtest.h>

#include <atomic>

#include "platform/base/clock.h"
#include "platform/frame/control_objects.h"
#include "platform/frame/dialog.h"
#include "platform/frame/win_app.h"
#include "testkit/windows.h"

using testkit::WaitUntilIdle;

namespace {

using namespace layout;
const DialogTable kNewFolder{
    20001,
    "New folder",
    Row{Label{"&Name"}, Edit{301}.Width(24)},
    Check{303, "&Remember"},
    Radio{304, "&First"},
    Radio{305, "&Second"},
    Buttons{IDOK, IDCANCEL},
};

class Recorder : public CWnd {
 public:
  const MessageMap& Messages() override {
    static const MessageMap map{CWnd::Messages(),
                                {
                                    On(WM_CREATE, &Recorder::OnCreate),
                                    On(WM_SIZE, &Recorder::OnSize),
                                    On(WM_LBUTTONDOWN, &Recorder::OnLButtonDown),
                                    On(WM_CTLCOLOR, &Recorder::OnCtlColor),
                                    On(0x84E7, &Recorder::OnRequest),
                                    OnControl(7, EN_CHANGE, &Recorder::OnText),
                                    OnCommandRange(100, 109, &Recorder::OnNumber),
                                    OnCommand(200, &Recorder::OnUnavailable),
                                    OnUpdate(200, &Recorder::OnUpdateUnavailable),
                                }};
    return map;
  }
  std::string log;
  bool* gone = nullptr;

 private:
  void Note(const std::string& text) { log += text + "\n"; }
  int OnCreate(CREATESTRUCT& window) {
    Note("create " + window.name);
    return CWnd::OnCreate(window);
  }
  void OnSize(UINT kind, int cx, int cy) {
    Note("size " + std::to_string(kind) + " " + std::to_string(cx) + " " + std::to_string(cy));
  }
  void OnLButtonDown(UINT, POINT at) { Note("press " + std::to_string(at.x) + " " + std::to_string(at.y)); }
  HBRUSH OnCtlColor(HDC dc, HWND control, UINT kind) {
    if (kind == WM_CTLCOLORSTATIC) return GetSysColorBrush(COLOR_INFOBK);
    return CWnd::OnCtlColor(dc, control, kind);
  }
  LRESULT OnRequest(WPARAM wparam, LPARAM lparam) { return LRESULT(wparam) - lparam; }
  void OnText() { Note("text " + ::GetWindowText(GetDlgItem(7))); }
  void OnNumber(UINT id) { Note("number " + std::to_string(id)); }
  void OnUnavailable() { Note("unavailable"); }
  void OnUpdateUnavailable(CCmdUI& ui) { ui.Enable(false); }
  void PostNcDestroy() override {
    if (gone) *gone = true;
  }
};

TEST(Wnd, GetsItsMessagesAsArguments) {
  CWinApp app;
  Recorder window;
  bool gone = false;
  window.gone = &gone;
  ASSERT_TRUE(window.Create({.name = "one", .style = WS_POPUP, .x = 0, .y = 0, .cx = 120, .cy = 80}));
  window.SendMessage(WM_LBUTTONDOWN, 0, MAKELPARAM(-3, 5));
  EXPECT_EQ(window.SendMessage(0x84E7, 7, -2), 9);
  CEdit edit;
  edit.Create({.style = WS_CHILD, .parent = window, .id = 7});
  edit.SetWindowText("typed");
  window.SendMessage(WM_COMMAND, 105);
  window.SendMessage(WM_COMMAND, 200);  // its item would be greyed
  EXPECT_EQ(HBRUSH(window.SendMessage(WM_CTLCOLORSTATIC, 0, 0)), GetSysColorBrush(COLOR_INFOBK));
  EXPECT_EQ(window.log, "create one\nsize 0 120 80\npress -3 5\ntext typed\nnumber 105\n");
  window.DestroyWindow();
  EXPECT_TRUE(gone);
  EXPECT_EQ(window.m_hWnd, 0u);
  EXPECT_EQ(edit.m_hWnd, 0u);
}

// A button's colours and clicks are offered to its own object before its parent's handlers see them.
struct Proud : CButton {
  bool OnChildNotify(UINT message, WPARAM, LPARAM, LRESULT*) override { return message == WM_COMMAND && ++clicks; }
  int clicks = 0;
};

TEST(Wnd, MovesBetweenObjects) {
  CWinApp app;
  Recorder parent;
  parent.Create({.style = WS_POPUP});
  HWND button = CreateWindowEx({.class_name = "Button", .name = "Go", .style = WS_CHILD, .parent = parent, .id = 101});
  Proud first, second;
  ASSERT_TRUE(first.SubclassWindow(button));
  EXPECT_FALSE(second.SubclassWindow(button)) << "it has an object";
  SendMessage(button, BM_CLICK);
  EXPECT_EQ(first.Detach(), button);
  parent.log.clear();
  SendMessage(button, BM_CLICK);
  EXPECT_EQ(parent.log, "number 101\n") << "a window without an object works on";
  ASSERT_TRUE(second.Attach(button));
  SendMessage(button, BM_CLICK);
  EXPECT_EQ(first.clicks, 1);
  EXPECT_EQ(second.clicks, 1);
  EXPECT_EQ(CWnd::FromHandle(button), &second);
}

struct NewFolder : CDialog {
  using CDialog::CDialog;
  void DoDataExchange(CDataExchange* exchange) override {
    DDX_Control(exchange, 301, name_field);
    DDX_Text(exchange, 301, name);
    DDX_Check(exchange, 303, remember);
    DDX_Radio(exchange, 304, which);
  }
  CEdit name_field;
  std::string name = "Inbox";
  int remember = 1, which = 1;
};

TEST(Dialog, ExchangesItsData) {
  CWinApp app;
  NewFolder dialog(20001);
  testkit::WhenIdle([&] {
    EXPECT_EQ(GetDlgItemText(dialog, 301), "Inbox");
    EXPECT_EQ(IsDlgButtonChecked(dialog, 305), 1u);
    dialog.name_field.SetWindowText("Drafts");
    CheckRadioButton(dialog, 304, 305, 304);
    inject::PressKey(VK_RETURN);
  });
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.name, "Drafts");
  EXPECT_EQ(dialog.which, 0);
}

// A text can be searched through a window beside it. A question about the text must keep the user out of it, wherever
// the user was last.
TEST(Dialog, KeepsItsOwnerFromInputAlsoBesideAnotherWindow) {
  CWinApp app;
  CWnd text;
  ASSERT_TRUE(text.Create({.style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, .cx = 300, .cy = 200}));
  CDialog search;
  ASSERT_TRUE(search.Create(20001, text));
  search.ShowWindow(SW_SHOW);
  for (const HWND active : {text.m_hWnd, search.m_hWnd}) {
    SetActiveWindow(active);
    CDialog question(20001, text);
    testkit::WhenIdle([&] {
      EXPECT_EQ(GetParent(question), active);
      EXPECT_FALSE(text.IsWindowEnabled());
      inject::PressKey(VK_ESCAPE);
    });
    EXPECT_EQ(question.DoModal(), IDCANCEL);
    EXPECT_TRUE(text.IsWindowEnabled());
    EXPECT_EQ(GetActiveWindow(), active);
  }
}

struct Worker : CWinThread {
  const MessageMap& Messages() override {
    static const MessageMap map{CWinThread::Messages(), {On(0x8216, &Worker::OnWork)}};
    return map;
  }
  bool InitInstance() override { return true; }
  int ExitInstance() override {
    done = sum;
    return CWinThread::ExitInstance();
  }
  void OnWork(WPARAM wparam, LPARAM) { sum += int(wparam); }
  int sum = 0;
  std::atomic<int>& done;
  explicit Worker(std::atomic<int>& out) : done(out) {}
};

TEST(WinThread, ServesWhatIsPostedToIt) {
  std::atomic<int> done = 0;
  auto* worker = new Worker(done);
  ASSERT_TRUE(worker->CreateThread());
  const DWORD thread = worker->m_nThreadID;
  EXPECT_TRUE(PostThreadMessage(thread, 0x8216, 40));
  EXPECT_TRUE(PostThreadMessage(thread, 0x8216, 2));
  EXPECT_TRUE(PostThreadMessage(thread, WM_QUIT));
  while (!done) Sleep(1);
  EXPECT_EQ(done, 42);
}

}  // namespace
