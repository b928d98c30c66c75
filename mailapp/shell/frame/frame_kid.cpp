/*
 * Runs a document window from its link with the document to its last saved placement. LoadFrame
 * ties the two together, SetPositionKey names the settings to use, the next ActivateFrame restores
 * from them, and SavePlacement writes them back on closing or when the main frame asks for it. The
 * flag was_maximized_ of each window decides which one takes over the maximized state when another
 * is closed or minimized. Activation also brings the menu and buttons of the window's kind to the
 * main frame.
 */
#include "mailapp/shell/frame/frame_kid.h"

#include "core/app/window_messages.h"
#include "core/file/profile_file.h"
#include "mailapp/drag/drag_data.h"
#include "mailapp/shell/app/app_off.h"
#include "mailapp/shell/frame/frame_off.h"
#include "mailapp/shell/frame/header_bar.h"
#include "mailapp/shell/frame/placement_text.h"
#include "mailapp/shell/menus/context_menu.h"
#include "mailapp/shell/menus/key_tables.h"
#include "platform/frame/preview_view.h"

namespace mailapp {
namespace {

constexpr char kIconKey[] = "Icon";
constexpr UINT kSystemCommandBits = 0xFFF0;

}  // namespace

// The document may outlive its window, and must not keep a pointer to it.
FrameKid::~FrameKid() {
  if (document_) document_->frame_ = nullptr;
}

const MessageMap& FrameKid::Messages() {
  static const MessageMap map{XMDIChildWnd::Messages(),
                              {

                                  On(WM_CLOSE, &FrameKid::OnClose),
                                  On(WM_SIZE, &FrameKid::OnSize),
                                  On(WM_SYSCOMMAND, &FrameKid::OnSysCommand),
                                  On(WM_WINDOWPOSCHANGING, &FrameKid::OnWindowPosChanging),
                                  On(WM_RBUTTONDOWN, &FrameKid::OnRButtonDown),
                                  On(WM_PARENTNOTIFY, &FrameKid::OnParentNotify),
                                  On(wm::kSavePlacement, &FrameKid::SavePlacement),
                                  On(wm::kStarted, &FrameKid::OnStarted),
                                  OnRegistered(DragDropMessage(), &FrameKid::OnDragDrop),
                              }};
  return map;
}

// ---- Making and ending

bool FrameKid::LoadFrame(unsigned kind, DWORD style, CCreateContext* context) {
  kind_ = WindowKind(kind);
  m_pAccelTable = KeyTable(kind_);
  // The link is made before the base class loads the frame, so that code which runs during the
  // loading finds both the document and its frame. Without a context, or with a document of
  // another type, it stays null.
  document_ = context ? dynamic_cast<DocOff*>(context->m_pCurrentDoc) : nullptr;
  if (document_) {
    document_->frame_ = this;
    m_strTitle = document_->GetTitle();
  }
  return XMDIChildWnd::LoadFrame(kind, style, context);
}

void FrameKid::OnClose() {
  if (dynamic_cast<CPreviewView*>(GetActiveView())) return XMDIChildWnd::OnClose();
  // An empty keep_ also differs from kDesk, so a window without a stored place is closed here too;
  // SavePlacement then returns at once.
  if (keep_ != Keep::kDesk) {
    SavePlacement();
    return XMDIChildWnd::OnClose();
  }
  // A view that answers zero keeps its window as it is.
  if (CView* view = GetActiveView(); view && !view->SendMessage(wm::kQueryClose)) return;
  FrameKid* next = IsZoomed() ? NextMaximized() : nullptr;
  // Otherwise this window, closed by the user, would be chosen by NextMaximized and come back when
  // the next one closes.
  was_maximized_ = false;
  if (!next) {
    if (IsZoomed()) ForgetMaximized();
    if (!IsMinimized()) ShowFrame(SW_MINIMIZE);
    return;
  }
  next->ShowFrame(SW_SHOWMAXIMIZED);
  // The successor is already active and must stay so, hence the icon is made without activation
  // and put behind the other windows.
  ShowFrame(SW_SHOWMINNOACTIVE);
  SetWindowPos(HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
}

// The maximized state passes only to a window that had it before, never to an icon that happens to be next.
bool FrameKid::DestroyWindow() {
  // While the program closes, all windows are going, and passing the state on would only make them
  // flash up one after the other.
  if (m_hWnd && IsZoomed() && !GetApp().IsClosing()) {
    if (FrameKid* next = NextMaximized())
      next->ShowFrame(SW_SHOWMAXIMIZED);
    else
      ShowFrame(SW_RESTORE);
  }
  return XMDIChildWnd::DestroyWindow();
}

// ---- Placement

void FrameKid::SetPositionKey(std::string section, std::string sub_key, std::string key, Keep keep) {
  section_ = std::move(section);
  sub_key_ = std::move(sub_key);
  key_ = std::move(key);
  keep_ = keep;
  restore_pending_ = true;
}

// A window that is open while its place is renamed has to follow, or SavePlacement would use the
// old section name.
void FrameKid::RenamePositionKey(std::string_view section, std::string_view old_sub_key,
                                 const std::string& new_sub_key) {
  if (section_ == section && sub_key_ == old_sub_key) sub_key_ = new_sub_key;
}

void FrameKid::ActivateFrame(int command) {
  if (!std::exchange(restore_pending_, false)) return XMDIChildWnd::ActivateFrame(command);
  WINDOWPLACEMENT placement = GetFramePlacement();
  // LoadPlacement stands first because it also fills in the placement, which is needed whatever
  // the command is. An explicit command overrules a stored icon state.
  const bool as_icon = LoadPlacement(placement) && command == -1;
  // Kept as it was before fitting, for SavePlacement. If a stored left edge of 900 becomes 500 on
  // a small desk and is still 500 at the end, 900 is written again; if the user has moved the
  // window to 300, 300 is written.
  stored_placement_ = placement;
  FitPlacement(placement);
  // Hidden at first, so that the window takes its rectangle before ActivateFrame shows it.
  placement.showCmd = as_icon ? SW_SHOWMINNOACTIVE : SW_HIDE;
  SetFramePlacement(placement);
  XMDIChildWnd::ActivateFrame(as_icon ? SW_SHOWMINNOACTIVE : command);
  // Read back from the window and not copied, since SavePlacement compares it with what the window
  // reports later.
  fitted_ = GetFramePlacement();
  RecalcLayout();
}

// A position that is missing or can't be read leaves the given rectangle alone. An icon state is
// used for windows of the desk alone.
bool FrameKid::LoadPlacement(WINDOWPLACEMENT& placement) {
  if (!keep_) return false;
  const core::ProfileFile& settings = GetApp().settings();
  if (const auto place = ParsePosition(settings.GetString(section_, sub_key_, key_)))
    placement.rcNormalPosition = *place;
  const auto icon = ParseIconState(settings.GetString(section_, sub_key_, kIconKey));
  if (keep_ != Keep::kDesk || !icon) return false;
  placement.ptMinPosition = icon->place;
  placement.flags |= WPF_SETMINPOSITION;
  if (icon->minimized && icon->opens_maximized) placement.flags |= WPF_RESTORETOMAXIMIZED;
  return icon->minimized;
}

void FrameKid::SavePlacement() {
  if (!keep_) return;
  WINDOWPLACEMENT placement = GetFramePlacement();
  placement.ptMinPosition = GetChosenIconPlace();
  // What was only moved to fit a small desk returns to its place on a larger one.
  if (placement.rcNormalPosition == fitted_.rcNormalPosition)
    placement.rcNormalPosition = stored_placement_.rcNormalPosition;
  // The stored icon place counts only if one was really loaded, which LoadPlacement marks with
  // this flag.
  if (placement.ptMinPosition == fitted_.ptMinPosition && stored_placement_.flags & WPF_SETMINPOSITION)
    placement.ptMinPosition = stored_placement_.ptMinPosition;

  core::ProfileFile& settings = GetApp().settings();
  // A writer outlives its place. With a section, the place would come back at the next start.
  if (keep_ != Keep::kDesk && !settings.FindSection(section_, sub_key_)) return;
  settings.SetString(section_, sub_key_, key_, FormatPosition(placement.rcNormalPosition));
  if (keep_ != Keep::kDesk) return;
  // Recorded for icons alone: one at 8,520 that opens maximized gives YES, {8,520}, YES, while a
  // window that is maximized now gives NO at both ends.
  const bool opens_maximized = IsMinimized() && placement.flags & WPF_RESTORETOMAXIMIZED;
  settings.SetString(section_, sub_key_, kIconKey,
                     FormatIconState({IsMinimized(), placement.ptMinPosition, opens_maximized}));
  // The frames are asked from the front to the back, and restored from the last section to the first.
  settings.MoveSectionToEnd(section_, sub_key_);
}

// ---- Minimizing and maximizing

void FrameKid::OnSize(UINT kind, int cx, int cy) {
  XMDIChildWnd::OnSize(kind, cx, cy);
  if (kind == SIZE_MAXIMIZED) was_maximized_ = true;
  const bool was_minimized = std::exchange(was_minimized_, kind == SIZE_MINIMIZED);
  // The views hear of it only on the way from icon to window, and not during the start; OnStarted
  // sets the state to compare with.
  if (was_minimized && !was_minimized_ && GetApp().IsRunning()) SendMessageToDescendants(wm::kFrameRestored);
}

void FrameKid::OnSysCommand(UINT command, LPARAM lparam) {
  // Windows uses the low four bits of the command itself, so 0xF022 has to be read as 0xF020,
  // which is SC_MINIMIZE.
  const UINT what = command & kSystemCommandBits;
  // Asked before the base class acts, because afterwards the window is no longer maximized. Here
  // the user leaves that state on purpose, so no other window may bring it back.
  if (IsZoomed() && (what == SC_MINIMIZE || what == SC_RESTORE)) ForgetMaximized();
  XMDIChildWnd::OnSysCommand(command, lparam);
}

void FrameKid::ForgetMaximized() {
  for (DocOff* document : GetApp().Documents())
    if (document->frame()) document->frame()->was_maximized_ = false;
  GetApp().frame().SendMessageToDescendants(wm::kMaximizedCleared);
}

FrameKid* FrameKid::NextMaximized() const {
  for (XMDIChildWnd* child = NextKitChild(); child; child = child->NextKitChild())
    if (auto* kid = dynamic_cast<FrameKid*>(child); kid && kid->was_maximized_) return kid;
  return nullptr;
}

// ---- Bars and menus

void FrameKid::RecalcLayout(bool) {
  if (IsMinimized()) return;
  const CView* view = GetActiveView();
  const bool is_own = view && view->GetParent() == m_hWnd;  // and not a pane of a splitter
  // The bars take their edges and this window gets what remains. A view inside a splitter has the
  // splitter as its parent, and then the first pane is sized instead.
  RepositionBars(m_hWnd, 0, 0xFFFF, is_own ? view->m_hWnd : GetDlgItem(AFX_IDW_PANE_FIRST), m_rectBorder);
}

// When one document window follows another, the one that is left does nothing, and the new one
// sets the bars, so the main menu doesn't appear in between. It returns when no window follows.
void FrameKid::OnUpdateFrameMenu(bool activate, HWND activated, HMENU) {
  if (GetApp().IsClosing()) return;
  FrameOff& main_frame = GetApp().frame();
  if (activate) {
    main_frame.ShowMenuBar(kind_);
    main_frame.ShowButtonBar(dynamic_cast<CPreviewView*>(GetActiveView()) ? kMainWindow : kind_);
  } else if (!activated) {
    main_frame.ShowMenuBar(kMainWindow);
  }
}

void FrameKid::OnSetPreviewMode(bool preview, CPrintPreviewState* state) {
  if (preview) state->dwStates = 0;
  XMDIChildWnd::OnSetPreviewMode(preview, state);
}

void FrameKid::NoteFocus(bool take_focus) {
  if (take_focus && !IsChild(m_hWnd, GetFocus())) return;  // A dialog has it, and it was noted before that.
  if (HeaderBar* bar = GetDialogBar()) bar->RememberFocus(take_focus ? GetFocus() : 0);
}

bool FrameKid::RestoreBarFocus() {
  HeaderBar* bar = GetDialogBar();
  return bar && bar->RestoreFocus();
}

void FrameKid::EnableBarNotify(const CWnd& bar) {
  // Controls of a dialog are made with this style, which suppresses WM_PARENTNOTIFY;
  // OnParentNotify would then miss right clicks on them.
  for (HWND child = bar.GetTopWindow(); child; child = ::GetWindow(child, GW_HWNDNEXT))
    SetWindowExStyle(child, GetWindowExStyle(child) & ~DWORD{WS_EX_NOPARENTNOTIFY});
}

void FrameKid::OnWindowPosChanging(WINDOWPOS& place) {
  SendMessageToDescendants(wm::kCloseDropDowns);
  XMDIChildWnd::OnWindowPosChanging(place);
}

// ---- The mouse

void FrameKid::OnRButtonDown(UINT keys, POINT at) {
  ActivateChild();
  XMDIChildWnd::OnRButtonDown(keys, at);
}

void FrameKid::OnParentNotify(UINT message, LPARAM lparam) {
  if (message == WM_RBUTTONDOWN) ActivateChild();
  XMDIChildWnd::OnParentNotify(message, lparam);
}

// Climbs from the window to this frame. Meeting a view on the way, or ending at 0 because the
// window lies elsewhere, gives false.
bool FrameKid::IsFrameOrBar(HWND window) const {
  for (; window && window != m_hWnd; window = ::GetParent(window))
    if (FromHandle<CView>(window)) return false;
  return window == m_hWnd;
}

LRESULT FrameKid::DoContextMenu(HWND window, POINT screen) {
  if (!GetCapture() && GetActiveView()) ShowContextMenu(window, screen);
  return 0;
}

void FrameKid::ShowContextMenu(HWND clicked, POINT screen) {
  if (kind_ == kAddressBookWindow) mailapp::ShowContextMenu(MenuContext::kAddressBook, clicked, screen);
}

// What is dropped on the icon is meant for the view.
LRESULT FrameKid::OnDragDrop(WPARAM kind, LPARAM drag) {
  CView* view = IsMinimized() ? GetActiveView() : nullptr;
  return view ? view->SendMessage(DragDropMessage(), kind, drag) : 0;
}

void FocusActiveView() {
  CMDIChildWnd* child = GetActiveWindow() ? GetApp().frame().MDIGetActive() : nullptr;
  if (CView* view = child ? child->GetActiveView() : nullptr) view->SetFocus();
}

}  // namespace mailapp
