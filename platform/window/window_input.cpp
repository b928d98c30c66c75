// Input on its way from the display to a window.
#include "platform/base/clock.h"
#include "platform/window/caps_lock.h"
#include "platform/window/input_clock.h"
#include "platform/window/key_flags.h"
#include "platform/window/mouse_leave.h"
#include "platform/window/window_tree.h"

namespace {

constexpr unsigned kDoubleClickMilliseconds = 500;

// What the display saw last; the display thread writes it.
struct Now {
  std::mutex mutex;
  KeyStates keys, locks;
  POINT cursor;
  HWND typed_in = 0;  // the window that got the last key
  DWORD typed_at = 0;
  bool typed_text = false;
};
Now& Latest() {
  static auto& now = *new Now;
  return now;
}

bool IsPress(UINT message) {
  return message == WM_LBUTTONDOWN || message == WM_RBUTTONDOWN || message == WM_LBUTTONDBLCLK ||
         message == WM_RBUTTONDBLCLK;
}

// The window at a place of a top-level window, and the part of it.
struct Hit {
  HWND window = 0;
  LRESULT part = HTNOWHERE;
};

std::vector<HWND> CandidatesAt(HWND window, POINT screen) {
  std::vector<HWND> found;
  Tree tree;
  Window* w = tree[window];
  if (!w) return found;
  POINT at = Tree::ScreenOrigin(w);
  POINT p{screen.x - at.x, screen.y - at.y};
  if (!PtInRect({0, 0, Width(w->client), Height(w->client)}, p)) return found;
  for (Window* child : w->children)
    if (child->Is(WS_VISIBLE) && !child->Is(WS_DISABLED) && child->Covers(p)) found.push_back(child->handle);
  return found;
}

Hit HitTest(HWND window, POINT screen) {
  for (HWND child : CandidatesAt(window, screen))
    if (Hit hit = HitTest(child, screen); hit.window) return hit;
  LRESULT part = SendMessage(window, WM_NCHITTEST, 0, MAKELPARAM(screen.x, screen.y));
  if (part == HTTRANSPARENT) return {};
  return {window, part};
}

WPARAM Buttons(const KeyStates& keys) {
  return WPARAM(keys[VK_LBUTTON] * MK_LBUTTON | keys[VK_RBUTTON] * MK_RBUTTON | keys[VK_SHIFT] * MK_SHIFT |
                keys[VK_CONTROL] * MK_CONTROL);
}

bool IsSecondPress(MessageQueue& queue, HWND window, const InputEvent& event) {
  const InputEvent first = std::exchange(queue.last_press, event);
  const HWND first_window = std::exchange(queue.last_press_window, window);
  bool second = first_window == window && IsSecondPress(first, event);
  if (second) queue.last_press_window = 0;  // a third one starts anew
  return second;
}

bool WantsDoubleClicks(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w && w->kind->style & CS_DBLCLKS;
}

// Gives it the keyboard, even if it still counts as active.
void RaisePopup(HWND popup) {
  SetActiveWindow(popup);
  Display().Raise(popup, true);
}

// Whether a question has opened since. Ann deletes a letter, and clicks the pager before the question has come up: it
// keeps the keyboard, which the desktop has given it, but a key from before that belongs to the window she typed it in.
bool HasQuestionSince(DWORD time) {
  const HWND active = GetActiveWindow(), owner = GetWindow(active, GW_OWNER);
  if (!owner || IsWindowEnabled(owner)) return false;
  Tree tree;
  return int(time - tree[active]->shown_at) <= 0;
}

// Tells the parents, and makes the window's top active. False if the press goes no further.
bool PreparePress(HWND window, LRESULT part, const InputEvent& press) {
  const HWND left = std::exchange(MessageQueue::Current().left, 0);
  for (HWND child = window; GetWindowStyle(child) & WS_CHILD && !(GetWindowExStyle(child) & WS_EX_NOPARENTNOTIFY);) {
    HWND parent = GetParent(child);
    POINT p = ScreenToClient(parent, press.screen);
    SendMessage(parent, WM_PARENTNOTIFY, press.message, MAKELPARAM(p.x, p.y));
    child = parent;
  }
  HWND top = GetTopLevelWindow(window);
  if (NeverActive(GetWindowStyle(top), GetWindowExStyle(top))) return true;
  LRESULT answer = SendMessage(window, WM_MOUSEACTIVATE, top, MAKELPARAM(int(part), int(press.message)));
  const bool activates = answer != MA_NOACTIVATE && answer != MA_NOACTIVATEANDEAT;
  if (activates && GetActiveWindow() != top && !HasQuestionSince(press.time)) {
    Activate(top, WA_CLICKACTIVE);
    if (!MessageQueue::Current().HasMoves()) Display().Raise(top, true);
  }
  // The desktop has made the top active all the same. Ann writes in the pager, and clicks a button of the room that
  // leaves the keyboard where it is: she goes on writing in the pager.
  if (answer == MA_NOACTIVATE && GetActiveWindow() == top && IsWindowVisible(left)) RaisePopup(left);
  return answer != MA_ACTIVATEANDEAT && answer != MA_NOACTIVATEANDEAT && IsWindow(window);
}

thread_local HWND under_mouse = 0;

// Goes through the queue like any movement, so that none that came before it is seen later.
bool RouteLeave(const InputEvent& event, bool remove, MSG* out) {
  *out = {under_mouse, WM_MOUSELEAVE, 0, 0, event.time, event.screen};
  if (remove) {
    under_mouse = 0;
    SendMessage(event.top, WM_SETCURSOR, 0, HTNOWHERE);
  }
  return IsWindow(out->hwnd);
}

bool RouteMouse(const InputEvent& event, bool remove, MSG* out) {
  if (event.message == WM_MOUSELEAVE) return RouteLeave(event, remove, out);
  MessageQueue& queue = MessageQueue::Current();
  *out = {0, event.message, Buttons(event.keys), 0, event.time, event.screen};
  if (queue.capture) {
    out->hwnd = queue.capture;
    POINT p = ScreenToClient(out->hwnd, event.screen);
    out->lParam = MAKELPARAM(p.x, p.y);
    if (remove && IsPress(event.message) && IsSecondPress(queue, out->hwnd, event) && WantsDoubleClicks(out->hwnd))
      out->message += WM_LBUTTONDBLCLK - WM_LBUTTONDOWN;
    return true;
  }
  // The display sends what belongs to a held button also from beyond the window. While the program was busy, the window
  // may have been hidden, as by the first press of a double click.
  if (!IsWindowVisible(event.top) || !IsWindowEnabled(event.top) || !PtInRect(GetWindowRect(event.top), event.screen))
    return false;
  Hit hit = HitTest(event.top, event.screen);
  if (!hit.window || !IsOwnThread(hit.window)) return false;
  out->hwnd = hit.window;
  if (remove && IsPress(event.message)) {
    bool second = IsSecondPress(queue, hit.window, event);
    if (!PreparePress(hit.window, hit.part, event)) return false;
    if (second && (hit.part != HTCLIENT || WantsDoubleClicks(hit.window)))
      out->message += WM_LBUTTONDBLCLK - WM_LBUTTONDOWN;
  }
  if (remove) {
    under_mouse = hit.window;
    SendMessage(hit.window, WM_SETCURSOR, hit.window, MAKELPARAM(int(hit.part), int(event.message)));
  }
  if (hit.part == HTCLIENT) {
    POINT p = ScreenToClient(hit.window, event.screen);
    out->lParam = MAKELPARAM(p.x, p.y);
  } else {
    out->message += WM_NCMOUSEMOVE - WM_MOUSEMOVE;
    out->wParam = WPARAM(hit.part);
    out->lParam = MAKELPARAM(event.screen.x, event.screen.y);
  }
  return IsWindow(hit.window);
}

// Whether a key that is still held has found another window than it was pressed in. A dialog that it closed or opened
// would otherwise pass it on to the next window, whose default button it would press.
bool IsHeldFromElsewhere(const InputEvent& event, HWND top) {
  thread_local HWND pressed_in = 0;
  if (event.message == WM_KEYDOWN && !event.repeated) pressed_in = top;
  return event.repeated && top != pressed_in;
}

// 0 if that can't be used now.
HWND LastFocusIn(HWND top) {
  HWND last = 0;
  {
    Tree tree;
    if (const Window* const w = tree[top]) last = w->last_focus;
  }
  return IsWindowVisible(last) && IsWindowEnabled(last) ? last : 0;
}

// The lParam of a key has the repeat count in its low word. The high word has the flags and, in the byte of the scan
// code, the character that was typed.
bool RouteKey(const InputEvent& event, MSG* out) {
  MessageQueue& queue = MessageQueue::Current();
  const bool up = event.message == WM_KEYUP;
  const bool alt = event.keys[VK_MENU] && !event.keys[VK_CONTROL];
  const bool system = alt || event.key == VK_F10 || (event.key == VK_MENU && !event.keys[VK_CONTROL]);
  *out = {queue.focus, event.message, WPARAM(event.key), 1, event.time, event.screen};
  if (system) out->message += WM_SYSKEYDOWN - WM_KEYDOWN;
  if (!out->hwnd) out->hwnd = queue.active;
  if (IsWindowEnabled(event.top) && HasQuestionSince(event.time)) out->hwnd = LastFocusIn(event.top);
  // The user has come back from another program, and types before that has been reported.
  if (!out->hwnd) out->hwnd = LastFocusIn(LastUsedOver(event.top));
  if (!out->hwnd && IsWindowVisible(event.top)) out->hwnd = event.top;
  const unsigned flags =
      event.extended * KF_EXTENDED | alt * KF_ALTDOWN | (event.repeated || up) * KF_REPEAT | up * KF_UP;
  out->lParam |= LPARAM(event.character | flags) << 16;
  const HWND top = GetTopLevelWindow(out->hwnd);
  return !IsHeldFromElsewhere(event, top) && IsWindowEnabled(top) && !(event.came_to_disabled && top == event.top);
}

// The user has gone to a window, or come back to the program.
void EnterWindow(HWND top, bool by_mouse, DWORD time) {
  if (!IsWindowVisible(top)) return;  // hidden since
  const HWND active = GetActiveWindow();
  const bool is_enabled = IsWindowEnabled(top);
  if (is_enabled && top != active && HasQuestionSince(time)) return;
  // Ann writes to somebody in the pager, looks at another program and comes back by the task bar, which knows only the
  // main window. She goes on in the pager. With a click, she means the window that she clicks.
  const HWND wanted = !is_enabled ? GetLastActivePopup(top) : !active && !by_mouse ? LastUsedOver(top) : top;
  const HWND before = active ? active : LastUsedOver(top);
  if (before != wanted) MessageQueue::Current().left = before;
  if (wanted != top)
    RaisePopup(wanted);
  else if (is_enabled)
    Activate(top, WA_ACTIVE);
}

// The user has gone to another program, or has hidden all windows. They go one after the other, and each has the
// keyboard for a moment when the one over it has gone. That is no use of it: typing goes on where it was.
void LeaveWindow(HWND top) {
  if (GetActiveWindow() != top) return;
  if (GetCapture()) SendMessage(GetCapture(), WM_CANCELMODE);
  Activate(0, WA_INACTIVE);
  Tree tree;
  Window* const left = tree[MessageQueue::Current().left];
  if (!left || !left->Is(WS_MINIMIZE)) return;
  tree.NoteUse(left);
  std::erase(tree.Tops(), left);
  tree.Tops().insert(tree.Tops().begin(), left);
}

// The character for a key message that carries none, as those that programs make themselves.
BYTE PlainCharacter(WPARAM key) {
  switch (key) {
    case VK_RETURN:
    case VK_TAB:
    case VK_BACK:
    case VK_ESCAPE:
    case VK_SPACE:
      return BYTE(key);
  }
  if (key >= '0' && key <= '9') return BYTE(key);
  if (key >= 'A' && key <= 'Z') return GetKeyState(VK_SHIFT) < 0 ? BYTE(key) : BYTE(key | 0x20);
  return 0;
}

}  // namespace

