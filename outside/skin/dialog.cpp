#include "outside/skin/dialog.h"

#include "outside/skin/arrange.h"
#include "platform/frame/win_thread.h"
#include "platform/window/window_region.h"

namespace skin {

namespace {

// What the platform draws itself: selected text, tips, and the menu of a text field.
void UseSkinColors() {
  for (const auto& [which, color] : {std::pair{COLOR_HIGHLIGHT, color::kAccent},
                                     {COLOR_HIGHLIGHTTEXT, color::kField},
                                     {COLOR_GRAYTEXT, color::Faded(color::kText)},
                                     {COLOR_INFOBK, color::kText},
                                     {COLOR_INFOTEXT, color::kField},
                                     {COLOR_MENU, color::kText},
                                     {COLOR_MENUTEXT, color::kField}})
    if (GetSysColor(which) != color) SetSysColor(which, color);
}

DWORD StyleOf(Dialog::Placement placement) {
  constexpr DWORD kAll = WS_CLIPCHILDREN | WS_CLIPSIBLINGS;
  if (placement == Dialog::Placement::kChild) return kAll | WS_CHILD | DS_CONTROL;
  return kAll | WS_POPUP | (placement == Dialog::Placement::kMainWindow ? WS_SYSMENU | WS_MINIMIZEBOX : 0u);
}

bool CanHaveFocus(HWND dialog, HWND control) {
  if (!IsChild(dialog, control)) return false;
  for (; control != dialog; control = GetParent(control))
    if ((GetWindowStyle(control) & (WS_VISIBLE | WS_DISABLED)) != WS_VISIBLE) return false;
  return true;
}

// Whoever double-clicks means what the first press hit. The second one is not for a panel that has taken its place.
bool IsForFormerPanel(const MSG& press) {
  thread_local MSG last{};
  const MSG first = std::exchange(last, press);
  return first.hwnd && !IsWindowVisible(first.hwnd) && press.time - first.time <= GetDoubleClickTime() &&
         std::abs(press.pt.x - first.pt.x) <= GetSystemMetrics(SM_CXDOUBLECLK) &&
         std::abs(press.pt.y - first.pt.y) <= GetSystemMetrics(SM_CYDOUBLECLK);
}

}  // namespace

Dialog::~Dialog() {
  if (m_hWnd) DestroyWindow();
}

const MessageMap& Dialog::Messages() {
  static const MessageMap map{CDialog::Messages(),
                              {On(WM_PAINT, &Dialog::OnPaint), On(WM_SETFOCUS, &Dialog::OnSetFocus)}};
  return map;
}

bool Dialog::CreateHidden(Placement placement) {
  if (m_hWnd) return false;
  UseSkinColors();
  form_ = Layout();
  if (form_.shape == Form::Shape::kPage) placement = Placement::kChild;
  const HWND host = placement == Placement::kMainWindow ? 0 : Host(form_.shape);
  const HWND parent = placement == Placement::kPopup && host ? GetTopLevelWindow(host) : host;
  const std::vector<BYTE> block = DialogTemplate{.style = StyleOf(placement), .cx = 1, .cy = 1}.Write();
  return MakeWindow([&] { return CreateDialog(block, parent, nullptr); });
}

std::intptr_t Dialog::DoModal() {
  owner_ = GetSafeOwner(owner_);
  if (!CreateHidden(owner_ ? Placement::kPopup : Placement::kMainWindow)) return -1;
  return RunModalDialog(m_hWnd, AfxPreTranslateMessage);
}

LRESULT Dialog::OnInit(WPARAM, LPARAM) {
  default_button_ = 0;
  last_focus_ = 0;
  CreateControls(form_.body, false);
  Rearrange();
  if (!(GetStyle() & WS_CHILD)) CenterWindow();
  OnInitDialog();
  return false;  // The focus is given when the window is shown.
}

void Dialog::CreateControls(const Item& item, bool hidden) {
  hidden |= item.hidden;
  for (const Item& part : item.parts) CreateControls(part, hidden);
  Control* const control = item.control;
  if (!control || !control->Create(m_hWnd, item.id, !hidden)) return;
  if (!item.caption.IsEmpty()) control->SetCaption(TextOf(item.caption));
  if (!item.tip.IsEmpty()) control->SetToolTipText(TextOf(item.tip));
  if (item.disabled) control->SetEnabled(false);
  if (item.is_default) SetDefaultButton(item.id);
  if (item.focused) last_focus_ = *control;
}

void Dialog::Rearrange() {
  const Arrangement arrangement = Arrange(form_);
  SetWindowPos(0, 0, 0, arrangement.size.cx, arrangement.size.cy, SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
  for (const auto& [control, place] : arrangement.places) control->MoveWindow(place);
  skin_.SetStyle(form_.shape);
  if (form_.shape != Form::Shape::kPlain && !SetWindowRgn(m_hWnd, skin_.GetRegion(arrangement.size)))
    OnWindowRegionFailed();
  // Some desktops list a pop-up by its title. Main windows name themselves.
  if (GetWindow(GW_OWNER)) SetWindowText(GetTitle(form_));
}

void Dialog::SetDefaultButton(unsigned id) {
  for (const unsigned changed : {std::exchange(default_button_, id), id})
    if (changed) ::InvalidateRect(GetDlgItem(changed), nullptr);
}

void Dialog::PaintBackground(HDC dc) { skin_.Paint(dc, GetClientRect()); }

void Dialog::OnPaint() {
  const CPaintDC dc(m_hWnd);
  // The backdrop shows around a lobby panel's smooth corners.
  if (Dialog* around = FromHandle<Dialog>(GetParent()); around && form_.shape == Form::Shape::kLobby)
    around->PaintBehind(m_hWnd, dc);
  PaintBackground(dc);
}

void Dialog::PaintBehind(HWND child, HDC dc) {
  const int saved = SaveDC(dc);
  const POINT origin = MapWindowPoint(m_hWnd, child, {});
  SetViewportOrg(dc, origin.x, origin.y);
  PaintBackground(dc);
  RestoreDC(dc, saved);
}

// Tab is left to the window around a child, so that it also reaches that window's own controls.
bool Dialog::PreTranslateMessage(const MSG& message) {
  if (message.message == WM_LBUTTONDOWN && IsForFormerPanel(message)) return true;
  if (message.message == WM_KEYDOWN && message.wParam == VK_TAB && GetStyle() & WS_CHILD &&
      FromHandle<Dialog>(GetParent()))
    return false;
  return CDialog::PreTranslateMessage(message);
}

LRESULT Dialog::WindowProc(UINT message, WPARAM wparam, LPARAM lparam) {
  if (message == WM_ERASEBKGND) return true;
  if (message == WM_SETCURSOR) Control::SetHovered(HWND(wparam));
  if (message == WM_ENABLE && wparam) OnEnabled();
  // Each panel answers Enter by itself, although Tab leads on into the window around it.
  if (message == DM_GETDEFID) return default_button_ ? LRESULT(default_button_ | DWORD{DC_HASDEFID} << 16) : 0;
  return CDialog::WindowProc(message, wparam, lparam);
}

void Dialog::TakeFocus() {
  wants_focus_ = !IsWindowEnabled();
  if (wants_focus_ || IsChild(m_hWnd, GetFocus())) return;
  // A child doesn't take the keyboard from a pop-up, in which the player may be typing.
  if (!(GetStyle() & WS_CHILD) || GetActiveWindow() == GetParent()) SetFocus();
}

// A window loses the focus while it is disabled, as during every request.
void Dialog::OnEnabled() {
  if (!IsWindowVisible()) return;
  if (wants_focus_) return TakeFocus();
  if (GetActiveWindow() == GetTopLevelWindow(m_hWnd) && (!GetFocus() || FromHandle<Dialog>(GetFocus()))) RestoreFocus();
}

void Dialog::OnSetFocus(HWND) { RestoreFocus(); }

void Dialog::RestoreFocus() {
  const HWND control = CanHaveFocus(m_hWnd, last_focus_) ? last_focus_ : GetNextDlgTabItem(m_hWnd, 0, false);
  if (control) ::SetFocus(control);
}

}  // namespace skin
