// Where windows are, in which order, and whether they show.
#include <algorithm>

#include "platform/window/input_clock.h"
#include "platform/window/window_tree.h"

namespace {

// Found out while a position is applied; the default handling of WM_WINDOWPOSCHANGED reads them.
constexpr UINT kClientNotSized = 0x0800, kClientNotMoved = 0x1000;
constexpr UINT kNothing = SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER;

// Returns whether the order really changed. The window is taken out first, then put behind
// `after`: C placed after A turns A, B, C into A, C, B. If `after` is not among the siblings, or
// is the window itself, the window goes to the front.
bool Reorder(Tree& tree, Window* w, HWND after) {
  auto& all = tree.Siblings(w);
  auto before = all;
  std::erase(all, w);
  auto place = all.begin();
  if (after == HWND_BOTTOM)
    place = all.end();
  else if (after != HWND_TOP) {
    auto found = std::ranges::find(all, after, &Window::handle);
    if (found != all.end()) place = found + 1;
  }
  all.insert(place, w);
  return all != before;
}

// `known` means that the display has shown the window before.
void TellDisplay(const WINDOWPOS& pos, const RECT& place, bool known) {
  // The flags have been through Apply by now and tell what really changed, not what was asked for.
  if (known && (pos.flags & (SWP_NOMOVE | SWP_NOSIZE)) != (SWP_NOMOVE | SWP_NOSIZE)) Display().Place(pos.hwnd, place);
  // Creates the window on the display if it is new there, with its current place. That is why the
  // other calls are made for known windows alone.
  if (pos.flags & SWP_SHOWWINDOW) ShowOnDisplay(pos.hwnd, pos.flags & SWP_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
  if (known && !(pos.flags & SWP_NOZORDER) && pos.hwndInsertAfter == HWND_TOP) Display().Raise(pos.hwnd, false);
  if (pos.flags & SWP_HIDEWINDOW && known) Display().Show(pos.hwnd, SW_HIDE);
}

// Applies pos, and sets its SWP_NO... flags for whatever didn't change.
void Apply(WINDOWPOS& pos, bool tell_display) {
  int width, menu = 0;
  {
    Tree tree;
    Window* w = tree[pos.hwnd];
    if (!w) return;
    width = pos.flags & SWP_NOSIZE ? Width(w->place) : std::max(pos.cx, 0);
  }
  // Worked out between the two lookups, with neither Tree nor Layout open. The window is therefore
  // looked up again below, and may have gone.
  menu = MenuHeight(pos.hwnd, width);

  bool top, known;
  RECT place;
  {
    Layout layout(pos.hwnd);
    Window* w = layout.window;
    if (!w) return;
    const RECT old = w->place, old_client = w->client;
    place = old;
    // Shifts the old rectangle, so the size is kept if SWP_NOSIZE is set too.
    if (!(pos.flags & SWP_NOMOVE)) place = OffsetRect(place, pos.x - old.left, pos.y - old.top);
    if (!(pos.flags & SWP_NOSIZE)) {
      // Negative sizes count as zero, so the rectangle can't be turned inside out.
      place.right = place.left + std::max(pos.cx, 0);
      place.bottom = place.top + std::max(pos.cy, 0);
    }
    const bool moved = place.left != old.left || place.top != old.top;
    const bool sized = Width(place) != Width(old) || Height(place) != Height(old);
    const bool reordered = !(pos.flags & SWP_NOZORDER) && Reorder(layout.tree, w, pos.hwndInsertAfter);
    const bool was_visible = w->Is(WS_VISIBLE);
    w->place = place;
    w->client = ClientPart(*w, Width(place), Height(place), menu);
    // While the window is iconic or zoomed, the last normal place is kept for restoring it.
    // ChangeState relies on this and sets the style before it calls Position.
    if (!w->Is(WS_MINIMIZE) && !w->Is(WS_MAXIMIZE)) w->normal = place;
    if (pos.flags & SWP_SHOWWINDOW) w->style |= WS_VISIBLE;
    if (pos.flags & SWP_HIDEWINDOW) w->style &= ~WS_VISIBLE;
    const bool visible = w->Is(WS_VISIBLE);
    if (visible && !was_visible) w->shown_at = input::EventTime();
    // The client area can change while the size stays the same, for instance when the menu gets
    // another height.
    const bool reframed = w->client != old_client;

    // Children draw on the surface of their top-level window, so theirs is not resized here.
    if (w->IsTop() && sized) layout.surface->Resize(Width(place), Height(place), SurfaceFill());
    if (!(pos.flags & SWP_NOREDRAW)) {
      const bool changed = moved || sized || reordered || reframed;
      // A child that moved, shrank or vanished uncovers its parent, which must paint the old place
      // again.
      if (!w->IsTop() && was_visible && (changed || !visible)) InvalidateBelow(w, old);
      // A top-level window that merely moves takes its surface along and needs no painting. A
      // moved child does, because its pixels lie on a surface that stayed where it was.
      if (visible && (!was_visible || sized || reframed || pos.flags & SWP_FRAMECHANGED || (changed && !w->IsTop())))
        InvalidateAll(w);
    }

    if (!moved) pos.flags |= SWP_NOMOVE;
    if (!sized) pos.flags |= SWP_NOSIZE;
    if (!reordered) pos.flags |= SWP_NOZORDER;
    // Showing what was visible, or hiding what was hidden, is no change. Dropping the flag keeps
    // Position from sending WM_WINDOWPOSCHANGED for it.
    if (was_visible) pos.flags &= ~SWP_SHOWWINDOW;
    if (!was_visible) pos.flags &= ~SWP_HIDEWINDOW;
    const POINT old_at{old.left + old_client.left, old.top + old_client.top};
    const POINT at{place.left + w->client.left, place.top + w->client.top};
    // Compares the client corner, not the window's. If the left edge goes from 10 to 8 while the
    // frame grows from 2 to 4, the corner stays at 12 and no WM_MOVE is due.
    if (at == old_at) pos.flags |= kClientNotMoved;
    if (Width(w->client) == Width(old_client) && Height(w->client) == Height(old_client)) pos.flags |= kClientNotSized;
    top = w->IsTop();
    known = w->shown_before;
  }
  // Filled in completely, so handlers of WM_WINDOWPOSCHANGED find the resulting rectangle even
  // where the flags say that nothing moved.
  pos.x = place.left, pos.y = place.top, pos.cx = Width(place), pos.cy = Height(place);
  if (top && tell_display) TellDisplay(pos, place, known);
}

// Runs a change from start to end: WM_WINDOWPOSCHANGING, Apply, WM_WINDOWPOSCHANGED if something
// changed, then activation. `tell_display` is false when the display already knows the place or is
// told by the caller.
void Position(WINDOWPOS pos, bool tell_display) {
  // Noted before Apply, which sets SWP_NOZORDER when the window already was in its position. Such
  // a window is still to be activated.
  const bool ordered = !(pos.flags & SWP_NOZORDER) || pos.flags & SWP_SHOWWINDOW;
  {
    Tree tree;
    Window* w = tree[pos.hwnd];
    if (!w) return;
    // The handler of WM_WINDOWPOSCHANGING gets real numbers even for what is not to change.
    if (pos.flags & SWP_NOMOVE) pos.x = w->place.left, pos.y = w->place.top;
    if (pos.flags & SWP_NOSIZE) pos.cx = Width(w->place), pos.cy = Height(w->place);
  }
  // The handler gets a pointer to this copy, and Apply uses whatever it has written there.
  SendMessage(pos.hwnd, WM_WINDOWPOSCHANGING, 0, LPARAM(&pos));
  Apply(pos, tell_display);
  constexpr UINT kShowing = SWP_SHOWWINDOW | SWP_HIDEWINDOW | SWP_FRAMECHANGED;
  constexpr UINT kSame = kNothing | kClientNotMoved | kClientNotSized;
  // A call without effect comes back with the five "not changed" flags set and none of the showing
  // flags, and sends nothing.
  if ((pos.flags & kSame) != kSame || pos.flags & kShowing) SendMessage(pos.hwnd, WM_WINDOWPOSCHANGED, 0, LPARAM(&pos));
  if (!ordered || pos.flags & (SWP_NOACTIVATE | SWP_HIDEWINDOW)) return;
  if (GetWindowStyle(pos.hwnd) & WS_CHILD)
    SendMessage(pos.hwnd, WM_CHILDACTIVATE);
  else if (IsWindowVisible(pos.hwnd))
    SetActiveWindow(pos.hwnd);
}

int SizeKind(HWND window) {
  return IsIconic(window) ? SIZE_MINIMIZED : IsZoomed(window) ? SIZE_MAXIMIZED : SIZE_RESTORED;
}

// The place of a zoomed window: all that there is. The desktop reports how much its caption takes only later, when the
// program has arranged what is inside.
RECT ZoomedPlace(HWND window) {
  Tree tree;
  Window* w = tree[window];
  if (!w) return {};
  // A zoomed child fills its parent's client area, in the parent's own coordinates.
  if (w->parent) return {0, 0, Width(w->parent->client), Height(w->parent->client)};
  RECT place = MonitorFromRect(w->place).work;
  // WS_CAPTION consists of two bits, and a plain border has one of them; hence the comparison with
  // the full value.
  if ((w->style & WS_CAPTION) == WS_CAPTION) place.top += GetSystemMetrics(SM_CYCAPTION);
  return place;
}

// Turns the window iconic, zoomed or normal; it shows meanwhile.
void ChangeState(HWND window, DWORD state, bool activate) {
  RECT normal;
  DWORD before;
  bool top;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return;
    before = w->style & (WS_MINIMIZE | WS_MAXIMIZE);
    // Left alone if the window is iconic already; otherwise minimising it twice would forget that
    // it was zoomed.
    if (state == WS_MINIMIZE && before != WS_MINIMIZE) w->restore_zoomed = before == WS_MAXIMIZE;
    w->style = (w->style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
    normal = w->normal;
    top = w->IsTop();
  }
  RECT place = state == WS_MAXIMIZE ? ZoomedPlace(window) : normal;
  if (state == WS_MINIMIZE)
    place = GetWindowRect(window);  // the desktop shows a top-level window's icon in its own way
  UINT flags =
      SWP_NOZORDER | SWP_SHOWWINDOW | (before != state ? SWP_FRAMECHANGED : 0u) | (activate ? 0u : SWP_NOACTIVATE);
  if (state == WS_MINIMIZE) flags |= SWP_NOMOVE | SWP_NOSIZE;
  // When a top-level window changes its state, the display is not told here but by ShowOnDisplay
  // below, with the command that fits the state.
  Position({window, 0, place.left, place.top, Width(place), Height(place), flags}, !top || before == state);
  if (top && before != state)
    ShowOnDisplay(window, state == WS_MAXIMIZE   ? SW_SHOWMAXIMIZED
                          : state == WS_MINIMIZE ? SW_SHOWMINIMIZED
                                                 : SW_RESTORE);
  if (top && before == WS_MAXIMIZE && !state) Display().Place(window, place);  // it may have been changed meanwhile
  if (before == state) return;
  // Minimising passes SWP_NOSIZE, so Apply finds no change of size and WM_SIZE has to be sent
  // here. Coming back may lead to the same size as before, and needs it as well.
  if (state == WS_MINIMIZE || before == WS_MINIMIZE) SendPlace(window, false, true);
  if (state == WS_MINIMIZE && top) GiveUp(window);
}

}  // namespace

void ShowOnDisplay(HWND window, int command) {
  std::string title;
  DWORD style, ex_style;
  RECT place;
  std::shared_ptr<Surface> surface;
  HWND owner;
  HICON icon;
  std::optional<Region> shape;
  bool known;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return;
    // Set along with the lookup, so Create is called once for a window however often it is shown.
    known = std::exchange(w->shown_before, true);
    title = w->text, style = w->style, ex_style = w->ex_style, surface = w->surface;
    place = w->Is(WS_MAXIMIZE) ? w->normal : w->place;  // The desktop restores a window to where it was created.
    // An owner goes before the window given to KeepAbove.
    owner = w->owner ? w->owner : w->above;
    icon = w->icon ? w->icon : w->kind->icon;
    shape = w->shape;
  }
  if (!known) {
    Display().Create(window, owner, title, style, ex_style, place, surface);
    if (icon) Display().SetIcon(window, icon);
    if (shape) Display().SetShape(window, shape);
  }
  // SW_SHOW keeps the state that the style holds, so a window created zoomed or iconic appears
  // like that.
  if (command == SW_SHOW && style & WS_MAXIMIZE) command = SW_SHOWMAXIMIZED;
  if (command == SW_SHOW && style & WS_MINIMIZE) command = SW_SHOWMINIMIZED;
  Display().Show(window, command);
}

