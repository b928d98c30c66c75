/*
 * Ties a top-level or child frame to its view, bars, menu and document. Creation passes a context
 * down to OnCreateClient, which makes the view; InitialUpdateFrame then picks the active view,
 * updates all views and shows the frame. The active view is the centre of the rest: it is first in
 * line for commands, takes the focus, and leads to the document that decides about closing and the
 * title. Print preview borrows the frame by swapping its pane, menu and keys out and later back.
 */
#include "platform/frame/frame_wnd.h"

#include <algorithm>
#include <utility>

#include "platform/base/resources.h"
#include "platform/frame/preview_view.h"
#include "platform/frame/status_bar.h"
#include "platform/frame/strings.h"
#include "platform/frame/win_app.h"
#include "platform/window/pictures.h"

namespace {

constexpr UINT kMenuClosed = 0xFFFF;  // the flags of the last WM_MENUSELECT
constexpr unsigned kLastChildId = 0xFFFF;

// Each thread has its own list, so a frame must be deleted on the thread that made it.
thread_local std::vector<CFrameWnd*> frames;

}  // namespace

const MessageMap& CFrameWnd::Messages() {
  static const MessageMap map{CWnd::Messages(),
                              {
                                  On(WM_CREATE, &CFrameWnd::OnCreate),
                                  On(WM_DESTROY, &CFrameWnd::OnDestroy),
                                  On(WM_CLOSE, &CFrameWnd::OnClose),
                                  On(WM_SIZE, &CFrameWnd::OnSize),
                                  On(WM_SETFOCUS, &CFrameWnd::OnSetFocus),
                                  On(WM_ACTIVATE, &CFrameWnd::OnActivate),
                                  On(WM_ERASEBKGND, &CFrameWnd::OnEraseBkgnd),
                                  On(WM_INITMENUPOPUP, &CFrameWnd::OnInitMenuPopup),
                                  On(WM_MENUSELECT, &CFrameWnd::OnMenuSelect),
                                  On(WM_QUERYENDSESSION, &CFrameWnd::OnQueryEndSession),
                              }};
  return map;
}

CFrameWnd::CFrameWnd() { frames.push_back(this); }

CFrameWnd::~CFrameWnd() { std::erase(frames, this); }

const std::vector<CFrameWnd*>& CFrameWnd::Frames() { return frames; }

CFrameWnd* CWnd::GetParentFrame() const {
  // The search begins at the parent, so a frame never finds itself. For a popup window GetParent
  // gives the owner, which leads a dialog to its owner's frame.
  for (HWND window = m_hWnd ? ::GetParent(m_hWnd) : 0; window; window = ::GetParent(window))
    if (auto* frame = FromHandle<CFrameWnd>(window)) return frame;
  return nullptr;
}

CFrameWnd* CWnd::GetTopLevelFrame() const {
  // A frame with no frame around it is its own top-level frame; the result is null if there is
  // none at all.
  CFrameWnd* frame = FromHandle<CFrameWnd>(m_hWnd);
  for (CFrameWnd* outer = GetParentFrame(); outer; outer = outer->GetParentFrame()) frame = outer;
  return frame;
}

// ---- Making

bool CFrameWnd::PreCreateWindow(CREATESTRUCT& window) {
  if (window.class_name.empty())
    window.class_name = AfxRegisterWndClass(CS_DBLCLKS, LoadCursor(IDC_ARROW), GetSysColorBrush(COLOR_WINDOW),
                                            LoadIcon(picture::kApplicationIcon));
  return true;
}

bool CFrameWnd::LoadFrame(unsigned, DWORD style, CCreateContext* context) {
  // The context travels as the creation parameter and is used in OnCreate, so it need only live
  // until Create returns.
  return Create({.name = m_strTitle,
                 .style = style ? style : DWORD{WS_OVERLAPPEDWINDOW},
                 .x = CW_USEDEFAULT,
                 .cx = CW_USEDEFAULT,
                 .menu = m_hMenuDefault,
                 .parameter = context});
}

