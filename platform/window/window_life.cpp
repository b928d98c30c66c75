// Classes, and how windows come and go.
#include <algorithm>
#include <cctype>

#include "platform/draw/screen.h"
#include "platform/window/window_tree.h"

namespace {

// Shared by all threads, so the map is touched only under the mutex. The entries are shared
// pointers, which lets a class found here be used after the lock is released.
struct Classes {
  std::mutex mutex;
  std::map<std::string, std::shared_ptr<WNDCLASS>> by_name;  // in small letters
};
Classes& AllClasses() {
  static auto& classes = *new Classes;
  return classes;
}

// The lambda takes unsigned char because tolower is undefined for negative values, which a plain
// char above 127 may have.
std::string Small(std::string name) {
  std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::tolower(c); });
  return name;
}

std::shared_ptr<WNDCLASS> FindClass(const std::string& name) {
  Classes& all = AllClasses();
  std::lock_guard lock(all.mutex);
  auto found = all.by_name.find(Small(name));
  return found == all.by_name.end() ? nullptr : found->second;
}

// The default position: each window a little below the previous one, on the monitor that the user is at.
RECT DefaultPlace(const CREATESTRUCT& create) {
  // Steps run from 0 to 182 and then start over: the third window gets 2 * 26 = 52, the ninth 0
  // again. Windows with a given position count too.
  static std::atomic<int> count = 0;
  int step = 26 * (count++ % 8);
  const RECT screen = MonitorFromWindow(create.parent ? create.parent : GetActiveWindow()).area;
  RECT place{create.x, create.y, 0, 0};
  // x alone decides for both coordinates, as cx does below for both sizes; a y given beside a
  // default x is ignored.
  if (create.x == CW_USEDEFAULT) place.left = screen.left + 40 + step, place.top = screen.top + 40 + step;
  bool sized = create.cx != CW_USEDEFAULT;
  place.right = place.left + (sized ? create.cx : Width(screen) * 2 / 3);
  place.bottom = place.top + (sized ? create.cy : Height(screen) * 2 / 3);
  return place;
}

// Climbs from parent to parent, but each message names the window it started from: with id 5, the
// high word is 5 at every level. The tree is released before each send, as a handler may change
// it; a child that has gone meanwhile ends the climb.
void NotifyParents(HWND window, UINT message) {
  for (HWND child = window; child;) {
    HWND parent;
    {
      Tree tree;
      Window* w = tree[child];
      if (!w || !w->parent || w->ex_style & WS_EX_NOPARENTNOTIFY) return;
      parent = w->parent->handle;
    }
    SendMessage(parent, WM_PARENTNOTIFY, WPARAM(message | GetDlgCtrlID(window) << 16), LPARAM(window));
    child = parent;
  }
}

// Copies the handles, so that callers can send messages without holding the tree while children
// come and go.
std::vector<HWND> ChildrenOf(HWND window) {
  Tree tree;
  std::vector<HWND> handles;
  if (Window* w = tree[window])
    for (Window* child : w->children) handles.push_back(child->handle);
  return handles;
}

// Parents come before their children here, while Free goes from the innermost child outwards.
void SendDestroy(HWND window) {
  SendMessage(window, WM_DESTROY);
  for (HWND child : ChildrenOf(window)) SendDestroy(child);
}

void Free(HWND window) {
  for (HWND child : ChildrenOf(window)) Free(child);
  // The handlers of the children may already have freed this window.
  if (!IsWindow(window)) return;
  DropCaretOf(window);
  SendMessage(window, WM_NCDESTROY);
  std::unique_ptr<Window> freed;  // outlives the locks: its procedure may own objects
  std::shared_ptr<MessageQueue> queue;
  bool shown;
  {
    Layout layout(window);
    if (!layout.window) return;
    queue = layout.window->queue;
    shown = layout.window->shown_before;
    freed = layout.tree.Remove(layout.window);
  }
  queue->Forget(window);
  if (shown) Display().Destroy(window);
}

thread_local std::function<void(HWND)> next_window;

}  // namespace

