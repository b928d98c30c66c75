#include "platform/dialogs/dialog.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "platform/dialogs/dialog_state.h"

namespace {

constexpr const char* kDialogClass = "#32770";

struct States {
  std::mutex mutex;
  std::map<HWND, std::shared_ptr<DialogState>> by_window;
};
States& AllStates() {
  static auto& states = *new States;  // Never freed: threads may use it during exit.
  return states;
}

std::shared_ptr<DialogState> AddState(HWND dialog, const DLGPROC& procedure) {
  auto state = std::make_shared<DialogState>();
  state->procedure = procedure;
  States& all = AllStates();
  std::lock_guard lock(all.mutex);
  all.by_window[dialog] = state;
  return state;
}

void RemoveState(HWND dialog) {
  States& all = AllStates();
  std::lock_guard lock(all.mutex);
  all.by_window.erase(dialog);
}

std::string ClassName(const DialogTemplate::Name& name) {
  switch (name.number) {
    case 0:
      return name.text;
    case ITEM_BUTTON:
      return "Button";
    case ITEM_EDIT:
      return "Edit";
    case ITEM_STATIC:
      return "Static";
    case ITEM_LISTBOX:
      return "ListBox";
    case ITEM_SCROLLBAR:
      return "ScrollBar";
    case ITEM_COMBOBOX:
      return "ComboBox";
  }
  return {};
}

std::string Caption(const DialogTemplate::Name& title) {
  return title.number ? "#" + std::to_string(title.number) : title.text;
}

// In the middle of its owner, or of the screen, and whole on the screen.
RECT CenteredPlace(HWND owner, int width, int height) {
  const RECT screen = MonitorFromWindow(owner).work;
  const RECT around = owner && IsWindowVisible(owner) && !IsIconic(owner) ? GetWindowRect(owner) : screen;
  const int left =
      std::clamp((around.left + around.right - width) / 2, screen.left, std::max(screen.left, screen.right - width));
  const int top =
      std::clamp((around.top + around.bottom - height) / 2, screen.top, std::max(screen.top, screen.bottom - height));
  return {left, top, left + width, top + height};
}

CREATESTRUCT DescribeWindow(const DialogTemplate& what, const DialogUnits& units, SIZE client, HWND owner) {
  CREATESTRUCT create{.class_name = ClassName(what.class_name), .name = what.title, .ex_style = what.ex_style};
  if (create.class_name.empty()) create.class_name = kDialogClass;
  create.style = what.style & ~DWORD{WS_VISIBLE};
  if (what.style & DS_MODALFRAME) create.ex_style |= WS_EX_DLGMODALFRAME;
  create.parent = owner;
  RECT window = AdjustWindowRect({0, 0, client.cx, client.cy}, create.style, false, create.ex_style);
  create.cx = Width(window);
  create.cy = Height(window);
  POINT corner{units.Across(what.x), units.Down(what.y)};
  if (what.style & DS_CENTER && !(what.style & WS_CHILD)) {
    RECT place = CenteredPlace(owner, create.cx, create.cy);
    corner = {place.left, place.top};
  } else if (!(what.style & WS_CHILD) && owner) {
    corner = ClientToScreen(owner, corner);
  }
  create.x = corner.x;
  create.y = corner.y;
  return create;
}

bool MakeControls(HWND dialog, DialogState& state, const DialogTemplate& what, const std::vector<RECT>& places) {
  for (size_t i = 0; i < what.items.size(); i++) {
    const DialogTemplate::Item& item = what.items[i];
    const RECT& place = places[i];
    HWND control = CreateWindowEx({.class_name = ClassName(item.class_name),
                                   .name = Caption(item.title),
                                   .style = item.style | WS_CHILD,
                                   .ex_style = item.ex_style | WS_EX_NOPARENTNOTIFY,
                                   .x = place.left,
                                   .y = place.top,
                                   .cx = Width(place),
                                   .cy = Height(place),
                                   .parent = dialog,
                                   .id = item.id});
    if (!control) return false;
    state.items.push_back(control);
    if (state.own_font) SendMessage(control, WM_SETFONT, WPARAM(state.own_font), false);
    if (SendMessage(control, WM_GETDLGCODE) & DLGC_DEFPUSHBUTTON && !state.default_id) {
      state.default_id = item.id;
      state.shown_default = control;
    }
  }
  return true;
}

// Makes the window and its controls and sends WM_INITDIALOG. The table, if there is one, gives exact places.
HWND Make(const DialogTemplate& what, const DialogTable* table, HWND owner, const DLGPROC& procedure,
          LPARAM parameter) {
  RegisterDialogs();
  HFONT font = what.style & DS_SETFONT ? CreateDialogFont(what.face, what.points) : nullptr;
  const DialogUnits units{font ? GetFontBaseUnits(font) : GetDialogBaseUnits()};
  SIZE client{units.Across(what.cx), units.Down(what.cy)};
  std::vector<RECT> places;
  if (table) {
    DialogTable::Layout exact = table->Arrange(font);
    client = exact.client;
    places = std::move(exact.places);
  } else {
    for (const auto& item : what.items) {
      // The size is converted separately, so that equal controls come out equal.
      const RECT size = units.Place({0, 0, item.cx, item.cy});
      places.push_back(OffsetRect(size, units.Across(item.x), units.Down(item.y)));
    }
  }

  HWND dialog = CreateWindowEx(DescribeWindow(what, units, client, owner));
  if (!dialog) {
    if (font) DeleteObject(font);
    return 0;
  }

  auto state = AddState(dialog, procedure);
  state->own_font = font;
  state->table = table;
  SendMessage(dialog, WM_SETFONT, WPARAM(font), false);
  if (!MakeControls(dialog, *state, what, places)) {
    DestroyWindow(dialog);
    return 0;
  }

  const HWND first = GetNextDlgTabItem(dialog, 0, false);
  if (SendMessage(dialog, WM_INITDIALOG, first, parameter) && !(what.style & WS_CHILD)) {
    state->focus = GetNextDlgTabItem(dialog, 0, false);  // the procedure may have disabled some
    SelectDialogText(state->focus);
    if (IsWindowVisible(dialog)) SetFocus(dialog);  // else when it is shown
  }
  if (!IsWindow(dialog)) return 0;
  ShowDefaultButton(dialog);
  if (what.style & WS_VISIBLE) ShowWindow(dialog, SW_SHOW);
  return dialog;
}

// An owner can't be used while it waits for its dialog. Nor can the windows that own it: the dialog may lie over one
// for finding text, whose owner holds that text.
class Disabled {
 public:
  explicit Disabled(HWND owner) {
    for (; owner; owner = GetWindow(owner, GW_OWNER)) {
      if (!IsWindowEnabled(owner)) continue;
      owners_.push_back(owner);
      EnableWindow(owner, false);
    }
  }
  ~Disabled() { Enable(); }
  void Enable() {
    for (const HWND owner : std::exchange(owners_, {})) EnableWindow(owner, true);
  }

