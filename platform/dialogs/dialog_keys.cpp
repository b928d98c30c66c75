// How the keyboard walks through a dialog.
#include <algorithm>

#include "platform/dialogs/dialog_state.h"
#include "platform/window/mnemonic.h"

namespace {

// Without a message the control tells its general kind. With one it can decide about that very
// key.
LRESULT CodeOf(HWND control, const MSG* message = nullptr) {
  return SendMessage(control, WM_GETDLGCODE, message ? message->wParam : 0, reinterpret_cast<LPARAM>(message));
}

bool IsRadio(HWND control) { return CodeOf(control) & DLGC_RADIOBUTTON; }
bool IsPushButton(HWND control) { return CodeOf(control) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON); }
bool IsUsable(HWND control) { return IsWindowVisible(control) && IsWindowEnabled(control); }
// Also before the dialog is shown.
bool IsReachable(HWND control) {
  // Only the window's own style bits count. IsWindowVisible asks the ancestors too, and would
  // refuse every control while the dialog is still hidden.
  DWORD style = GetWindowStyle(control);
  return style & WS_VISIBLE && !(style & WS_DISABLED);
}

// Walks the children in window order and puts a page's controls where the page itself would stand,
// at any depth.
void CollectControls(HWND parent, std::vector<HWND>& found) {
  std::vector<RECT> in_front;  // A page that lies exactly under another is out of sight.
  for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
    if (!IsDialog(child) || !(GetWindowStyle(child) & DS_CONTROL)) {
      found.push_back(child);
      continue;
    }
    const RECT place = GetWindowRect(child);
    // A hidden or disabled page contributes nothing, whereas hidden or disabled controls stay in
    // the list and are left to the callers to skip.
    if (IsReachable(child) && std::ranges::count(in_front, place) == 0) CollectControls(child, found);
    // A disabled page still covers those behind it, so it is noted even when its controls weren't
    // collected.
    if (GetWindowStyle(child) & WS_VISIBLE) in_front.push_back(place);
  }
}

// The dialog's own control that holds a window, such as the combo box around its edit field.
HWND ControlAround(const std::vector<HWND>& controls, HWND window) {
  // The climb ends at the first window that isn't a child, as the parent of a popup would be its
  // owner.
  for (; window && GetWindowStyle(window) & WS_CHILD; window = GetParent(window))
    if (std::find(controls.begin(), controls.end(), window) != controls.end()) return window;
  return 0;
}

struct Group {
  std::vector<HWND> members;
  size_t at = 0;
};
// A group runs from the nearest WS_GROUP at or before the control up to the next one after it.
// With A and D marked among A, B, C, D, the control C gives A, B, C and the position 2. An unknown
// control gives an empty group.
Group GroupOf(HWND dialog, HWND control) {
  std::vector<HWND> controls = DialogControls(dialog);
  auto here = std::find(controls.begin(), controls.end(), ControlAround(controls, control));
  if (here == controls.end()) return {};
  auto starts = [](HWND window) { return (GetWindowStyle(window) & WS_GROUP) != 0; };
  auto first = here;
  while (first != controls.begin() && !starts(*first)) --first;
  auto last = std::find_if(here + 1, controls.end(), starts);
  return {{first, last}, size_t(here - first)};
}

// Tab enters a group of radio buttons at the chosen one.
HWND ChosenOfGroup(HWND dialog, HWND control) {
  if (!IsRadio(control)) return control;
  for (HWND member : GroupOf(dialog, control).members)
    if (IsRadio(member) && IsReachable(member) && SendMessage(member, BM_GETCHECK) == BST_CHECKED) return member;
  return control;
}

// The command goes to the control's direct parent, which for a control on a page is the page and
// not the dialog.
void SendCommand(HWND dialog, unsigned id, HWND control) {
  HWND parent = control ? GetParent(control) : dialog;
  SendMessage(parent, WM_COMMAND, WPARAM(id | unsigned{BN_CLICKED} << 16), control);
}

bool HasMnemonic(HWND control, char character) {
  LRESULT code = CodeOf(control);
  // The text of such a control is what the user typed, so an ampersand in it marks nothing.
  if (code & DLGC_WANTCHARS) return false;
  if (code & DLGC_STATIC && GetWindowStyle(control) & SS_NOPREFIX && GetClassName(control) == "Static") return false;
  return MnemonicOf(GetWindowText(control)) == ToUpper(character);
}

