/*
 * Shows a window's caption gliding between two places by moving a temporary child window over the
 * document windows. AnimateCaption blocks until the flight is over: it places the caption, forces
 * painting and sleeps, step by step.
 */
#include "uikit/mdi/caption_animation.h"

#include "platform/base/clock.h"

namespace uikit {

namespace {

constexpr int kMillisecondsPerStep = 15;

// Lies over the document windows for a moment.
class FlyingCaption : public CWnd {
 public:
  explicit FlyingCaption(const CWnd& frame)
      : text_(frame.GetWindowText()), icon_(reinterpret_cast<HICON>(frame.SendMessage(WM_GETICON))) {}

  const MessageMap& Messages() override {
    static const MessageMap map{CWnd::Messages(), {On(WM_PAINT, &FlyingCaption::OnPaint)}};
    return map;
  }

 private:
  void OnPaint() {
    CPaintDC dc(m_hWnd);
    RECT area = GetClientRect();
    FillSolidRect(dc, area, GetSysColor(COLOR_ACTIVECAPTION));
    const int size = GetSystemMetrics(SM_CXSMICON), margin = (area.bottom - size) / 2;
    if (icon_) DrawIcon(dc, margin, margin, icon_, size, size);
    area.left = size + 2 * margin;
    SelectObject(dc, GetStockObject(DEFAULT_GUI_FONT));
    SetBkMode(dc, TRANSPARENT);
    SetTextColor(dc, GetSysColor(COLOR_CAPTIONTEXT));
    DrawText(dc, text_, &area, DT_SINGLELINE | DT_VCENTER | DT_NOPREFIX);
  }

  std::string text_;
  HICON icon_;
};

}  // namespace

RECT CaptionOnItsWay(const RECT& from, const RECT& to, int step) {
  // Multiplies before dividing, so that little is lost to rounding: from 0 to 105, step 3 of 10
  // gives 315 / 10 = 31, not 30.
  const auto between = [&](int a, int b) { return a + step * (b - a) / kAnimationSteps; };
  const int top = between(from.top, to.top);
  return {between(from.left, to.left), top, between(from.right, to.right), top + GetSystemMetrics(SM_CYCAPTION)};
}

void AnimateCaption(const CWnd& frame, const std::function<RECT()>& target) {
  const HWND client = frame.GetParent();
  if (!AnimatesWindows() || !IsWindowVisible(client)) return;
  // `target` has to answer in the client window's coordinates, like `from`. It is called just
  // once, and not at all when nothing will be animated.
  const RECT from = MapWindowRect(0, client, frame.GetWindowRect()), to = target();
  FlyingCaption caption(frame);
  if (!caption.Create({.style = WS_CHILD | WS_CLIPSIBLINGS, .parent = client})) return;
  // Both ends are left out, where the window or icon itself stands: nine steps of 15 ms, about 135
  // ms.
  for (int step = 1; step < kAnimationSteps; step++) {
    const RECT at = CaptionOnItsWay(from, to, step);
    caption.SetWindowPos(HWND_TOP, at.left, at.top, Width(at), Height(at), SWP_NOACTIVATE | SWP_SHOWWINDOW);
    // No messages are dispatched during the loop, so without this the caption would not be painted
    // before it is destroyed.
    RedrawWindow(client, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);
    Sleep(kMillisecondsPerStep);
  }
  caption.DestroyWindow();
}

}  // namespace uikit