// False if the name is taken, even in other capitals; the first registration stays.
bool RegisterClass(const WNDCLASS& window_class) {
  Classes& all = AllClasses();
  std::lock_guard lock(all.mutex);
  return all.by_name.emplace(Small(window_class.name), std::make_shared<WNDCLASS>(window_class)).second;
}

// The class is shared, so this changes the icon for all its windows, including later ones.
void SetClassIcon(HWND window, HICON icon) {
  Tree tree;
  if (Window* w = tree[window]) w->kind->icon = icon;
}

void SetClassCursor(HWND window, HCURSOR cursor) {
  Tree tree;
  if (Window* w = tree[window]) w->kind->cursor = cursor;
}

void OnNextWindow(std::function<void(HWND)> made) { next_window = std::move(made); }

HWND CreateWindowEx(const CREATESTRUCT& asked) {
  auto kind = FindClass(asked.class_name);
  if (!kind) return 0;
  // Handlers get this copy, in which real coordinates have replaced CW_USEDEFAULT.
  CREATESTRUCT create = asked;
  const RECT place = DefaultPlace(create);
  HWND handle;
  {
    Tree tree;
    Window* parent = tree[create.parent];
    bool child = create.style & WS_CHILD;
    if (child && !parent) return 0;
    create.x = place.left, create.y = place.top, create.cx = Width(place), create.cy = Height(place);

    auto made = std::make_unique<Window>();
    made->parent = child ? parent : nullptr;
    made->owner = !child && parent ? Tree::Top(parent)->handle : 0;
    made->queue = MessageQueue::Current().shared_from_this();
    made->kind = kind;
    made->procedure = std::make_shared<const WNDPROC>(kind->procedure ? kind->procedure : DefWindowProc);
    made->text = create.name;
    // Visibility is left to ShowWindow at the end, after the creation messages have been answered.
    made->style = create.style & ~WS_VISIBLE;
    made->ex_style = create.ex_style;
    made->id = create.id;
    made->menu = create.menu;
    made->place = made->normal = place;
    if (!child) {
      made->surface = std::make_shared<Surface>();
      made->surface->fineness = GetScreen().fineness;
      made->surface->Resize(Width(place), Height(place), SurfaceFill());
    }
    handle = tree.Add(std::move(made))->handle;
  }
  // Emptied before the call, so it serves one window only, even if the callback creates another.
  if (auto made = std::exchange(next_window, nullptr)) made(handle);
  UpdateClientPart(handle);
  if (!(create.style & WS_CHILD)) {
    static std::once_flag once;
    std::call_once(once, ReceiveFromOtherPrograms);
  }

  // A refusal here frees the window without WM_DESTROY; one from WM_CREATE goes through the whole
  // of DestroyWindow.
  if (!SendMessage(handle, WM_NCCREATE, 0, LPARAM(&create))) {
    Free(handle);
    return 0;
  }
  if (SendMessage(handle, WM_CREATE, 0, LPARAM(&create)) == -1) {
    DestroyWindow(handle);
    return 0;
  }
  SendPlace(handle, true, true);
  NotifyParents(handle, WM_CREATE);
  if (create.style & WS_VISIBLE) {
    bool zoomed = create.style & WS_MAXIMIZE, iconic = create.style & WS_MINIMIZE;
    ShowWindow(handle, zoomed ? SW_SHOWMAXIMIZED : iconic ? SW_SHOWMINIMIZED : SW_SHOW);
  }
  // Any of the handlers above may have destroyed the window.
  return IsWindow(handle) ? handle : 0;
}

bool DestroyWindow(HWND window) {
  std::vector<HWND> owned;
  {
    Tree tree;
    Window* w = tree[window];
    if (!w || w->dying || !IsOwnThread(window)) return false;
    // Set under the lock, so a handler that calls DestroyWindow again for this window gets false
    // instead of starting over.
    w->dying = true;
    for (Window* top : tree.Tops())
      if (top->owner == window) owned.push_back(top->handle);
  }
  NotifyParents(window, WM_DESTROY);
  ShowWindow(window, SW_HIDE);
  GiveUp(window);
  // Owned windows go completely before their owner gets its own WM_DESTROY.
  for (HWND other : owned) DestroyWindow(other);
  KeepClipboardOf(window);
  SendDestroy(window);
  Free(window);
  return true;
}
