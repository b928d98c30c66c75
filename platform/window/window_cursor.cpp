// Cursors, system metrics and the beep.
#include <algorithm>
#include <list>

#include "platform/draw/icon.h"
#include "platform/draw/screen.h"
#include "platform/window/cursor.h"
#include "platform/window/window_tree.h"

// Hands out cursors that last for the whole run, picks the one a window shows, and answers the
// system metrics. A cursor handle is the address of an entry in a table that is never freed, so
// handles can be kept and compared; SetCursor does so to tell the display only about changes.
// DefaultCursor asks the parents, then looks at the border part under the mouse, then at the
// window's class. CreateIconCursor takes the wanted size from GetSystemMetrics.
HCURSOR LoadCursor(unsigned number) {
  struct Loaded {
    std::mutex mutex;
    std::map<unsigned, CursorObject> cursors;
  };
  static auto& loaded = *new Loaded;
  std::lock_guard lock(loaded.mutex);
  return &loaded.cursors.try_emplace(number, CursorObject{number}).first->second;
}

HCURSOR CreateIconCursor(HICON icon) {
  struct Made {
    std::mutex mutex;
    std::list<CursorObject> cursors;
  };
  static auto& made = *new Made;
  if (!icon) return nullptr;
  const int width = GetSystemMetrics(SM_CXCURSOR), height = GetSystemMetrics(SM_CYCURSOR);
  const Picture& picture = icon->At({width, height});
  std::lock_guard lock(made.mutex);
  // Equal pixels give the same handle again, so repeated calls with one icon don't make the list
  // grow.
  const auto same = std::ranges::find(made.cursors, picture.argb, &CursorObject::pixels);
  if (same != made.cursors.end()) return &*same;
  // A list keeps its entries in place as it grows, which the handles given out depend on. The hot
  // spot is the middle: a picture of 32 by 32 gets (16, 16).
  return &made.cursors.emplace_back(
      CursorObject{0, {picture.width / 2, picture.height / 2}, picture.width, picture.height, picture.argb});
}

HCURSOR SetCursor(HCURSOR cursor) {
  static std::atomic<HCURSOR> current = nullptr;
  HCURSOR before = current.exchange(cursor);
  if (before != cursor) Display().SetCursor(cursor);
  return before;
}

// The parents may set it; else it is that of the window's class.
LRESULT DefaultCursor(HWND window, HWND under, LPARAM where) {
  if (GetWindowStyle(window) & WS_CHILD)
    if (LRESULT set = SendMessage(GetParent(window), WM_SETCURSOR, under, where)) return set;
  // The low word is the hit-test code. It is signed, since some codes are negative.
  switch (std::int16_t(LOWORD(std::uintptr_t(where)))) {
    case HTLEFT:
    case HTRIGHT:
      return SetCursor(LoadCursor(IDC_SIZEWE)), true;
    case HTTOP:
    case HTBOTTOM:
      return SetCursor(LoadCursor(IDC_SIZENS)), true;
    case HTTOPLEFT:
    case HTBOTTOMRIGHT:
      return SetCursor(LoadCursor(IDC_SIZENWSE)), true;
    case HTTOPRIGHT:
    case HTBOTTOMLEFT:
      return SetCursor(LoadCursor(IDC_SIZENESW)), true;
  }
  // A parent that was asked for a child stops here with false, and the child goes on to choose for
  // itself.
  if (window != under) return false;
  HCURSOR cursor = nullptr;
  {
    Tree tree;
    if (Window* w = tree[window]; w && std::int16_t(where) == HTCLIENT) cursor = w->kind->cursor;
  }
  SetCursor(cursor ? cursor : LoadCursor(IDC_ARROW));
  return true;
}

namespace {
std::atomic<bool> animates_windows = false;
}  // namespace

bool AnimatesWindows() { return animates_windows; }
void SetAnimation(bool on) { animates_windows = on; }

void MessageBeep() { Display().Beep(); }

int GetSystemMetrics(int which) {
  const ScreenInfo screen = GetScreen();
  switch (which) {
    case SM_CXSCREEN:
      return screen.size.cx;
    case SM_CYSCREEN:
      return screen.size.cy;
    case SM_CXVSCROLL:
    case SM_CYHSCROLL:
      return 16;
    case SM_CYCAPTION:
      return 20;
    case SM_CXBORDER:
    case SM_CYBORDER:
      return 1;
    case SM_CXDLGFRAME:
    case SM_CYDLGFRAME:
      return 3;
    case SM_CXFRAME:
    case SM_CYFRAME:
      return 4;
    case SM_CXFULLSCREEN:
      return Width(GetWorkArea());
    case SM_CYFULLSCREEN:
      // The caption's 20 comes off: a work area 1040 high gives 1020.
      return Height(GetWorkArea()) - 20;
    case SM_CXEDGE:
    case SM_CYEDGE:
      return 2;
    case SM_CXSIZE:
      return 18;
    case SM_CXMENUCHECK:
    case SM_CYMENUCHECK:
      return 13;
    case SM_CXCURSOR:
    case SM_CYCURSOR:
    case SM_CXICON:
    case SM_CYICON:
      return 32;
    case SM_CXSMICON:
    case SM_CYSMICON:
      return 16;
    case SM_CYMENU:
      return 20;
    case SM_CXDOUBLECLK:
    case SM_CYDOUBLECLK:
      return 4;
    case SM_CXICONSPACING:
    case SM_CYICONSPACING:
      return 75;
  }
  // An index not listed above gives 0.
  return 0;
}