bool IsSecondPress(const InputEvent& first, const InputEvent& event) {
  return first.message == event.message && event.time - first.time <= GetDoubleClickTime() &&
         std::abs(first.screen.x - event.screen.x) <= GetSystemMetrics(SM_CXDOUBLECLK) / 2 &&
         std::abs(first.screen.y - event.screen.y) <= GetSystemMetrics(SM_CYDOUBLECLK) / 2;
}

bool RouteInput(const InputEvent& event, bool remove, MSG* out) {
  if (event.message >= WM_MOUSEMOVE) return RouteMouse(event, remove, out);
  if (remove && event.message == WM_KEYDOWN) MessageQueue::Current().left = 0;
  return RouteKey(event, out);
}

bool TranslateMessage(const MSG& m) {
  if (m.message != WM_KEYDOWN && m.message != WM_SYSKEYDOWN) return false;
  BYTE character = BYTE(m.lParam >> 16);
  if (!m.lParam) character = PlainCharacter(m.wParam);
  if (!character) return false;
  UINT message = m.message == WM_SYSKEYDOWN ? WM_SYSCHAR : WM_CHAR;
  return MessageQueue::Current().Post({m.hwnd, message, character, m.lParam, m.time, m.pt});
}

HWND WindowFromPoint(POINT screen) {
  std::vector<HWND> tops;
  {
    Tree tree;
    for (Window* top : tree.Tops())
      if (top->Is(WS_VISIBLE) && !top->Is(WS_MINIMIZE) && top->Covers(screen)) tops.push_back(top->handle);
  }
  for (HWND top : tops)
    if (Hit hit = HitTest(top, screen); hit.window) return hit.window;
  return 0;
}

