// The list of servers, and the threads that query them.
//
// The list names one server a line: its plug-in, its address in dotted form and its query port. Each line ends with CR,
// LF or both, also the last one:
//
//   GXUnreal.dll/192.0.2.7/7778
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "games/plugins/query_plugin.h"

namespace quorview {

struct Options {
  std::string server;  // The list is downloaded from this host, or read from a file if it is "".
  int port = 80;
  std::string path, file;
};
// "-Server", "-Port", "-Path" and "-File" take the next argument; "-Debug" switches tracing on.
Options ReadOptions(std::span<const std::string> arguments);

struct ConfigurationLine {
  std::string plugin, address;
  int port = 0;
  bool operator==(const ConfigurationLine&) const = default;
};
std::vector<ConfigurationLine> ParseConfiguration(std::string_view text);

// Reads the list, loads its plug-ins and has all servers queried. Runs on a thread of its own.
void LoadConfigProc(const Options& options);

void StartWorkerThreads();
// Starts queries of the servers of the path's game, or of all games for "". Returns false if there are none.
bool ReCalcTree(std::string_view path);
bool QueriesRun();

// Returns the Launch export of the game's plug-in, or null for an unknown game.
LaunchExport FindLaunch(std::string_view game);

}  // namespace quorview
