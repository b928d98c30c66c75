// How every plug-in starts its game: from the cache, else from where the game's own setup put it, else from where the
// browser finds it.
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

// Answers as LaunchExport does.
int StartGame(const InstalledGame& game, std::initializer_list<std::string> arguments, LocateCall locate);
std::string AddressText(const char* host, int port);  // "192.0.2.7:27015"