 private:
  std::vector<HWND> owners_;
};

// The key that opened the dialog may have left its character for the window behind, which must not be typed into now.
bool IsTypedBehindDialog(const MSG& message) {
  return (message.message == WM_CHAR || message.message == WM_SYSCHAR) &&
         !IsWindowEnabled(GetTopLevelWindow(message.hwnd));
}

std::intptr_t RunUntilEnd(HWND dialog, Disabled& owner, const std::function<bool(const MSG&)>& translate = nullptr) {
  auto state = StateOfDialog(dialog);
  if (!state) return -1;
  if (!state->ended) {
    ShowWindow(dialog, SW_SHOW);
    PumpMessagesUntil([&] { return state->ended || !IsWindow(dialog); },
                      [&](const MSG& message) {
                        return IsTypedBehindDialog(message) ||
                               (translate ? translate(message) : IsDialogMessage(dialog, message));
                      });
  }
  owner.Enable();
  DestroyWindow(dialog);
  return state->result;
}

std::intptr_t Run(const DialogTemplate& what, const DialogTable* table, HWND owner, const DLGPROC& procedure,
                  LPARAM parameter) {
  owner = owner ? GetTopLevelWindow(owner) : 0;
  Disabled disabled(owner);
  HWND dialog = Make(what, table, owner, procedure, parameter);
  return dialog ? RunUntilEnd(dialog, disabled) : -1;
}

}  // namespace