// Goes on from the focus, so that a letter given twice reaches both places.
bool FollowMnemonic(HWND dialog, char character) {
  std::vector<HWND> controls = DialogControls(dialog);
  auto focus = std::find(controls.begin(), controls.end(), ControlAround(controls, GetFocus()));
  // With the focus on B, the controls A, B, C are tried as C, A, B, so the focused one comes last.
  if (focus != controls.end()) std::rotate(controls.begin(), focus + 1, controls.end());
  for (HWND control : controls) {
    if (!IsUsable(control) || !HasMnemonic(control, character)) continue;
    LRESULT code = CodeOf(control);
    if (code & (DLGC_BUTTON | DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON | DLGC_RADIOBUTTON)) {
      FocusDialogControl(control);
      SendMessage(control, BM_CLICK);
    } else if (HWND next = GetNextDlgTabItem(dialog, control, false)) {
      // A label can't take the focus, so it goes to the next tab stop behind it.
      FocusDialogControl(next);
    }
    return true;
  }
  return false;
}

// Null for 0, and for a control that isn't there.
HWND FindControl(HWND dialog, unsigned id) {
  for (HWND control : id ? DialogControls(dialog) : std::vector<HWND>())
    if (unsigned(GetDlgCtrlID(control)) == id) return control;
  return 0;
}

// A focused push button comes first, then the dialog's default id, then IDOK.
void PressEnter(HWND dialog) {
  HWND focus = GetFocus();
  if (focus != dialog && IsPushButton(focus)) return SendCommand(dialog, GetDlgCtrlID(focus), focus);
  LRESULT wanted = IsDialog(dialog) ? SendMessage(dialog, DM_GETDEFID) : 0;
  unsigned id = HIWORD(std::uintptr_t(wanted)) == DC_HASDEFID ? LOWORD(std::uintptr_t(wanted)) : unsigned{IDOK};
  HWND button = FindControl(dialog, id);
  // Without such a button the command is sent all the same, while a disabled button makes Enter do
  // nothing.
  if (!button || IsWindowEnabled(button)) SendCommand(dialog, id, button);
}

// Bars and views that aren't dialogs have their keys served too.
void PressTab(HWND dialog, bool back) {
  if (IsDialog(dialog))
    SendMessage(dialog, WM_NEXTDLGCTL, back);
  else if (HWND next = GetNextDlgTabItem(dialog, GetFocus(), back))
    FocusDialogControl(next);
}

void PressArrow(HWND dialog, bool back) {
  HWND next = GetNextDlgGroupItem(dialog, GetFocus(), back);
  // A group with one reachable member leads back to that member, which needn't be focused or
  // clicked again.
  if (!next || next == GetFocus()) return;
  FocusDialogControl(next);
  // Automatic radio buttons are chosen as the arrows reach them. Others only get the focus.
  if (IsRadio(next) && (GetWindowStyle(next) & BS_TYPEMASK) == BS_AUTORADIOBUTTON) SendMessage(next, BM_CLICK);
}

// Whether the dialog itself used the key.
bool UseKey(HWND dialog, const MSG& message) {
  LRESULT code = CodeOf(message.hwnd, &message);
  if (code & DLGC_WANTMESSAGE) return false;
  // Alt with a letter is tried even when the control wants characters. A plain letter is a
  // mnemonic only where nothing can be typed.
  if (message.message == WM_SYSCHAR || (message.message == WM_CHAR && !(code & DLGC_WANTCHARS))) {
    // Control characters are used up here, but a space goes on to the control, and so does either
    // one typed with Alt.
    if (BYTE(message.wParam) <= ' ') return message.message == WM_CHAR && message.wParam != ' ';
    return FollowMnemonic(dialog, char(message.wParam));
  }
  if (message.message != WM_KEYDOWN) return false;
  switch (message.wParam) {
    case VK_TAB:
      // Ctrl+Tab isn't navigation and goes on to the focused window.
      if (code & DLGC_WANTTAB || GetKeyState(VK_CONTROL) < 0) return false;
      PressTab(dialog, GetKeyState(VK_SHIFT) < 0);
      return true;
    case VK_LEFT:
    case VK_UP:
    case VK_RIGHT:
    case VK_DOWN:
      if (code & DLGC_WANTARROWS) return false;
      PressArrow(dialog, message.wParam == VK_LEFT || message.wParam == VK_UP);
      return true;
    case VK_RETURN:
      PressEnter(dialog);
      return true;
    case VK_ESCAPE:
    case VK_CANCEL: {
      HWND cancel = GetDlgItem(dialog, IDCANCEL);
      // Escape works without a Cancel button too, but a disabled one blocks it.
      if (!cancel || IsWindowEnabled(cancel)) SendCommand(dialog, IDCANCEL, cancel);
      return true;
    }
  }
  return false;
}

}  // namespace

