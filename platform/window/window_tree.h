// The tree of windows behind the calls of window.h. Internal to platform/window.
//
// Lock order: a surface's mutex, then the tree, then one message queue. No lock is held while a window procedure runs,
// so whoever called one looks its window up again.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/draw/surface.h"
#include "platform/window/display_driver.h"
#include "platform/window/message_queue.h"
#include "platform/window/scroll_bar_parts.h"
#include "platform/window/window.h"

struct Window {
  HWND handle = 0, owner = 0;
  HWND above = 0;         // See KeepAbove.
  HWND last_focus = 0;    // of a top-level window: what in it had the focus last
  unsigned last_use = 0;  // and when: the latest has the highest number
  DWORD shown_at = 0;     // when it last appeared
  Window* parent = nullptr;
  std::vector<Window*> children;  // front first
  std::shared_ptr<MessageQueue> queue;
  std::shared_ptr<WNDCLASS> kind;
  std::shared_ptr<const WNDPROC> procedure;

  std::string text;
  DWORD style = 0, ex_style = 0;
  unsigned id = 0;
  HMENU menu = nullptr;
  HICON icon = nullptr;
  void* user_data = nullptr;
  bool dying = false;

  RECT place;                   // in the parent's client area; of a top-level window: on the screen
  RECT client;                  // in the window
  RECT normal;                  // the place when neither zoomed nor iconic
  RECT normal_before;           // the one before the user's last change
  std::optional<Region> shape;  // See SetWindowRgn.
  POINT minimized{-1, -1};
  bool restore_zoomed = false;

  Region update;  // of the client area, to be painted
  bool erase = false, frame_damaged = false, no_redraw = false;
  bool frame_active = false;                // the caption's colour
  int pressed_part = 0;                     // HT... of the caption's button that is held
  std::shared_ptr<ScrollBarParts> bars[2];  // SB_HORZ, SB_VERT; made when first used

  std::shared_ptr<Surface> surface;  // of a top-level window
  bool shown_before = false;         // the display knows it
  struct Report {
    RECT place;
    int size_kind;
  };
  std::optional<Report> moved_by_user;  // not yet taken over by the window's thread

  bool IsTop() const { return !parent; }
  Region Covered(POINT origin = {}) const;  // its place and shape, where the parent's client area begins at `origin`
  bool Covers(POINT point) const;
  bool Is(DWORD bits) const { return (style & bits) == bits; }
};

// Holds the tree as long as it lives.
class Tree {
 public:
  Tree();
  Window* operator[](HWND window) const;  // null for a stale handle
  Window* Add(std::unique_ptr<Window> window);
  std::unique_ptr<Window> Remove(Window* window);  // free it without locks: its procedure may own objects

  std::vector<Window*>& Tops();  // front first
  std::vector<Window*>& Siblings(Window* window);
  void NoteUse(Window* top);  // as the last one
  static Window* Top(Window* window);
  static bool IsVisible(const Window* window);  // with its ancestors
  static bool Contains(const Window* ancestor, const Window* window);
  static POINT Origin(const Window* window);        // on its surface
  static POINT ClientOrigin(const Window* window);  // on its surface
  static POINT ScreenOrigin(const Window* window);  // of the client area

 private:
  std::unique_lock<std::recursive_mutex> lock_;
};

// Holds the tree and the surface that a window lies on: for everything that moves windows or pixels. Contexts look
// their visible part up again afterwards.
class Layout {
 private:
  std::shared_ptr<Surface> surface_;
  std::unique_lock<std::mutex> hold_;

 public:
  explicit Layout(HWND window);
  ~Layout();
  Tree tree;
  Window* const window;    // null for a stale handle
  Surface* const surface;  // null for a stale handle
};

DisplayDriver& Display();
void ReceiveFromOtherPrograms();  // from the first top-level window on
LRESULT CallWindow(HWND window, UINT message, WPARAM wparam = 0, LPARAM lparam = 0);  // on the window's own thread
std::shared_ptr<MessageQueue> QueueOf(HWND window);                                   // null for a stale handle
bool IsOwnThread(HWND window);

// window_paint.cpp
void Invalidate(Window* window, const Region& area, bool erase, bool children);  // in its client area
void InvalidateAll(Window* window);                                              // with frame and children
void InvalidateBelow(Window* window, const RECT& place);  // what it no longer covers, in its parent's client area
HWND WindowToPaint(const MessageQueue& queue);            // the next one, or 0
bool PaintFrame(HWND window);                             // Returns true if nothing else of the window needs painting.
std::uint32_t SurfaceFill();

// caret.cpp: it is hidden while its window paints or scrolls
void HideCaretIn(HWND window);
void ShowCaretIn(HWND window);
void DropCaretOf(HWND window);

// clipboard.cpp
void KeepClipboardOf(HWND window);  // Called before the window is destroyed.

// window_cursor.cpp
LRESULT DefaultCursor(HWND window, HWND under, LPARAM where);

// window_default.cpp
// Alt was used for something else, so it must not open the menu when it comes up. With sticky keys it has come up
// before that, and the menu bar that it has lit goes out.
void MenuKeyUsed();

// window_frame.cpp, window_drag.cpp, window_scroll_bars.cpp
int MenuHeight(HWND window, int width);  // without locks
RECT ClientPart(const Window& window, int width, int height, int menu);
LRESULT DefaultFrame(HWND window, UINT message, WPARAM wparam, LPARAM lparam);  // the WM_NC... messages
LRESULT DefaultSysCommand(HWND window, WPARAM command, LPARAM lparam);
void CancelMenus();
void LeaveMenuBar();  // unless a popup is open
// Holds the mouse until the button comes up; `moved` sees where it goes. False if the mouse was taken away.
bool FollowMouse(HWND window, const std::function<void(POINT screen)>& moved);
std::shared_ptr<ScrollBarParts> BarOf(HWND window, int bar);
void ScrollByWheel(HWND top, POINT screen, int lines, bool horizontal);

// window_place.cpp
void UpdateClientPart(HWND window);
void SendPlace(HWND window, bool moved, bool sized);      // WM_MOVE, WM_SIZE
void PositionChanged(HWND window, const WINDOWPOS& pos);  // the default handling of WM_WINDOWPOSCHANGED
void PlacedByDisplay(HWND window);                        // Applies Window::moved_by_user.
void ShowOnDisplay(HWND window, int command);

// window_focus.cpp
void Activate(HWND window, int how, bool focus = true);  // WA_...; the window 0: none of this thread's
void GiveUp(HWND window);  // Takes focus, capture and activation from a window that is hidden or destroyed.
// Of the owner and the windows over it, the one that had the focus last, leaving out the one that is about to go.
HWND LastUsedOver(HWND owner, HWND without = 0);
// Called before each message. The active window takes the focus if nothing has it: it may have been an icon or disabled
// until now, or the window that had the focus is gone.
void KeepFocus();