std::shared_ptr<DialogState> StateOfDialog(HWND window) {
  States& all = AllStates();
  std::lock_guard lock(all.mutex);
  auto found = all.by_window.find(window);
  return found == all.by_window.end() ? nullptr : found->second;
}

void RegisterDialogs() {
  RegisterStandardControls();
  static const bool once = RegisterClass(
      {.name = kDialogClass, .style = CS_DBLCLKS, .procedure = DefDlgProc, .cursor = LoadCursor(IDC_ARROW)});
  (void)once;
}

HWND CreateDialog(std::span<const BYTE> block, HWND owner, DLGPROC procedure, LPARAM parameter) {
  auto what = DialogTemplate::Read(block);
  return what ? Make(*what, nullptr, owner, procedure, parameter) : 0;
}

HWND CreateDialog(const DialogTable& table, HWND owner, DLGPROC procedure, LPARAM parameter) {
  return Make(table.Template(), &table, owner, procedure, parameter);
}

HWND CreateDialog(unsigned number, HWND owner, DLGPROC procedure, LPARAM parameter) {
  const DialogTable* table = DialogTable::Find(number);
  return table ? CreateDialog(*table, owner, std::move(procedure), parameter) : 0;
}

std::intptr_t DialogBox(std::span<const BYTE> block, HWND owner, DLGPROC procedure, LPARAM parameter) {
  auto what = DialogTemplate::Read(block);
  return what ? Run(*what, nullptr, owner, procedure, parameter) : -1;
}

std::intptr_t DialogBox(const DialogTable& table, HWND owner, DLGPROC procedure, LPARAM parameter) {
  return Run(table.Template(), &table, owner, procedure, parameter);
}

std::intptr_t DialogBox(unsigned number, HWND owner, DLGPROC procedure, LPARAM parameter) {
  const DialogTable* table = DialogTable::Find(number);
  return table ? DialogBox(*table, owner, std::move(procedure), parameter) : -1;
}

std::intptr_t RunModalDialog(HWND dialog, const std::function<bool(const MSG&)>& translate) {
  Disabled owner(GetWindow(dialog, GW_OWNER));
  return RunUntilEnd(dialog, owner, translate);
}

bool EndDialog(HWND dialog, std::intptr_t result) {
  auto state = StateOfDialog(dialog);
  if (!state) return false;
  state->ended = true;
  state->result = result;
  PostMessage(dialog, WM_NULL);
  return true;
}

bool IsDialog(HWND window) { return StateOfDialog(window) != nullptr; }

void ArrangeDialog(HWND dialog) {
  auto state = StateOfDialog(dialog);
  if (!state || !state->table || state->items.empty()) return;
  RECT client = GetClientRect(dialog);
  DialogTable::Layout layout = state->table->Arrange(state->font, {client.right, client.bottom});
  std::vector<WINDOWPOS> moves;
  for (size_t i = 0; i < state->items.size(); i++) {
    const RECT& place = layout.places[i];
    moves.push_back(
        {state->items[i], 0, place.left, place.top, Width(place), Height(place), SWP_NOZORDER | SWP_NOACTIVATE});
  }
  SetWindowPositions(moves);
}

// ---- The procedure of every dialog

