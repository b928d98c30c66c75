/*
 * Moves a window over a larger document and hands the mouse on in the document's units. New sizes
 * and WM_SIZE lead to UpdateBars, where FitBars works out how far each axis can go, clamps the
 * position and sets the bars. Scroll messages pass through ScrollBy to ScrollToDevicePos, which
 * stores the position, shifts the pixels and calls OnScrolled. Drawing and mouse handling read
 * that same position, so both agree on what lies under a point.
 */
#include "uikit/views/lscroll_view.h"

#include "core/app/window_messages.h"
#include "core/base/format.h"
#include "platform/frame/win_app.h"
#include "uikit/dialogs/system_dialog.h"
#include "uikit/views/lcontrol_bar.h"
#include "uikit/views/strings.h"

namespace uikit {

const MessageMap& LScrollView::Messages() {
  static const MessageMap map{XMDIView::Messages(),
                              {
                                  On(WM_SIZE, &LScrollView::OnSize),
                                  On(WM_HSCROLL, &LScrollView::OnScroll),
                                  On(WM_VSCROLL, &LScrollView::OnScroll),
                                  On(WM_MOUSEMOVE, &LScrollView::OnMouseMove),
                                  On(WM_LBUTTONDBLCLK, &LScrollView::OnLButtonDblClk),
                                  On(WM_LBUTTONDOWN, &LScrollView::OnLButtonDown),
                                  On(WM_LBUTTONUP, &LScrollView::OnLButtonUp),
                                  On(WM_RBUTTONDOWN, &LScrollView::OnRButtonDown),
                                  On(WM_RBUTTONUP, &LScrollView::OnRButtonUp),
                                  On(wm::kHoverQuery, &LScrollView::OnHover),
                                  On(wm::kClickQuery, &LScrollView::OnHoverClick),
                              }};
  return map;
}

LScrollView::LScrollView() = default;

LScrollView::~LScrollView() {
  // The bar was given a pointer to this view, so it is told before the view goes.
  AttachHeaderBar(nullptr);
  DeletePrintFonts();
  if (font_) DeleteObject(font_);
}

// Windows sends WM_LBUTTONDBLCLK only to classes with CS_DBLCLKS. A caller that names its own
// class must set that style itself, or OnDocLButtonDblClk isn't reached.
bool LScrollView::PreCreateWindow(CREATESTRUCT& window) {
  if (window.class_name.empty())
    window.class_name = AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, LoadCursor(IDC_ARROW),
                                            GetSysColorBrush(COLOR_WINDOW));
  return XMDIView::PreCreateWindow(window);
}

// ---- Sizes and bars

void LScrollView::SetScrollSizes(SIZE total, SIZE page, SIZE line) {
  const auto set = [](ScrollAxis& axis, int total, int page, int line) {
    axis.total = total, axis.page = page, axis.line = line;
  };
  set(x_, units_.XToDevice(total.cx), units_.XToDevice(page.cx), units_.XToDevice(line.cx));
  set(y_, units_.YToDevice(total.cy), units_.YToDevice(page.cy), units_.YToDevice(line.cy));
  if (m_hWnd) UpdateBars(true);
}

// Replaces length and position together without shifting pixels. The position is still clamped,
// but OnScrolled isn't called and repainting is left to the caller.
void LScrollView::SetVerticalExtent(int position, int height) {
  y_.total = units_.YToDevice(height);
  y_.position = units_.YToDevice(position);
  if (m_hWnd) UpdateBars(false);
}

// Showing a bar changes the window's size, and a view may answer that with another size of its document.
void LScrollView::UpdateBars(bool scroll) {
  // ShowScrollBar can send WM_SIZE at once, which leads back here through OnSize. The inner call
  // only leaves this mark, and the outer loop then fits again with the new size. The limit of four
  // rounds stops bars that keep changing each other.
  bars_outdated_ = true;
  if (updating_bars_) return;
  updating_bars_ = true;
  for (int i = 0; i < 4 && std::exchange(bars_outdated_, false); i++)
    if (!FitBars(scroll)) break;
  updating_bars_ = false;
}

