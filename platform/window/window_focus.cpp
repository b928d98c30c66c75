// Which window is active, has the focus, or has captured the mouse.
#include <algorithm>

#include "platform/window/focus_back.h"
#include "platform/window/hold_keys.h"
#include "platform/window/window_tree.h"

namespace {

MessageQueue& Mine() { return MessageQueue::Current(); }

bool MayTakeFocus(HWND window) {
  Tree tree;
  Window* w = tree[window];
  if (!w || w->queue.get() != &Mine()) return false;
  for (; w; w = w->parent)
    if (w->Is(WS_DISABLED) || w->Is(WS_MINIMIZE)) return false;
  return true;
}

// Notes what has the focus of a top-level window. Returns whether that had it before, too, and the focus has been
// outside that window since. On its way back, parents pass it on.
bool NoteFocus(HWND from, HWND to) {
  Tree tree;
  Window *const window = tree[to], *const loser = tree[from];
  if (!window) return false;
  Window* const top = Tree::Top(window);
  const bool had_it = top->last_focus == to;
  if (!Tree::Contains(window, tree[top->last_focus])) top->last_focus = to;
  tree.NoteUse(top);
  const bool from_outside = !loser || Tree::Top(loser) != top;
  Mine().is_focus_entering = from_outside || (Mine().is_focus_entering && Tree::Contains(loser, window));
  return had_it && Mine().is_focus_entering;
}

// What is shown again is entered anew.
void ForgetFocusInHidden(HWND window) {
  Tree tree;
  Window* const w = tree[window];
  if (!w || w->Is(WS_VISIBLE)) return;
  HWND& last = Tree::Top(w)->last_focus;
  if (Tree::Contains(w, tree[last])) last = 0;
}

void MoveFocus(HWND to) {
  HWND from = std::exchange(Mine().focus, to);
  if (from == to) return;
  if (to) Mine().is_focus_back = NoteFocus(from, to);
  if (from) SendMessage(from, WM_KILLFOCUS, to);
  if (to && Mine().focus == to) SendMessage(to, WM_SETFOCUS, from);  // the loser may have moved it on
}

// A minimised window takes those that it owns with it.
bool IsMinimised(Tree& tree, Window* window) {
  for (; window; window = tree[window->owner])
    if (window->Is(WS_MINIMIZE)) return true;
  return false;
}

bool MayBeActive(const Window& top) {
  return top.queue.get() == &Mine() && top.Is(WS_VISIBLE) && !top.Is(WS_DISABLED) && !top.dying &&
         !NeverActive(top.style, top.ex_style);
}

// The window that becomes active when this one goes.
HWND Heir(HWND window) {
  Tree tree;
  Window* w = tree[window];
  if (!w || w->parent) return 0;
  const auto is_usable = [&](Window* other) { return other && MayBeActive(*other) && !IsMinimised(tree, other); };
  if (is_usable(tree[w->owner])) return LastUsedOver(w->owner, window);
  for (Window* other : tree.Tops())
    if (other != w && is_usable(other)) return other->handle;
  return 0;
}

}  // namespace

void Activate(HWND window, int how, bool focus) {
  MessageQueue& queue = Mine();
  HWND from = queue.active;
  if (from == window) return;
  queue.active = window;
  if (from && IsWindow(from)) {
    SendMessage(from, WM_NCACTIVATE, false);
    SendMessage(from, WM_ACTIVATE, WA_INACTIVE, LPARAM(window));
  }
  if (queue.active != window) return;
  if (!window) return MoveFocus(0);
  {
    Tree tree;
    if (Window* w = tree[window]) {
      std::erase(tree.Tops(), w);
      tree.Tops().insert(tree.Tops().begin(), w);
    }
  }
  SendMessage(window, WM_NCACTIVATE, true);
  SendMessage(window, WM_ACTIVATE, WPARAM(how), LPARAM(from));
  if (focus && queue.active == window && GetTopLevelWindow(queue.focus) != window && !IsIconic(window))
    MoveFocus(window);
}

void KeepFocus() {
  const HWND active = Mine().active;
  if (!active || Mine().focus) return;
  HWND last = 0;
  {
    Tree tree;
    if (const Window* const w = tree[active]) last = w->last_focus;
  }
  const HWND window = IsWindow(last) ? last : active;
  if (MayTakeFocus(window)) MoveFocus(window);
}

HWND LastUsedOver(HWND owner, HWND without) {
  Tree tree;
  const Window* last = tree[owner];
  for (const Window* top : tree.Tops()) {
    const Window* below = top;
    while (below && below->handle != owner) below = tree[below->owner];
    // When all come back from their icons, the owner may be the first.
    if (!below || top->handle == without || (without && top->Is(WS_MINIMIZE))) continue;
    if (top->last_use > last->last_use && MayBeActive(*top)) last = top;
  }
  return last ? last->handle : 0;
}