void SwitchCapsLockOff() {
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    now.locks[VK_CAPITAL] = false;
  }
  Display().UnlockCapitals();
}

int GetKeyState(int key) {
  const std::size_t index = std::size_t(key & 0xFF);
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  return (MessageQueue::Current().keys[index] ? -128 : 0) | int(now.locks[index]);
}

int GetAsyncKeyState(int key) {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  return now.keys[std::size_t(key & 0xFF)] ? -32768 : 0;
}

POINT GetCursorPos() {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  return now.cursor;
}

void SetCursorPos(POINT screen) {
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    now.cursor = screen;
  }
  Display().MoveCursor(screen);
}

unsigned GetDoubleClickTime() { return kDoubleClickMilliseconds; }

// ---- From the display's thread

namespace input {

void Mouse(HWND top, UINT message, POINT point, unsigned buttons, std::optional<DWORD> time) {
  InputEvent event{.top = top, .message = message, .time = time.value_or(EventTime())};
  auto queue = QueueOf(top);
  if (!queue) return;
  RECT place = GetWindowRect(top);
  event.screen = {place.left + point.x, place.top + point.y};
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    now.cursor = event.screen;
    if (IsPress(message)) now.typed_text = false;
    now.keys[VK_LBUTTON] = buttons & MK_LBUTTON;
    now.keys[VK_RBUTTON] = buttons & MK_RBUTTON;
    now.keys[VK_SHIFT] = buttons & MK_SHIFT;
    now.keys[VK_CONTROL] = buttons & MK_CONTROL;
    event.keys = now.keys;
  }
  if (IsWindowEnabled(top)) return queue->PostInput(event);
  // Input to a disabled window is dropped, but a press raises the dialog that it waits for.
  if (IsPress(message))
    queue->PostAction([top] {
      if (const HWND dialog = GetLastActivePopup(top); dialog != top) RaisePopup(dialog);
      MessageBeep();
    });
}

