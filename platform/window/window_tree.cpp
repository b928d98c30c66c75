/*
 * Owns the windows in one map from handle to node and answers the public questions about them.
 * Constructing a Tree takes the store's mutex, so a function makes one, looks its handle up and
 * uses the pointer only while the Tree lives. Parent links lead upwards; the child lists and the
 * list of top-level windows, front first, lead down and across. Layout also holds the surface's
 * mutex, taken before the tree's.
 */
#include "platform/window/window_tree.h"

#include <algorithm>

#include "platform/base/session.h"

namespace {

// Recursive, so that a thread holding a Tree may call functions that make their own, such as
// QueueOf. Only `windows` owns its nodes; `tops` and the child lists hold plain pointers.
struct Store {
  std::recursive_mutex mutex;
  std::unordered_map<HWND, std::unique_ptr<Window>> windows;
  std::vector<Window*> tops;
};
Store& All() {
  static auto& store = *new Store;  // Never freed: threads may use it during exit.
  return store;
}

DisplayDriver* driver = nullptr;

}  // namespace

void SetDisplayDriver(DisplayDriver* display) { driver = display; }
DisplayDriver& Display() { return *driver; }

Tree::Tree() : lock_(All().mutex) {}

Window* Tree::operator[](HWND window) const {
  auto found = All().windows.find(window);
  return found == All().windows.end() ? nullptr : found->second.get();
}

Window* Tree::Add(std::unique_ptr<Window> added) {
  Window* window = added.get();
  window->handle = NewWindowNumber();
  All().windows[window->handle] = std::move(added);
  // `parent` must be set before the window is added, as it picks the list. A new child goes behind
  // its siblings, a new top-level window in front of the others.
  if (window->parent)
    window->parent->children.push_back(window);
  else
    Tops().insert(Tops().begin(), window);
  return window;
}

// Each inner call erases its window from this very child list, which ends the loop. The window
// must be in the tree, for an empty node has no mapped value.
std::unique_ptr<Window> Tree::Remove(Window* window) {
  while (!window->children.empty()) Remove(window->children.back());
  std::erase(Siblings(window), window);
  auto node = All().windows.extract(window->handle);
  FreeWindowNumber(window->handle);
  return std::move(node.mapped());
}

std::vector<Window*>& Tree::Tops() { return All().tops; }
std::vector<Window*>& Tree::Siblings(Window* window) { return window->parent ? window->parent->children : Tops(); }

void Tree::NoteUse(Window* top) {
  static unsigned uses = 0;
  top->last_use = ++uses;
}

Window* Tree::Top(Window* window) {
  while (window->parent) window = window->parent;
  return window;
}

bool Tree::IsVisible(const Window* window) {
  for (; window; window = window->parent)
    if (!window->Is(WS_VISIBLE)) return false;
  return true;
}

bool Tree::Contains(const Window* ancestor, const Window* window) {
  while (window && window != ancestor) window = window->parent;
  return window;
}

// Goes up by turns with ClientOrigin until a top-level window gives 0, 0. With a top-level client
// part at 4, 23 and a child placed at 10, 20 in it, the child lies at 14, 43.
POINT Tree::Origin(const Window* window) {
  if (!window->parent) return {};
  POINT parent = ClientOrigin(window->parent);
  return {parent.x + window->place.left, parent.y + window->place.top};
}

POINT Tree::ClientOrigin(const Window* window) {
  POINT origin = Origin(window);
  return {origin.x + window->client.left, origin.y + window->client.top};
}

// Only the top-level window's place is in screen coordinates: with that at 100, 50, a client
// origin of 14, 43 becomes 114, 93.
POINT Tree::ScreenOrigin(const Window* window) {
  POINT origin = ClientOrigin(window);
  while (window->parent) window = window->parent;
  return {origin.x + window->place.left, origin.y + window->place.top};
}

namespace {
// Lets the tree go before Layout locks the surface, as the lock order demands. The shared pointer
// keeps the surface alive in between.
std::shared_ptr<Surface> SurfaceOf(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? Tree::Top(w)->surface : nullptr;
}
}  // namespace

// Members are initialised in the order of the class: the surface's mutex, the tree, then the
// lookup. The window may go before the locks are held, so it can be null although there is a
// surface.
Layout::Layout(HWND handle)
    : surface_(SurfaceOf(handle)),
      hold_(surface_ ? std::unique_lock(surface_->mutex) : std::unique_lock<std::mutex>()),
      window(tree[handle]),
      surface(surface_.get()) {}

Layout::~Layout() {
  if (surface_) surface_->generation++;
}

std::shared_ptr<MessageQueue> QueueOf(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? w->queue : nullptr;
}

bool IsOwnThread(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w && w->queue.get() == &MessageQueue::Current();
}

LRESULT CallWindow(HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  // A shared copy, so the procedure outlives its own run even if it replaces itself or destroys
  // its window.
  std::shared_ptr<const WNDPROC> procedure;
  {
    Tree tree;
    if (Window* w = tree[window]) procedure = w->procedure;
  }
  if (!procedure) return 0;
  if (auto watch = GetMessageWatch(); watch && watch->message) watch->message(window, message, wparam, lparam);
  return (*procedure)(window, message, wparam, lparam);
}

// ---- Queries

