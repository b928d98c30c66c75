// Following the mouse: moving and sizing child windows.
#include <algorithm>

#include "platform/window/window_frame.h"

// Runs message loops that hold the mouse capture while something is dragged. FollowMouse reports
// each position, including that of the release, and returns false if the capture was lost first.
// MoveOrSize moves a window or its edges through Shifted, which keeps the least size. Both end
// when the capture goes elsewhere, and release it only if the window still has it.
bool FollowMouse(HWND window, const std::function<void(POINT screen)>& moved) {
  bool released = false;
  SetCapture(window);
  PumpMessagesUntil([&] { return released || GetCapture() != window; },
                    [&](const MSG& m) {
                      if (m.message == WM_MOUSEMOVE) moved(m.pt);
                      if (m.message == WM_LBUTTONUP) {
                        moved(m.pt);
                        released = true;
                      }
                      return IsMouseMessage(m.message);
                    });
  if (GetCapture() == window) ReleaseCapture();
  return released;
}

namespace {

// The edges that follow: -1 left or top, 1 right or bottom. By part, from HTLEFT on.
struct Edges {
  int across, down;
};
// The order must be that of the hit-test codes: HTTOPRIGHT is the fifth from HTLEFT on and finds
// {1, -1}.
constexpr Edges kEdges[] = {{-1, 0}, {1, 0}, {0, -1}, {-1, -1}, {1, -1}, {0, 1}, {-1, 1}, {1, 1}};

RECT Shifted(RECT place, int part, int dx, int dy) {
  if (part == HTCAPTION) return OffsetRect(place, dx, dy);
  // With the present metrics the least height is 20 + 2 * 4 = 28.
  const int least_width = 112, least_height = GetSystemMetrics(SM_CYCAPTION) + 2 * GetSystemMetrics(SM_CYFRAME);
  const Edges edges = kEdges[part - HTLEFT];
  // The opposite edge stays. With left 100, right 300 and dx 150, left becomes min(250, 188) =
  // 188.
  if (edges.across < 0) place.left = std::min(place.left + dx, place.right - least_width);
  if (edges.across > 0) place.right = std::max(place.right + dx, place.left + least_width);
  if (edges.down < 0) place.top = std::min(place.top + dy, place.bottom - least_height);
  if (edges.down > 0) place.bottom = std::max(place.bottom + dy, place.top + least_height);
  return place;
}

}  // namespace

// Follows the mouse, or from the system menu the arrow keys until Enter; Escape puts the window back.
void MoveOrSize(HWND window, int part, bool by_mouse) {
  // A child is placed in its parent's coordinates, a top-level window in those of the screen.
  const HWND parent = GetWindowStyle(window) & WS_CHILD ? GetParent(window) : 0;
  const RECT before = MapWindowRect(0, parent, GetWindowRect(window));
  RECT place = before;
  POINT start = GetMessagePos();
  bool ended = false;
  const auto put = [&](const RECT& to) {
    place = to;
    MoveWindow(window, to);
    UpdateWindow(parent);
  };
  const auto key = [&](WPARAM code) {
    const int step = GetKeyState(VK_CONTROL) < 0 ? 1 : 8;
    const int dx = code == VK_LEFT ? -step : code == VK_RIGHT ? step : 0;
    const int dy = code == VK_UP ? -step : code == VK_DOWN ? step : 0;
    // While part is 0 there is no edge to look up in kEdges, so the first arrow must only choose
    // one.
    if (!part && (dx || dy))
      part = dx < 0 ? HTLEFT : dx > 0 ? HTRIGHT : dy < 0 ? HTTOP : HTBOTTOM;  // picks the edge
    else if (dx || dy)
      put(Shifted(place, part, dx, dy));
    if (code == VK_ESCAPE) put(before);
    ended = code == VK_ESCAPE || code == VK_RETURN;
  };
  SetCapture(window);
  PumpMessagesUntil([&] { return ended || GetCapture() != window; },
                    [&](const MSG& m) {
                      if (m.message == WM_KEYDOWN) key(m.wParam);
                      // Counted from the starting place, not the last one, so an edge stopped at
                      // the least size meets the mouse again on its way back.
                      if (m.message == WM_MOUSEMOVE && by_mouse)
                        put(Shifted(before, part, m.pt.x - start.x, m.pt.y - start.y));
                      if (m.message == WM_LBUTTONUP || m.message == WM_LBUTTONDOWN) ended = true;
                      return IsMouseMessage(m.message) || IsKeyMessage(m.message);
                    });
  if (GetCapture() == window) ReleaseCapture();
}
