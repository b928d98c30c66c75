// The menu bar, and the keys and clicks that open menus.
#include "platform/menus/menu_bar.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "platform/menus/menu_session.h"
#include "platform/window/caption_button.h"
#include "platform/window/mnemonic.h"
#include "platform/window/window_tree.h"

namespace {

// What is remembered about a window's bar between paintings. A window without a record gets the
// defaults, with an empty area, which the functions below take as "not painted yet".
struct BarState {
  RECT area;  // in the window, as it was painted last
  int highlighted = -1;
  HWND child = 0;  // an MDI child that lends its system menu and buttons
  int held = 0;    // the command of its button that is pressed
};
struct Bars {
  std::mutex mutex;
  std::map<HWND, BarState> by_window;
};
Bars& All() {
  static auto& bars = *new Bars;  // Never freed: threads may use it during exit.
  return bars;
}

// Returns a copy, so the lock isn't held while the caller paints or sends messages. Later changes
// don't show in it.
BarState StateOf(HWND window) {
  std::lock_guard lock(All().mutex);
  auto found = All().by_window.find(window);
  return found == All().by_window.end() ? BarState{} : found->second;
}

// Runs `change` under a mutex that isn't recursive, so it must not call StateOf or Change. Records
// of windows that are gone are dropped on the way, and a missing record is made.
void Change(HWND window, const std::function<void(BarState&)>& change) {
  std::lock_guard lock(All().mutex);
  std::erase_if(All().by_window, [](const auto& bar) { return !IsWindow(bar.first); });
  change(All().by_window[window]);
}

struct ChildButton {
  RECT place;
  int command = 0;
};
struct Placed {  // places begin at the bar's corner
  std::vector<MenuBarItem> items;
  std::vector<ChildButton> child_buttons;
  int height = 0;
};

// Works out the whole bar from its width. Height, painting and hit tests all use it, so they agree
// as long as they pass the same width. The child's buttons take their room at the right first, and
// the items wrap in what is left.
Placed Lay(HWND window, int width) {
  const BarState state = StateOf(window);
  const int row = MenuRowHeight(), gap = row / 2 - 1;
  Placed result;
  if (IsWindow(state.child)) {
    // With a row of 20 and a width of 300, the buttons are 18 wide: Close spans 280 to 298,
    // Restore 260 to 278 and Minimize 242 to 260. That leaves 240 for the items.
    const int size = row - 4;
    int right = width - 2;
    for (int command : {SC_CLOSE, SC_RESTORE, SC_MINIMIZE}) {
      result.child_buttons.push_back({{right - size - 2, 2, right, 2 + size}, command});
      right -= size + 2 + (command == SC_CLOSE ? 2 : 0);
    }
    width = right - 2;
  }
  int x = 0, y = 0;
  auto add = [&](MenuItem item, int item_width, HWND system_menu_of) {
    // The test of x keeps an item wider than the bar at the start of its row, instead of leaving
    // an empty row above it.
    if (x && x + item_width > width) {
      x = 0;
      y += row;
    }
    result.items.push_back({{x, y, x + item_width, y + row}, std::move(item), system_menu_of});
    x += item_width;
  };
  // This item comes first and has no text, so the bar's own items move up by one index. Code that
  // needs to know it looks at system_menu_of.
  if (IsWindow(state.child)) {
    MenuItem system{.flags = MF_POPUP, .popup = GetSystemMenu(state.child)};
    add(std::move(system), row + 2, state.child);
  }
  // Only for measuring; the font must be the one PaintBar selects, or the texts won't fit their
  // places.
  HDC dc = CreateDC(nullptr);
  SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  if (HMENU menu = GetMenu(window); IsMenu(menu))
    for (const MenuItem& item : menu->items) {
      RECT text{};
      DrawText(dc, item.text, &text, DT_CALCRECT | DT_SINGLELINE);
      add(item, Width(text) + 2 * gap, 0);
    }
  DeleteDC(dc);
  // One pixel more than the rows: two rows of 20 give 41. A bar without items still has one row.
  result.height = y + row + 1;
  return result;
}

void PaintBar(HWND window, HDC dc, const RECT& area) {
  const BarState state = StateOf(window);
  FillSolidRect(dc, area, GetSysColor(COLOR_MENU));
  HFONT before = SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
  const Placed bar = Lay(window, Width(area));
  for (size_t i = 0; i < bar.items.size(); i++) {
    const MenuBarItem& item = bar.items[i];
    const RECT place = OffsetRect(item.place, area.left, area.top);
    const bool selected = int(i) == state.highlighted;
    if (selected) FillSolidRect(dc, place, GetSysColor(COLOR_HIGHLIGHT));
    if (item.system_menu_of) {
      auto icon = reinterpret_cast<HICON>(SendMessage(item.system_menu_of, WM_GETICON));
      const int size = GetSystemMetrics(SM_CXSMICON);
      if (icon)
        DrawIcon(dc, (place.left + place.right - size) / 2, (place.top + place.bottom - size) / 2, icon, size, size);
    } else {
      DrawMenuText(dc, item.item.text, place, selected, item.item.flags & MF_GRAYED, DT_CENTER);
    }
  }
  SelectObject(dc, before);
  for (const ChildButton& button : bar.child_buttons)
    DrawCaptionButton(dc, OffsetRect(button.place, area.left, area.top), button.command, state.held == button.command);
}

// Paints outside WM_PAINT, into the area of the last painting. Before the first there is nothing
// to renew.
void RepaintBar(HWND window) {
  const RECT area = StateOf(window).area;
  if (IsRectEmpty(area)) return;
  HDC dc = GetWindowDC(window);
  PaintBar(window, dc, area);
  ReleaseDC(window, dc);
}

int ChildCommandAt(HWND window, POINT screen) {  // 0: none of the child's buttons is there
  // Places count from the bar's corner, the area from the window's and `screen` from the screen's,
  // so both offsets are added before the test.
  const RECT area = StateOf(window).area, at = GetWindowRect(window);
  for (const ChildButton& button : Lay(window, Width(area)).child_buttons)
    if (PtInRect(OffsetRect(button.place, at.left + area.left, at.top + area.top), screen)) return button.command;
  return 0;
}

// Works like a push button: it looks pressed only while the mouse is over it, and letting go
// elsewhere chooses nothing.
void PressChildButton(HWND window, int command) {
  int held = 0;
  const auto hold = [&](int now) {
    // Mouse moves that don't change the look cost no repaint.
    if (std::exchange(held, now) == now) return;
    Change(window, [&](BarState& state) { state.held = now; });
    RepaintBar(window);
  };
  hold(command);
  FollowMouse(window, [&](POINT p) { hold(ChildCommandAt(window, p) == command ? command : 0); });
  // Read before hold(0), which resets it.
  const bool chosen = held;
  hold(0);
  // The child is looked up again, since it may have changed while the mouse was followed.
  if (chosen) SendMessage(StateOf(window).child, WM_SYSCOMMAND, WPARAM(command));
}

class SystemMenuBar : public MenuBar {
 public:
  int Height(HWND window, int width) override { return Lay(window, width).height; }

