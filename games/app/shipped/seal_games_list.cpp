// seal_games_list DATA OUT: writes a games list file, with its check line, from the data sections.
#include <fstream>
#include <iostream>

#include "games/client/base/folder.h"
#include "games/client/base/games_list_file.h"

int main(int argc, char** argv) {
  const auto data = argc == 3 ? games::CFolder::ReadText(argv[1]) : std::nullopt;
  if (data && std::ofstream(argv[2], std::ios::binary) << games::SealGamesList(*data) << std::flush) return 0;
  std::cerr << "usage: seal_games_list DATA OUT\n";
  return 1;
}