// Corrects the stored client area and nothing more: no message is sent and nothing is invalidated.
void UpdateClientPart(HWND window) {
  int menu = MenuHeight(window, Width(GetWindowRect(window)));
  Layout layout(window);
  if (Window* w = layout.window) w->client = ClientPart(*w, Width(w->place), Height(w->place), menu);
}

void SendPlace(HWND window, bool moved, bool sized) {
  // Size, position and kind are read before the first message, so WM_MOVE reports the place from
  // before the WM_SIZE handler ran.
  RECT client = GetClientRect(window);
  // WM_MOVE gives a child's position within its parent, and that of other windows on the screen.
  POINT at = MapWindowPoint(window, GetWindowStyle(window) & WS_CHILD ? GetParent(window) : 0, {});
  int kind = SizeKind(window);
  if (kind == SIZE_MINIMIZED) client = {};
  if (sized) SendMessage(window, WM_SIZE, WPARAM(kind), MAKELPARAM(Width(client), Height(client)));
  if (moved) SendMessage(window, WM_MOVE, 0, MAKELPARAM(at.x, at.y));
}

void PositionChanged(HWND window, const WINDOWPOS& pos) {
  SendPlace(window, !(pos.flags & kClientNotMoved), !(pos.flags & kClientNotSized));
}

