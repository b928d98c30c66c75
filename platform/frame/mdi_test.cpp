/*
 * Drives a real main window and its children through activation, zooming, tiling, menus, keys and
 * bars, and checks window states and recorded messages. The fixture builds the frame with its menu
 * before each test and destroys it afterwards. Tests add children through Open, which waits until
 * things are idle, or through Make, which doesn't. Command handlers of the view, the frame and the
 * application write their name into the shared string route, so a test must reset it before it
 * sends a command.
 */
#include <gtest/gtest.h>

#include "platform/frame/control_bar.h"
#include "platform/frame/mdi_child_wnd.h"
#include "platform/frame/status_bar.h"
#include "platform/frame/win_app.h"
#include "platform/window/display_driver.h"
#include "testkit/windows.h"

using testkit::MessageTrace;
using testkit::WaitUntilIdle;

namespace {

enum : unsigned { kCommandOfView = 500, kCommandOfFrame, kCommandOfApp, kUnknownCommand };

std::string route;  // who carried out the last command

struct Page : CView {
  const MessageMap& Messages() override {
    static const MessageMap map{CView::Messages(), {OnCommand(kCommandOfView, &Page::OnOwn)}};
    return map;
  }
  void OnOwn() { route = "view of " + GetDocument()->GetTitle(); }
  void OnDraw(HDC) override {}
  // Keeps the last state it was told, so a test can check that the view losing activation hears of
  // it too.
  void OnActivateView(bool activate, CView* activated, CView* deactivated) override {
    CView::OnActivateView(activate, activated, deactivated);
    active = activate;
  }
  bool active = false;
};

struct Bar : CControlBar {
  // The width exceeds that of the frame and is cut to it by the layout; the height of 30 is what
  // BarsTakeTheirPlaceFirst counts on.
  SIZE CalcFixedLayout(bool, bool) override { return {32767, 30}; }
  void OnUpdateCmdUI(CFrameWnd*, bool) override {}
};

struct Main : CMDIFrameWnd {
  const MessageMap& Messages() override {
    static const MessageMap map{CMDIFrameWnd::Messages(), {OnCommand(kCommandOfFrame, &Main::OnOwn)}};
    return map;
  }
  void OnOwn() { route = "frame"; }
  Bar bar;
  CStatusBar status;
};

struct App : CWinApp {
  const MessageMap& Messages() override {
    static const MessageMap map{CWinApp::Messages(), {OnCommand(kCommandOfApp, &App::OnOwn)}};
    return map;
  }
  void OnOwn() { route = "app"; }
};

class Mdi : public testing::Test {
 protected:
  Mdi() {
    HMENU menu = CreateMenu(), file = CreatePopupMenu();
    windows = CreatePopupMenu();
    for (unsigned id : {kCommandOfView, kCommandOfFrame, kCommandOfApp, kUnknownCommand})
      AppendMenu(file, MF_STRING, id, "Command");
    // This one command lies in the range that GetWindowMenuPopup looks for, which makes the popup
    // the window menu and lets the frame list its children there.
    AppendMenu(windows, MF_STRING, ID_WINDOW_CASCADE, "&Cascade");
    AppendMenu(menu, MF_STRING, file, "&File");
    AppendMenu(menu, MF_STRING, windows, "&Window");
    app.m_pMainWnd = frame = new Main;
    frame->Create(
        {.name = "Reader", .style = WS_OVERLAPPEDWINDOW, .x = 10, .y = 10, .cx = 640, .cy = 480, .menu = menu});
    frame->ShowWindow(SW_SHOW);
    WaitUntilIdle();
  }
  ~Mdi() override {
    frame->DestroyWindow();
    WaitUntilIdle();
    // A WM_QUIT left over from closing the main window would end the message loop of the next
    // test, so it is taken out of the queue.
    MSG quit;
    PeekMessage(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
  }

  CMDIChildWnd* Open(const std::string& title) {
    CMDIChildWnd* const child = Make(title);
    WaitUntilIdle();
    return child;
  }
  // Returns without waiting, so a window procedure can call it in the middle of a message, as the
  // first test does. The context hands the document and the maker of its view to the child while
  // that is being created; the first update follows once the title is set.
  CMDIChildWnd* Make(const std::string& title) {
    auto* document = new CDocument;
    CCreateContext context{document, [] { return new Page; }};
    auto* child = new CMDIChildWnd;
    child->Create({.name = title, .parent = *frame, .parameter = &context});
    document->SetTitle(title);
    child->InitialUpdateFrame(document);
    return child;
  }

  App app;
  Main* frame;
  HMENU windows;
};

// What is typed next is meant for it. The user is in a tool by then, and stays there.
TEST_F(Mdi, AChildThatOpensForOldInputTakesTheFocus) {
  const HWND view = Open("One")->GetActiveView()->m_hWnd;
  CWnd tool;
  ASSERT_TRUE(
      tool.Create({.style = WS_POPUP | WS_CAPTION | WS_VISIBLE, .x = 700, .cx = 100, .cy = 100, .parent = *frame}));
  CMDIChildWnd* opened = nullptr;
  // The old view opens a new child while it handles a key press or a button release, as a list
  // does that opens the chosen entry.
  SetWindowProc(view, [&](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_KEYDOWN || message == WM_LBUTTONUP) opened = Make("Two");
    return DefWindowProc(window, message, wparam, lparam);
  });
  for (const bool by_mouse : {false, true}) {
    SetFocus(view);
    // The press is served before the release is queued, so that in the mouse round only the
    // release is still waiting when the tool becomes active.
    if (by_mouse) inject::PressMouse(ClientToScreen(view, {5, 5}));
    AfxServeWaitingMessages();
    // The input is queued first and the tool activated after it, but both are served together
    // below. The child therefore opens for input that is older than the user's move to the tool.
    by_mouse ? inject::ReleaseMouse(ClientToScreen(view, {5, 5})) : input::KeyEvent(*frame, {VK_F2});
    input::Activated(tool, true, true);
    AfxServeWaitingMessages();
    ASSERT_TRUE(opened);
    // The new child may not pull the focus out of the tool. Once the frame is active again, the
    // focus goes to the new child's view and not back to the one that had it before.
    EXPECT_EQ(GetFocus(), tool.m_hWnd) << by_mouse;
    input::Activated(*frame, true, true);
    AfxServeWaitingMessages();
    EXPECT_EQ(GetFocus(), opened->GetActiveView()->m_hWnd) << by_mouse;
    // Resetting the pointer makes the assertion in the second round prove that the mouse opened a
    // child of its own.
    std::exchange(opened, nullptr)->DestroyWindow();
  }
  // The procedure above refers to local variables, so it is replaced before they go out of scope.
  SetWindowProc(view, DefWindowProc);
  tool.DestroyWindow();
}

// The program has stood still meanwhile.
TEST_F(Mdi, AMenuTakesNoKeysFromTheWindowToWhichTheUserHasGoneOn) {
  const HWND view = Open("One")->GetActiveView()->m_hWnd;
  CWnd tool;
  ASSERT_TRUE(tool.Create({.style = WS_POPUP | WS_CAPTION | WS_VISIBLE, .cx = 100, .cy = 100, .parent = *frame}));
  // The first round only enters the menu bar with F10; the second also opens the Window popup with
  // its letter W.
  for (const bool opens_menu : {false, true}) {
    SetFocus(view);
    AfxServeWaitingMessages();
    MessageTrace typed{{{tool, "tool"}, {view, "view"}}, {WM_CHAR, WM_COMMAND}};
    input::KeyEvent(*frame, {VK_F10});
    input::KeyEvent(*frame, {.code = VK_F10, .down = false});
    if (opens_menu) input::KeyEvent(*frame, {'W', "w"});
    input::Activated(tool, true);
    // C is also the letter of Cascade in the open popup, so a menu that still took keys would
    // swallow it. The codes 99 and 121 expected below are the small c and y, both delivered to the
    // tool.
    for (const input::Key& key : {input::Key{'C', "c"}, {'Y', "y"}}) input::KeyEvent(tool, key);
    AfxServeWaitingMessages();
    EXPECT_EQ(typed.Take(), "tool WM_CHAR 99\ntool WM_CHAR 121\n") << opens_menu;
  }
  tool.DestroyWindow();
}

TEST_F(Mdi, ActivatesOneChildAfterTheOther) {
  CMDIChildWnd *one = Open("One"), *two = Open("Two");
  EXPECT_EQ(frame->MDIGetActive(), two);
  EXPECT_EQ(GetFocus(), two->GetActiveView()->m_hWnd);
  MessageTrace trace({{*one, "one"}, {*two, "two"}}, {WM_MDIACTIVATE, WM_NCACTIVATE});
  testkit::Click(one->GetActiveView()->m_hWnd, {5, 5});
  WaitUntilIdle();
  // The loser hears of the change before the gainer. Both get the same WM_MDIACTIVATE parameters,
  // the loser first and the gainer second, so each can tell its part by comparing them with its
  // own handle.
  EXPECT_EQ(trace.Take(),
            "two WM_NCACTIVATE 0 0\ntwo WM_MDIACTIVATE two one\n"
            "one WM_NCACTIVATE 1 0\none WM_MDIACTIVATE two one\n");
  EXPECT_EQ(GetFocus(), one->GetActiveView()->m_hWnd);
  EXPECT_FALSE(static_cast<Page*>(two->GetActiveView())->active);
  one->DestroyWindow();
  EXPECT_EQ(frame->MDIGetActive(), two);
  // This child was the second and had the next higher id; it moved down when the first was
  // destroyed.
  EXPECT_EQ(two->GetDlgCtrlID(), kFirstMdiChild) << "ids stay without gaps";
  two->DestroyWindow();
  EXPECT_EQ(frame->MDIGetActive(), nullptr);
}

TEST_F(Mdi, ZoomedChildJoinsItsFrame) {
  CMDIChildWnd* one = Open("One");
  const HWND client = frame->m_hWndMDIClient;
  MessageTrace trace({{*one, "one"}}, {WM_SIZE});
  one->MDIMaximize();
  const RECT area = GetClientRect(client);  // by now without its edge
  EXPECT_TRUE(
      trace.Take().ends_with("one WM_SIZE " + std::to_string(area.right) + "," + std::to_string(area.bottom) + "\n"));
  // On a child with a frame this corner would belong to the border. Here it hits the client area,
  // so nothing of the border is left while the child is zoomed.
  EXPECT_EQ(one->SendMessage(WM_NCHITTEST, 0, MAKELPARAM(one->GetWindowRect().left, one->GetWindowRect().top)),
            HTCLIENT);
  EXPECT_EQ(frame->GetWindowText(), "Reader - [One]");

  // A child opened while another is zoomed takes over the zoomed state, and the former one falls
  // back to its normal size.
  CMDIChildWnd* two = Open("Two");
  bool zoomed = false;
  EXPECT_EQ(frame->MDIGetActive(&zoomed), two);
  EXPECT_TRUE(zoomed);
  EXPECT_FALSE(one->IsZoomed());
  EXPECT_EQ(frame->GetWindowText(), "Reader - [Two]");
  EXPECT_EQ(GetFocus(), two->GetActiveView()->m_hWnd);

  // Children and pages are all traced for WM_SETFOCUS, so the single focus line expected below
  // shows that the focus goes straight from one page to the other, without a stop at a child
  // window.
  MessageTrace swap(
      {{*one, "one"}, {*two, "two"}, {*two->GetActiveView(), "page two"}, {*one->GetActiveView(), "page one"}},
      {WM_MDIACTIVATE, WM_SETFOCUS});
  frame->MDIActivate(*one);
  EXPECT_EQ(swap.Take(), "two WM_MDIACTIVATE two one\none WM_MDIACTIVATE two one\npage one WM_SETFOCUS page two\n");
  EXPECT_TRUE(one->IsZoomed());
  EXPECT_FALSE(two->IsZoomed());
  // A zoomed child has to follow the client area when the frame changes its size.
  frame->SetWindowPos(0, 0, 0, 500, 400, SWP_NOMOVE | SWP_NOZORDER);
  EXPECT_EQ(one->GetWindowRect(), MapWindowRect(client, 0, GetClientRect(client)));
  one->MDIRestore();
  EXPECT_EQ(frame->GetWindowText(), "Reader");
}

// The mail programs show a minimized window as a small child without a frame.
TEST_F(Mdi, ChildrenMayLoseTheirFrameAndComeBack) {
  CMDIChildWnd *one = Open("One"), *two = Open("Two");
  const DWORD style = two->GetStyle();
  const RECT client = two->GetClientRect();
  WINDOWPLACEMENT before;
  ASSERT_TRUE(two->GetWindowPlacement(&before));
  two->ShowWindow(SW_HIDE);
  EXPECT_EQ(frame->MDIGetActive(), two) << "hiding leaves it active";
  SetWindowStyle(*two, WS_CHILD | WS_CLIPSIBLINGS);
  WINDOWPLACEMENT icon;
  icon.showCmd = SW_SHOWNORMAL;
  // The rectangle is 41 - 5 = 36 wide and 336 - 300 = 36 high. Without a frame the client area has
  // the same size.
  icon.rcNormalPosition = {5, 300, 41, 336};
  ASSERT_TRUE(two->SetWindowPlacement(icon));
  EXPECT_EQ(two->GetClientRect(), (RECT{0, 0, 36, 36}));
  frame->MDINext();
  EXPECT_EQ(frame->MDIGetActive(), one);

  two->ShowWindow(SW_HIDE);
  // The saved style contains WS_VISIBLE. It is removed here so that the window is still hidden
  // when SetWindowPlacement shows it, which is what makes it the active child again.
  SetWindowStyle(*two, style & ~DWORD{WS_VISIBLE});
  ASSERT_TRUE(two->SetWindowPlacement(before));
  EXPECT_EQ(two->GetClientRect(), client);
  EXPECT_EQ(frame->MDIGetActive(), two);
}

TEST_F(Mdi, TilesItsChildren) {
  std::vector<CMDIChildWnd*> children;
  for (int i = 0; i < 5; i++) children.push_back(Open("Box"));
  EnableWindow(*children[0], false);  // as the programs do with those that stay where they are
  ::SendMessage(frame->m_hWndMDIClient, WM_MDITILE, MDITILE_VERTICAL | MDITILE_SKIPDISABLED);
  const RECT area = GetClientRect(frame->m_hWndMDIClient);
  int covered = 0;
  for (CMDIChildWnd* child : children) {
    const RECT place = child->GetWindowRect();
    // The four enabled children must add up to exactly the client area. The disabled one is
    // skipped by the tiling, so it doesn't count.
    if (child != children[0]) covered += Width(place) * Height(place);
  }
  EXPECT_EQ(covered, area.right * area.bottom);
  children[1]->ShowWindow(SW_HIDE);
  children[2]->ShowWindow(SW_HIDE);
  ::SendMessage(frame->m_hWndMDIClient, WM_MDITILE, MDITILE_VERTICAL | MDITILE_SKIPDISABLED);
  // With one child disabled and two hidden, only the last two are tiled, and each gets the full
  // height.
  EXPECT_EQ(Height(children[4]->GetWindowRect()), area.bottom) << "side by side";
}

TEST_F(Mdi, KeysReachTheFrame) {
  static const Accelerators keys{20030, {{"Ctrl+R", kCommandOfFrame}}};
  frame->m_pAccelTable = &keys;
  CMDIChildWnd *one = Open("One"), *two = Open("Two");
  route = {};
  inject::PressKey('R', MK_CONTROL);
  inject::PressKey(VK_F6, MK_CONTROL);
  // PeekMessage only asks whether something is waiting; PumpMessage takes it out. Going through
  // the application's pump matters, because accelerators and MDI keys are translated before a
  // message is dispatched.
  for (MSG next; PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);) app.PumpMessage();
  EXPECT_EQ(route, "frame");
  // Ctrl+F6 has gone from the second child to the first, which must now also be on top of its
  // siblings. Ctrl+F4 below then closes it and leaves the second one active.
  EXPECT_EQ(frame->MDIGetActive(), one);
  EXPECT_EQ(::GetWindow(frame->m_hWndMDIClient, GW_CHILD), one->m_hWnd);
  inject::PressKey(VK_F4, MK_CONTROL);
  for (MSG next; PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);) app.PumpMessage();
  EXPECT_EQ(frame->MDIGetActive(), two);
}

