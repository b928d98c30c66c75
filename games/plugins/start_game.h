// Starts a plug-in's game. The program is looked for in the cache, then where the game's own setup put it, and last by
// the browser's search.
#pragma once

#include <initializer_list>
#include <string>

#include "games/plugins/query_plugin.h"

struct InstalledGame {
  const char *name, *program;
  struct Place {
    const char *key, *value;  // below HKEY_LOCAL_MACHINE: the game's folder
  };
  std::initializer_list<Place> places;
};

// Returns the same codes as LaunchExport.
int StartGame(const InstalledGame& game, std::initializer_list<std::string> arguments, LocateCall locate);
std::string AddressText(const char* host, int port);  // "192.0.2.7:27015"