void PlacedByDisplay(HWND window) {
  Window::Report report;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w || !w->moved_by_user) return;
    // Taken out of the window, so a report is handled once and a second call finds nothing to do.
    report = *std::exchange(w->moved_by_user, std::nullopt);
  }
  const auto& [place, size_kind] = report;
  DWORD state = size_kind == SIZE_MINIMIZED ? WS_MINIMIZE : size_kind == SIZE_MAXIMIZED ? WS_MAXIMIZE : WS_OVERLAPPED;
  DWORD before;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w || !w->Is(WS_VISIBLE)) return;
    before = w->style & (WS_MINIMIZE | WS_MAXIMIZE);
    w->style = (w->style & ~(WS_MINIMIZE | WS_MAXIMIZE)) | state;
    if (state == WS_MINIMIZE && before != state) w->restore_zoomed = before == WS_MAXIMIZE;
    if (w->place == place && before == state) return;
    // Some desktops report the place of a zoomed window first, and only then that it is zoomed.
    const RECT work = MonitorFromRect(place).work;
    const bool was_early = w->place == place && place.left <= work.left && place.right >= work.right;
    // Position will soon overwrite w->normal with the reported place, so the old one is kept in
    // case that place turns out to be a zoomed one.
    if (!before && !state) w->normal_before = w->normal;
    // Example: normal is {50,50,450,350}. A report with the full work area and no zoom makes that
    // area the normal place; then the same place is reported as zoomed. Here normal goes back to
    // {50,50,450,350}, so restoring doesn't give a window as large as the screen.
    if (!before && state == WS_MAXIMIZE && was_early && !IsRectEmpty(w->normal_before)) w->normal = w->normal_before;
  }
  // What was drawn at once while the window was minimised, such as its menu bar, has to be drawn anew.
  const UINT flags = SWP_NOZORDER | SWP_NOACTIVATE | (before == WS_MINIMIZE ? SWP_FRAMECHANGED : 0u);
  // The display has this place already, so it is not told again.
  if (state != WS_MINIMIZE) Position({window, 0, place.left, place.top, Width(place), Height(place), flags}, false);
  if (before != state && (state == WS_MINIMIZE || before == WS_MINIMIZE)) SendPlace(window, false, true);
}

