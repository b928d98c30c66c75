/*
 * Runs an open menu from its start to the choice. One of the Start methods takes the mouse capture
 * and selects the first bar item or opens a popup; Run then pumps messages until ended_ is set,
 * with See handing mouse and keyboard input to the handlers. These work on the stack levels_,
 * which grows through Push and shrinks through CloseAbove, while Choose and Finish post the
 * command. Messages sent to the owner can change or destroy a menu or end the session, which is
 * why menus are checked with IsMenu and items looked up anew.
 */
#include "platform/menus/menu_session.h"

#include <algorithm>

#include "platform/window/mnemonic.h"

namespace {

thread_local MenuSession* current = nullptr;

constexpr unsigned kHoverDelay = 250;  // until a submenu opens by itself
constexpr unsigned kHoverTimer = 1;

// Keeps a popup on the screen; one that doesn't fit goes to the other side of what it belongs to.
POINT Beside(const RECT& item, SIZE size) {
  constexpr int kOverlap = 3;
  const RECT screen = MonitorFromRect(item).area;
  int x = item.right - kOverlap;
  // An item from 600 to 780 on a screen 800 wide, with a popup of 200: 777 + 200 is too far, so it
  // goes to 600 - 200 + 3 = 403, overlapping the item on its other side.
  if (x + size.cx > screen.right) x = item.left - size.cx + kOverlap;
  const int y = std::min(item.top - kOverlap, screen.bottom - size.cy);
  return {std::max(x, screen.left), std::max(y, screen.top)};
}

POINT Below(const RECT& item, SIZE size) {
  const RECT screen = MonitorFromRect(item).area;
  int y = item.bottom;
  // Too low, it goes above the item if there is room, else up from the screen's lower edge. For an
  // item from 500 to 520, a height of 200 and a screen of 600, y becomes 500 - 200 = 300.
  if (y + size.cy > screen.bottom) y = (item.top - size.cy >= screen.top ? item.top : screen.bottom) - size.cy;
  return {std::max(std::min(item.left, screen.right - size.cx), screen.left), std::max(y, screen.top)};
}

POINT AtPoint(POINT at, SIZE size, UINT align) {
  const RECT screen = MonitorFromPoint(at).area;
  if (align & TPM_RIGHTALIGN) at.x -= size.cx;
  if (align & TPM_CENTERALIGN) at.x -= size.cx / 2;
  // A popup aligned to the right is pushed back to the screen's edge. One aligned to the left
  // flips to the other side of the point, so 790 with a width of 200 on a screen of 800 gives 590.
  if (at.x + size.cx > screen.right) at.x = (align & TPM_RIGHTALIGN ? screen.right : at.x) - size.cx;
  if (at.y + size.cy > screen.bottom) at.y -= size.cy;
  return {std::max(at.x, screen.left), std::max(at.y, screen.top)};
}

// A system menu offers what its window can do now.
void RefreshSystemMenu(HMENU menu, HWND window) {
  const DWORD style = GetWindowStyle(window);
  const bool zoomed = IsZoomed(window), iconic = IsIconic(window);
  const std::pair<unsigned, bool> states[] = {{SC_RESTORE, zoomed || iconic},
                                              {SC_MOVE, !zoomed},
                                              {SC_SIZE, style & WS_THICKFRAME && !zoomed && !iconic},
                                              {SC_MINIMIZE, style & WS_MINIMIZEBOX && !iconic},
                                              {SC_MAXIMIZE, style & WS_MAXIMIZEBOX && !zoomed}};
  for (auto [command, possible] : states) EnableMenuItem(menu, command, possible ? MF_ENABLED : MF_GRAYED);
}

int Neighbour(const std::vector<MenuItem>& items, int from, int direction) {
  const int count = int(items.size());
  // With nothing selected, stepping up has to start from 0 so that 0 - 1 + count is the last item;
  // stepping down from -1 gives 0. Grey items are not passed over, and -1 comes back when there
  // are just separators or no items.
  if (from < 0 && direction < 0) from = 0;
  for (int i = 0; i < count; i++) {
    from = (from + direction + count) % count;
    if (!items[size_t(from)].IsSeparator()) return from;
  }
  return -1;
}

}  // namespace