int CFrameWnd::OnCreate(CREATESTRUCT& window) {
  if (CWnd::OnCreate(window) == -1) return -1;
  // A title or menu set on the object beforehand is kept; otherwise those of the window are taken
  // over.
  if (m_strTitle.empty()) m_strTitle = window.name;
  if (!m_hMenuDefault) m_hMenuDefault = window.menu;
  if (!OnCreateClient(window, static_cast<CCreateContext*>(window.parameter))) return -1;
  // Only now does the pane exist that the layout has to place.
  RecalcLayout();
  return 0;
}

bool CFrameWnd::OnCreateClient(CREATESTRUCT&, CCreateContext* context) {
  // A frame without a context or a view maker is valid; only a view that fails to be made stops
  // the creation.
  return !context || !context->m_NewView || CreateView(*context);
}

CView* CFrameWnd::CreateView(CCreateContext& context, unsigned id) {
  CView* view = context.m_NewView();
  const bool made = view->Create({.style = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_CLIPSIBLINGS,
                                  .parent = m_hWnd,
                                  .id = id,
                                  .parameter = &context});
  return made ? view : nullptr;
}

void CFrameWnd::InitialUpdateFrame(CDocument* document, bool visible) {
  // The views are collected before any is called, because OnInitialUpdate may change the windows
  // being walked.
  std::vector<CView*> views;
  // The lambda gets itself as a parameter so that it can descend into nested windows, such as the
  // panes of a splitter.
  const auto collect = [&](auto& self, HWND window) -> void {
    for (HWND child = ::GetTopWindow(window); child; child = ::GetWindow(child, GW_HWNDNEXT)) {
      if (auto* view = FromHandle<CView>(child)) views.push_back(view);
      self(self, child);
    }
  };
  collect(collect, m_hWnd);
  const auto first = std::ranges::find(views, unsigned{AFX_IDW_PANE_FIRST}, &CWnd::GetDlgCtrlID);
  // The view with the first pane's id is preferred, then the first in z-order. It isn't notified
  // yet: that waits until all views are updated and the frame is shown.
  if (!active_view_ && !views.empty()) SetActiveView(first == views.end() ? views.front() : *first, false);
  for (CView* view : views) view->OnInitialUpdate();
  if (visible) {
    ActivateFrame();
    if (active_view_) active_view_->OnActivateView(true, active_view_, active_view_);
  }
  if (document) document->UpdateFrameCounts();
  OnUpdateFrameTitle(true);
}

// ---- Messages

// The command is routed like a menu command. Its handlers decide whether it is enabled, since the menu item's state
// dates from when the menu was last open.
bool CFrameWnd::PreTranslateMessage(const MSG& message) {
  // A 1 in the high word marks a WM_COMMAND that came from a key: command 0x8003 is sent as
  // 0x18003.
  constexpr WPARAM kFromKey = 1 << 16;
  const unsigned command = m_pAccelTable ? m_pAccelTable->CommandOf(message) : 0;
  // Alt has now been used with another key, and must not open the menu when it comes up.
  if (command && message.message == WM_SYSKEYDOWN) ::DefWindowProc(m_hWnd, WM_SYSKEYDOWN, 0, 0);
  // While the frame is disabled the key does nothing, but it still counts as used and goes no
  // further.
  if (command && IsWindowEnabled()) GetTopLevelFrame()->SendMessage(WM_COMMAND, command | kFromKey);
  return command;
}

bool CFrameWnd::OnCmdMsg(const Command& command) {
  // The view comes first, then the frame, then the program; the first to handle the command ends
  // the search.
  if (active_view_ && active_view_->OnCmdMsg(command)) return true;
  if (CWnd::OnCmdMsg(command)) return true;
  CWinApp* app = AfxGetApp();
  return app && app->OnCmdMsg(command);
}

