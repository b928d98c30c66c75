// QuorView lists public game servers with their rules and players, and starts a game connected to one of them. It knows
// no game itself: each is served by a plug-in (games/plugins/query_plugin.h).
//
//   main_wnd        the windows: the tree, the pages beside it, the buttons and the status line
//   report          the page that lists the selected node's attributes
//   dll_interface   the tree that the plug-ins fill, and the other things that they call
//   config          the list of servers, and the threads that query them
#pragma once

#include <span>
#include <string>

#include "Tools/Shared/trace_line.h"

namespace quorview {

// Runs the program and returns its exit code.
int WinMain(std::span<const std::string> arguments);

void SetTracing(bool on);
// Writes a line to QuorView.log in the current folder, if tracing is on.
void ViewTrace(TraceTexts texts, std::source_location where = std::source_location::current());

}  // namespace quorview
