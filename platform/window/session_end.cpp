// The end of the user's session, as the windows hear of it.
#include <map>

#include "platform/window/window_tree.h"

bool input::SessionEnds() {
  std::map<std::shared_ptr<MessageQueue>, std::vector<HWND>> threads;
  {
    Tree tree;
    for (Window* top : tree.Tops())
      if (!top->owner && !NeverActive(top->style, top->ex_style)) threads[top->queue].push_back(top->handle);
  }
  for (const auto& [queue, windows] : threads)
    queue->PostAction([windows = windows] {
      // Nobody can be relied on to answer now, so a question that a window asks meanwhile closes at once.
      PostQuitMessage(0);
      // The session ends whatever they answer, so even a window that objects gets the chance to save its work.
      for (HWND window : windows) SendMessage(window, WM_QUERYENDSESSION);
      for (HWND window : windows) SendMessage(window, WM_ENDSESSION, true);
    });
  return !threads.empty();
}
