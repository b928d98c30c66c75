/*
 * Draws a row of text panes and keeps them in step with the program's state. Places aren't stored:
 * GetItemRect works them out from the pane widths and the client area when a pane is drawn or
 * invalidated. OnUpdateCmdUI lets command handlers change a pane's text or switch SBPS_DISABLED,
 * and DrawPane leaves out the text of a disabled pane. Create has to run before SetIndicators,
 * which measures texts with the font that Create sets.
 */
#include "platform/frame/status_bar.h"

#include <algorithm>

#include "platform/base/resources.h"
#include "platform/frame/bar_length.h"
#include "platform/frame/frame_wnd.h"
#include "platform/window/bevel.h"

namespace {

int KeyOf(unsigned indicator) {
  switch (indicator) {
    case ID_INDICATOR_CAPS:
      return VK_CAPITAL;
    case ID_INDICATOR_NUM:
      return VK_NUMLOCK;
    case ID_INDICATOR_SCRL:
      return VK_SCROLL;
  }
  return 0;
}

constexpr int kPadding = 6;  // in a pane, beside its text

int TextWidth(HFONT font, std::string_view text) {
  HDC dc = GetDC(0);
  SelectObject(dc, font);
  const int width = GetTextExtent(dc, text).cx;
  ReleaseDC(0, dc);
  return width;
}

}  // namespace

const MessageMap& CStatusBar::Messages() {
  static const MessageMap map{CControlBar::Messages(),
                              {
                                  On(WM_SIZE, &CStatusBar::OnSize),
                                  On(WM_NCHITTEST, &CStatusBar::OnNcHitTest),
                                  On(WM_NCLBUTTONDOWN, &CStatusBar::OnNcLButtonDown),
                                  On(WM_SETFONT, &CStatusBar::OnSetFont),
                                  On(WM_GETFONT, &CStatusBar::OnGetFont),
                              }};
  return map;
}

bool CStatusBar::Create(HWND parent, DWORD style, unsigned id) {
  font_ = GetStockObject(DEFAULT_GUI_FONT);
  m_cyTopBorder = 2;
  m_cxLeftBorder = m_cyBottomBorder = 0;
  return Create({.style = style, .parent = parent, .id = id});
}

void CStatusBar::SetIndicators(std::span<const unsigned> ids) {
  panes_.clear();
  for (unsigned id : ids) {
    // Panes for keys start without showing their text, until OnUpdateCmdUI has looked at the key.
    Pane pane{.id = id, .style = KeyOf(id) ? SBPS_DISABLED : SBPS_NORMAL, .text = id ? LoadString(id) : std::string()};
    if (panes_.empty())
      pane.style = SBPS_STRETCH | SBPS_NOBORDERS;
    else
      pane.width = TextWidth(font_, pane.text);
    panes_.push_back(pane);
  }
  if (m_hWnd) Invalidate();
}

void CStatusBar::SetPaneInfo(int index, unsigned id, UINT style, int width) {
  Pane& pane = panes_.at(size_t(index));
  // OnUpdateCmdUI comes here for unchanged panes too, and this return spares them a redraw.
  if (pane.id == id && pane.style == style && pane.width == width) return;
  // A new width or stretch shifts other panes, so the whole bar is redrawn; otherwise the pane's
  // own rectangle is enough.
  const bool moves = pane.width != width || (pane.style ^ style) & SBPS_STRETCH;
  pane.id = id, pane.style = style, pane.width = width;
  const RECT place = GetItemRect(index);
  InvalidateRect(moves ? nullptr : &place);
}

bool CStatusBar::SetPaneText(int index, std::string_view text) {
  if (index < 0 || index >= GetCount()) return false;
  if (panes_[size_t(index)].text == text) return true;
  panes_[size_t(index)].text = text;
  const RECT place = GetItemRect(index);
  InvalidateRect(&place, false);
  return true;
}

int CStatusBar::CommandToIndex(unsigned id) const {
  const auto found = std::ranges::find(panes_, id, &Pane::id);
  return found == panes_.end() ? -1 : int(found - panes_.begin());
}

bool CStatusBar::HasGrip() const {
  const HWND top = GetTopLevelWindow(m_hWnd);
  // Dragging the corner sizes the top-level window, so the bar has to be its direct child, at the
  // bottom, and the window sizable and not maximized.
  return m_dwStyle & CBRS_ALIGN_BOTTOM && GetParent() == top && GetWindowStyle(top) & WS_THICKFRAME && !::IsZoomed(top);
}

RECT CStatusBar::GetItemRect(int index) const {
  RECT inside = GetClientRect();
  CalcInsideRect(inside, true);
  if (HasGrip()) inside.right -= 14;
  // One gap is added because the loop takes one off after the last pane as well. With 300 inside,
  // a gap of 2 and widths 0 and 30, free is 302 - 8 - 38 = 256; a stretched first pane then covers
  // 0 to 262 and the second 264 to 300.
  int free = Width(inside) + m_cxDefaultGap;
  for (const Pane& pane : panes_) free -= pane.width + kPadding + m_cxDefaultGap;
  int left = inside.left;
  for (int i = 0; i < GetCount(); i++) {
    const Pane& pane = panes_[size_t(i)];
    int width = pane.width + kPadding;
    if (pane.style & SBPS_STRETCH) width += std::max(free, 0);
    // A pane beyond the right edge comes out with no width, not a negative one.
    if (i == index) return {left, inside.top, std::min(left + width, std::max(inside.right, left)), inside.bottom};
    left += width + m_cxDefaultGap;
  }
  return {};
}

