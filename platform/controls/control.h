// The common part of the standard controls. Behind each control's window stands one object, which the window's
// procedure finds by the handle; it lives from WM_NCCREATE to WM_NCDESTROY.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/controls/controls.h"
#include "platform/controls/edit_lines.h"

inline bool IsKeyDown(int key) { return GetKeyState(key) < 0; }
inline POINT MousePoint(LPARAM lparam) { return {short(LOWORD(lparam)), short(HIWORD(lparam))}; }

// This timer runs while the mouse is held, to scroll when it is beyond the edges.
constexpr unsigned kDragTimer = 0xFFF1;
constexpr unsigned kDragMilliseconds = 50;

// Serves WM_GETTEXT: copies as much as fits, with a terminator, and returns the number of characters.
LRESULT CopyWindowText(std::string_view text, WPARAM size, LPARAM buffer);

struct RowsShown {
  int top = 0, page = 0, count = 0;
};
// Returns the row that Up, Down, Page Up, Page Down, Home or End leads to in a list, not yet clamped to its rows.
// Returns nothing for other keys.
std::optional<int> RowForKey(int key, int current, const RowsShown& rows);

class Control {
 public:
  explicit Control(HWND window) : window_(window) {}
  virtual ~Control() = default;
  // Handles the messages that all controls share and passes the rest to DefWindowProc.
  virtual LRESULT Handle(UINT message, WPARAM wparam, LPARAM lparam);

 protected:
  virtual void Paint(HDC) {}  // Paints the whole client area. The font is already selected.
  virtual void Arrange() {}   // Called before painting, to update the layout after changes.
  virtual void FontChanged() {}
  virtual HWND Receiver() const { return GetParent(window_); }  // Returns the window that gets notifications.

  LRESULT Notify(int code);                     // WM_COMMAND
  LRESULT NotifyWith(NMHDR& header, int code);  // WM_NOTIFY; fills the header in
  void NotifyFocus(bool gained);                // NM_SETFOCUS or NM_KILLFOCUS
  void Redraw() { InvalidateRect(window_, nullptr, false); }

  DWORD Style() const { return GetWindowStyle(window_); }
  bool Has(DWORD style) const { return (Style() & style) == style; }
  bool Enabled() const { return IsWindowEnabled(window_); }
  bool Focused() const { return GetFocus() == window_; }
  RECT Client() const { return GetClientRect(window_); }

  // Asks the receiver for the colours (WM_CTLCOLOR...). They are set in the context; the brush is for the background.
  HBRUSH AskColors(HDC dc, UINT message, int text_color, int back_color) const;

  struct FontSizes : CharWidths {
    int line = 0, ascent = 0, average = 0;
    int TextWidth(std::string_view text) const { return WidthOf(text, *this); }
  };
  HFONT Font() const;
  const FontSizes& Sizes();

  // Sets one of the window's own bars, and hides it while there is nothing to scroll, unless `keep` is set.
  void SetBar(int bar, int count, int page, int position, bool keep = false);
  // The position that WM_HSCROLL or WM_VSCROLL asks for.
  int ScrollTarget(int bar, WPARAM wparam, int now, int line = 1) const;

  const HWND window_;

 private:
  HFONT font_ = nullptr;
  std::unique_ptr<FontSizes> sizes_;
};

// Registers a window class whose windows each have a Control.
using MakeControl = std::unique_ptr<Control> (*)(HWND window);
void RegisterControl(std::string name, DWORD class_style, unsigned cursor, MakeControl make);
template <class T>
void RegisterControl(std::string name, DWORD class_style, unsigned cursor = IDC_ARROW) {
  RegisterControl(std::move(name), class_style, cursor,
                  [](HWND window) -> std::unique_ptr<Control> { return std::make_unique<T>(window); });
}
