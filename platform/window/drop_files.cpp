/*
 * Turns files dropped on a top-level window into a WM_DROPFILES for the window under the pointer,
 * or for its nearest ancestor that accepts files.
 */
#include "platform/window/drop_files.h"

#include "platform/window/window_tree.h"

void DragAcceptFiles(HWND window, bool accept) {
  const DWORD style = GetWindowExStyle(window);
  SetWindowExStyle(window, accept ? style | WS_EX_ACCEPTFILES : style & ~WS_EX_ACCEPTFILES);
}

void input::Dropped(HWND top, POINT point, std::vector<std::string> files) {
  auto queue = QueueOf(top);
  if (!queue) return;
  // Runs on the thread of the window, so the display thread does not wait for the handler.
  queue->PostAction([=] {
    if (!IsWindowEnabled(top)) return;
    const RECT at = GetWindowRect(top);
    const POINT screen{at.left + point.x, at.top + point.y};
    HWND window = WindowFromPoint(screen);
    // Climbs only through child windows, so a drop on a dialog never reaches its owner.
    while (window && !(GetWindowExStyle(window) & WS_EX_ACCEPTFILES))
      window = GetWindowStyle(window) & WS_CHILD ? GetParent(window) : 0;
    if (!window) return;
    const DroppedFiles dropped{ScreenToClient(window, screen), files};
    SendMessage(window, WM_DROPFILES, WPARAM(&dropped));
    PostMessage(top, WM_NULL);  // The message loop brings buttons up to date only after a message.
  });
}