bool SetWindowPos(HWND window, HWND after, int x, int y, int width, int height, UINT flags) {
  if (!IsWindow(window)) return false;
  Position({window, after, x, y, width, height, flags}, true);
  return true;
}

bool MoveWindow(HWND window, const RECT& place, bool repaint) {
  return SetWindowPos(window, 0, place.left, place.top, Width(place), Height(place),
                      SWP_NOZORDER | SWP_NOACTIVATE | (repaint ? 0u : SWP_NOREDRAW));
}

// The windows are placed one after another. A handle that is no window makes the result false but
// doesn't stop the rest.
bool SetWindowPositions(std::span<const WINDOWPOS> windows) {
  bool all = true;
  for (const WINDOWPOS& pos : windows)
    all &= SetWindowPos(pos.hwnd, pos.hwndInsertAfter, pos.x, pos.y, pos.cx, pos.cy, pos.flags);
  return all;
}

// Returns whether the window was visible before, not whether the call succeeded.
bool ShowWindow(HWND window, int command) {
  bool was_visible, iconic, back_to_zoomed, top;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return false;
    was_visible = w->Is(WS_VISIBLE);
    iconic = w->Is(WS_MINIMIZE);
    // Read now, before the messages and state changes below can alter it.
    back_to_zoomed = iconic && w->restore_zoomed;
    top = w->IsTop();
  }
  // The program may refuse to have an iconic window opened by answering zero to WM_QUERYOPEN.
  // Nothing has changed by then.
  if (command != SW_HIDE && iconic && (command == SW_RESTORE || command == SW_SHOWNORMAL) &&
      !SendMessage(window, WM_QUERYOPEN))
    return was_visible;
  // Sent when visibility is about to flip, and before it does.
  if (was_visible != (command != SW_HIDE)) SendMessage(window, WM_SHOWWINDOW, command != SW_HIDE);
  constexpr UINT kStay = SWP_NOSIZE | SWP_NOMOVE;
  switch (command) {
    case SW_HIDE:
      if (!was_visible) break;
      // Desktops would give the keyboard of a window that has gone to the program that was used before.
      if (top) GiveUp(window);
      Position({window, 0, 0, 0, 0, 0, kStay | SWP_NOZORDER | SWP_NOACTIVATE | SWP_HIDEWINDOW}, true);
      GiveUp(window);
      break;
    case SW_SHOW:
      // A child that is visible already needs nothing. A top-level window goes on even then, since
      // it is also brought to the front and activated.
      if (!was_visible || top)
        Position({window, 0, 0, 0, 0, 0, kStay | SWP_SHOWWINDOW | (top ? 0u : SWP_NOZORDER | SWP_NOACTIVATE)}, true);
      break;
    case SW_SHOWNA:
      Position({window, 0, 0, 0, 0, 0, kStay | SWP_NOZORDER | SWP_NOACTIVATE | SWP_SHOWWINDOW}, true);
      if (was_visible && top) ShowOnDisplay(window, command);  // The desktop may have hidden it with its owner.
      break;
    case SW_SHOWMAXIMIZED:
      ChangeState(window, WS_MAXIMIZE, true);
      break;
    case SW_SHOWMINIMIZED:
    case SW_MINIMIZE:
    case SW_SHOWMINNOACTIVE:
      ChangeState(window, WS_MINIMIZE, false);
      break;
    case SW_SHOWNOACTIVATE:
      ChangeState(window, 0, false);
      break;
    case SW_SHOWNORMAL:
      ChangeState(window, 0, true);
      break;
    case SW_RESTORE:
      // A window that was zoomed before it became iconic is zoomed again. One that is zoomed now
      // becomes normal, as back_to_zoomed is false for it.
      ChangeState(window, back_to_zoomed ? WS_MAXIMIZE : WS_OVERLAPPED, true);
      break;
  }
  return was_visible;
}

