// Where the parts of a window's frame lie. Internal to platform/window.
#pragma once

#include "platform/window/window_tree.h"

struct FrameParts {  // in the window
  int border = 0;
  RECT caption, menu, edge, across, down, corner, client;
};
FrameParts PartsOf(HWND window);

// Each returns when the mouse button is up again.
void PressScrollBar(HWND window, int bar, POINT screen);
void MoveOrSize(HWND window, int part, bool by_mouse);  // HTCAPTION moves; an edge or 0 sizes