SIZE CStatusBar::CalcFixedLayout(bool, bool) {
  HDC dc = GetDC(0);
  SelectObject(dc, font_);
  TEXTMETRIC metrics;
  GetTextMetrics(dc, &metrics);
  ReleaseDC(0, dc);
  RECT borders{};
  CalcInsideRect(borders, true);
  // The empty rectangle gets a negative height by what the borders take, so subtracting it adds
  // them: a text of 13 and borders of 2 give 17 + 2 = 19, if no larger minimum is set.
  return {kStretchedBar, std::max(metrics.tmHeight + 2 * 2, min_height_) - Height(borders)};
}

void CStatusBar::OnUpdateCmdUI(CFrameWnd* target, bool) {
  struct PaneUI : CCmdUI {
    CStatusBar* bar;
    explicit PaneUI(CStatusBar* status_bar) : bar(status_bar) {}
    void Enable(bool on) override {
      enable_changed_ = true;
      Show(on);
    }
    void SetCheck(int) override {}
    void SetText(std::string_view text) override { bar->SetPaneText(m_nIndex, text); }
    void Show(bool on) {
      const Pane& pane = bar->GetPaneInfo(m_nIndex);
      const UINT style = on ? pane.style & ~UINT{SBPS_DISABLED} : pane.style | SBPS_DISABLED;
      bar->SetPaneInfo(m_nIndex, pane.id, style, pane.width);
    }
  } ui(this);
  ui.m_hWnd = m_hWnd;
  ui.m_nIndexMax = GetCount();
  for (ui.m_nIndex = 0; ui.m_nIndex < ui.m_nIndexMax; ui.m_nIndex++) {
    ui.m_nID = panes_[size_t(ui.m_nIndex)].id;
    const int key = KeyOf(ui.m_nID);
    // When DoUpdate returns false, a key's pane follows the low bit of GetKeyState, which is set
    // while the key is toggled on.
    if (!ui.DoUpdate(*target, false) && key) ui.Show(GetKeyState(key) & 1);
  }
}

void CStatusBar::DoPaint(HDC dc) {
  CControlBar::DoPaint(dc);
  const HFONT before = SelectObject(dc, font_);
  for (int i = 0; i < GetCount(); i++) {
    const RECT place = GetItemRect(i);
    if (RectVisible(dc, place)) DrawPane(dc, panes_[size_t(i)], place);
  }
  SelectObject(dc, before);
  if (HasGrip()) DrawSizeGrip(dc, GetClientRect());
}

void CStatusBar::DrawPane(HDC dc, const Pane& pane, const RECT& place) {
  // DrawStatusText centres text after one tab and aligns it right after two.
  const char* align = pane.style & SBPS_RIGHT ? "\t\t" : pane.style & SBPS_CENTER ? "\t" : "";
  const std::string text = pane.style & SBPS_DISABLED ? std::string() : align + pane.text;
  DrawStatusText(dc, place, text, pane.style & (SBPS_NOBORDERS | SBPS_POPOUT));
}

void CStatusBar::OnSize(UINT kind, int cx, int cy) {
  CControlBar::OnSize(kind, cx, cy);
  Invalidate();  // the panes at the right have moved
}

// The grip sizes the frame.
int CStatusBar::OnNcHitTest(POINT screen) {
  const POINT at = ScreenToClient(screen);
  // The 14 matches the width that GetItemRect keeps free for the grip.
  return HasGrip() && at.x >= GetClientRect().right - 14 ? int{HTBOTTOMRIGHT} : CControlBar::OnNcHitTest(screen);
}

void CStatusBar::OnNcLButtonDown(UINT hit, POINT screen) {
  // SC_SIZE takes the direction in its low bits: 17 - 10 + 1 = 8 is the bottom right corner. For a
  // hit on the grip, HasGrip has made sure that the parent is the top-level window.
  if (hit != HTBOTTOMRIGHT) return CControlBar::OnNcLButtonDown(hit, screen);
  ::SendMessage(GetParent(), WM_SYSCOMMAND, SC_SIZE | (HTBOTTOMRIGHT - HTLEFT + 1), MAKELPARAM(screen.x, screen.y));
}

LRESULT CStatusBar::OnSetFont(WPARAM font, LPARAM redraw) {
  font_ = font ? reinterpret_cast<HFONT>(font) : GetStockObject(DEFAULT_GUI_FONT);
  if (redraw) Invalidate();
  return 0;
}

LRESULT CStatusBar::OnGetFont(WPARAM, LPARAM) { return LRESULT(font_); }