void MouseLeft(HWND top) {
  auto queue = QueueOf(top);
  if (!queue) return;
  InputEvent event{.top = top, .message = WM_MOUSELEAVE, .time = EventTime()};
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    event.keys = now.keys;
    event.screen = now.cursor;
  }
  queue->PostInput(event);
}

void KeyEvent(HWND top, const Key& key, bool is_left_over) {
  auto queue = QueueOf(top);
  if (!queue) return;
  InputEvent event{.top = top, .message = key.down ? WM_KEYDOWN : WM_KEYUP, .key = key.code};
  event.time = key.time.value_or(EventTime());
  event.repeated = key.repeated;
  event.extended = key.extended;
  event.character = key.text.empty() ? 0 : BYTE(key.text[0]);
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    now.keys[std::size_t(key.code & 0xFF)] = key.down;
    event.keys = now.keys;
    event.screen = now.cursor;
    if (is_left_over && !IsText(event)) return;
    now.typed_in = top;
    now.typed_at = event.time;
    if (key.down) now.typed_text = IsText(event);
  }
  event.came_to_disabled = !IsWindowEnabled(top);
  // A key that types several characters comes as several presses.
  for (std::size_t i = 0; i == 0 || (key.down && i < key.text.size()); i++) {
    event.character = key.down && i < key.text.size() ? BYTE(key.text[i]) : 0;
    queue->PostInput(event);
  }
}