  void Paint(HWND window, HDC dc, const RECT& area) override {
    // Stored before anything is drawn, as repaints and hit tests rely on this area.
    Change(window, [&](BarState& state) { state.area = area; });
    PaintBar(window, dc, area);
  }

  void Press(HWND window, POINT screen) override {
    // The child's buttons are tried before the items. A press on neither does nothing.
    if (const int command = ChildCommandAt(window, screen)) return PressChildButton(window, command);
    const std::vector<MenuBarItem> items = MenuBarItems(window);
    for (size_t i = 0; i < items.size(); i++)
      if (PtInRect(items[i].place, screen)) return Start(window, int(i), true, false);
  }

  // Space opens the window's system menu, and no character (0) highlights the first item without
  // opening it. "-" opens the lent system menu if there is one and is otherwise looked up like the
  // rest: the first item with that mnemonic opens, and a beep tells that none has it.
  void Key(HWND window, int character) override {
    if (character == ' ') {
      const RECT at = GetWindowRect(window);
      return SystemMenu(window, {at.left, at.top});
    }
    const std::vector<MenuBarItem> items = MenuBarItems(window);
    if (items.empty()) return;
    if (!character) return Start(window, 0, false, true);
    if (character == '-' && items[0].system_menu_of) return Start(window, 0, true, true);
    for (size_t i = 0; i < items.size(); i++)
      if (MnemonicOf(items[i].item.text) == ToUpper(char(character))) return Start(window, int(i), true, true);
    MessageBeep();
  }

  void SystemMenu(HWND window, POINT screen) override {
    // One menu session runs at a time; a request during another is ignored.
    if (MenuSession::Current()) return;
    MenuSession session(window, false);
    if (session.StartAtPopup(GetSystemMenu(window), screen, TPM_LEFTALIGN, true)) session.Run();
  }

  void Cancel() override { EndMenu(); }

  void Leave() override {
    if (MenuSession* session = MenuSession::Current()) session->Leave();
  }

 private:
  // The session lives on this stack frame, and Run returns when it is over. `item` is an index
  // into MenuBarItems, so it counts a lent system menu too.
  static void Start(HWND window, int item, bool open, bool by_key) {
    if (MenuSession::Current()) return;
    MenuSession session(window, true);
    session.StartAtBarItem(item, open, by_key);
    session.Run();
  }
};

}  // namespace

// Gives the items in screen coordinates, with the same indexes as Lay, which the highlight in
// PaintBar depends on. It is empty until the bar has been painted, and for a window without a
// menu.
std::vector<MenuBarItem> MenuBarItems(HWND window) {
  const RECT area = StateOf(window).area;
  if (IsRectEmpty(area) || !GetMenu(window)) return {};
  const RECT at = GetWindowRect(window);
  std::vector<MenuBarItem> items = Lay(window, Width(area)).items;
  for (MenuBarItem& item : items) item.place = OffsetRect(item.place, at.left + area.left, at.top + area.top);
  return items;
}

// -1 takes the highlight away, as no item has that index.
void HighlightMenuBar(HWND window, int item) {
  Change(window, [&](BarState& state) { state.highlighted = item; });
  RepaintBar(window);
}

void SetMenuBarChild(HWND frame, HWND child) {
  // Recorded before the redraw, because the layout reads the child from the state.
  Change(frame, [&](BarState& state) { state.child = child; });
  DrawMenuBar(frame);
}

void RegisterMenus() {
  // Static, because SetMenuBar is given its address and the bar must outlive this call.
  static SystemMenuBar bar;
  SetMenuBar(&bar);
}

bool TrackPopupMenu(HMENU menu, UINT flags, POINT screen, HWND owner) {
  // A popup can't be opened this way while another menu session is current.
  if (!IsMenu(menu) || !IsWindow(owner) || MenuSession::Current()) return false;
  MenuSession session(owner, false);
  if (!session.StartAtPopup(menu, screen, flags, false)) return false;
  session.Run();
  return true;
}

SIZE GetPopupMenuSize(HMENU menu, HWND owner) { return IsMenu(menu) ? MenuPopup(menu, owner).Size() : SIZE{}; }

void EndMenu() {
  if (MenuSession* session = MenuSession::Current()) session->Cancel();
}
