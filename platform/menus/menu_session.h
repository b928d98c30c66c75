// An open menu, from the key or click that opens it until the choice. Internal to platform/menus.
//
// All popups that are open lie on a stack; the bar, if the menu has one, is the level below them.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "platform/menus/menu_popup.h"
#include "platform/window/message_queue.h"

// A window's menu bar as it is laid out now.
struct MenuBarItem {
  RECT place;  // on the screen
  MenuItem item;
  HWND system_menu_of = 0;  // the window whose system menu this item opens
};
std::vector<MenuBarItem> MenuBarItems(HWND window);
void HighlightMenuBar(HWND window, int item);  // -1: none

class MenuSession {
 public:
  static MenuSession* Current();  // of the thread; null when no menu is open

  MenuSession(HWND owner, bool with_bar);
  ~MenuSession();
  MenuSession(const MenuSession&) = delete;
  MenuSession& operator=(const MenuSession&) = delete;

  // How it begins: with an item of the bar, or with a popup at a place.
  void StartAtBarItem(int item, bool open, bool by_key);
  bool StartAtPopup(HMENU popup, POINT corner, UINT align, bool system);

  void Run();
  void Cancel();
  void Leave();  // cancels it if no popup is open

 private:
  struct Level {
    std::unique_ptr<MenuPopup> popup;
    HWND system_menu_of = 0;
  };

  bool See(const MSG& message);  // whether the menu took it
  void MouseMoved(POINT screen);
  void MousePressed(POINT screen);
  void MouseReleased(POINT screen);
  void KeyPressed(WPARAM key);
  void Typed(char character);

  const MenuItem* ItemAt(size_t level, int index) const;  // null when its menu has changed meanwhile
  bool Push(HMENU menu, int position, HWND system_menu_of, const std::function<POINT(SIZE)>& corner);
  void CloseAbove(size_t levels);
  void SelectItem(size_t level, int item, bool by_mouse);
  void SelectBarItem(int item);
  void OpenBarItem(bool select_first);
  bool OpenSubmenu(size_t level, bool select_first);
  void Choose(size_t level);
  void Finish(const MenuItem& item, HWND system_menu_of);
  void Step(int direction);
  void StepBar(int direction);

  HWND owner_;
  const bool with_bar_;
  int bar_item_ = -1;
  std::vector<Level> levels_;
  HWND capture_ = 0, active_ = 0;
  POINT pressed_at_;
  InputEvent opened_by_;  // the press before it opened, and the window that got it
  HWND opened_in_ = 0;
  bool pressed_twice_ = false;      // that press and the last one make a double click on the window
  bool moved_ = false;              // the mouse, since the menu opened
  bool closes_on_release_ = false;  // the open bar item was pressed again
  bool ended_ = false;
};