MenuSession* MenuSession::Current() { return current; }

MenuSession::MenuSession(HWND owner, bool with_bar) : owner_(owner), with_bar_(with_bar), active_(GetActiveWindow()) {
  current = this;
  // Presses inside the menu replace these in the queue, and MousePressed needs the earlier one to
  // recognise a double click.
  opened_by_ = MessageQueue::Current().last_press;
  opened_in_ = MessageQueue::Current().last_press_window;
}

MenuSession::~MenuSession() {
  CloseAbove(0);
  if (with_bar_) HighlightMenuBar(owner_, -1);
  if (capture_ && GetCapture() == capture_) ReleaseCapture();
  current = nullptr;
  SendMessage(owner_, WM_MENUSELECT, WPARAM(0xFFFF0000), 0);
  if (!pressed_twice_) return;
  MessageQueue& queue = MessageQueue::Current();
  InputEvent again = queue.last_press;  // may have come through a popup, which is gone
  again.top = GetTopLevelWindow(opened_in_);
  queue.ReturnInput(again);
  // The returned press has to follow the one that opened the menu, as if the menu had not come
  // between, to make a double click.
  queue.last_press = opened_by_;
  queue.last_press_window = opened_in_;
}

void MenuSession::StartAtBarItem(int item, bool open, bool by_key) {
  capture_ = owner_;
  SetCapture(capture_);
  pressed_at_ = GetMessagePos();
  SendMessage(owner_, WM_INITMENU, WPARAM(GetMenu(owner_)));
  SelectBarItem(item);
  if (open) OpenBarItem(by_key);
}

bool MenuSession::StartAtPopup(HMENU popup, POINT corner, UINT align, bool system) {
  pressed_at_ = GetMessagePos();
  SendMessage(owner_, WM_INITMENU, WPARAM(popup));
  if (!Push(popup, 0, system ? owner_ : 0, [&](SIZE size) { return AtPoint(corner, size, align); })) return false;
  capture_ = levels_[0].popup->Window();
  SetCapture(capture_);
  return true;
}

void MenuSession::Run() {
  PumpMessagesUntil(
      [&] {
        // The mouse or the activation went elsewhere: the user is busy with something else.
        if (GetCapture() != capture_ || GetActiveWindow() != active_ || !IsWindow(owner_)) ended_ = true;
        for (const Level& level : levels_)
          if (!IsMenu(level.popup->Menu())) ended_ = true;
        return ended_;
      },
      [&](const MSG& message) { return See(message); });
}

void MenuSession::Cancel() {
  ended_ = true;
  // Popups stay until the destructor. The empty message wakes a loop that waits for input, so that
  // it looks at ended_.
  PostThreadMessage(GetCurrentThreadId(), WM_NULL);
}

void MenuSession::Leave() {
  if (levels_.empty()) Cancel();
}

bool MenuSession::See(const MSG& message) {
  switch (message.message) {
    case WM_MOUSEMOVE:
    case WM_NCMOUSEMOVE:
      MouseMoved(message.pt);
      return true;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONDBLCLK:
      MousePressed(message.pt);
      return true;
    case WM_LBUTTONUP:
    case WM_RBUTTONUP:
      MouseReleased(message.pt);
      return true;
    case WM_KEYDOWN:
    case WM_SYSKEYDOWN:
      // These two may close the menu, and their character would then be typed into the window.
      if (message.wParam != VK_RETURN && message.wParam != VK_ESCAPE) TranslateMessage(message);
      // A letter key does nothing here; its WM_CHAR from TranslateMessage comes back through See
      // and goes to Typed.
      KeyPressed(message.wParam);
      return true;
    case WM_CHAR:
    case WM_SYSCHAR:
      Typed(char(message.wParam));
      return true;
    case WM_KEYUP:
    case WM_SYSKEYUP:
      return true;
    case WM_TIMER:
      if (message.wParam != kHoverTimer || levels_.empty()) return false;
      for (size_t i = 0; i < levels_.size(); i++) {
        if (levels_[i].popup->Window() != message.hwnd) continue;
        // Timers repeat, so this one is stopped at its first message. A submenu still open above
        // may belong to an item selected before, as moving the mouse doesn't close it.
        KillTimer(message.hwnd, kHoverTimer);
        CloseAbove(i + 1);
        OpenSubmenu(i, false);
        return true;
      }
      return false;
  }
  return false;
}

