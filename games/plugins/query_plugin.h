// What a game query plug-in and the server browser say to each other.
//
// A plug-in exports GetName, Refresh and Launch. It keeps nothing between calls, so that any number of threads can call
// it at the same time. What it learns about a server it reports as named attributes of the nodes of a tree that the
// browser owns and shows. A path is the nodes' names with "/" between them: game/server/player; "" is the root. Names
// match in either case. The browser copies every text before it returns.
#pragma once

#include "platform/base/socket.h"

extern "C" {

// Makes the nodes of the path that are missing. With a key and a value, sets the attribute; with a null value, removes
// it from a node that was there before.
using SetAttributeCall = void (*)(const char* path, const char* key, const char* value);
// Removes the node with everything below it.
using PruneTreeCall = void (*)(const char* path);
// The node is complete.
using UpdateTreeCall = void (*)(const char* path);
// Returns an event that is set when the socket next reports one of the network events; the plug-in closes it. The
// socket becomes non-blocking.
using AsyncSelectCall = HANDLE (*)(SOCKET socket, int network_events);
// Sets the address that Launch gets when the user starts the game from that node.
using SetLaunchCall = void (*)(const char* path, const char* host, int port);
// Returns the folder that holds the game's program, valid until the next call. If there is none, it tells the user and
// returns null.
using LocateCall = const char* (*)(const char* file_name);

// ---- The exports

using GetNameExport = const char* (*)();
// Queries the server, whose address is in dotted form. Returns 0, or 1 if the query ended early.
using RefreshExport = int (*)(const char* host, int port, SetAttributeCall set_attribute, PruneTreeCall prune_tree,
                              UpdateTreeCall update_tree, AsyncSelectCall async_select, SetLaunchCall set_launch);
// Starts the game, connected to the server. Returns 1 if its program could not be found.
constexpr int kGameNotStarted = 2;
using LaunchExport = int (*)(const char* host, int port, LocateCall locate);
}

#define PLUGIN_EXPORT extern "C" [[gnu::visibility("default")]]