bool LScrollView::FitBars(bool scroll) {
  const SIZE bars{GetSystemMetrics(SM_CXVSCROLL), GetSystemMetrics(SM_CYHSCROLL)};
  const RECT client = GetClientRect();
  const DWORD style = GetStyle();
  // The size as if no bar were shown: a client width of 283 beside a bar 17 wide counts as 300.
  // FitScrollBars takes off the room for the bars itself.
  const SIZE whole{client.right + (style & WS_VSCROLL ? bars.cx : 0),
                   client.bottom + (style & WS_HSCROLL ? bars.cy : 0)};
  // Too small to hold more than the bars. Position and maxima stay as they are, and the false
  // result ends the loop in UpdateBars.
  if (whole.cx <= bars.cx || whole.cy <= bars.cy) {
    if (!IsRectEmpty(client)) ShowScrollBar(m_hWnd, SB_BOTH, false);
    return false;
  }
  const SIZE beyond = FitScrollBars({x_.total, y_.total}, whole, bars);
  // The maxima must be set before ScrollToDevicePos is called, since it clamps against them.
  x_.maximum = beyond.cx;
  y_.maximum = beyond.cy;
  const POINT held{std::clamp(x_.position, 0, x_.maximum), std::clamp(y_.position, 0, y_.maximum)};
  if (scroll)
    ScrollToDevicePos(held);
  else
    x_.position = held.x, y_.position = held.y;
  for (const int bar : {SB_HORZ, SB_VERT}) {
    const ScrollAxis& axis = bar == SB_HORZ ? x_ : y_;
    ShowScrollBar(m_hWnd, bar, axis.range() > 0);
    if (axis.range()) SetScrollRange(m_hWnd, bar, 0, axis.range(), scroll);
  }
  // Set after the ranges, because Windows keeps a bar's position within its range.
  SetScrollPos(m_hWnd, SB_HORZ, x_.BarPosition(AdjustBarPos(x_.position, x_.maximum, true)), scroll);
  SetScrollPos(m_hWnd, SB_VERT, y_.BarPosition(AdjustBarPos(y_.position, y_.maximum, false)), scroll);
  return true;
}

void LScrollView::OnSize(UINT kind, int cx, int cy) {
  // Showing a bar can bring another WM_SIZE inside this one. Only the outermost call reports to
  // OnViewSized, once, with the kind that came last and the client area as it has ended up.
  size_nesting_++;
  size_kind_ = kind;
  XMDIView::OnSize(kind, cx, cy);
  UpdateBars(true);
  if (--size_nesting_) return;
  const RECT client = GetClientRect();  // the bars may have come or gone
  OnViewSized(size_kind_, units_.ToDoc(SIZE{client.right, client.bottom}));
}

// ---- Scrolling

void LScrollView::OnScroll(UINT code, UINT position, HWND) {
  if (code == SB_THUMBPOSITION || code == SB_ENDSCROLL) return;  // it has followed the thumb already
  // Both bars share this handler, so the message itself tells which axis is meant.
  const bool down = GetCurrentMessage().message == WM_VSCROLL;
  const ScrollAxis& axis = down ? y_ : x_;
  const int move = axis.Target(code, int(position)) - axis.position;
  if (ScrollBy(down ? SIZE{0, move} : SIZE{move, 0})) UpdateWindow();
}

// An axis whose bar isn't shown stays where it is. The sum is made in 64 bits, so that a huge
// distance stops at the limit instead of overflowing.
bool LScrollView::ScrollBy(SIZE dots) {
  const DWORD style = GetStyle();
  const auto moved = [](const ScrollAxis& axis, int by, bool takes_part) {
    return takes_part ? int(std::clamp<std::int64_t>(std::int64_t{axis.position} + by, 0, axis.maximum))
                      : axis.position;
  };
  const POINT to{moved(x_, dots.cx, style & WS_HSCROLL), moved(y_, dots.cy, style & WS_VSCROLL)};
  if (to == GetDevicePosition()) return false;
  ScrollToDevicePos(to);
  return true;
}

void LScrollView::ScrollToDevicePos(POINT to, bool free) {
  if (!free) to = {std::clamp(to.x, 0, x_.maximum), std::clamp(to.y, 0, y_.maximum)};
  // Old position minus new, which is the way the pixels travel: going down from 100 to 130 gives
  // -30, and the content moves up.
  const POINT move = ClampedOffset(GetDevicePosition(), Negative(to));
  x_.position = to.x;
  y_.position = to.y;
  // Without a window the position is only stored.
  if (!m_hWnd) return;
  // A free position may lie beyond the maximum; the bar then stays at its end.
  if (move.x) SetScrollPos(m_hWnd, SB_HORZ, x_.BarPosition(AdjustBarPos(std::min(to.x, x_.maximum), x_.maximum, true)));
  if (move.y)
    SetScrollPos(m_hWnd, SB_VERT, y_.BarPosition(AdjustBarPos(std::min(to.y, y_.maximum), y_.maximum, false)));
  if (!free && header_bar_) header_bar_->FollowView();
  if (!move.x && !move.y) return;
  ScrollWindow(m_hWnd, move.x, move.y);
  OnScrolled();
}