bool IsWindow(HWND window) {
  if (window && !IsOwnWindowNumber(window)) return IsWindowNumber(window);
  Tree tree;
  return tree[window];
}

HWND GetWindow(HWND window, int which) {
  Tree tree;
  Window* w = tree[window];
  if (!w) return 0;
  if (which == GW_OWNER) return w->owner;
  if (which == GW_CHILD) return w->children.empty() ? 0 : w->children.front()->handle;
  // The list holds the window itself, so it is never empty and the search succeeds. For B in A, B,
  // C, next is C and previous A.
  const auto& all = tree.Siblings(w);
  auto own = std::ranges::find(all, w);
  switch (which) {
    case GW_HWNDFIRST:
      return all.front()->handle;
    case GW_HWNDLAST:
      return all.back()->handle;
    case GW_HWNDNEXT:
      return own + 1 == all.end() ? 0 : own[1]->handle;
    case GW_HWNDPREV:
      return own == all.begin() ? 0 : own[-1]->handle;
  }
  return 0;
}

HWND GetTopWindow(HWND window) {
  if (window) return GetWindow(window, GW_CHILD);
  Tree tree;
  return tree.Tops().empty() ? 0 : tree.Tops().front()->handle;
}

HWND GetParent(HWND window) {
  Tree tree;
  Window* w = tree[window];
  // A top-level window answers with its owner, so the result need not contain it.
  return !w ? 0 : w->parent ? w->parent->handle : w->owner;
}

HWND GetTopLevelWindow(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? Tree::Top(w)->handle : 0;
}

bool IsChild(HWND ancestor, HWND window) {
  Tree tree;
  Window *a = tree[ancestor], *w = tree[window];
  return a && w && a != w && Tree::Contains(a, w);
}

HWND GetDlgItem(HWND window, unsigned id) {
  Tree tree;
  // Direct children only; of several with the same id the front one wins.
  if (Window* w = tree[window])
    for (Window* child : w->children)
      if (child->id == id) return child->handle;
  return 0;
}

HWND GetDesktopWindow() { return 0; }

bool IsWindowVisible(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w && Tree::IsVisible(w);
}

bool IsWindowEnabled(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w && !w->Is(WS_DISABLED);
}

bool IsIconic(HWND window) { return GetWindowStyle(window) & WS_MINIMIZE; }
bool IsZoomed(HWND window) { return GetWindowStyle(window) & WS_MAXIMIZE; }

std::string GetClassName(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? w->kind->name : "";
}

DWORD GetWindowThreadId(HWND window) {
  Tree tree;
  Window* w = tree[window];
  return w ? w->queue->Thread() : 0;
}

// ---- What a window carries

namespace {
// Reads or writes one field of a window. Returns its previous value, or nothing for a stale handle.
template <class T>
T Get(HWND window, T Window::*field) {
  Tree tree;
  Window* w = tree[window];
  return w ? w->*field : T{};
}
template <class T>
T Set(HWND window, T Window::*field, T value) {
  Tree tree;
  Window* w = tree[window];
  return w ? std::exchange(w->*field, value) : T{};
}
}  // namespace

DWORD GetWindowStyle(HWND window) { return Get(window, &Window::style); }
DWORD SetWindowStyle(HWND window, DWORD style) { return Set(window, &Window::style, style); }
DWORD GetWindowExStyle(HWND window) { return Get(window, &Window::ex_style); }
DWORD SetWindowExStyle(HWND window, DWORD style) { return Set(window, &Window::ex_style, style); }
unsigned GetDlgCtrlID(HWND window) { return Get(window, &Window::id); }
void SetDlgCtrlID(HWND window, unsigned id) { Set(window, &Window::id, id); }
void* GetWindowUserData(HWND window) { return Get(window, &Window::user_data); }
void SetWindowUserData(HWND window, void* data) { Set(window, &Window::user_data, data); }
HMENU GetMenu(HWND window) { return Get(window, &Window::menu); }

WNDPROC SetWindowProc(HWND window, WNDPROC procedure) {
  auto next = std::make_shared<const WNDPROC>(std::move(procedure));
  // Puts a new object in instead of changing the old one, which a CallWindow under way may still
  // be running.
  auto former = Set(window, &Window::procedure, std::shared_ptr<const WNDPROC>(next));
  return former ? *former : WNDPROC();
}

LRESULT CallWindowProc(const WNDPROC& procedure, HWND window, UINT message, WPARAM wparam, LPARAM lparam) {
  return procedure ? procedure(window, message, wparam, lparam) : DefWindowProc(window, message, wparam, lparam);
}

int GetWindowTextLength(HWND window) { return int(SendMessage(window, WM_GETTEXTLENGTH)); }

std::string GetWindowText(HWND window) {
  // One more for the closing zero that WM_GETTEXT writes but does not count. For "Inbox" the
  // buffer has 6 bytes and is cut to 5.
  std::string text(std::size_t(GetWindowTextLength(window)) + 1, '\0');
  text.resize(std::size_t(SendMessage(window, WM_GETTEXT, text.size(), LPARAM(text.data()))));
  return text;
}

void SetWindowText(HWND window, std::string_view text) {
  // The copy adds the closing zero that a string_view may lack, and lives until SendMessage
  // returns.
  SendMessage(window, WM_SETTEXT, 0, LPARAM(std::string(text).c_str()));
}
