// A window with controls in it for their tests. It writes down what they notify.
#pragma once

#include <functional>
#include <string>
#include <utility>
#include <vector>

#include "platform/controls/controls.h"
#include "testkit/windows.h"

class ControlHost {
 public:
  explicit ControlHost(int width = 420, int height = 320) {
    RegisterStandardControls();
    RegisterClass({.name = "ControlHost",
                   .procedure = [](HWND w, UINT m, WPARAM wp, LPARAM lp) { return DefWindowProc(w, m, wp, lp); },
                   .cursor = LoadCursor(IDC_ARROW),
                   .background = GetSysColorBrush(COLOR_BTNFACE)});
    window = CreateWindowEx({.class_name = "ControlHost",
                             .name = "Controls",
                             .style = WS_OVERLAPPEDWINDOW | WS_CLIPCHILDREN,
                             .x = 20,
                             .y = 20,
                             .cx = width,
                             .cy = height});
    SetWindowProc(window, [this](HWND w, UINT m, WPARAM wp, LPARAM lp) -> LRESULT {
      if (m == WM_COMMAND) notes.push_back({LOWORD(wp), short(HIWORD(wp))});
      if (m == WM_NOTIFY) notes.push_back({int(wp), reinterpret_cast<const NMHDR*>(lp)->code});
      if (on_message)
        if (auto answer = on_message(m, wp, lp)) return *answer;
      return DefWindowProc(w, m, wp, lp);
    });
    ShowWindow(window, SW_SHOWNORMAL);
    testkit::WaitUntilIdle();
  }
  ~ControlHost() {
    DestroyWindow(window);
    testkit::WaitUntilIdle();
  }

  HWND Add(std::string class_name, std::string text, DWORD style, RECT place, unsigned id = 1, DWORD ex_style = 0) {
    HWND control = CreateWindowEx({.class_name = std::move(class_name),
                                   .name = std::move(text),
                                   .style = WS_CHILD | WS_VISIBLE | style,
                                   .ex_style = ex_style,
                                   .x = place.left,
                                   .y = place.top,
                                   .cx = Width(place),
                                   .cy = Height(place),
                                   .parent = window,
                                   .id = id});
    testkit::WaitUntilIdle();
    notes.clear();
    return control;
  }

  // What the controls notified since the last call.
  using Notes = std::vector<std::pair<int, int>>;  // id, notification
  Notes Take() {
    testkit::WaitUntilIdle();
    return std::exchange(notes, {});
  }

  HWND window = 0;
  Notes notes;
  std::function<std::optional<LRESULT>(UINT, WPARAM, LPARAM)> on_message;
};

inline void PressKeys(std::initializer_list<std::pair<int, unsigned>> keys) {
  for (auto [key, modifiers] : keys) inject::PressKey(key, modifiers);
  testkit::WaitUntilIdle();
}
inline void Type(std::string_view text) {
  inject::TypeText(text);
  testkit::WaitUntilIdle();
}