void CFrameWnd::OnDestroy() {
  // A window's menu is destroyed with it. If another menu or none is attached now, the default one
  // must be put back to go too.
  if (m_hMenuDefault && GetMenu(m_hWnd) != m_hMenuDefault) SetMenu(m_hWnd, m_hMenuDefault);
  CWnd::OnDestroy();
}

void CFrameWnd::OnClose() {
  // During a preview, closing ends only the preview and leaves the frame open.
  if (auto* preview = dynamic_cast<CPreviewView*>(active_view_)) return preview->OnPreviewClose();
  if (CanClose()) DestroyWindow();
}

bool CFrameWnd::OnQueryEndSession() { return CanClose(); }

bool CFrameWnd::CanClose() {
  CDocument* document = GetActiveDocument();
  return !document || document->CanCloseFrame(this);
}

void CFrameWnd::OnSize(UINT kind, int cx, int cy) {
  CWnd::OnSize(kind, cx, cy);
  // A minimized frame has no room to share out, so the last layout is kept.
  if (kind != SIZE_MINIMIZED) RecalcLayout();
}

void CFrameWnd::OnSetFocus(HWND before) {
  if (active_view_)
    active_view_->SetFocus();
  else
    CWnd::OnSetFocus(before);
}

void CFrameWnd::OnActivate(UINT state, HWND other, bool minimized) {
  CWnd::OnActivate(state, other, minimized);
  // In a frame with child frames, the view belongs to the active child.
  CView* view = GetActiveFrame()->GetActiveView();
  if (!view || minimized) return;
  // OnActivateView is called only on activation, while OnActivateFrame hears of both directions.
  if (state != WA_INACTIVE) view->OnActivateView(true, view, view);
  view->OnActivateFrame(state, this);
}

// The view covers all that the bars leave.
bool CFrameWnd::OnEraseBkgnd(HDC dc) { return active_view_ || CWnd::OnEraseBkgnd(dc); }

void CFrameWnd::OnInitMenuPopup(HMENU menu, UINT position, bool system) {
  CWnd::OnInitMenuPopup(menu, position, system);
  // The system menu is left to the system. In the others, items without a handler are disabled.
  if (!system) UpdateMenu(menu, *this, true);
}

void CFrameWnd::OnMenuSelect(UINT item, UINT flags, HMENU menu) {
  CWnd::OnMenuSelect(item, flags, menu);
  // This must be tested first, as 0xFFFF also contains the popup and separator bits.
  if (flags == kMenuClosed)
    SetMessageText(LoadString(text::kIdlePrompt));
  else if (flags & (MF_POPUP | MF_SEPARATOR))
    SetMessageText({});
  else
    SetMessageText(GetMessageString(item));
}

std::string CFrameWnd::GetMessageString(unsigned command) const {
  const std::string text = LoadString(command);
  // Only the part before the line break is the prompt: "Open a file\nOpen" gives "Open a file".
  // Without a break the whole text is used.
  return text.substr(0, text.find('\n'));
}

void CFrameWnd::SetMessageText(std::string_view text) {
  // A child frame writes to the status bar of the outermost frame; if there is no such bar, the
  // text is dropped.
  const CFrameWnd* top = GetTopLevelFrame();
  if (auto* bar = top ? FromHandle<CStatusBar>(top->GetDlgItem(AFX_IDW_STATUS_BAR)) : nullptr)
    bar->SetPaneText(0, text);
}

// ---- Showing

void CFrameWnd::RecalcLayout(bool) {
  // The full id range lets any child bar take part, and the first pane gets what is left.
  RepositionBars(m_hWnd, 0, kLastChildId, GetDlgItem(AFX_IDW_PANE_FIRST), m_rectBorder);
}