bool GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement) {
  Tree tree;
  Window* w = tree[window];
  // The caller has to set length beforehand; a wrong one fails and leaves the structure unwritten.
  if (!w || placement->length != WINDOWPLACEMENT().length) return false;
  placement->flags = w->restore_zoomed ? UINT(WPF_RESTORETOMAXIMIZED) : 0;
  // Tells the state and not the visibility: a hidden window is reported by its style too.
  placement->showCmd = w->Is(WS_MINIMIZE) ? SW_SHOWMINIMIZED : w->Is(WS_MAXIMIZE) ? SW_SHOWMAXIMIZED : SW_SHOWNORMAL;
  placement->ptMinPosition = w->minimized;
  placement->ptMaxPosition = {-1, -1};
  placement->rcNormalPosition = w->normal;
  return true;
}

bool SetWindowPlacement(HWND window, const WINDOWPLACEMENT& placement) {
  if (placement.length != WINDOWPLACEMENT().length) return false;
  bool move;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w) return false;
    if (placement.flags & WPF_SETMINPOSITION) w->minimized = placement.ptMinPosition;
    // For an iconic or zoomed window this is merely stored and used when it is restored; otherwise
    // it is also applied below.
    w->normal = placement.rcNormalPosition;
    move = !w->Is(WS_MINIMIZE) && !w->Is(WS_MAXIMIZE);
  }
  const RECT& r = placement.rcNormalPosition;
  if (move) SetWindowPos(window, 0, r.left, r.top, Width(r), Height(r), SWP_NOZORDER | SWP_NOACTIVATE);
  ShowWindow(window, int(placement.showCmd));
  Tree tree;
  Window* w = tree[window];
  // Must follow ShowWindow, because ChangeState sets restore_zoomed itself when it minimises the
  // window.
  if (w && w->Is(WS_MINIMIZE)) w->restore_zoomed = placement.flags & WPF_RESTORETOMAXIMIZED;
  // False if a handler destroyed the window in the meantime.
  return w;
}

