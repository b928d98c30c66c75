// What the frame of a window asks of the menus: the bar under the caption, and the system menu.
#pragma once

#include "platform/window/window.h"

class MenuBar {
 public:
  virtual ~MenuBar() = default;
  virtual int Height(HWND window, int width) = 0;                 // all rows; the window has a menu
  virtual void Paint(HWND window, HDC dc, const RECT& area) = 0;  // a context of the whole window
  virtual void Press(HWND window, POINT screen) = 0;              // the left button went down on the bar
  virtual void Key(HWND window, int character) = 0;               // Alt with a character, or alone (0)
  virtual void SystemMenu(HWND window, POINT screen) = 0;         // opens it with its corner there
  virtual void Cancel() = 0;                                      // closes the thread's open menu without a choice
  virtual void Leave() = 0;                                       // does so only while no more than the bar is lit
};
void SetMenuBar(MenuBar* bar);  // once, when the program starts