void CFrameWnd::ActivateFrame(int command) {
  // -1 does the least that makes the frame visible: it restores a minimized one, shows a hidden
  // one and leaves any other as it is.
  if (command == -1) {
    if (IsIconic())
      command = SW_RESTORE;
    else if (!(GetStyle() & WS_VISIBLE))
      command = SW_SHOWNORMAL;
  }
  if (command != -1) ShowWindow(command);
  if (!(GetStyle() & WS_VISIBLE)) return;
  BringWindowToTop(m_hWnd);
  // An open dialog of this frame must end up above it, not behind it.
  const HWND popup = GetLastActivePopup(m_hWnd);
  if (popup != m_hWnd) BringWindowToTop(popup);
}

void CFrameWnd::SetActiveView(CView* view, bool notify) {
  // The new view is stored before anybody is told, so handlers that ask for the active view
  // already get it.
  CView* before = std::exchange(active_view_, view);
  if (before == view) return;
  if (before && notify) before->OnActivateView(false, view, before);
  // The old view's handler may have made yet another view active; then this one is no longer told.
  if (view && active_view_ == view && notify) view->OnActivateView(true, view, before);
}

std::string CFrameWnd::ComposeTitle(bool add_to_title) const {
  const CDocument* document = GetActiveDocument();
  if (!add_to_title || !document || document->GetTitle().empty()) return m_strTitle;
  std::string title = document->GetTitle();
  // Document "Inbox" in window 2 of a frame titled "Mail" gives "Inbox:2 - Mail".
  if (m_nWindow > 0) title += ':' + std::to_string(m_nWindow);
  return m_strTitle.empty() ? title : title + " - " + m_strTitle;
}

void CFrameWnd::OnUpdateFrameTitle(bool add_to_title) {
  const std::string title = ComposeTitle(add_to_title);
  // An equal title isn't set again, which saves redrawing the caption.
  if (GetWindowText() != title) SetWindowText(title);
}

void CFrameWnd::OnSetPreviewMode(bool preview, CPrintPreviewState* state) {
  constexpr unsigned kHiddenPane = 0xEA21;
  // dwStates goes in as the bars to show and comes out as those that were visible. With bars 0 and
  // 1 visible and 0 passed in, both are hidden and 3 comes back; passing that 3 on leaving shows
  // them again.
  DWORD before = 0;
  for (unsigned i = 0; i < 32; i++) {
    const HWND bar = GetDlgItem(AFX_IDW_CONTROLBAR_FIRST + i);
    if (!bar) continue;
    if (GetWindowStyle(bar) & WS_VISIBLE) before |= 1u << i;
    ::ShowWindow(bar, state->dwStates >> i & 1 ? SW_SHOWNA : SW_HIDE);
  }
  state->dwStates = before;
  const HMENU menu = GetMenu(m_hWnd);
  if (preview) {
    state->hWndMainPane = GetDlgItem(AFX_IDW_PANE_FIRST);
    if (state->hWndMainPane) {
      // Gives up the first pane's id, so that RecalcLayout places whichever window takes it for
      // the preview.
      SetDlgCtrlID(state->hWndMainPane, kHiddenPane);
      ::ShowWindow(state->hWndMainPane, SW_HIDE);
    }
    state->hMenu = menu;
    // Detaching a menu doesn't destroy it; the state holds it until the preview ends.
    SetMenu(m_hWnd, nullptr);
    // Without the table, PreTranslateMessage finds no commands, so the frame's shortcut keys rest
    // during the preview.
    state->pAccelTable = std::exchange(m_pAccelTable, nullptr);
  } else {
    // The pane is null if the frame had none on entry, and then there is nothing to bring back.
    if (state->hWndMainPane) {
      SetDlgCtrlID(state->hWndMainPane, AFX_IDW_PANE_FIRST);
      ::ShowWindow(state->hWndMainPane, SW_SHOWNA);
    }
    SetMenu(m_hWnd, state->hMenu);
    m_pAccelTable = state->pAccelTable;
  }
}
