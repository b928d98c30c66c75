// One query of one server: the socket, which receives from that server only, and the browser's tree that it reports to.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "games/plugins/query_plugin.h"

struct QueriedGame {
  const char *name, *publisher, *module;
  DWORD patience;     // milliseconds for each reply
  int longest_reply;  // A longer reply is truncated.
  bool takes_cut_reply = true;
};

class QuerySession {
 public:
  // The arguments of Refresh.
  QuerySession(const QueriedGame& game, const char* host, int port, SetAttributeCall set_attribute,
               PruneTreeCall prune_tree, UpdateTreeCall update_tree, AsyncSelectCall async_select,
               SetLaunchCall set_launch);
  ~QuerySession();
  QuerySession(const QuerySession&) = delete;
  QuerySession& operator=(const QuerySession&) = delete;

  // Sends the request once and returns the next datagram, or nothing after an error or a timeout.
  std::optional<std::string> Ask(std::string_view request);
  std::optional<std::string> Receive();  // one more datagram

  void ReportGame() const;  // the game's own attributes
  void SetAttribute(const std::string& path, std::string_view key, std::string_view value) const;
  void PruneTree(const std::string& path) const { prune_tree_(path.c_str()); }
  void UpdateTree(const std::string& path) const { update_tree_(path.c_str()); }
  void SetLaunch(const std::string& path, int port) const { set_launch_(path.c_str(), host_.c_str(), port); }
  const std::string& host() const { return host_; }

 private:
  void ExpectReply();

  const QueriedGame& game_;
  const std::string host_;
  const SetAttributeCall set_attribute_;
  const PruneTreeCall prune_tree_;
  const UpdateTreeCall update_tree_;
  const AsyncSelectCall async_select_;
  const SetLaunchCall set_launch_;
  SOCKET socket_;
  HANDLE reply_ = nullptr;  // set when a datagram waits
};

// Returns the decimal number at the start of a text from the network, or 0 if there is none.
int NumberOf(std::string_view text);