bool IsFocusBack() { return Mine().is_focus_back; }

void GiveUp(HWND window) {
  MessageQueue& queue = Mine();
  ForgetFocusInHidden(window);
  if (queue.capture == window || IsChild(window, queue.capture)) ReleaseCapture();
  if (GetWindowStyle(window) & WS_CHILD) {
    const auto inside = [&] { return queue.focus == window || IsChild(window, queue.focus); };
    if (inside()) SetFocus(GetParent(window));
    if (inside()) MoveFocus(0);  // the parent can't have it
    return;
  }
  if (queue.active != window) {
    // It keeps the focus when its owner becomes active while that is minimised.
    if (GetTopLevelWindow(queue.focus) == window) MoveFocus(queue.active);
    return;
  }
  HWND heir = Heir(window);
  Activate(heir, WA_ACTIVE);
  if (heir) Display().Raise(heir, true);
}

HWND GetActiveWindow() { return Mine().active; }

bool SetForegroundWindow(HWND window) {
  if (!IsOwnThread(window) || !IsWindowEnabled(window)) return false;
  Display().TakeKeyboard(window);
  return SetActiveWindow(window) || GetActiveWindow() == window;
}

HWND SetActiveWindow(HWND window) {
  HWND before = Mine().active;
  if (window && (!IsOwnThread(window) || GetWindowStyle(window) & WS_CHILD || !IsWindowEnabled(window) ||
                 NeverActive(GetWindowStyle(window), GetWindowExStyle(window))))
    return 0;
  if (window == before) return before;
  Activate(window, WA_ACTIVE);
  if (window && Mine().active == window) Display().Raise(window, true);
  return before;
}

bool BringWindowToTop(HWND window) { return SetWindowPos(window, HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE); }

// The tops lie in the order of their last activation. A disabled window waits for a dialog, which comes before it.
HWND GetLastActivePopup(HWND window) {
  Tree tree;
  for (Window* top : tree.Tops()) {
    if (top->handle == window && !top->Is(WS_DISABLED)) break;
    for (Window* w = top; w; w = tree[w->owner])
      if (w->owner == window && top->Is(WS_VISIBLE) && !top->Is(WS_DISABLED) && !NeverActive(top->style, top->ex_style))
        return top->handle;
  }
  return window;
}

// A disabled window loses focus and capture, but a top-level one stays active until another takes over.
bool EnableWindow(HWND window, bool on) {
  const bool was_disabled = !IsWindowEnabled(window);
  if (!IsWindow(window) || was_disabled == !on) return was_disabled;
  if (!on) SendMessage(window, WM_CANCELMODE);
  {
    Tree tree;
    if (Window* w = tree[window]) w->style = on ? w->style & ~WS_DISABLED : w->style | WS_DISABLED;
  }
  if (!on && (Mine().focus == window || IsChild(window, Mine().focus))) MoveFocus(0);
  if (on && !(GetWindowStyle(window) & WS_CHILD)) Display().Enabled(window);
  SendMessage(window, WM_ENABLE, on);
  return was_disabled;
}

HWND GetFocus() { return Mine().focus; }

HWND SetFocus(HWND window) {
  HWND before = Mine().focus;
  if (window == before) return before;
  if (!window) {
    MoveFocus(0);
    return before;
  }
  if (!MayTakeFocus(window)) return 0;
  HWND top = GetTopLevelWindow(window);
  if (Mine().active != top && IsWindowVisible(top)) {
    Activate(top, WA_ACTIVE, false);
    Display().Raise(top, true);
  } else if (const HWND loser = GetTopLevelWindow(before); loser && loser != top) {
    SendMessage(loser, WM_CANCELMODE);  // A dialog is about to be shown. Its owner notes where the focus was.
  }
  MoveFocus(window);
  return before;
}

void HoldKeys(HWND top, bool on) {
  auto& typed_ahead = Mine().typed_ahead;
  if (on)
    typed_ahead.insert(top);
  else if (const auto held = typed_ahead.find(top); held != typed_ahead.end())
    typed_ahead.erase(held);
}

void HoldInput(HWND top, bool on) {
  HoldKeys(top, on);
  if (on)
    Mine().clicked_ahead.emplace(top, GetWindow(top, GW_OWNER));
  else
    Mine().clicked_ahead.erase(top);
}

HWND GetCapture() { return Mine().capture; }

HWND SetCapture(HWND window) {
  if (window && !IsOwnThread(window)) return 0;
  HWND before = std::exchange(Mine().capture, window);
  if (before == window) return before;
  if (before) SendMessage(before, WM_CAPTURECHANGED, 0, LPARAM(window));
  if (HWND top = GetTopLevelWindow(window ? window : before)) Display().Grab(top, window != 0);
  return before;
}

bool ReleaseCapture() {
  SetCapture(0);
  return true;
}
