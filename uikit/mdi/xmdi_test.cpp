/*
 * Exercises the main frame, its client, the document windows and their icons with real windows and
 * injected mouse and keyboard input. The fixture builds a frame, the tests open children in it,
 * and positions are compared in client coordinates. Menus and dialogs run their own loops inside
 * the call that opens them, so their input is queued with WhenIdle beforehand. The last test
 * checks the wrapping of titles without any window.
 */
#include <gtest/gtest.h>

#include "core/app/window_messages.h"
#include "platform/frame/win_app.h"
#include "platform/menus/menu.h"
#include "platform/window/input_clock.h"
#include "testkit/windows.h"
#include "uikit/kit_query.h"
#include "uikit/mdi/caption_animation.h"
#include "uikit/mdi/title_text.h"
#include "uikit/mdi/xmdi_child_wnd.h"
#include "uikit/mdi/xmdi_frame_wnd.h"
#include "uikit/views/xmdi_document.h"
#include "uikit/views/xmdi_view.h"

using testkit::MessageTrace;
using testkit::WaitUntilIdle;
using testkit::WhenIdle;

namespace uikit {
namespace {

struct Page : XMDIView {
  void OnDraw(HDC) override {}
};

// Remembers the last kind of size the window was told. That makes a minimized kit window
// observable through WM_SIZE although the system doesn't see it as iconic. The base handler runs
// first, so last_size is written after its work is done.
struct Frame : XMDIChildWnd {
  const MessageMap& Messages() override {
    static const MessageMap map{XMDIChildWnd::Messages(), {On(WM_SIZE, &Frame::OnSize)}};
    return map;
  }
  void OnSize(UINT kind, int cx, int cy) {
    XMDIChildWnd::OnSize(kind, cx, cy);
    last_size = kind;
  }
  UINT last_size = SIZE_RESTORED;
};

class Mdi : public testing::Test {
 protected:
  Mdi() {
    app.m_pMainWnd = frame = new XMDIFrameWnd;
    const HMENU bar = CreateMenu(), windows = CreatePopupMenu();
    AppendMenu(windows, MF_STRING, ID_WINDOW_CASCADE, "&Cascade");
    AppendMenu(bar, MF_STRING, windows, "&Window");
    frame->Create({.name = "Mail", .style = WS_OVERLAPPEDWINDOW, .x = 10, .y = 10, .cx = 640, .cy = 480, .menu = bar});
    frame->ShowWindow(SW_SHOW);
    WaitUntilIdle();
  }
  // The mouse options are global and would leak into the next test. Destroying the main window can
  // leave a WM_QUIT in the thread's queue, which would end the next test's message loop early, so
  // it is taken out.
  ~Mdi() override {
    mouse_options = {};
    frame->DestroyWindow();
    WaitUntilIdle();
    MSG quit;
    PeekMessage(&quit, 0, WM_QUIT, WM_QUIT, PM_REMOVE);
  }

  // Stops short of the initial update, so a test can apply a stored placement to a window that
  // hasn't been opened yet. Open() goes on from here and waits until things have settled.
  Frame* Make(const std::string& title) {
    auto* document = new XMDIDocument;
    CCreateContext context{document, [] { return new Page; }};
    auto* child = new Frame;
    child->Create({.name = title, .x = 40, .y = 30, .cx = 300, .cy = 200, .parent = *frame, .parameter = &context});
    document->SetTitle(title);
    return child;
  }
  Frame* Open(const std::string& title) {
    Frame* child = Make(title);
    child->InitialUpdateFrame(child->GetActiveDocument());
    WaitUntilIdle();
    return child;
  }
  HWND Client() const { return frame->m_hWndMDIClient; }
  RECT Place(HWND window) const { return MapWindowRect(0, Client(), GetWindowRect(window)); }
  // Relies on the title being placed directly behind its icon; gives null if another kind of
  // window follows.
  XMDIIconTitle* TitleOf(const CWnd& icon) const {
    const HWND window = icon.GetWindow(GW_HWNDNEXT);
    return CWnd::FromHandle<XMDIIconTitle>(window);
  }
  // The first move of 8 pixels is there to get past the distance below which a press still counts
  // as a click. Waiting after each step lets the drag begin before the mouse jumps to its goal.
  // The icon ends up centred on that point.
  void Drag(HWND window, POINT to_in_client) {
    const POINT from = ClientToScreen(window, {10, 10}), to = ClientToScreen(Client(), to_in_client);
    inject::PressMouse(from);
    WaitUntilIdle();
    inject::MoveMouse({from.x + 8, from.y});
    WaitUntilIdle();
    inject::MoveMouse(to);
    WaitUntilIdle();
    inject::ReleaseMouse(to);
    WaitUntilIdle();
  }

