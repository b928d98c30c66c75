// A bar over a scrolling view, which counts in the same units and goes along with it sideways: a list's column headers,
// a text's ruler.
#pragma once

#include "platform/frame/control_bar.h"
#include "uikit/views/draw_context.h"

namespace uikit {

class LScrollView;

class LControlBar : public CControlBar {
 public:
  ~LControlBar() override;
  const MessageMap& Messages() override;

  bool Create(HWND parent, int height, unsigned id, DWORD style = WS_CHILD | CBRS_TOP);
  void Show();
  void Hide();

  void SetView(LScrollView* view) { view_ = view; }  // The view calls this.
  LScrollView* view() const { return view_; }
  virtual void FollowView() = 0;  // Scrolls the bar to the view's position.

  // `follows` means that the view has already scrolled there.
  void ScrollToDoc(POINT point, bool follows);
  void ScrollToDevice(POINT dots, bool follows);
  POINT GetOriginDoc() const { return units().ToDoc(origin_); }  // the view's place that the bar shows
  RECT GetInsideRectDoc() const;                                 // without the borders

  POINT BarToDoc(POINT point) const;
  RECT BarToDoc(const RECT& rect) const;
  RECT DocToBar(const RECT& rect) const { return ClampedOffset(units().ToDevice(rect), Negative(Corner())); }
  DrawContext GetDrawContext(HDC dc = nullptr) const;  // Without `dc` it draws on the window.

  SIZE CalcFixedLayout(bool stretch, bool horizontal) override;
  void OnUpdateCmdUI(CFrameWnd*, bool) override {}
  void DoPaint(HDC dc) override;

 protected:
  virtual void PrepareShow() {}
  virtual void DrawContents(DrawContext& context) = 0;
  // The mouse, in the document's units.
  virtual void OnBarMouseMove(UINT, POINT) {}
  virtual void OnBarLButtonDblClk(UINT, POINT) {}
  virtual void OnBarLButtonDown(UINT, POINT) {}
  virtual void OnBarLButtonUp(UINT, POINT) {}

 private:
  const DocUnits& units() const;
  POINT Corner() const;  // the point of the document, in dots, that lies in the bar's corner
  void OnMouseMove(UINT flags, POINT at) { OnBarMouseMove(flags, BarToDoc(at)); }
  void OnLButtonDblClk(UINT flags, POINT at) { OnBarLButtonDblClk(flags, BarToDoc(at)); }
  void OnLButtonDown(UINT flags, POINT at) { OnBarLButtonDown(flags, BarToDoc(at)); }
  void OnLButtonUp(UINT flags, POINT at) { OnBarLButtonUp(flags, BarToDoc(at)); }
  void OnRButtonDown(UINT flags, POINT at);

  LScrollView* view_ = nullptr;
  POINT origin_;  // in dots
  int height_ = 0;
};

}  // namespace uikit
