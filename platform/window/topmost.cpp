/*
 * Records the change in the extended style, then tells the display; children and windows that are
 * gone are left alone.
 */
#include "platform/window/topmost.h"

#include "platform/window/display_driver.h"
#include "platform/window/window_tree.h"

void SetTopmost(HWND window, bool on) {
  if (!IsWindow(window) || GetWindowStyle(window) & WS_CHILD) return;
  const DWORD others = GetWindowExStyle(window) & ~DWORD{WS_EX_TOPMOST};
  SetWindowExStyle(window, on ? others | WS_EX_TOPMOST : others);
  Display().SetTopmost(window, on);
}
