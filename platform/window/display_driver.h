// The interface from the window tree to the screen. platform/display implements it with real windows, this folder's
// tests with a recorder. No call waits for the display thread.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/draw/surface.h"
#include "platform/window/window.h"

class DisplayDriver {
 public:
  virtual ~DisplayDriver() = default;
  virtual void Create(HWND window, HWND owner, const std::string& title, DWORD style, DWORD ex_style, const RECT& place,
                      std::shared_ptr<Surface> surface) = 0;
  virtual void Destroy(HWND window) = 0;
  virtual void Place(HWND window, const RECT& place) = 0;
  virtual void Show(HWND window, int command) = 0;  // SW_...
  virtual void SetTitle(HWND window, const std::string& title) = 0;
  virtual void SetIcon(HWND window, HICON icon) = 0;
  virtual void Raise(HWND window, bool activate) = 0;  // The keyboard stays with another program that the user is in.
  virtual void TakeKeyboard(HWND) {}                   // also from another program
  virtual void Enabled(HWND window) = 0;               // Its dialogs are no longer modal.
  virtual void SetTopmost(HWND window, bool on) = 0;
  virtual void SetShape(HWND, std::optional<Region>) {}
  virtual void Grab(HWND window, bool on) = 0;  // mouse input anywhere goes to the window
  virtual void SetCursor(HCURSOR cursor) = 0;
  virtual void MoveCursor(POINT screen) = 0;
  virtual void Present(HWND window) = 0;  // the surface's dirty area waits to be shown
  virtual void Beep() = 0;
  virtual void UnlockCapitals() {}
  virtual void OfferText(const std::string& text) = 0;                              // on the clipboard
  virtual void ReadText(std::function<void(std::optional<std::string>)> read) = 0;  // called on the display thread
};
void SetDisplayDriver(DisplayDriver* driver);

// Menus, drop-down lists and tips: above everything, and the focus stays where it is.
constexpr bool NeverActive(DWORD style, DWORD ex_style) {
  return ex_style & WS_EX_NOACTIVATE || (style & WS_POPUP && ex_style & WS_EX_TOPMOST && !(style & WS_DLGFRAME));
}

// The display calls these on its own thread to report input. None of them waits for a program thread.
namespace input {
struct Key {
  int code = 0;      // VK_...
  std::string text;  // what it types, in Windows-1252
  bool down = true, repeated = false;
  bool extended = false;      // see KF_EXTENDED
  std::optional<DWORD> time;  // when the user did it, if that is known
};
// A message of the client area; the point is in the window. The time is as in Key.
void Mouse(HWND top, UINT message, POINT point, unsigned buttons, std::optional<DWORD> time = std::nullopt);
void Wheel(HWND top, POINT point, int lines, bool horizontal);  // downwards or to the right: positive
void AltUsed();  // if it is held: by a button or the wheel, also outside the windows, so that it opens no menu
// Left over is what was typed into a window that has just closed over this one.
void KeyEvent(HWND top, const Key& key, bool is_left_over = false);
// The modifiers as they come with a key or the mouse. They may have been released while another program had the
// keyboard, and with sticky keys they stay after their own key has come up.
void Held(bool shift, bool control, bool alt);
void KeyboardTaken();                                     // by the desktop, perhaps only for a command such as Alt+Tab
void Locks(bool capitals, bool numbers);                  // whether these locks are on
void Placed(HWND top, const RECT& place, int size_kind);  // the user or the desktop moved it; SIZE_...
void Activated(HWND top, bool active, bool by_mouse = false);
void Regained(HWND top);  // It is active after all, unless the program has gone on to another window since.
void CloseAsked(HWND top);
void Dropped(HWND top, POINT point, std::vector<std::string> files);
void ClipboardTaken(bool has_text);                   // by another program
void MonitorsChanged(std::vector<Monitor> monitors);  // the primary one first
bool SessionEnds();                                   // false when there is no window to tell
}  // namespace input