DWORD LastKeyTime() {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  return now.typed_at;
}

std::optional<DWORD> LastTextTime() {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  return now.typed_text ? std::optional(now.typed_at) : std::nullopt;
}

void Held(bool shift, bool control, bool alt) {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  now.keys[VK_SHIFT] = shift;
  now.keys[VK_CONTROL] = control;
  now.keys[VK_MENU] = alt;
}

void AltUsed() {
  HWND typed_in = 0;
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    typed_in = now.typed_in;
  }
  if (auto queue = QueueOf(typed_in)) queue->PostReport(0, MenuKeyUsed);
}

void KeyboardTaken() {
  {
    Now& now = Latest();
    std::lock_guard lock(now.mutex);
    now.keys.reset();  // Their releases go elsewhere.
  }
  AltUsed();
}

void Locks(bool capitals, bool numbers) {
  Now& now = Latest();
  std::lock_guard lock(now.mutex);
  now.locks[VK_CAPITAL] = capitals;
  now.locks[VK_NUMLOCK] = numbers;
}

void Wheel(HWND top, POINT point, int lines, bool horizontal) {
  auto queue = QueueOf(top);
  if (!queue) return;
  RECT place = GetWindowRect(top);
  POINT screen{place.left + point.x, place.top + point.y};
  queue->PostAction([=] { ScrollByWheel(top, screen, lines, horizontal); });
}

// While a window is pulled larger, reports come faster than it can paint: only the last one counts.
void Placed(HWND top, const RECT& place, int size_kind) {
  std::shared_ptr<MessageQueue> queue;
  {
    Tree tree;
    Window* w = tree[top];
    if (!w || std::exchange(w->moved_by_user, Window::Report{place, size_kind})) return;
    queue = w->queue;
  }
  queue->PostAction([=] { PlacedByDisplay(top); });
}

void Activated(HWND top, bool active, bool by_mouse) {
  if (!active) KeyboardTaken();
  auto queue = QueueOf(top);
  if (!queue) return;
  queue->PostReport(top, [=, time = EventTime()] { active ? EnterWindow(top, by_mouse, time) : LeaveWindow(top); });
}

void Regained(HWND top) {
  if (auto queue = QueueOf(top))
    queue->PostReport(top, [=] {
      if (!GetActiveWindow()) Activated(top, true);
    });
}

void CloseAsked(HWND top) {
  if (IsWindowEnabled(top)) PostMessage(top, WM_SYSCOMMAND, SC_CLOSE);
}

}  // namespace input
