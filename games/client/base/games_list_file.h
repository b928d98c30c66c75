// The games list file, "games.inf": what the service offers.
//
//   [launchers]      count=N, launcherI=NAME,"command"
//   [games]          count=N, gameI=CODE,folder,program,launcher,rating
//   [channels]       count=N
//   [channelI]       name, desc, bitmap, html, protocols, billing, noticeboard, count=N, gameI=CODE
//   [extragameinfo]  count=N, gameI=CODE,rating,proposable
//   [checksum]       valid2=the CRC-16/MCRF4XX of all lines up to and including "[checksum]", in decimal
//
// Lines end with a line feed; a last line without one is not read.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace games {

class GamesListFile {
 public:
  // Holds the file's text. Without the file every key is absent.
  bool GetIniKeyCacheInit(std::string_view path);
  const std::string& text() const { return text_; }

  std::string GetIniKeyString(std::string_view section, std::string_view key) const;  // "" when it is absent

 private:
  std::string text_;
};

struct GamesListSums {
  std::optional<std::uint16_t> computed;  // nothing without a line "[checksum]"
  std::optional<std::uint16_t> stored;    // nothing without a whole check line
};
GamesListSums GamesListCrc(std::string_view text);

enum class GamesListCheck { kValid, kDamaged, kMissing };
// The checksum is the computed one, or 0.
[[nodiscard]] GamesListCheck CheckGamesList(std::string_view path, std::uint32_t& checksum);

// The data sections with the check lines behind them.
std::string SealGamesList(std::string text);

}  // namespace games
