// Tool tips. Each thread shows one at a time, for the window on which the mouse rests; a timer watches the mouse
// until it goes elsewhere.
#include <algorithm>
#include <memory>
#include <unordered_map>
#include <utility>

#include "platform/controls/control.h"
#include "platform/window/bevel.h"
#include "platform/window/mouse_leave.h"

namespace {

constexpr unsigned kWatch = 100;              // milliseconds between two looks at the mouse
constexpr int kRest = 5, kLongestShow = 100;  // counted in those intervals

class ToolTipWindow : public Control {
 public:
  using Control::Control;

 protected:
  void Paint(HDC dc) override {
    RECT area = Client();
    FillSolidRect(dc, area, GetSysColor(COLOR_INFOBK));
    DrawFrame(dc, area, GetSysColor(COLOR_WINDOWFRAME));
    SetTextColor(dc, GetSysColor(COLOR_INFOTEXT));
    RECT text = InflateRect(area, -4, -2);
    DrawText(dc, GetWindowText(window_), &text, DT_NOPREFIX);
  }
};

class ToolTips {
 public:
  void Set(HWND tool, std::string text) {
    if (tool == tool_) Leave();
    bool known = texts_.contains(tool);
    texts_[tool] = std::move(text);
    if (known || !IsWindow(tool)) return;
    auto former = std::make_shared<WNDPROC>();
    *former = SetWindowProc(tool, [this, former](HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
      if (message == WM_MOUSEMOVE) Moved(window);
      if (message == WM_MOUSELEAVE && window == tool_) Leave();
      bool press = message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_KEYDOWN;
      if ((press || message == WM_DESTROY) && window == tool_) Dismiss();
      if (message == WM_NCDESTROY) texts_.erase(window);
      return CallWindowProc(*former, window, message, wparam, lparam);
    });
  }

 private:
  void Moved(HWND tool) {
    if (tool == tool_ || texts_[tool].empty()) return;
    Leave();
    tool_ = tool;
    looks_ = 0;
    timer_ = SetThreadTimer(kWatch, [this] { Look(); });
  }

  void Look() {
    POINT mouse = GetCursorPos();
    if (!IsWindow(tool_) || WindowFromPoint(mouse) != tool_) return Leave();
    if (!window_ && mouse != mouse_ && looks_ < kRest) looks_ = 0;
    mouse_ = mouse;
    ++looks_;
    if (looks_ == kRest) Show();
    if (looks_ == kRest + kLongestShow) Dismiss();
  }

  void Show() {
    const std::string& text = texts_[tool_];
    RegisterControl<ToolTipWindow>("tooltips_class32", 0);
    HDC dc = GetDC(0);
    HFONT before = SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    RECT size;
    DrawText(dc, text, &size, DT_CALCRECT | DT_NOPREFIX);
    SelectObject(dc, before);
    ReleaseDC(0, dc);
    int width = Width(size) + 2 * 4, height = Height(size) + 2 * 2;
    const RECT screen = MonitorFromPoint(mouse_).area;
    int x = std::max(std::min(mouse_.x, screen.right - width), screen.left);
    int y = mouse_.y + 20;
    if (y + height > screen.bottom) y = mouse_.y - height - 4;
    window_ = CreateWindowEx({.class_name = "tooltips_class32",
                              .name = text,
                              .style = WS_POPUP,
                              .ex_style = WS_EX_TOOLWINDOW | WS_EX_TOPMOST,
                              .x = x,
                              .y = y,
                              .cx = width,
                              .cy = height,
                              .parent = GetTopLevelWindow(tool_)});
    ShowWindow(window_, SW_SHOWNA);
  }

  // Hides the tip until the mouse enters again.
  void Dismiss() {
    if (window_) DestroyWindow(std::exchange(window_, 0));
    looks_ = kRest + kLongestShow;
  }
  void Leave() {
    if (!tool_) return;
    Dismiss();
    KillTimer(0, timer_);
    tool_ = 0;
  }

  std::unordered_map<HWND, std::string> texts_;
  HWND tool_ = 0, window_ = 0;
  POINT mouse_;
  unsigned timer_ = 0;
  int looks_ = 0;
};

}  // namespace

void SetToolTip(HWND tool, std::string text) {
  thread_local ToolTips tips;
  tips.Set(tool, std::move(text));
}