// ---- Mouse

void MenuSession::MouseMoved(POINT screen) {
  // A tremble of up to 2 pixels is no movement: after a press at (100, 100), (102, 98) is ignored
  // and (103, 100) counts. Until moved_ is set, a release chooses nothing in a popup.
  if (std::abs(screen.x - pressed_at_.x) > 2 || std::abs(screen.y - pressed_at_.y) > 2) moved_ = true;
  if (!moved_) return;
  for (size_t i = levels_.size(); i--;) {
    MenuPopup& popup = *levels_[i].popup;
    if (!popup.Contains(screen)) continue;
    int item = popup.ItemAt(screen);
    if (item < 0) return;
    // On the way into an open submenu the item that it belongs to stays selected.
    for (size_t below = 0; below < i; below++) KillTimer(levels_[below].popup->Window(), kHoverTimer);
    if (item == popup.Selected()) return;
    SelectItem(i, item, true);
    // Set anew for each item, the timer starts over, so a submenu opens when the mouse has rested
    // on its item for the delay.
    SetTimer(popup.Window(), kHoverTimer, kHoverDelay);
    return;
  }
  if (with_bar_) {
    std::vector<MenuBarItem> items = MenuBarItems(owner_);
    for (size_t i = 0; i < items.size(); i++) {
      if (!PtInRect(items[i].place, screen)) continue;
      if (int(i) == bar_item_) return;
      bool open = !levels_.empty() || GetKeyState(VK_LBUTTON) < 0;
      SelectBarItem(int(i));
      if (open) OpenBarItem(false);
      return;
    }
  }
  if (!levels_.empty() && levels_.back().popup->Selected() >= 0) SelectItem(levels_.size() - 1, -1, true);
}

void MenuSession::MousePressed(POINT screen) {
  moved_ = true;
  for (size_t i = levels_.size(); i--;) {
    MenuPopup& popup = *levels_[i].popup;
    if (!popup.Contains(screen)) continue;
    if (int item = popup.ItemAt(screen); item >= 0) {
      SelectItem(i, item, true);
      OpenSubmenu(i, false);
    }
    return;
  }
  if (with_bar_) {
    std::vector<MenuBarItem> items = MenuBarItems(owner_);
    for (size_t i = 0; i < items.size(); i++) {
      if (!PtInRect(items[i].place, screen)) continue;
      if (int(i) == bar_item_ && !levels_.empty()) {
        closes_on_release_ = true;
      } else {
        SelectBarItem(int(i));
        OpenBarItem(false);
      }
      return;
    }
  }
  // A press outside ends the menu and is dropped, unless it completes a double click; then the
  // destructor puts it back into the queue.
  pressed_twice_ = opened_in_ && IsSecondPress(opened_by_, MessageQueue::Current().last_press);
  Cancel();
}

void MenuSession::MouseReleased(POINT screen) {
  for (size_t i = levels_.size(); i--;) {
    MenuPopup& popup = *levels_[i].popup;
    if (!popup.Contains(screen)) continue;
    int item = popup.ItemAt(screen);
    // The release of the click that opened the menu must not choose the item that happens to lie
    // under the mouse.
    if (item < 0 || !moved_) return;
    SelectItem(i, item, true);
    if (!OpenSubmenu(i, false)) Choose(i);
    return;
  }
  if (closes_on_release_) return Cancel();
  if (!with_bar_) return;
  std::vector<MenuBarItem> items = MenuBarItems(owner_);
  for (size_t i = 0; i < items.size(); i++)
    if (PtInRect(items[i].place, screen)) {
      // An item without a popup acts on release, and just if it is the lit one; with a popup, the
      // release leaves it open for a second click.
      if (!items[i].item.popup && int(i) == bar_item_) Finish(items[i].item, items[i].system_menu_of);
      return;
    }
  if (moved_) Cancel();  // dragged out and let go
}