namespace {

// The result of these messages is a brush.
bool IsColorQuery(UINT message) { return message >= WM_CTLCOLORMSGBOX && message <= WM_CTLCOLORSTATIC; }

void EraseDialog(HWND dialog, HDC dc) {
  auto brush = reinterpret_cast<HBRUSH>(SendMessage(dialog, WM_CTLCOLORDLG, WPARAM(dc), dialog));
  RECT client = GetClientRect(dialog);
  FillRect(dc, client, brush ? brush : GetSysColorBrush(COLOR_BTNFACE));
}

void RememberFocus(HWND dialog, DialogState& state) {
  if (const HWND focus = GetFocus(); IsChild(dialog, focus)) state.focus = focus;
}

// The dialog itself never keeps the focus.
void RestoreFocus(HWND dialog, DialogState& state) {
  HWND control = std::exchange(state.focus, 0);
  if (!IsChild(dialog, control) || !IsWindowVisible(control) || !IsWindowEnabled(control))
    control = GetNextDlgTabItem(dialog, 0, false);
  if (control) SetFocus(control);
  ShowDefaultButton(dialog);
}

void PressCancel(HWND dialog) {
  HWND cancel = GetDlgItem(dialog, IDCANCEL);
  if (cancel && !IsWindowEnabled(cancel))
    MessageBeep();
  else
    PostMessage(dialog, WM_COMMAND, IDCANCEL, cancel);
}

}  // namespace

LRESULT DefDlgProc(HWND dialog, UINT message, WPARAM wparam, LPARAM lparam) {
  auto state = StateOfDialog(dialog);
  if (!state) return DefWindowProc(dialog, message, wparam, lparam);
  if (state->procedure) {
    const LRESULT answer = state->procedure(dialog, message, wparam, lparam);
    if (message == WM_INITDIALOG) return answer;
    if (answer) return IsColorQuery(message) ? answer : 0;
  }

  switch (message) {
    case WM_INITDIALOG:
      return true;
    case WM_ERASEBKGND:
      EraseDialog(dialog, reinterpret_cast<HDC>(wparam));
      return true;
    case WM_SETFONT:
      state->font = reinterpret_cast<HFONT>(wparam);
      return 0;
    case WM_GETFONT:
      return LRESULT(state->font);
    case WM_ACTIVATE:
      if (LOWORD(wparam) == WA_INACTIVE) RememberFocus(dialog, *state);
      return 0;
    case WM_CANCELMODE:  // comes before the dialog is disabled, which takes the focus away
      RememberFocus(dialog, *state);
      break;
    case WM_SETFOCUS:
      if (IsChild(dialog, HWND(wparam))) state->focus = HWND(wparam);
      RestoreFocus(dialog, *state);
      return 0;
    case WM_SIZE:
      if (state->table && state->table->Options().resizable && wparam != SIZE_MINIMIZED) ArrangeDialog(dialog);
      return 0;
    case WM_CLOSE:
      PressCancel(dialog);
      return 0;
    case WM_NEXTDLGCTL: {
      HWND control = lparam ? HWND(wparam) : GetNextDlgTabItem(dialog, GetFocus(), wparam != 0);
      if (control) FocusDialogControl(control);
      ShowDefaultButton(dialog);
      return 0;
    }
    case DM_GETDEFID:
      return state->default_id ? LRESULT(state->default_id | DWORD{DC_HASDEFID} << 16) : 0;
    case DM_SETDEFID:
      // The Enter key belongs to the sheet that a page lies in.
      if (GetWindowStyle(dialog) & DS_CONTROL && IsDialog(GetParent(dialog)))
        return SendMessage(GetParent(dialog), DM_SETDEFID, wparam);
      state->default_id = unsigned(wparam);
      ShowDefaultButton(dialog);
      return true;
    case WM_NCDESTROY: {
      LRESULT result = DefWindowProc(dialog, message, wparam, lparam);
      RemoveState(dialog);
      if (state->own_font) DeleteObject(state->own_font);
      return result;
    }
  }
  return DefWindowProc(dialog, message, wparam, lparam);
}