// ---- Coordinates

RECT GetWindowRect(HWND window) {
  Tree tree;
  Window* w = tree[window];
  if (!w) return {};
  if (!w->parent) return w->place;
  // A child's place is relative to its parent's client area, so that area's screen position is
  // added.
  POINT at = Tree::ScreenOrigin(w->parent);
  return OffsetRect(w->place, at.x, at.y);
}

RECT GetClientRect(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? RECT{0, 0, Width(w->client), Height(w->client)} : RECT{};
}

POINT MapWindowPoint(HWND from, HWND to, POINT point) {
  Tree tree;
  Window *f = tree[from], *t = tree[to];
  // A null or unknown handle stands for the screen, with its origin at 0,0. From a window at
  // 100,50 to one at 110,60, the point 5,5 becomes -5,-5.
  POINT a = f ? Tree::ScreenOrigin(f) : POINT{}, b = t ? Tree::ScreenOrigin(t) : POINT{};
  return {point.x + a.x - b.x, point.y + a.y - b.y};
}

POINT ClientToScreen(HWND window, POINT point) { return MapWindowPoint(window, 0, point); }
POINT ScreenToClient(HWND window, POINT point) { return MapWindowPoint(0, window, point); }

RECT MapWindowRect(HWND from, HWND to, const RECT& rect) {
  POINT at = MapWindowPoint(from, to, {});
  return OffsetRect(rect, at.x, at.y);
}

// ShowOnDisplay hands this to the display when it first creates the window there, provided the
// window has no owner.
void KeepAbove(HWND window, HWND other) {
  Tree tree;
  if (Window* w = tree[window]) w->above = other;
}