// ---- Keyboard

void MenuSession::KeyPressed(WPARAM key) {
  switch (key) {
    case VK_MENU:
    case VK_F10:
      return Cancel();
    case VK_ESCAPE:
      // With a bar the last popup closes and leaves the bar lit, so a second Escape is needed;
      // without one it ends the menu.
      if (levels_.size() > 1 || (with_bar_ && !levels_.empty())) return CloseAbove(levels_.size() - 1);
      return Cancel();
    case VK_UP:
    case VK_DOWN:
      if (levels_.empty())
        OpenBarItem(true);
      else
        Step(key == VK_UP ? -1 : 1);
      return;
    case VK_HOME:
    case VK_END:
      if (levels_.empty()) return;
      levels_.back().popup->Select(-1);
      return Step(key == VK_HOME ? 1 : -1);
    case VK_LEFT:
      if (levels_.size() > 1) return CloseAbove(levels_.size() - 1);
      return StepBar(-1);
    case VK_RIGHT:
      if (!levels_.empty() && OpenSubmenu(levels_.size() - 1, true)) return;
      return StepBar(1);
    case VK_RETURN:
      if (levels_.empty()) return OpenBarItem(true);
      if (!OpenSubmenu(levels_.size() - 1, true)) Choose(levels_.size() - 1);
      return;
  }
}

void MenuSession::Typed(char character) {
  if (BYTE(character) <= ' ') return;
  const char letter = ToUpper(character);
  if (levels_.empty()) {
    std::vector<MenuBarItem> items = MenuBarItems(owner_);
    for (size_t i = 0; i < items.size(); i++)
      if (MnemonicOf(items[i].item.text) == letter) {
        SelectBarItem(int(i));
        return OpenBarItem(true);
      }
    return MessageBeep();
  }
  const size_t level = levels_.size() - 1;
  const std::vector<MenuItem>& items = levels_[level].popup->Menu()->items;
  const int count = int(items.size()), from = levels_[level].popup->Selected();
  std::vector<int> found;  // from the selected one on
  // With 5 items and 2 selected the order is 3, 4, 0, 1, 2. A single match is opened or chosen at
  // once; several let the same letter go from one to the next.
  for (int i = 1; i <= count; i++) {
    int item = (from + i + count) % count;
    if (MnemonicOf(items[size_t(item)].text) == letter) found.push_back(item);
  }
  if (found.empty()) return MessageBeep();
  SelectItem(level, found[0], false);
  if (found.size() == 1 && !OpenSubmenu(level, true)) Choose(level);
}

void MenuSession::Step(int direction) {
  const MenuPopup& popup = *levels_.back().popup;
  SelectItem(levels_.size() - 1, Neighbour(popup.Menu()->items, popup.Selected(), direction), false);
}

void MenuSession::StepBar(int direction) {
  if (!with_bar_) return;
  const int count = int(MenuBarItems(owner_).size());
  const bool open = !levels_.empty();
  if (!count) return;
  SelectBarItem((bar_item_ + direction + count) % count);
  if (open) OpenBarItem(true);
}

// ---- Popups

const MenuItem* MenuSession::ItemAt(size_t level, int index) const {
  HMENU menu = levels_[level].popup->Menu();
  // For a destroyed menu the count is -1, so no index passes and the menu isn't read. The pointer
  // holds until the items change, so copy the item before sending a message.
  return index >= 0 && index < GetMenuItemCount(menu) ? &menu->items[size_t(index)] : nullptr;
}