  CWinApp app;
  XMDIFrameWnd* frame;
};

TEST_F(Mdi, MinimizesToAnIconAndComesBack) {
  Frame *one = Open("In tray"), *two = Open("Out tray");
  const RECT before = Place(*two), client = two->GetClientRect();
  MessageTrace trace({{*one, "one"}, {*two, "two"}}, {WM_MDIACTIVATE, WM_NCACTIVATE});
  two->SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
  // The window that loses the activation is told first, then the one that gains it.
  EXPECT_EQ(trace.Take(),
            "two WM_NCACTIVATE 0 0\ntwo WM_MDIACTIVATE two one\n"
            "one WM_NCACTIVATE 1 0\none WM_MDIACTIVATE two one\n");
  EXPECT_EQ(two->last_size, UINT(SIZE_MINIMIZED));
  // Minimized is the kit's own state; the system still sees an ordinary window of the size of an
  // icon box.
  EXPECT_TRUE(two->IsMinimized());
  EXPECT_FALSE(two->IsIconic());
  EXPECT_EQ(frame->MDIGetActive(), one);
  EXPECT_EQ(GetFocus(), one->GetActiveView()->m_hWnd);
  const RECT icon = Place(*two);
  EXPECT_EQ((SIZE{Width(icon), Height(icon)}), GetIconBoxSize());
  const XMDIIconTitle* title = TitleOf(*two);
  ASSERT_TRUE(title);
  EXPECT_TRUE(title->IsWindowVisible());
  EXPECT_EQ(title->GetWindowText(), "Out tray");
  EXPECT_EQ(Place(*title).top, icon.bottom);
  // The frame still counts the view as shown while its window is hidden, so it can come back on
  // restoring.
  EXPECT_TRUE(two->IsViewShown(*two->GetActiveView()));
  EXPECT_FALSE(IsWindowVisible(*two->GetActiveView()));
  // A new document title has to reach the icon's title window, too.
  two->GetActiveDocument()->SetTitle("Pending");
  EXPECT_EQ(title->GetWindowText(), "Pending");

  // Opening by double click must bring back the same frame, client size, activation and focus.
  testkit::DoubleClick(*two, {10, 10});
  WaitUntilIdle();
  EXPECT_FALSE(two->IsMinimized());
  EXPECT_EQ(two->last_size, UINT(SIZE_RESTORED));
  EXPECT_EQ(Place(*two), before);
  EXPECT_EQ(two->GetClientRect(), client);
  EXPECT_EQ(frame->MDIGetActive(), two);
  EXPECT_EQ(GetFocus(), two->GetActiveView()->m_hWnd);

  two->ShowFrame(SW_MINIMIZE);
  EXPECT_EQ(Place(*two), icon) << "to the same place as before";
}

TEST_F(Mdi, AMaximizedWindowComesBackMaximized) {
  XMDIChildWnd* one = Open("One");
  one->MDIMaximize();
  ASSERT_TRUE(one->IsZoomed());
  one->SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
  // With the maximized window gone, its name disappears from the frame's caption.
  EXPECT_EQ(frame->GetWindowText(), "Mail");
  EXPECT_FALSE(one->IsZoomed());
  one->SendMessage(WM_SYSCOMMAND, SC_RESTORE);
  EXPECT_TRUE(one->IsZoomed());
  EXPECT_EQ(frame->GetWindowText(), "Mail - [One]");
  // The first restore led from the icon to maximized, the second leads to the normal size.
  one->SendMessage(WM_SYSCOMMAND, SC_RESTORE);
  EXPECT_FALSE(one->IsZoomed());
}

// What the programs write into the settings, and read when they start again.
TEST_F(Mdi, ComesBackInTheNextSession) {
  XMDIChildWnd* before = Open("Waste");
  const RECT normal = Place(*before);
  before->MDIMaximize();
  before->ShowFrame(SW_MINIMIZE);
  Drag(*before, {300, 120});
  const RECT icon = Place(*before);
  // 18 is half of the 36 pixel box, so the icon's centre lies where the mouse let go.
  EXPECT_EQ((POINT{icon.left + 18, icon.top + 18}), (POINT{300, 120}));
  const WINDOWPLACEMENT kept = before->GetFramePlacement();
  EXPECT_EQ(kept.showCmd, UINT(SW_SHOWMINIMIZED));
  // The normal rectangle survives both maximizing and minimizing, because it is what the last
  // restore needs.
  EXPECT_EQ(kept.rcNormalPosition, normal);
  before->DestroyWindow();

  XMDIChildWnd* after = Make("Waste");
  WINDOWPLACEMENT read = kept;
  // Only the show command is replaced. That the window was maximized before must come out of the
  // rest of the placement, as the first restore below shows.
  read.showCmd = SW_SHOWMINNOACTIVE;
  after->FitPlacement(read);
  ASSERT_TRUE(after->SetFramePlacement(read));
  EXPECT_TRUE(after->IsMinimized());
  EXPECT_EQ(Place(*after), icon);
  after->SendMessage(WM_SYSCOMMAND, SC_RESTORE);
  EXPECT_TRUE(after->IsZoomed());
  after->SendMessage(WM_SYSCOMMAND, SC_RESTORE);
  EXPECT_EQ(Place(*after), normal);
}

TEST_F(Mdi, BringsStoredPlacesIntoSight) {
  const RECT client = GetClientRect(Client());
  XMDIChildWnd* child = Make("A window with a long title below its icon");
  // Both the icon place and the normal rectangle lie far outside the client, as if they had been
  // stored on a larger screen.
  WINDOWPLACEMENT placement{.showCmd = SW_SHOWMINNOACTIVE, .ptMinPosition = {2000, 1500}};
  placement.rcNormalPosition = {900, 700, 1200, 900};
  child->FitPlacement(placement);
  child->SetFramePlacement(placement);
  const RECT icon = Place(*child), title = Place(*TitleOf(*child));
  EXPECT_EQ(IntersectRect(client, icon), icon);
  EXPECT_EQ(IntersectRect(client, title), title);
  child->ShowFrame(SW_RESTORE);
  // The rectangle keeps its size of 300 by 200 and is pushed back into the lower right corner.
  EXPECT_EQ(Place(*child), (RECT{client.right - 300, client.bottom - 200, client.right, client.bottom}));
}

TEST_F(Mdi, StaysInSightWhenThereIsNoRoomForAnIcon) {
  XMDIChildWnd* child = Open("One");
  // So small a frame leaves no grid cell in the client. Minimizing is then refused, since the
  // window would have nowhere to go.
  frame->SetWindowPos(0, 0, 0, 200, 90, SWP_NOMOVE | SWP_NOZORDER);
  child->SendMessage(WM_SYSCOMMAND, SC_MINIMIZE);
  EXPECT_FALSE(child->IsMinimized());
  EXPECT_TRUE(child->IsWindowVisible());
}

TEST_F(Mdi, IconsAreDraggedAndClicked) {
  XMDIChildWnd* icon = Open("One");
  icon->ShowFrame(SW_SHOWMINIMIZED);
  const RECT before = Place(*icon);
  const POINT on_icon = icon->ClientToScreen({18, 18});

  // A trembling hand doesn't drag; the click opens the icon's menu.
  inject::PressMouse(on_icon);
  // Two pixels to the side and one up is still a click.
  inject::MoveMouse({on_icon.x + 2, on_icon.y - 1});
  std::string states;
  // Releasing the button opens the menu, whose loop runs inside the wait below. The check and the
  // Escape key must therefore be queued before the release.
  WhenIdle([&] {
    EXPECT_TRUE(icon->IsWindowVisible());
    inject::PressKey(VK_ESCAPE);
  });
  inject::ReleaseMouse(on_icon);
  WaitUntilIdle();
  EXPECT_EQ(Place(*icon), before);

  // By its title, beyond the edge of the client.
  XMDIIconTitle* title = TitleOf(*icon);
  const POINT from = title->ClientToScreen({5, 5});
  inject::PressMouse(from);
  WaitUntilIdle();
  inject::MoveMouse({from.x + 30, from.y - 60});
  WaitUntilIdle();
  EXPECT_FALSE(icon->IsWindowVisible()) << "the mouse carries it";
  EXPECT_FALSE(title->IsWindowVisible());
  const POINT to = ClientToScreen(Client(), {200, 100});
  inject::MoveMouse(to);
  inject::ReleaseMouse(to);
  WaitUntilIdle();
  // The drop at (200, 100) less half a box gives (182, 82), and adding 36 gives (218, 118). The
  // title then starts at 118.
  EXPECT_EQ(Place(*icon), (RECT{182, 82, 218, 118}));
  EXPECT_EQ(Place(*title).top, 118);
  EXPECT_TRUE(title->IsWindowVisible());
  EXPECT_EQ(icon->GetFramePlacement().ptMinPosition, (POINT{182, 82}));

  // To the edge: the title stays in sight.
  const RECT client = GetClientRect(Client());
  // The mouse goes to the last row of the client, but the icon stops early enough to leave room
  // for its title.
  Drag(*icon, {300, client.bottom - 1});
  EXPECT_EQ(Place(*title).bottom, client.bottom);
  Drag(*icon, {200, 100});

  // Something takes the mouse away in the midst: the icon is back where it was.
  inject::PressMouse(icon->ClientToScreen({18, 18}));
  inject::MoveMouse(ClientToScreen(Client(), {400, 100}));
  WaitUntilIdle();
  ASSERT_FALSE(icon->IsWindowVisible());
  // Cancelling must show the icon again at its old place, and the later release of the button must
  // not drop it anywhere.
  icon->SendMessage(WM_CANCELMODE);
  EXPECT_TRUE(icon->IsWindowVisible());
  EXPECT_EQ(Place(*icon), (RECT{182, 82, 218, 118}));
  inject::ReleaseMouse(ClientToScreen(Client(), {400, 100}));
  WaitUntilIdle();
  EXPECT_TRUE(icon->IsMinimized());

  // It closes while it is dragged.
  inject::PressMouse(icon->ClientToScreen({18, 18}));
  inject::MoveMouse(ClientToScreen(Client(), {400, 100}));
  WaitUntilIdle();
  icon->DestroyWindow();
  // Neither the icon nor its title may remain in the client when the window is destroyed in
  // mid-drag.
  EXPECT_EQ(GetTopWindow(Client()), 0u);
  inject::ReleaseMouse(ClientToScreen(Client(), {400, 100}));
  WaitUntilIdle();
}

TEST_F(Mdi, KeysOpenTheIconsMenu) {
  XMDIChildWnd *one = Open("One"), *two = Open("Two");
  two->ShowFrame(SW_SHOWMINIMIZED);
  ASSERT_EQ(frame->MDIGetActive(), two);
  // Alt and hyphen, then the letter of "Restore".
  WhenIdle([] { inject::TypeText("r"); });
  frame->SendMessage(WM_SYSCOMMAND, SC_KEYMENU, '-');
  WaitUntilIdle();
  EXPECT_FALSE(two->IsMinimized());

  // "Move", then the arrow keys.
  two->ShowFrame(SW_SHOWMINIMIZED);
  const RECT before = Place(*two);
  // Returns where the icon is after two steps right, one step up and a last key, which either
  // confirms or cancels the move.
  const auto move_by_keys = [&](int last) {
    WhenIdle([] { inject::TypeText("m"); });
    // Each key starts from where the display reports the mouse.
    for (int key : std::vector<int>{VK_RIGHT, VK_RIGHT, VK_UP, last}) WhenIdle([=] { inject::PressKey(key); });
    frame->SendMessage(WM_SYSCOMMAND, SC_KEYMENU, '-');
    WaitUntilIdle();
    return Place(*two);
  };
  // Escape takes back the steps that were already made.
  EXPECT_EQ(move_by_keys(VK_ESCAPE), before);
  EXPECT_TRUE(two->IsWindowVisible());
  // Each arrow key moves by 8 pixels: two to the right make 16, one up makes -8.
  EXPECT_EQ(move_by_keys(VK_RETURN), OffsetRect(before, 16, -8));
  two->ShowFrame(SW_RESTORE);

  one->ShowFrame(SW_MINIMIZE);
  WaitUntilIdle();
  // Control and F6 switch to the next window, here an icon. It becomes active but stays minimized,
  // so the focus remains with the client.
  inject::PressKey(VK_F6, MK_CONTROL);
  for (MSG next; PeekMessage(&next, 0, 0, 0, PM_NOREMOVE);) app.PumpMessage();
  EXPECT_EQ(frame->MDIGetActive(), one);
  EXPECT_TRUE(one->IsMinimized());
  EXPECT_EQ(GetFocus(), Client()) << "a hidden view gets no keys";
}

TEST_F(Mdi, ADoubleClickOpensAnIconWhoseMenuIsOpen) {
  XMDIChildWnd* icon = Open("One");
  icon->ShowFrame(SW_SHOWMINIMIZED);
  const auto click = [at = icon->ClientToScreen({10, 10})] {
    inject::PressMouse(at);
    inject::ReleaseMouse(at);
  };
  // Kept alive across both clicks, so that they are close enough in time to make a double click.
  const input::OneMoment moment;
  // Queued before the menu opens, because the next call doesn't return until the menu has closed.
  // The second click then follows from here.
  WhenIdle(click);  // closes the menu
  frame->SendMessage(WM_SYSCOMMAND, SC_KEYMENU, '-');
  click();
  WaitUntilIdle();
  EXPECT_FALSE(icon->IsMinimized());
}

TEST_F(Mdi, OneClickOpensWhenTheUserWantsIt) {
  XMDIChildWnd* icon = Open("One");
  icon->ShowFrame(SW_SHOWMINIMIZED);
  mouse_options.single_click = true;
  // The title must claim the click and report its own client area, not the owner's.
  KitQuery query{.over = true, .point = {5, 5}};
  EXPECT_EQ(TitleOf(*icon)->SendMessage(wm::kClickQuery, 0, LPARAM(&query)), kTakesPart);
  EXPECT_EQ(query.area, TitleOf(*icon)->GetClientRect());
  // A single click is enough now; the fixture's destructor resets the option.
  testkit::Click(*icon, {10, 10});
  WaitUntilIdle();
  EXPECT_FALSE(icon->IsMinimized());
}

TEST_F(Mdi, ArrangesIconsAndWindowsApart) {
  std::vector<XMDIChildWnd*> children;
  for (int i = 0; i < 5; i++) children.push_back(Open("Box " + std::to_string(i)));
  for (int i = 0; i < 3; i++) children[size_t(i)]->ShowFrame(SW_SHOWMINNOACTIVE);
  // One icon is moved off the grid, so the steps below can tell leaving alone, lining up and
  // packing apart.
  Drag(*children[1], {350, 90});
  std::vector<RECT> icons;
  for (int i = 0; i < 3; i++) icons.push_back(Place(*children[size_t(i)]));
  ::SendMessage(Client(), WM_MDITILE, MDITILE_VERTICAL);
  // Tiling must leave the icons where they are, although the system takes them for ordinary
  // windows.
  for (int i = 0; i < 3; i++) EXPECT_EQ(Place(*children[size_t(i)]), icons[size_t(i)]);
  // Vertical tiling puts the open windows side by side, each as high as the client.
  EXPECT_EQ(Height(Place(*children[4])), GetClientRect(Client()).bottom);
  // Icons are disabled only while the client arranges the others.
  EXPECT_TRUE(children[0]->IsWindowEnabled());

  const IconGrid grid = frame->GetClient().GetIconGrid();
  frame->SendMessage(WM_COMMAND, ID_LINE_UP_ICONS);
  const RECT lined_up = Place(*children[1]);
  // Lining up moves the icon within the cell it is in and closes no gaps.
  EXPECT_EQ((POINT{lined_up.left, lined_up.top}), grid.PlaceIn(grid.CellOf({icons[1].left, icons[1].top})));
  ::SendMessage(Client(), WM_MDIICONARRANGE);
  // Packing does close them: the icon dragged furthest away comes last of three, in slot 2.
  EXPECT_EQ(children[1]->GetFramePlacement().ptMinPosition, grid.Slot(2));
  EXPECT_EQ(Place(*TitleOf(*children[1])).top, Place(*children[1]).bottom);

  children[3]->ShowFrame(SW_HIDE);
  ::SendMessage(Client(), WM_MDICASCADE);
  frame->SendMessage(WM_COMMAND, ID_LINE_UP_ICONS);
  EXPECT_FALSE(children[3]->IsWindowVisible()) << "arranging shows nothing that was hidden";
  frame->SendMessage(WM_COMMAND, ID_MINIMIZE_ALL);
  EXPECT_TRUE(children[4]->IsMinimized());
}

TEST_F(Mdi, IconsStayInViewWhenThereIsLessRoom) {
  XMDIChildWnd* child = Open("One");
  child->ShowFrame(SW_MINIMIZE);
  const RECT icon = Place(*child), client = GetClientRect(Client());
  const RECT window = frame->GetWindowRect();
  // Both heights are reckoned from the original one, so the second step is 30 pixels lower than
  // the first, not 90. The title moves up with the client's lower edge.
  for (const int less : {60, 90}) {
    frame->SetWindowPos(0, 0, 0, Width(window), Height(window) - less, SWP_NOMOVE | SWP_NOZORDER);
    EXPECT_EQ(Place(*TitleOf(*child)).bottom, client.bottom - less);
  }
  // The icon is only shifted for display. The place the user chose is kept, which lets it go back
  // when the room returns.
  EXPECT_EQ(child->GetChosenIconPlace(), (POINT{icon.left, icon.top}));
  frame->SetWindowPos(0, 0, 0, Width(window), Height(window), SWP_NOMOVE | SWP_NOZORDER);
  EXPECT_EQ(Place(*child), icon) << "back in its place";
}

TEST_F(Mdi, AnIconTakesTheMaximizedPlaceAndGivesItBack) {
  XMDIChildWnd *icon = Open("Icon"), *big = Open("Big");
  icon->ShowFrame(SW_SHOWMINNOACTIVE);
  big->MDIMaximize();
  // A child's window id is also its command in the window menu, so this takes the way through the
  // frame's ChooseChild.
  frame->SendMessage(WM_COMMAND, icon->GetDlgCtrlID());
  EXPECT_TRUE(icon->IsZoomed());
  EXPECT_FALSE(big->IsMinimized());
  EXPECT_EQ(frame->GetWindowText(), "Mail - [Icon]");
  frame->SendMessage(WM_COMMAND, big->GetDlgCtrlID());
  EXPECT_TRUE(big->IsZoomed());
  // The icon was maximized straight from its icon, so it becomes one again; "Big" had been an open
  // window and merely lost the maximized size.
  EXPECT_TRUE(icon->IsMinimized());
  EXPECT_EQ(frame->MDIGetActive(), big);
  // Closing a maximized window passes the state to the next one, even if only an icon is left.
  big->SendMessage(WM_CLOSE);
  EXPECT_TRUE(icon->IsZoomed()) << "the place that was filled stays filled";
}

TEST_F(Mdi, AnOpenWindowFollowsTheActiveOne) {
  Frame *below = Open("Below"), *icon = Open("Icon"), *closed = Open("Closed"), *minimized = Open("Minimized");
  icon->ShowFrame(SW_SHOWMINNOACTIVE);
  // "Below" now lies behind "Icon", so plain z-order would choose the icon.
  below->SetWindowPos(HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
  minimized->ShowFrame(SW_MINIMIZE);
  EXPECT_EQ(frame->MDIGetActive(), closed);
  closed->SendMessage(WM_CLOSE);
  // The open window wins over the icon in front of it.
  EXPECT_EQ(frame->MDIGetActive(), below);
}

TEST_F(Mdi, ListsMoreWindowsInADialog) {
  for (int i = 1; i <= 11; i++) Open("Box " + std::to_string(i));
  // The dialog is modal and runs inside the SendMessage below. End goes to the last entry, and the
  // list ends with the window that was opened first.
  WhenIdle([] {
    inject::PressKey(VK_END);
    inject::PressKey(VK_RETURN);
  });
  frame->SendMessage(WM_COMMAND, kMoreMdiChildren);
  WaitUntilIdle();
  EXPECT_EQ(frame->MDIGetActive()->GetWindowText(), "Box 1");
}

TEST_F(Mdi, NumbersWindowsOfADocumentAlsoWhenMinimized) {
  XMDIChildWnd* one = Open("One");
  CDocument* document = one->GetActiveDocument();
  one->ShowFrame(SW_MINIMIZE);
  // A second template makes another frame for the same document, which is what brings the numbers
  // into the titles.
  CMultiDocTemplate again(1, {nullptr, [] { return new XMDIChildWnd; }, [] { return new Page; }});
  CFrameWnd* second = again.CreateNewFrame(document);
  again.InitialUpdateFrame(second, document);
  EXPECT_EQ(one->GetWindowText() + "," + second->GetWindowText(), "One:1,One:2");
  // The icon's title follows the numbering, and the number goes away when one window is left.
  EXPECT_EQ(TitleOf(*one)->GetWindowText(), "One:1");
  second->DestroyWindow();
  EXPECT_EQ(one->GetWindowText(), "One");
}

TEST_F(Mdi, ACaptionFliesToTheIcon) {
  const RECT from{100, 80, 300, 280}, to{0, 200, 36, 236};
  const int height = GetSystemMetrics(SM_CYCAPTION);
  EXPECT_EQ(CaptionOnItsWay(from, to, 0), (RECT{100, 80, 300, 80 + height}));
  // Step 5 is half way: left goes from 100 to 50 on its way to 0, top from 80 to 140, right from
  // 300 to 168. The height stays that of a caption.
  EXPECT_EQ(CaptionOnItsWay(from, to, 5), (RECT{50, 140, 168, 140 + height}));
  XMDIChildWnd* child = Open("One");
  SetAnimation(true);
  child->ShowFrame(SW_MINIMIZE);
  SetAnimation(false);
  EXPECT_TRUE(child->IsMinimized());
  // The icon's title is the last window in the client, so the flying caption has left none behind
  // it.
  EXPECT_EQ(GetWindow(*TitleOf(*child), GW_HWNDNEXT), 0u) << "nothing stays behind";
}

TEST(TitleText, BreaksWhatIsTooWide) {
  const HDC dc = CreateDC(nullptr);
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  for (const std::string text :
       {"In tray", "comp.infosystems.announce", "Donaudampfschifffahrtsgesellschaft", "......", "W", "a \t b", ""}) {
    const std::string wrapped = WrapTitle(dc, 75, text);
    std::string letters;
    // Checks every piece between spaces against the width. The bound includes the end of the
    // string, so an empty text goes through the loop once.
    for (size_t at = 0; at <= wrapped.size();) {
      const size_t end = std::min(wrapped.find(' ', at), wrapped.size());
      EXPECT_LE(GetTextExtent(dc, wrapped.substr(at, end - at)).cx, 75) << wrapped;
      at = end + 1;
    }
    // Text that fits must come back unchanged, and text that is too wide must be changed.
    EXPECT_EQ(wrapped == text, GetTextExtent(dc, text).cx <= 75) << wrapped;
  }
  EXPECT_EQ(WrapTitle(dc, 75, "comp.infosystems.announce"), "comp .infosystems .announce");
  // No letter fits into one pixel, so a piece takes at least one letter whatever the width.
  EXPECT_EQ(WrapTitle(dc, 1, "ab"), "a- b") << "always comes to an end";
  DeleteDC(dc);
  const std::string title =
      ShownTitle("  Answers   to the letter about the meeting that was put off again ", {75, 100});
  // Runs of spaces collapse before the text is cut.
  EXPECT_EQ(title, "Answers to the letter about the meeting...");
  // 39 is the height left under a box of 36 in a cell of 75. Fewer lines fit, so an already
  // shortened title is cut again without doubling the dots.
  EXPECT_EQ(ShownTitle(title, {75, 39}), "Answers to the letter about the...");
}

}  // namespace
}  // namespace uikit
