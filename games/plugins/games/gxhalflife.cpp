// Half-Life. Its replies are bytes behind four of 0xFF and a letter:
//
//   C   texts: address, server name, map, game folder, game; i8 players, i8 most players, i8 protocol
//   D   i8 number of players; for each: u8 index, text name, i32 score, f32 seconds since it joined
//
// A text ends with a 0; numbers begin with their lowest byte.
#include <algorithm>
#include <bit>
#include <cmath>

#include "games/plugins/query_session.h"
#include "games/plugins/start_game.h"
#include "platform/base/module.h"

FILE_VERSION("1.0.0.0");

namespace {

const QueriedGame kGame{"Half-Life", "Sierra", "gxhalflife.dll", 5000, 4096};

class Reader {
 public:
  explicit Reader(std::string_view data) : data_(data) {}
  bool AtEnd() const { return data_.empty(); }
  bool Has(std::size_t size) const { return data_.size() >= size; }

  // A text without a terminator ends with the data.
  std::string_view Text(char end = '\0') {
    const std::string_view text = data_.substr(0, data_.find(end));
    data_.remove_prefix(std::min(text.size() + 1, data_.size()));
    return text;
  }
  std::uint32_t Number(std::size_t size) {
    std::uint32_t number = 0;
    for (std::size_t i = 0; i < size && i < data_.size(); ++i) number |= std::uint32_t(BYTE(data_[i])) << 8 * i;
    data_.remove_prefix(std::min(size, data_.size()));
    return number;
  }
  int SignedByte() { return std::int8_t(Number(1)); }

 private:
  std::string_view data_;
};

std::string WholeSeconds(std::uint32_t bits) {
  const double seconds = std::round(std::abs(std::bit_cast<float>(bits)));
  return seconds < 1e9 ? std::to_string(long(seconds)) : "0";
}

// Returns the server's path.
std::string ReportDetails(const QuerySession& session, Reader reply) {
  std::string path = kGame.name;
  reply.Text(':');
  const std::string_view port = reply.Text(), name = reply.Text();
  if (!name.empty()) {
    path += "/" + std::string(name);
    session.PruneTree(path);
  }
  session.SetAttribute(path, "server", session.host());
  session.SetAttribute(path, "port", port);
  session.SetLaunch(path, NumberOf(port));
  if (const std::string_view map = reply.Text(); !map.empty()) session.SetAttribute(path, "map", map);
  reply.Text();
  if (const std::string_view game = reply.Text(); !game.empty()) session.SetAttribute(path, "game", game);
  for (const char* key : {"num players", "max players", "protocol ver"})
    if (!reply.AtEnd()) session.SetAttribute(path, key, std::to_string(reply.SignedByte()));
  return path;
}

void ReportPlayers(const QuerySession& session, const std::string& path, Reader reply) {
  const int count = reply.SignedByte();  // below 0: as many as there are
  for (int i = 0; i != count && !reply.AtEnd(); ++i) {
    reply.Number(1);
    const std::string name(reply.Text());
    if (!reply.Has(8)) return;
    const auto score = std::int32_t(reply.Number(4));
    const std::string seconds = WholeSeconds(reply.Number(4));
    if (name.empty()) continue;  // still joining
    session.SetAttribute(path + "/" + name, "frags", std::to_string(score));
    session.SetAttribute(path + "/" + name, "time", seconds);
  }
}

}  // namespace

PLUGIN_EXPORT const char* GetName() { return kGame.name; }

PLUGIN_EXPORT int Refresh(const char* host, int port, SetAttributeCall set_attribute, PruneTreeCall prune_tree,
                          UpdateTreeCall update_tree, AsyncSelectCall async_select, SetLaunchCall set_launch) {
  QuerySession session(kGame, host, port, set_attribute, prune_tree, update_tree, async_select, set_launch);
  auto reply = session.Ask("\xFF\xFF\xFF\xFFinfo\n");
  if (!reply) return 1;
  session.ReportGame();
  std::string path = kGame.name;
  if (reply->size() > 5 && reply->starts_with("\xFF\xFF\xFF\xFF"
                                              "C"))
    path = ReportDetails(session, Reader(std::string_view(*reply).substr(5)));

  reply = session.Ask("\xFF\xFF\xFF\xFFplayers\n");
  if (!reply) return 1;
  if (reply->size() > 5 && reply->starts_with("\xFF\xFF\xFF\xFF"
                                              "D"))
    ReportPlayers(session, path, Reader(std::string_view(*reply).substr(5)));
  session.UpdateTree(path);
  return 0;
}

PLUGIN_EXPORT int Launch(const char* host, int port, LocateCall locate) {
  return StartGame(
      {kGame.name,
       "hl.exe",
       {{"Software\\Sierra OnLine\\Setup\\HALFLIFE", "Directory"}, {"Software\\Valve\\Half-Life", "InstallPath"}}},
      {"-console", "+connect", AddressText(host, port)}, locate);
}
