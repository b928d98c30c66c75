// One open popup of a menu: its items in a window of their own. Internal to platform/menus.
#pragma once

#include <vector>

#include "platform/menus/menu_model.h"

int MenuRowHeight();
// What is highlighted, for WM_MENUSELECT's wParam.
WPARAM MenuSelectCode(const MenuItem& item, int position);
void DrawMenuText(HDC dc, std::string_view text, RECT area, bool selected, bool grayed, unsigned format);

class MenuPopup {
 public:
  // Measures the items; owner-drawn ones ask the owner.
  MenuPopup(HMENU menu, HWND owner);
  ~MenuPopup();
  MenuPopup(const MenuPopup&) = delete;
  MenuPopup& operator=(const MenuPopup&) = delete;

  SIZE Size() const { return size_; }
  bool Open(POINT corner);

  HMENU Menu() const { return menu_; }
  HWND Window() const { return window_; }
  int Selected() const { return selected_; }
  void Select(int item);  // -1: none

  bool Contains(POINT screen) const;
  int ItemAt(POINT screen) const;  // -1: none
  RECT ItemPlace(int item) const;  // on the screen

 private:
  static LRESULT Procedure(HWND window, UINT message, WPARAM wparam, LPARAM lparam);
  void Measure();
  void Paint(HDC dc);
  void PaintItem(HDC dc, int item);

  HMENU menu_;
  HWND owner_, window_ = 0;
  SIZE size_;
  std::vector<RECT> places_;  // in the window
  int selected_ = -1;
};
