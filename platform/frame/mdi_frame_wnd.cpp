/*
 * Keeps child windows inside a client window and decides who sees a message first. Commands go to
 * the active child before the frame, and so do keys typed outside that child; an active view of
 * the frame's own shuts the children out of both. What the frame leaves over ends in DefFrameProc,
 * which also picks children from the window menu. All of this rests on m_hWndMDIClient, which
 * stays null until CreateClient has run.
 */
#include "platform/frame/mdi_frame_wnd.h"

#include <algorithm>
#include <set>

#include "platform/frame/mdi_child_wnd.h"
#include "platform/frame/win_app.h"

namespace {

constexpr unsigned kLastWindowCommand = 0xE13F;

}  // namespace

const MessageMap& CMDIFrameWnd::Messages() {
  static const MessageMap map{
      CFrameWnd::Messages(),
      {
          On(WM_ERASEBKGND, &CMDIFrameWnd::OnEraseBkgnd),
          OnCommandRange(ID_WINDOW_ARRANGE, ID_WINDOW_TILE_VERT, &CMDIFrameWnd::OnWindowCommand),
          OnUpdateRange(ID_WINDOW_ARRANGE, ID_WINDOW_TILE_VERT, &CMDIFrameWnd::OnUpdateWindowCommand),
      }};
  return map;
}

// Searches from the right, so of two popups with window commands the later one wins. In a bar of
// five popups without such a command the result is index 3; a bar with fewer than two gives null.
HMENU CMDIFrameWnd::GetWindowMenuPopup(HMENU bar) const {
  const int count = GetMenuItemCount(bar);
  for (int i = count - 1; i >= 0; i--) {
    const HMENU popup = GetSubMenu(bar, i);
    for (int item = 0; popup && item < GetMenuItemCount(popup); item++)
      if (const unsigned id = GetMenuItemID(popup, item); id >= ID_WINDOW_NEW && id <= kLastWindowCommand) return popup;
  }
  return count > 1 ? GetSubMenu(bar, count - 2) : nullptr;
}

bool CMDIFrameWnd::OnCreateClient(CREATESTRUCT& window, CCreateContext*) {
  return CreateClient(window.menu ? GetWindowMenuPopup(window.menu) : nullptr);
}

bool CMDIFrameWnd::CreateClient(HMENU window_menu) {
  m_hWndMDIClient = CreateMdiClient(m_hWnd, AFX_IDW_PANE_FIRST, window_menu);
  return m_hWndMDIClient;
}

CMDIChildWnd* CMDIFrameWnd::MDIGetActive(bool* zoomed) const {
  // Set before the early return, so the caller's flag is defined even without a client window.
  if (zoomed) *zoomed = false;
  if (!m_hWndMDIClient) return nullptr;
  return FromHandle<CMDIChildWnd>(HWND(::SendMessage(m_hWndMDIClient, WM_MDIGETACTIVE, 0, LPARAM(zoomed))));
}

HMENU CMDIFrameWnd::MDISetMenu(HMENU menu, HMENU window_menu) {
  return reinterpret_cast<HMENU>(::SendMessage(m_hWndMDIClient, WM_MDISETMENU, WPARAM(menu), LPARAM(window_menu)));
}

CFrameWnd* CMDIFrameWnd::GetActiveFrame() {
  CMDIChildWnd* child = MDIGetActive();
  return child ? child : static_cast<CFrameWnd*>(this);
}

bool CMDIFrameWnd::CanClose() {
  // A set, so that a document shown in several children is asked just once. Children without a
  // document add a null, which is erased before the calls. The first refusal ends the questions
  // and keeps the window open.
  std::set<CDocument*> documents;
  for (HWND child = ::GetTopWindow(m_hWndMDIClient); child; child = ::GetWindow(child, GW_HWNDNEXT))
    if (const auto* frame = FromHandle<CMDIChildWnd>(child)) documents.insert(frame->GetActiveDocument());
  documents.erase(nullptr);
  return std::ranges::all_of(documents, &CDocument::SaveModified);
}

LRESULT CMDIFrameWnd::DefWindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  const auto rest = [this](HWND, UINT m, WPARAM w, LPARAM l) { return CFrameWnd::DefWindowProc(m, w, l); };
  return DefFrameProc(m_hWnd, m_hWndMDIClient, message, wparam, lparam, rest);
}

bool CMDIFrameWnd::PreTranslateMessage(const MSG& message) {
  // Keys of the active child come first, also when the focus is elsewhere.
  CMDIChildWnd* child = GetActiveView() ? nullptr : MDIGetActive();  // a view of its own: the print preview
  if (child && message.hwnd != *child && !IsChild(*child, message.hwnd) && child->PreTranslateMessage(message))
    return true;
  if (CFrameWnd::PreTranslateMessage(message)) return true;
  // Ctrl+F6, Ctrl+F4 and the like come last, so a child or frame that uses such a key itself wins.
  return m_hWndMDIClient && !GetActiveView() && TranslateMdiKey(m_hWndMDIClient, message);
}

bool CMDIFrameWnd::OnCmdMsg(const Command& command) {
  CMDIChildWnd* child = GetActiveView() ? nullptr : MDIGetActive();
  return (child && child->OnCmdMsg(command)) || CFrameWnd::OnCmdMsg(command);
}

bool CMDIFrameWnd::OnWmCommand(WPARAM wparam, LPARAM lparam) {
  // A nonzero lparam marks a control's notification, which is never a choice from the window menu,
  // whatever its id.
  if (lparam || LOWORD(wparam) < kFirstMdiChild) return CFrameWnd::OnWmCommand(wparam, lparam);
  DefWindowProc(WM_COMMAND, wparam, lparam);  // a child from the window menu
  return true;
}

void CMDIFrameWnd::OnWindowCommand(UINT id) {
  switch (id) {
    case ID_WINDOW_ARRANGE:
      ::SendMessage(m_hWndMDIClient, WM_MDIICONARRANGE);
      break;
    case ID_WINDOW_CASCADE:
      ::SendMessage(m_hWndMDIClient, WM_MDICASCADE);
      break;
    // The range in the message map leaves just the two tile commands for this case.
    default:
      ::SendMessage(m_hWndMDIClient, WM_MDITILE, id == ID_WINDOW_TILE_HORZ ? MDITILE_HORIZONTAL : MDITILE_VERTICAL);
  }
}

void CMDIFrameWnd::OnUpdateWindowCommand(CCmdUI& ui) { ui.Enable(MDIGetActive()); }
