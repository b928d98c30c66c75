// The column headers over a list view.
#pragma once

#include "uikit/draw/mouse_capture.h"
#include "uikit/views/column_set.h"
#include "uikit/views/lcontrol_bar.h"

namespace uikit {

class ColumnBar : public LControlBar, public ColumnSet {
 public:
  using ColumnSet::ColumnSet;

  bool Create(HWND frame, LScrollView& view, unsigned id);
  void FollowView() override;
  virtual void OnViewFontChanged(DrawContext&) {}  // another font in the list

  // Where the list shows the dragged edge; empty unless one is dragged.
  RECT GetDragLine() const override;

 protected:
  void DrawContents(DrawContext& context) override { ColumnSet::Paint(context.dc()); }
  void OnBarMouseMove(UINT flags, POINT point) override { ColumnSet::OnMouseMove(point, flags & MK_LBUTTON); }
  void OnBarLButtonDown(UINT, POINT point) override { ColumnSet::OnButtonDown(point); }
  void OnBarLButtonUp(UINT, POINT point) override { ColumnSet::OnButtonUp(point); }

  void OnColumnMoved(int from, int to) override;
  void InvalidateView(const RECT& rect) override;
  void InvalidateHeader(const RECT& rect) override;
  RECT GetViewRect() const override;
  RECT GetHeaderRect() const override { return GetInsideRectDoc(); }
  int GetFullWidth() const override;
  RECT ToBarRect(const RECT& rect) const override { return DocToBar(rect); }
  void HoldMouse(bool hold) override;
  void ShowSizeCursor(bool size) override { SetCursor(LoadCursor(size ? IDC_SIZEWE : IDC_ARROW)); }

 private:
  RECT LineBand(int x) const;

  MouseCapture capture_;
};

}  // namespace uikit
