/*
 * Lets a hot spot act as a push button that lies in a scrolling document. MeasureCaption or
 * SetSize gives the button its size, and Draw records where its row begins. Until that first Draw
 * its rectangle is empty and HitTest fails. Mouse points arrive in document coordinates, so the
 * mouse handlers pass them through FollowScrolling before the hot spot sees them.
 */
#include "mailapp/editor/view/part_button.h"

#include "mailapp/editor/view/eview.h"

namespace mailapp {

namespace {
constexpr SIZE kPadding{10, 6};
constexpr int kFontHeight = -11;  // 8 points
}  // namespace

HFONT PartButtonFont() {
  static const HFONT font = CreateFontIndirect({.lfHeight = kFontHeight,
                                                .lfWeight = FW_BOLD,
                                                .lfPitchAndFamily = int{FF_SWISS} | VARIABLE_PITCH,
                                                .lfFaceName = "MS Sans Serif"});
  // If the font can't be created, the stock system font serves instead; the failed attempt isn't
  // repeated, because the static keeps its null.
  return font ? font : GetStockObject(SYSTEM_FONT);
}

void SetArrowCursor() { SetCursor(LoadCursor(IDC_ARROW)); }

PartButton::PartButton(std::string_view caption, unsigned command) : spot_(command) {
  spot_.SetText(caption, false);
  spot_.Enable(true, false);
}

// Delegating to the first constructor leaves view_ and row_origin_ empty. The font handle is
// shared with the original, so the caller's font must outlive both buttons.
PartButton::PartButton(const PartButton& other) : PartButton(other.caption(), other.command()) {
  SetSize(other.size_, other.own_font_, other.IsEnabled());
  x_ = other.x_;
}

void PartButton::Enable(bool enabled, bool redraw) {
  if (enabled == IsEnabled()) return;
  spot_.Enable(enabled, false);
  // Before it has been drawn the button has no place to invalidate.
  if (redraw && view_ && row_origin_) {
    const RECT area = view_->DocToClient(GetRect());
    view_->InvalidateRect(&area, false);
  }
}

RECT PartButton::MeasureCaption(uikit::DrawContext& context, int x, bool enabled) {
  const HFONT before = context.SelectObject(PartButtonFont());
  const SIZE text = context.GetTextExtent(caption());
  context.SelectObject(before);
  const int height = text.cy + kPadding.cy;
  // The padding is the total for both sides, and the width is at least three and a half times the
  // height. A caption of 20 by 13 gives a height of 19 and a width of 66, not 30.
  SetSize({std::max(text.cx + kPadding.cx, height * 7 / 2), height}, nullptr, enabled);
  x_ = x;
  return {x, 0, x + size_.cx, size_.cy};
}

void PartButton::SetSize(SIZE size, HFONT font, bool enabled) {
  size_ = size;
  own_font_ = font;
  spot_.Enable(enabled, false);
  // Attaching to the same view again hands the new font to the hot spot.
  Attach(view_);
}

void PartButton::Attach(EView* view) {
  view_ = view;
  const HWND window = view ? view->m_hWnd : 0;
  spot_.SetOwner(window, window, own_font_ ? own_font_ : PartButtonFont());
}

RECT PartButton::GetRect() const {
  return row_origin_ ? OffsetRect({x_, 0, x_ + size_.cx, size_.cy}, row_origin_->x, row_origin_->y) : RECT{};
}

// The hot spot counts in the window's pixels. Returns the point in those too.
POINT PartButton::FollowScrolling(POINT point) {
  // The view may have scrolled since the last Draw, so the area is worked out afresh for each
  // mouse event.
  spot_.SetArea(view_ ? view_->DocToClient(GetRect()) : RECT{});
  return view_ ? view_->DocToClient(point) : point;
}

void PartButton::Draw(uikit::DrawContext& context, POINT row_origin) {
  row_origin_ = row_origin;
  spot_.SetArea(context.ToWindow(GetRect()));
  // The caller's text alignment is put back after the hot spot has drawn with TA_TOP.
  const int alignment = SetTextAlign(context.dc(), TA_TOP);
  spot_.Draw(context.dc());
  SetTextAlign(context.dc(), alignment);
}

bool PartButton::HitTest(POINT point) { return IsEnabled() && PtInRect(GetRect(), point); }

bool PartButton::OnLButtonDown(UINT keys, POINT point, uikit::MouseCapture& capture) {
  return spot_.OnLButtonDown(keys, FollowScrolling(point), capture);
}

void PartButton::OnMouseMove(POINT point, uikit::MouseCapture& capture) {
  spot_.OnMouseMove(FollowScrolling(point), true, capture);
}

void PartButton::OnLButtonUp(POINT point, uikit::MouseCapture& capture) {
  spot_.OnLButtonUp(FollowScrolling(point), capture);
}

void PartButton::Release(uikit::MouseCapture& capture) { spot_.OnMouseMove(FollowScrolling(), false, capture); }

}  // namespace mailapp
