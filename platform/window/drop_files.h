// Files that the user drags from another program onto a window.
#pragma once

#include <string>
#include <vector>

#include "platform/window/window.h"

// The window and its descendants take files. WM_DROPFILES then comes to the window itself: wParam points to a
// DroppedFiles, which lasts as long as the message.
void DragAcceptFiles(HWND window, bool accept);

struct DroppedFiles {
  POINT point;  // in the client area
  std::vector<std::string> files;
};