bool MenuSession::Push(HMENU menu, int position, HWND system_menu_of, const std::function<POINT(SIZE)>& corner) {
  if (!IsMenu(menu)) return false;
  if (system_menu_of && !levels_.size()) RefreshSystemMenu(menu, system_menu_of);
  // The owner may fill, empty or destroy the menu here or end the session, so all that is checked
  // again before the popup measures the items.
  SendMessage(owner_, WM_INITMENUPOPUP, WPARAM(menu), MAKELPARAM(position, system_menu_of != 0));
  if (!IsMenu(menu) || menu->items.empty() || ended_) return false;
  auto popup = std::make_unique<MenuPopup>(menu, owner_);
  if (!popup->Open(corner(popup->Size()))) return false;
  levels_.push_back({std::move(popup), system_menu_of});
  return true;
}

void MenuSession::CloseAbove(size_t levels) {
  while (levels_.size() > levels) levels_.pop_back();
}

void MenuSession::SelectItem(size_t level, int item, bool by_mouse) {
  MenuPopup& popup = *levels_[level].popup;
  if (popup.Selected() == item) return;
  // The mouse may be crossing other items on its way into the submenu, so closing is left to the
  // hover timer.
  if (!by_mouse) CloseAbove(level + 1);
  popup.Select(item);
  const MenuItem* selected = ItemAt(level, item);
  if (!selected) return;
  UINT extra = (by_mouse ? MF_MOUSESELECT : 0u) | (levels_[level].system_menu_of ? MF_SYSMENU : 0u);
  SendMessage(owner_, WM_MENUSELECT, MenuSelectCode(*selected, item) | WPARAM(extra) << 16, LPARAM(popup.Menu()));
}

void MenuSession::SelectBarItem(int item) {
  CloseAbove(0);
  bar_item_ = item;
  closes_on_release_ = false;
  HighlightMenuBar(owner_, item);
  std::vector<MenuBarItem> items = MenuBarItems(owner_);
  if (item < 0 || size_t(item) >= items.size()) return;
  SendMessage(owner_, WM_MENUSELECT, MenuSelectCode(items[size_t(item)].item, item), LPARAM(GetMenu(owner_)));
}

void MenuSession::OpenBarItem(bool select_first) {
  std::vector<MenuBarItem> items = MenuBarItems(owner_);
  if (bar_item_ < 0 || size_t(bar_item_) >= items.size()) return;
  const MenuBarItem& chosen = items[size_t(bar_item_)];
  if (!chosen.item.popup) {
    if (select_first) Finish(chosen.item, chosen.system_menu_of);  // by the keyboard; the mouse chooses on release
    return;
  }
  if (!chosen.item.CanBeChosen()) return;
  CloseAbove(0);
  if (Push(chosen.item.popup, bar_item_, chosen.system_menu_of, [&](SIZE size) { return Below(chosen.place, size); }) &&
      select_first)
    Step(1);
}

// True means that the item has a submenu, even if that is grey, already open or could not be
// opened, so callers don't take the item for a command.
bool MenuSession::OpenSubmenu(size_t level, bool select_first) {
  MenuPopup& popup = *levels_[level].popup;
  const int index = popup.Selected();
  if (!ItemAt(level, index) || !ItemAt(level, index)->popup) return false;
  const MenuItem item = *ItemAt(level, index);
  if (!item.CanBeChosen()) return true;
  if (levels_.size() > level + 1 && levels_[level + 1].popup->Menu() == item.popup) return true;
  CloseAbove(level + 1);
  const RECT place = popup.ItemPlace(index);
  if (Push(item.popup, index, levels_[level].system_menu_of, [&](SIZE size) { return Beside(place, size); }) &&
      select_first)
    Step(1);
  return true;
}

void MenuSession::Choose(size_t level) {
  if (const MenuItem* item = ItemAt(level, levels_[level].popup->Selected()))
    Finish(MenuItem(*item), levels_[level].system_menu_of);
}

void MenuSession::Finish(const MenuItem& item, HWND system_menu_of) {
  if (!item.CanBeChosen()) return;
  const POINT at = GetMessagePos();
  // Posted rather than sent, so that the command is handled after the menu has closed; a system
  // menu's command goes to its own window with the mouse position.
  if (system_menu_of)
    PostMessage(system_menu_of, WM_SYSCOMMAND, item.command, MAKELPARAM(at.x, at.y));
  else
    PostMessage(owner_, WM_COMMAND, item.command);
  Cancel();
}