TEST_F(Mdi, ListsItsChildren) {
  for (int i = 1; i <= 11; i++) Open("Box " + std::to_string(i));
  frame->SendMessage(WM_INITMENUPOPUP, WPARAM(windows), 1);
  frame->SendMessage(WM_INITMENUPOPUP, WPARAM(windows), 1);  // the list is made anew, not longer
  // The sum stands for Cascade, a separator, nine children and the entry for the remaining ones.
  // Children thus start at position 2 and the ninth is at position 10. Box 11 was opened last and
  // is active, so it stands there in place of Box 9.
  ASSERT_EQ(GetMenuItemCount(windows), 1 + 1 + 9 + 1);
  EXPECT_EQ(GetMenuString(windows, 2, MF_BYPOSITION), "&1 Box 1");
  EXPECT_EQ(GetMenuString(windows, 10, MF_BYPOSITION), "&9 Box 11") << "the active one always shows";
  EXPECT_TRUE(GetMenuState(windows, 10, MF_BYPOSITION) & MF_CHECKED);
  EXPECT_EQ(GetMenuItemID(windows, 11), kMoreMdiChildren);
  // Ids count from kFirstMdiChild, so adding 2 picks the third child, though the ninth entry of
  // the menu was the eleventh.
  frame->SendMessage(WM_COMMAND, kFirstMdiChild + 2);
  EXPECT_EQ(frame->MDIGetActive()->GetWindowText(), "Box 3");
}

