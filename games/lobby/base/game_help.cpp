/*
 * Opens the archive's entries one after another until the text behind a fixed marker equals the
 * game's name, case included.
 */
#include "games/lobby/base/game_help.h"

#include <algorithm>

#include "core/base/text.h"
#include "games/news/fast_file.h"

namespace games {

std::string_view GameOfPage(std::string_view page) {
  constexpr std::string_view kMarker = "Name on the Tessaril Service";
  const std::size_t marker = page.find(kMarker);
  // Going on to the next blank skips what is attached to the marker, such as ":</b>".
  const std::size_t start = marker == page.npos ? page.npos : page.find(' ', marker + kMarker.size());
  if (start == page.npos) return {};
  const std::size_t end =
      std::min({page.find("<BR>", start), page.find("<br>", start), page.find_first_of("\r\n", start)});
  return end == page.npos ? std::string_view() : core::Trim(page.substr(start, end - start));
}

std::string FindGameHelpPage(std::string_view game, std::string_view archive) {
  // An empty name would match the first page without a marker, as GameOfPage returns "" for it.
  if (game.empty() || !FastFileInit(archive)) return {};
  const std::vector<std::string> names = FastFileDir();
  const auto found = std::ranges::find_if(names, [&](const std::string& name) {
    const std::optional<FastFile> page = FastFileOpen(name);
    return page && GameOfPage(FastFileLock(*page)) == game;
  });
  // The names are strings of their own, so the one found outlasts the archive.
  FastFileFini();
  return found == names.end() ? "" : *found;
}

}  // namespace games
