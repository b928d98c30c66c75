/*
 * Keeps the tree that plug-ins fill from the worker threads and that the window reads as copies.
 * Paths are split at slashes and followed from the root; setting an attribute or a launch address
 * makes the nodes that are missing, while reading and pruning don't. One mutex guards the nodes
 * and the list of socket requests. The window is told of added or removed nodes after the mutex is
 * released. Socket events take the other direction: AsyncSelect records a request, and the
 * window's message later signals its event.
 */
#include "Tools/QuorView/dll_interface.h"

#include <algorithm>
#include <thread>

#include "Tools/QuorView/main_wnd.h"
#include "Tools/QuorView/quorview.h"
#include "platform/base/letters.h"
#include "platform/base/sync.h"
#include "platform/window/async_select.h"

namespace quorview {
namespace {

struct SocketEvent {
  SOCKET socket;
  HANDLE event;
  std::thread::id asker;
};

struct Tree {
  std::mutex lock;  // of all below
  TreeNode root;
  std::vector<SocketEvent> socket_events;
};
// It is never destroyed, because queries may still use it while the program ends.
Tree& Shared() {
  static auto* tree = new Tree;
  return *tree;
}

// "" gives no names and so stands for the root, while "Go/" gives "Go" and "", a child with an
// empty name.
std::vector<std::string_view> SplitPath(std::string_view path) {
  std::vector<std::string_view> names;
  if (path.empty()) return names;
  for (std::size_t slash; (slash = path.find('/')) != std::string_view::npos; path.remove_prefix(slash + 1))
    names.push_back(path.substr(0, slash));
  names.push_back(path);
  return names;
}

// Searches from the back, because the newest nodes are looked up most often.
auto FindChild(TreeNode& node, std::string_view name) {
  auto found = std::find_if(node.children.rbegin(), node.children.rend(),
                            [&](const auto& child) { return CompareNoCase(child->name, name) == 0; });
  // A reverse iterator's base() lies one behind its element: if B is found in A, B, C, base()
  // points to C and std::prev leads back to B.
  return found == node.children.rend() ? node.children.end() : std::prev(found.base());
}

TreeNode* FindNode(TreeNode& root, std::string_view path) {
  TreeNode* node = &root;
  for (std::string_view name : SplitPath(path)) {
    auto child = FindChild(*node, name);
    if (child == node->children.end()) return nullptr;
    node = child->get();
  }
  return node;
}

// Sets *made when it adds a node but never clears it, so callers start with false.
TreeNode& MakeNode(TreeNode& root, std::string_view path, bool* made) {
  TreeNode* node = &root;
  for (std::string_view name : SplitPath(path)) {
    auto child = FindChild(*node, name);
    if (child == node->children.end()) {
      *made = true;
      // child is end() here, so new nodes go to the back and children keep their order of arrival.
      child = node->children.insert(child, std::make_unique<TreeNode>());
      (*child)->name = name;
    }
    node = child->get();
  }
  return *node;
}

// Copies the names, so that the caller can use them without the lock.
NodeNames NamesBelow(const TreeNode& node) {
  NodeNames names{node.name, {}};
  names.children.reserve(node.children.size());
  for (const auto& child : node.children) names.children.push_back(NamesBelow(*child));
  return names;
}

}  // namespace

// A null key just makes the node. A null value removes a known attribute; an unknown one is added
// with an empty value, unless this call made the node.
void SetAttribute(const char* path, const char* key, const char* value) {
  ViewTrace({"SetAttribute", path, key ? key : "", value ? value : ""});
  bool made = false;
  {
    std::lock_guard lock(Shared().lock);
    auto& attributes = MakeNode(Shared().root, path, &made).attributes;
    auto known = attributes.end();
    if (key) known = std::ranges::find_if(attributes, [&](auto& one) { return CompareNoCase(one.key, key) == 0; });
    if (known != attributes.end() && value)
      known->value = value;
    else if (known != attributes.end())
      attributes.erase(known);
    else if (key && (value || !made))
      attributes.push_back({key, value ? value : ""});
  }
  if (made) TreeChanged();
}

void PruneTree(const char* path) {
  ViewTrace({"PruneTree", path ? path : ""});
  // The nodes are destroyed after the lock is released.
  std::vector<std::unique_ptr<TreeNode>> removed;
  {
    std::lock_guard lock(Shared().lock);
    const std::string_view whole = path ? path : "";
    // Null empties the whole tree but keeps the root and its attributes, whereas "" removes
    // nothing.
    if (!path) {
      removed = std::move(Shared().root.children);
      Shared().root.children.clear();
    } else if (!whole.empty()) {
      // "Go/A/player" is split into the parent "Go/A" and the child "player"; for "Go" the parent
      // is the root.
      const std::size_t slash = whole.rfind('/');
      const bool below_root = slash == std::string_view::npos;
      TreeNode* parent = FindNode(Shared().root, below_root ? "" : whole.substr(0, slash));
      if (!parent) return;
      auto child = FindChild(*parent, below_root ? whole : whole.substr(slash + 1));
      if (child == parent->children.end()) return;
      removed.push_back(std::move(*child));
      parent->children.erase(child);
    }
  }
  if (!removed.empty()) TreeChanged();
}

void UpdateTree(const char* path) { ViewTrace({"UpdateTree", path}); }

HANDLE AsyncSelect(SOCKET socket, int network_events) {
  ViewTrace({"AsyncSelect"});
  // Held until the request is stored. The message can reach the window's thread at once, and
  // OnSocketEvent must then wait for the entry instead of missing it.
  std::lock_guard lock(Shared().lock);
  WSAAsyncSelect(socket, MainWindow(), SM_EVENT, network_events);
  HANDLE event = CreateEvent(true, false);
  Shared().socket_events.push_back({socket, event, std::this_thread::get_id()});
  return event;
}

void SetLaunch(const char* path, const char* host, int port) {
  ViewTrace({"SetLaunch", path ? path : "", host});
  if (!path) return;
  bool made = false;
  {
    std::lock_guard lock(Shared().lock);
    TreeNode& node = MakeNode(Shared().root, path, &made);
    node.launch_host = host;
    node.launch_port = port;
  }
  if (made) TreeChanged();
}

NodeNames NamesOfAllNodes() {
  std::lock_guard lock(Shared().lock);
  return NamesBelow(Shared().root);
}

std::optional<NodeDetails> DetailsOfNode(std::string_view path) {
  std::lock_guard lock(Shared().lock);
  const TreeNode* node = FindNode(Shared().root, path);
  if (!node) return {};
  return NodeDetails{node->launch_host, node->launch_port, node->attributes};
}

void OnSocketEvent(SOCKET socket) {
  ViewTrace({"SM_EVENT"});
  std::lock_guard lock(Shared().lock);
  auto& events = Shared().socket_events;
  auto found = std::ranges::find(events, socket, &SocketEvent::socket);
  if (found == events.end()) return;
  SetEvent(found->event);
  // A request is good for one signal; later messages for the socket find no entry and are ignored.
  events.erase(found);
}

// Has to run on the thread that made the requests. A leftover entry would be found first if a
// later socket got the same number.
void ForgetSocketEvents() {
  std::lock_guard lock(Shared().lock);
  std::erase_if(Shared().socket_events, [](auto& event) { return event.asker == std::this_thread::get_id(); });
}

}  // namespace quorview
