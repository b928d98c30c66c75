/*
 * Fits a frame window into the client area of an MDI main frame. Creation replaces the given
 * parent by the frame's client window and finds a place in the cascade. From then on activating,
 * closing and zooming run through messages to that client, and its WM_MDIACTIVATE comes back here
 * to switch the view and the main menu. A child hidden with no sibling to take over stays the
 * client's active one, so a flag remembers that its view and menu are already switched off.
 */
#include "platform/frame/mdi_child_wnd.h"

#include <algorithm>

#include "platform/frame/win_app.h"

const MessageMap& CMDIChildWnd::Messages() {
  static const MessageMap map{CFrameWnd::Messages(), {On(WM_MDIACTIVATE, &CMDIChildWnd::TakeActivation)}};
  return map;
}

CMDIFrameWnd* CMDIChildWnd::GetMDIFrame() const {
  return m_hWnd ? FromHandle<CMDIFrameWnd>(::GetParent(::GetParent(m_hWnd))) : nullptr;
}

bool CMDIChildWnd::Create(CREATESTRUCT window) {
  const auto* frame = FromHandle<CMDIFrameWnd>(window.parent);
  if (!frame) frame = dynamic_cast<CMDIFrameWnd*>(AfxGetMainWnd());
  if (!frame) {
    // CFrameWnd's PostNcDestroy deletes the object, so after this failure the caller must not
    // touch it.
    PostNcDestroy();
    return false;
  }
  const HWND client = frame->m_hWndMDIClient;
  window.parent = client;
  window.id = NextMdiChildId(client);
  window.style |= WS_CHILD | WS_CLIPSIBLINGS | WS_OVERLAPPEDWINDOW;
  window.ex_style |= WS_EX_MDICHILD;
  // A missing width alone also replaces the given height and position. The id counts the siblings,
  // so the ninth child (8 % 8 = 0) starts at the corner again. In an area of 700 by 300 the first
  // child gets 640 by 260, since 4/5 and 2/3 would give only 560 and 200.
  if (!window.cx || window.cx == CW_USEDEFAULT) {
    const RECT area = ::GetClientRect(client);
    const int step = GetSystemMetrics(SM_CYCAPTION) + GetSystemMetrics(SM_CYFRAME);
    const int at = int(window.id - kFirstMdiChild) % 8 * step;
    // On a small desk a window still shows a whole line, and some lines below its own bars.
    constexpr int kLineOfText = 640, kBarsAndText = 260;
    window.cx = std::max(Width(area) * 4 / 5, std::min(kLineOfText, Width(area) - at));
    window.cy = std::max(Height(area) * 2 / 3, std::min(kBarsAndText, Height(area)));
    window.x = at;
    window.y = std::min(at, Height(area) - window.cy);
  }
  const bool visible = window.style & WS_VISIBLE;
  if (!CFrameWnd::Create(std::move(window))) return false;
  if (visible) BringWindowToTop(m_hWnd);
  return true;
}

bool CMDIChildWnd::LoadFrame(unsigned, DWORD style, CCreateContext* context) {
  return Create({.name = m_strTitle, .style = style, .parameter = context});
}

// The client activates another child first.
bool CMDIChildWnd::DestroyWindow() {
  if (!m_hWnd) return false;
  // The object may be deleted while the client handles the message, so the result is read from
  // this copy, not from m_hWnd.
  const HWND window = m_hWnd;
  ::SendMessage(GetParent(), WM_MDIDESTROY, window);
  return !IsWindow(window);
}

void CMDIChildWnd::ActivateFrame(int command) {
  const bool was_visible = GetStyle() & WS_VISIBLE;
  CMDIFrameWnd* frame = GetMDIFrame();
  bool zoomed = false;
  if (command == -1 && !was_visible && frame && frame->MDIGetActive(&zoomed) && zoomed) command = SW_SHOWMAXIMIZED;
  CFrameWnd::ActivateFrame(command);
  VisibilityChanged(was_visible);
}

void CMDIChildWnd::VisibilityChanged(bool was_visible) {
  CMDIFrameWnd* frame = GetMDIFrame();
  const bool visible = GetStyle() & WS_VISIBLE, active = frame && frame->MDIGetActive() == this;
  if (was_visible && !visible && active) {
    frame->MDINext();
    if (frame->MDIGetActive() == this) {
      // No sibling took over, so the client sends nothing and the view and menu are told here.
      // OnMDIActivate clears the flag, which is why it is set afterwards.
      OnMDIActivate(false, 0, m_hWnd);
      m_bPseudoInactive = true;
    }
  } else if (!was_visible && visible && m_bPseudoInactive) {
    // The client already holds this child as active and would send it no WM_MDIACTIVATE.
    OnMDIActivate(true, m_hWnd, 0);
  }
}

void CMDIChildWnd::TakeActivation(HWND loser, HWND gainer) { OnMDIActivate(gainer == m_hWnd, gainer, loser); }

void CMDIChildWnd::OnMDIActivate(bool activate, HWND activated, HWND) {
  m_bPseudoInactive = false;
  if (CView* view = GetActiveView()) view->OnActivateView(activate, activate ? view : nullptr, view);
  OnUpdateFrameMenu(activate, activated, nullptr);
}

void CMDIChildWnd::OnUpdateFrameMenu(bool activate, HWND activated, HMENU menu) {
  CMDIFrameWnd* frame = GetMDIFrame();
  if (!frame) return;
  if (!menu) menu = m_hMenuShared;
  if (activate && menu)
    frame->MDISetMenu(menu, frame->GetWindowMenuPopup(menu));
  else if (!activated || activate)  // a gainer sets its own
    if (const HMENU own = frame->m_hMenuDefault) frame->MDISetMenu(own, frame->GetWindowMenuPopup(own));
}

LRESULT CMDIChildWnd::DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  const auto rest = [this](HWND, UINT m, WPARAM w, LPARAM l) { return CFrameWnd::DefWindowProc(m, w, l); };
  return DefMdiChildProc(m_hWnd, message, wparam, lparam, rest);
}

std::string CMDIChildWnd::ComposeTitle(bool) const {
  const CDocument* document = GetActiveDocument();
  if (!document || document->GetTitle().empty()) return m_strTitle;
  return document->GetTitle() + (m_nWindow > 0 ? ':' + std::to_string(m_nWindow) : std::string());
}