void LScrollView::AttachHeaderBar(LControlBar* bar) {
  // The old bar is let go first, also when the same one is attached again. The view doesn't own
  // the bar and never deletes it.
  if (header_bar_) header_bar_->SetView(nullptr);
  header_bar_ = bar;
  if (bar) bar->SetView(this);
}

// ---- Coordinates

POINT LScrollView::ClientToDoc(POINT point) const {
  // The position is in dots, so it is added before the conversion to units.
  return units_.ToDoc(POINT{point.x + x_.position, point.y + y_.position});
}

RECT LScrollView::GetClientRectDoc() const {
  return units_.ToDoc(OffsetRect(GetClientRect(), x_.position, y_.position));
}

// ---- Drawing

DrawContext LScrollView::GetDrawContext(HDC dc) {
  DrawContext context =
      dc ? DrawContext(dc, units_, GetDevicePosition()) : DrawContext(m_hWnd, units_, GetDevicePosition());
  if (const HFONT font = GetDrawFont()) context.SelectObject(font);
  return context;
}

std::unique_ptr<PaintContext> LScrollView::CreatePaintContext(DrawContext context) {
  return std::make_unique<PaintContext>(std::move(context));
}

// DrawContent gets the clip box as its bounds. If there is none, nothing needs drawing and it
// isn't called.
void LScrollView::OnDraw(HDC dc) {
  const auto context = CreatePaintContext(GetDrawContext(dc));
  const auto box = context->GetClipBox();
  if (!box) return;
  context->bounds = *box;
  DrawContent(*context);
}

bool LScrollView::SetViewFont(const LOGFONT& font) {
  LOGFONT now;
  // Compares with the font read back from GDI, so that choosing the same one again causes no
  // repaint. The first font set counts as a change.
  if (font_ && GetObject(font_, &now) && now == font) return false;
  if (font_) DeleteObject(font_);
  font_ = CreateFontIndirect(font);
  if (!m_hWnd) return true;
  SendMessage(WM_SETFONT, WPARAM(font_));
  OnViewFontChanged();
  Invalidate(false);
  return true;
}

bool LScrollView::ChooseViewFont(std::string_view name, bool fixed_pitch_only) {
  SystemDialog<CFontDialog> dialog;
  dialog.owner = m_hWnd;
  dialog.title = FormatRes(text::kFontForTitle, name);
  dialog.fixed_pitch_only = fixed_pitch_only;
  GetObject(font_ ? font_ : GetStockObject(fixed_pitch_only ? SYSTEM_FIXED_FONT : SYSTEM_FONT), &dialog.font);
  // Cancelling and choosing the font already in use both return false.
  return dialog.DoModal() == IDOK && SetViewFont(dialog.font);
}

// ---- The mouse

void LScrollView::OnMouseMove(UINT flags, POINT at) {
  XMDIView::OnMouseMove(flags, at);
  OnDocMouseMove(flags, ClientToDoc(at));
}

void LScrollView::OnLButtonDblClk(UINT flags, POINT at) {
  XMDIView::OnLButtonDblClk(flags, at);
  OnDocLButtonDblClk(flags, ClientToDoc(at));
}

void LScrollView::OnLButtonDown(UINT flags, POINT at) {
  XMDIView::OnLButtonDown(flags, at);
  OnDocLButtonDown(flags, ClientToDoc(at));
}

void LScrollView::OnLButtonUp(UINT flags, POINT at) {
  XMDIView::OnLButtonUp(flags, at);
  OnDocLButtonUp(flags, ClientToDoc(at));
}

void LScrollView::OnRButtonDown(UINT flags, POINT at) {
  // The right button is ignored while the left one is held, as during a drag.
  if (flags & MK_LBUTTON) return;
  XMDIView::OnRButtonDown(flags, at);
  OnDocRButtonDown(flags, ClientToDoc(at));
  // Has toolbars and other descendants refresh their command states now, not at the next idle
  // time.
  if (CWnd* main = AfxGetMainWnd()) SendMessageToDescendants(*main, WM_IDLEUPDATECMDUI, true);
}

void LScrollView::OnRButtonUp(UINT flags, POINT at) {
  if (flags & MK_LBUTTON) return;
  // Kept in a local, since the view object may be gone when the base call returns.
  const HWND window = m_hWnd;
  XMDIView::OnRButtonUp(flags, at);
  if (!IsWindow(window)) return;  // closed while its context menu was open
  OnDocRButtonUp(flags, ClientToDoc(at));
}

}  // namespace uikit
