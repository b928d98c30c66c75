// The tree of games, servers and players that the plug-ins fill from the worker threads, and their other callbacks.
//
// No call here waits for the windows' thread. It learns of new and removed nodes by TreeChanged (main_wnd.h) and keeps
// no pointers to nodes: it names them by their paths.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "games/plugins/query_plugin.h"

namespace quorview {

struct NodeAttribute {
  std::string key, value;
  bool operator==(const NodeAttribute&) const = default;
};

struct TreeNode {
  std::string name;         // compared without regard to case
  std::string launch_host;  // empty: no game can be started from here
  int launch_port = 0;
  std::vector<NodeAttribute> attributes;
  std::vector<std::unique_ptr<TreeNode>> children;
};

// ---- What the plug-ins call

void SetAttribute(const char* path, const char* key, const char* value);
void PruneTree(const char* path);
void UpdateTree(const char* path);
HANDLE AsyncSelect(SOCKET socket, int network_events);
void SetLaunch(const char* path, const char* host, int port);

// ---- What the windows and the worker threads call

struct NodeNames {
  std::string name;
  std::vector<NodeNames> children;
};
NodeNames NamesOfAllNodes();

struct NodeDetails {
  std::string launch_host;
  int launch_port = 0;
  std::vector<NodeAttribute> attributes;
};
std::optional<NodeDetails> DetailsOfNode(std::string_view path);  // nothing when the node is gone

void OnSocketEvent(SOCKET socket);  // Called when an event that AsyncSelect asked for has happened.
void ForgetSocketEvents();          // Drops this thread's AsyncSelect requests that are still waiting.

}  // namespace quorview
