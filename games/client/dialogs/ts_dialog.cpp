// How a dialog comes, shows and goes.
#include "games/client/dialogs/ts_dialog.h"

#include <set>

#include "outside/languages/english/skin.h"
#include "outside/skin/controls/edit_box.h"

namespace games {

namespace {

constexpr int kMainWindowBorder = 5;
constexpr int kNarrowParent = 680;  // Over a narrower one the pager moves aside, so that the lobby's buttons show.
constexpr POINT kPagerShift{15, -55};
// With these flags SetWindowPos ignores the zeros given for place and size and changes only the
// stacking order.
constexpr UINT kOrderOnly = SWP_NOMOVE | SWP_NOSIZE;

// Pop-ups go before their owner does, so the pointers to them that it holds may be stale.
std::set<const CTSDialog*>& Living() {
  // The set is never deleted, so a dialog that is destroyed while the program exits can still take
  // itself out of it.
  static auto& living = *new std::set<const CTSDialog*>;
  return living;
}

}  // namespace

CTSDialog::CTSDialog(CWnd* parent, DWORD style, CTSDIALOG_ID id)
    : dialog_id_(id), app_(GetTSApp()), parent_(parent), style_(style) {
  Living().insert(this);
}

CTSDialog::~CTSDialog() {
  // Without this flag, DestroyWindow below would lead PostNcDestroy to delete an object whose
  // destructor is already running.
  style_ |= kKeptStyle;
  if (m_hWnd) DestroyWindow();
  Living().erase(this);
  // The parent may have opened another child since, so its pointer is cleared only if it still
  // names this dialog.
  if (CTSDialog* parent = FromHandle<CTSDialog>(parent_window_); parent && parent->chained_child_ == this)
    parent->chained_child_ = nullptr;
}

const MessageMap& CTSDialog::Messages() {
  static const MessageMap map{Dialog::Messages(),
                              {
                                  On(kQuitMessage, &CTSDialog::OnQuit),
                                  On(WM_DESTROY, &CTSDialog::OnDestroy),
                                  On(WM_NCHITTEST, &CTSDialog::OnNcHitTest),
                              }};
  return map;
}

// The address is looked up before anything is read through it, so a null or stale pointer just
// gives false. A living dialog without a window gives false too.
bool CTSDialog::IsWindowValid(const CTSDialog* dialog) { return Living().contains(dialog) && dialog->m_hWnd; }

// ---- Making and ending

bool CTSDialog::Create(bool keep_parent_enabled) {
  owner_ = parent_window_ = parent_ ? parent_->m_hWnd : 0;
  // No parent makes a main window, kDragStyle a pop-up, and anything else a child. The child
  // becomes a pop-up after all if a top-level parent is disabled below.
  Placement placement = !parent_window_   ? Placement::kMainWindow
                        : Has(kDragStyle) ? Placement::kPopup
                                          : Placement::kChild;
  if (!keep_parent_enabled && parent_window_) {
    ::EnableWindow(parent_window_, false);
    if (!(GetWindowStyle(parent_window_) & WS_CHILD)) placement = Placement::kPopup;  // A child would be disabled too.
  }
  // Copied because a failed creation may end in PostNcDestroy, which can delete this dialog. From
  // there on the failure path uses only locals.
  const HWND parent = parent_window_;
  if (!CreateHidden(placement)) {
    if (!keep_parent_enabled) ::EnableWindow(parent, true);
    return false;
  }
  // A panel waits for ShowDialog, and a window that its initialisation has already made visible
  // isn't raised again.
  if (!Has(kPanelStyle) && !(GetStyle() & WS_VISIBLE)) Raise(OpenedBy::kPlayer);
  return true;
}

std::intptr_t CTSDialog::DoModal() {
  // The object belongs to the caller's stack, so PostNcDestroy must not delete it.
  style_ |= kKeptStyle;
  owner_ = parent_window_ = parent_ ? parent_->m_hWnd : 0;
  return Dialog::DoModal();
}

// Other children lie beside their parent, not in it: they may be as large, and must work while it is disabled.
HWND CTSDialog::Host(skin::Form::Shape shape) const {
  return shape == skin::Form::Shape::kPage ? owner_ : GetTopLevelWindow(owner_);
}

void CTSDialog::OnWindowRegionFailed() { ShowMessageBox(text::kWindowRegionFailed); }

bool CTSDialog::InitDialog() {
  CDialog::OnInitDialog();
  Rearrange();
  // A panel starts without an id, which means hidden. Another dialog is entered in the open list
  // and centred here, and Create raises it afterwards.
  if (Has(kPanelStyle))
    dialog_id_ = kIdNone;
  else
    ShowDialog(dialog_id_);
  return true;
}

void CTSDialog::OnDestroy() {
  // The child goes first, while this window still exists. HideDialog then gives back the timer and
  // the hold on the parent, also for a dialog that was never hidden by hand.
  DestroyChild(chained_child_);
  HideDialog();
  Dialog::OnDestroy();
}

void CTSDialog::PostNcDestroy() {
  // After the delete no member may be touched, so this must stay the last step.
  if (!Has(kPanelStyle) && !Has(kKeptStyle)) delete this;
}

void CTSDialog::DestroyDialog(CTSDialog* dialog) {
  if (!IsWindowValid(dialog)) return;
  dialog->DestroyWindow();
  // The focus has fallen to the window that held the child.
  if (IsWindowVisible() && GetStyle() & WS_CHILD && (!GetFocus() || GetFocus() == GetTopLevelWindow(m_hWnd)))
    SetFocus();
}

LRESULT CTSDialog::OnQuit(WPARAM child_id, LPARAM code) {
  // The id 0 comes from SendQuit and passes the result upwards. Another id comes from a child's
  // ReportToParent, and the window is enabled again in case Create disabled it for that child.
  if (!child_id) return ReportToParent(code), 0;
  EnableWindow();
  DestroyChild(chained_child_);
  return 0;
}

void CTSDialog::ReportToParent(LPARAM code) {
  DestroyChild(chained_child_);
  // Posted rather than sent, so the parent destroys this dialog only after the handler that is
  // running here has returned.
  if (parent_window_) ::PostMessage(parent_window_, kQuitMessage, dialog_id_, code);
}

void CTSDialog::OnOK() {
  if (GetShape() == skin::Form::Shape::kPage) ::SendMessage(parent_window_, WM_COMMAND, IDOK, m_hWnd);
}

// ---- Showing

bool CTSDialog::IsPlayerElsewhere() const { return ::IsWindowVisible(parent_window_) && !GetActiveWindow(); }

void CTSDialog::Raise(OpenedBy opened_by) {
  SetWindowPos(HWND_TOP, 0, 0, 0, 0, kOrderOnly | SWP_NOACTIVATE);
  // Decided before ShowWindow, which can change the active window and the focus that are being
  // asked about.
  const bool is_busy = IsPlayerElsewhere() || (opened_by == OpenedBy::kItself && CTSEditBox::HasKeyboard());
  ShowWindow(is_busy ? SW_SHOWNA : SW_SHOW);
  if (!is_busy) TakeFocus();
}

void CTSDialog::ShowDialog(CTSDIALOG_ID id, OpenedBy opened_by) {
  if (Has(kPanelStyle)) {
    if (dialog_id_ == id) return;
    // The list is searched by dialog_id_, so the old id has to leave it before the new one is
    // stored.
    RemoveFromOpenList();
    dialog_id_ = id;
  }
  AddToOpenList();
  // The flag makes the hold count once. A panel shown under one id and then under another holds
  // Quit once, and the single release in HideDialog balances it.
  if (Has(kDisableParentStyle) && !std::exchange(holds_parent_, true)) {
    ::SendMessage(parent_window_, kUpdateAccessMessage, false);
    EnableQuit(QuitCount::kHold);
  }
  if (!Has(kNotCentredStyle)) CentreDialog();
  if (!Has(kPanelStyle)) return;
  Raise(opened_by);
  ::UpdateWindow(GetTopLevelWindow(m_hWnd));
}

void CTSDialog::HideDialog() {
  // A hidden panel has nothing to give back, so hiding it twice does no harm.
  if (Has(kPanelStyle) && !IsOnView()) return;
  RemoveFromOpenList();
  if (timer_id_) KillTimer(std::exchange(timer_id_, 0));
  if (std::exchange(holds_parent_, false)) {
    ::SendMessage(parent_window_, kUpdateAccessMessage, true);
    EnableQuit(QuitCount::kRelease);
  }
  if (!Has(kPanelStyle)) return;
  // Cleared only now, because RemoveFromOpenList above still needed the id.
  dialog_id_ = kIdNone;
  ShowWindow(SW_HIDE);
}

POINT CentredPlace(const CWnd& window, HWND parent) {
  const RECT own = window.GetWindowRect(), around = GetWindowRect(parent);
  const bool has_band = AfxGetMainWnd() && AfxGetMainWnd()->m_hWnd == parent && GetTSApp()->state.high_resolution;
  const int top = has_band ? GetTSApp()->state.band_height : 0, bottom = has_band ? kMainWindowBorder : 0;
  // The band and the border are taken off the height before halving, and the band is added back.
  // With a band of 40, a parent 600 high and a window 300 high, the top is 40 + (600 - 300 - 40 -
  // 5) / 2 = 167. A window larger than its parent can get a negative place.
  return {(Width(around) - Width(own)) / 2, top + (Height(around) - Height(own) - top - bottom) / 2};
}

void CTSDialog::CentreDialog() {
  if (!m_hWnd || !IsWindow(parent_window_) || GetShape() == skin::Form::Shape::kPage) return;
  POINT place = CentredPlace(*this, parent_window_);
  const bool child = GetStyle() & WS_CHILD;
  // The place is relative to the parent window. A child needs it in its own parent's coordinates,
  // a pop-up in those of the screen.
  place = MapWindowPoint(parent_window_, child ? GetParent() : 0, place);
  if (dialog_id_ == kIdPager && Width(::GetWindowRect(parent_window_)) < kNarrowParent)
    place = {place.x + kPagerShift.x, place.y + kPagerShift.y};
  // Keeps the top edge of a tall pop-up from going above the monitor's area.
  if (!child) place.y = std::max(place.y, MonitorFromWindow(parent_window_).area.top);
  SetWindowPos(HWND_TOP, place.x, place.y, 0, 0,
               SWP_NOSIZE | SWP_NOACTIVATE | (Has(kKeepOnTopStyle) ? 0u : SWP_NOZORDER));
  // Comes after the move, so that a child centred over this window follows it to the new place.
  if (IsWindowValid(chained_child_)) chained_child_->CentreDialog();
}

void CTSDialog::MoveOver(const CWnd& control) {
  const POINT place = MapWindowPoint(control, GetParent(), {});
  SetWindowPos(HWND_TOP, place.x, place.y, 0, 0, SWP_NOSIZE | SWP_NOACTIVATE);
}

int CTSDialog::OnNcHitTest(POINT) {
  const int part = int(Default());
  const bool roomy = state().window_state == WindowState::kMaximised && state().high_resolution;
  const bool movable = parent_window_ && (Has(kDragStyle) || roomy);
  if (GetShape() == skin::Form::Shape::kPage) return HTTRANSPARENT;  // Its hub moves instead.
  // Reporting the client area as a caption makes Windows drag the window when the player pulls at
  // it.
  return part == HTCLIENT && movable ? HTCAPTION : part;
}

void CTSDialog::AddToOpenList() {
  // Removing first keeps an id from being listed twice and moves a dialog that is shown again to
  // the end.
  RemoveFromOpenList();
  if (IsOnView()) app().open_dialogs.push_back(dialog_id_);
}

void CTSDialog::RemoveFromOpenList() { std::erase(app().open_dialogs, dialog_id_); }

// Kept as a handle, so ShowCurrentDialog can ask IsWindow whether the dialog still exists.
void CTSDialog::SetCurrentDialog(CWnd* dialog) { app().current_dialog = dialog ? dialog->m_hWnd : 0; }

void CTSDialog::ShowCurrentDialog(bool show) {
  const HWND current = app().current_dialog;
  if (!IsWindow(current)) return;
  ::ShowWindow(current, show ? SW_SHOW : SW_HIDE);
  if (!show) return;
  ::SetWindowPos(current, HWND_TOP, 0, 0, 0, 0, kOrderOnly);
  // What the player is writing in a window over this one, such as a page to somebody, goes on there.
  if (GetActiveWindow() == GetTopLevelWindow(current) || !CTSEditBox::HasKeyboard()) ::SetFocus(current);
}

}  // namespace games
