/*
 * Looks up keys in the text of the games list and computes, checks and writes its checksum.
 * Checking and sealing share GamesListCrc, so both cover the same lines. CFolder::ReadText has
 * already removed carriage returns, so they don't affect the sum.
 */
#include "games/client/base/games_list_file.h"

#include "core/base/text.h"
#include "games/client/base/folder.h"
#include "games/client/base/string_array.h"

namespace games {
namespace {

constexpr std::string_view kChecksumHeader = "[checksum]";
constexpr std::string_view kChecksumKey = "valid2=";

CTSStringArray WholeLines(std::string_view text) {
  CTSStringArray lines = SplitFields(text, '\n');
  // Drops what follows the last line feed: "a\nb" gives only "a".
  lines.pop_back();
  return lines;
}

std::uint16_t AddToCrc(std::uint16_t crc, std::string_view bytes) {
  // The register shifts right, lowest bit first, so the polynomial 0x1021 stands here with its
  // bits reversed.
  constexpr std::uint16_t kPolynomial = 0x8408;
  for (const char byte : bytes) {
    crc ^= std::uint8_t(byte);
    for (int bit = 0; bit < 8; bit++) crc = std::uint16_t(crc >> 1 ^ (crc & 1 ? kPolynomial : 0));
  }
  return crc;
}

}  // namespace

bool GamesListFile::GetIniKeyCacheInit(std::string_view path) {
  const auto text = CFolder::ReadText(path);
  text_ = text.value_or("");
  return text.has_value();
}

std::string GamesListFile::GetIniKeyString(std::string_view section, std::string_view key) const {
  const std::string header = "[" + std::string(section) + "]\n", start = std::string(key) + "=";
  std::string_view rest = text_;
  // The header must fill a whole line, so it is sought at the very start or behind a line feed.
  const std::size_t found = rest.starts_with(header) ? 0 : rest.find("\n" + header);
  if (found == rest.npos) return {};
  // Searching from found + 1 skips the line feed before the header and stops at the one that ends
  // it.
  rest.remove_prefix(rest.find('\n', found + 1) + 1);
  // Ends at the next section or at a line without a line feed. In "count=0" the line ends at 7 and
  // the value starts at 6, which leaves "0".
  for (std::size_t end; (end = rest.find('\n')) != rest.npos && !rest.starts_with('['); rest.remove_prefix(end + 1))
    if (rest.starts_with(start)) return std::string(rest.substr(start.size(), end - start.size()));
  return {};
}

GamesListSums GamesListCrc(std::string_view text) {
  GamesListSums sums;
  std::uint16_t crc = 0xFFFF;
  for (const std::string& line : WholeLines(text)) {
    // Until the header line is summed, lines only feed the sum; afterwards they are only searched
    // for the stored value.
    if (!sums.computed) {
      crc = AddToCrc(crc, line + "\n");
      if (line.find(kChecksumHeader) != line.npos) sums.computed = crc;
    } else if (line.find(kChecksumKey) != line.npos) {
      // Only the low 16 bits count.
      sums.stored = std::uint16_t(core::ParseNumber(line.substr(line.find('=') + 1)));
      break;
    }
  }
  return sums;
}

GamesListCheck CheckGamesList(std::string_view path, std::uint32_t& checksum) {
  const auto text = CFolder::ReadText(path);
  const GamesListSums sums = GamesListCrc(text.value_or(""));
  // Set before the file's absence is reported, so the caller gets a defined number in each case.
  checksum = sums.computed.value_or(0);
  if (!text) return GamesListCheck::kMissing;
  // Two absent sums would compare equal, so the stored one must exist.
  return sums.stored && sums.stored == sums.computed ? GamesListCheck::kValid : GamesListCheck::kDamaged;
}

std::string SealGamesList(std::string text) {
  if (!text.empty() && !text.ends_with('\n')) text += '\n';
  text += std::string(kChecksumHeader) + "\n";
  // The header is already in the text here, since the sum includes it.
  return text + std::string(kChecksumKey) + std::to_string(GamesListCrc(text).computed.value_or(0)) + "\n";
}

}  // namespace games