TEST_F(Mdi, SendsCommandsToWhoCarriesThemOut) {
  Open("One");
  for (const auto& [command, by] : {std::pair{kCommandOfView, "view of One"}, std::pair{kCommandOfFrame, "frame"},
                                    std::pair{kCommandOfApp, "app"}, std::pair{kUnknownCommand, "nobody"}}) {
    // Stays as it is when no handler runs, which is the expected outcome for the unknown command.
    route = "nobody";
    frame->SendMessage(WM_COMMAND, command);
    EXPECT_EQ(route, by);
  }
  const HMENU file = GetSubMenu(GetMenu(*frame), 0);
  // Opening a popup brings its items up to date. The view's command has no update handler, yet
  // stays enabled because a command handler exists; an item with neither is grayed.
  frame->SendMessage(WM_INITMENUPOPUP, WPARAM(file), 0);
  EXPECT_FALSE(GetMenuState(file, kCommandOfView, MF_BYCOMMAND) & MF_GRAYED);
  EXPECT_TRUE(GetMenuState(file, kUnknownCommand, MF_BYCOMMAND) & MF_GRAYED);
}

TEST_F(Mdi, BarsTakeTheirPlaceFirst) {
  frame->bar.Create({.style = WS_CHILD | WS_VISIBLE | CBRS_TOP, .parent = *frame, .id = 0xE8A0});
  frame->status.Create(*frame);
  const unsigned panes[] = {0, ID_INDICATOR_CAPS};
  frame->status.SetIndicators(panes);
  frame->RecalcLayout();
  const RECT all = frame->GetClientRect();
  // Turns screen coordinates into those of the frame's client area, so the places can be compared
  // with each other and with its size.
  const auto place = [&](HWND window) { return MapWindowRect(0, *frame, GetWindowRect(window)); };
  const RECT client = place(frame->m_hWndMDIClient), status = place(frame->status);
  EXPECT_EQ(place(frame->bar), (RECT{0, 0, all.right, 30}));
  EXPECT_EQ(client.top, 30);
  EXPECT_EQ(client.bottom, status.top);
  EXPECT_EQ(status.bottom, all.bottom);
  // A hidden bar gives up its 30 pixels at the next layout, and the client area moves up to 0.
  frame->bar.ShowWindow(SW_HIDE);
  frame->RecalcLayout();
  EXPECT_EQ(place(frame->m_hWndMDIClient).top, 0);
}

TEST_F(Mdi, NumbersTheWindowsOfADocument) {
  CMDIChildWnd* one = Open("One");
  CDocument* document = one->GetActiveDocument();
  // The maker for documents is null because CreateNewFrame is given a document that exists
  // already.
  CMultiDocTemplate again(1, {nullptr, [] { return new CMDIChildWnd; }, [] { return new Page; }});
  CFrameWnd* second = again.CreateNewFrame(document);
  ASSERT_TRUE(second);
  again.InitialUpdateFrame(second, document);
  // Numbers appear only while a document has more than one window, so the first title changes as
  // well, and changes back when the second window is gone.
  EXPECT_EQ(one->GetWindowText() + "," + second->GetWindowText(), "One:1,One:2");
  second->DestroyWindow();
  EXPECT_EQ(one->GetWindowText(), "One");
}

}  // namespace