std::vector<HWND> DialogControls(HWND dialog) {
  std::vector<HWND> found;
  CollectControls(dialog, found);
  return found;
}

// The list is turned so that the search starts behind the control and ends with it. A sole tab
// stop is therefore its own successor, and null means that there is none. An unknown control
// starts the search at the first control, or at the last when going back.
HWND GetNextDlgTabItem(HWND dialog, HWND control, bool previous) {
  std::vector<HWND> controls = DialogControls(dialog);
  if (previous) std::reverse(controls.begin(), controls.end());
  auto here = std::find(controls.begin(), controls.end(), ControlAround(controls, control));
  if (here != controls.end()) std::rotate(controls.begin(), here + 1, controls.end());
  std::vector<HWND> own_group;  // of radio buttons, which Tab leaves
  if (control && IsRadio(control)) own_group = GroupOf(dialog, control).members;
  for (HWND next : controls) {
    if (!(GetWindowStyle(next) & WS_TABSTOP) || !IsReachable(next)) continue;
    if (next != control && IsRadio(next) && std::find(own_group.begin(), own_group.end(), next) != own_group.end())
      continue;
    return ChosenOfGroup(dialog, next);
  }
  return 0;
}

HWND GetNextDlgGroupItem(HWND dialog, HWND control, bool previous) {
  Group group = GroupOf(dialog, control);
  size_t count = group.members.size();
  for (size_t step = 1; step <= count; step++) {
    // Adding count - step goes back without a negative index: from 1 of 3, the first step back
    // gives (1 + 2) % 3 = 0. The last step reaches the control itself.
    HWND next = group.members[(group.at + (previous ? count - step : step)) % count];
    if (IsReachable(next) && !(CodeOf(next) & DLGC_STATIC)) return next;
  }
  return 0;
}

void SelectDialogText(HWND control) {
  if (CodeOf(control) & DLGC_HASSETSEL) SendMessage(control, EM_SETSEL, 0, -1);
}

void FocusDialogControl(HWND control) {
  SelectDialogText(control);
  SetFocus(control);
}

void ShowDefaultButton(HWND dialog) {
  auto state = StateOfDialog(dialog);
  if (!state) return;
  HWND focus = GetFocus();
  HWND button = IsChild(dialog, focus) && IsPushButton(focus) ? focus : 0;
  if (!button) button = FindControl(dialog, state->default_id);
  if (HWND former = state->shown_default; former != button) {
    // Noted before the messages are sent, so that a call made while they are handled finds nothing
    // left to change.
    state->shown_default = button;
    // The former button may have been destroyed meanwhile. Buttons that report neither push button
    // code keep their style.
    if (IsWindow(former) && CodeOf(former) & DLGC_DEFPUSHBUTTON) SendMessage(former, BM_SETSTYLE, BS_PUSHBUTTON, true);
    if (button && CodeOf(button) & DLGC_UNDEFPUSHBUTTON) SendMessage(button, BM_SETSTYLE, BS_DEFPUSHBUTTON, true);
  }
}

bool IsDialogMessage(HWND dialog, const MSG& message) {
  if (!dialog || !message.hwnd || (message.hwnd != dialog && !IsChild(dialog, message.hwnd))) return false;
  bool key = message.message >= WM_KEYDOWN && message.message <= WM_SYSCHAR;
  if (!key || !UseKey(dialog, message)) {
    TranslateMessage(message);
    DispatchMessage(message);
  }
  // Asked again, since handling the message may have destroyed the dialog. Any message can move
  // the focus, so the frame is brought up to date after each one.
  if (IsDialog(dialog)) ShowDefaultButton(dialog);
  return true;
}
