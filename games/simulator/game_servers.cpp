/*
 * Answers status queries in the formats of four games, from UDP sockets on the loopback address.
 * Adding a server binds a socket and registers a handler, which passes each request to an answer
 * function and sends the returned datagrams back to the sender in order. For a simulated server
 * that function is AnswerQuery, which picks the format by the game and builds the text from the
 * server's data with a few small helpers. Each server added also appends a line to the
 * configuration text, and the sockets are closed together with their owner.
 */
#include "games/simulator/game_servers.h"

#include <bit>

#include "platform/base/async_socket.h"

namespace {

using Game = SimulatedServer::Game;
constexpr std::string_view kPrefix = "\xFF\xFF\xFF\xFF";

// Writes the lowest byte first: Number(300, 2) gives 0x2C, 0x01, because 300 is 0x012C. The size
// may be 4 at most, as a 32-bit number can't be shifted further.
std::string Number(std::uint32_t number, int size) {
  std::string bytes;
  for (int i = 0; i < size; ++i) bytes += char(number >> 8 * i);
  return bytes;
}
// The zero byte becomes part of the string and is sent, because it ends the text for the reader.
std::string Text(std::string_view text) { return std::string(text) + '\0'; }

// A pair of "mapname" and "dm1" becomes \mapname\dm1. Keys and values go in as they stand, so
// neither may contain a backslash.
std::string Pairs(std::initializer_list<std::pair<std::string_view, std::string>> pairs) {
  std::string text;
  for (const auto& [key, value] : pairs) text.append("\\").append(key).append("\\").append(value);
  return text;
}
std::string Rules(const SimulatedServer& server) {
  std::string text;
  for (const auto& [key, value] : server.rules) text += Pairs({{key, value}});
  return text;
}

// ---- Half-Life

std::vector<std::string> AnswerHalfLife(const SimulatedServer& server, std::uint16_t port, std::string_view request) {
  const auto players = std::uint32_t(server.players.size()), most = std::uint32_t(server.most_players);
  // Both the short and the long answer contain this block, after a letter that tells them apart.
  const std::string details = Text("127.0.0.1:" + std::to_string(port)) + Text(server.name) + Text(server.map) +
                              Text("valve") + Text("Half-Life") + Number(players, 1) + Number(most, 1) + Number(46, 1);
  std::string answer(kPrefix);
  if (request == "info\n") {
    answer += "C" + details;
  } else if (request.starts_with("details")) {
    answer += "m" + details + "dl" + Number(0, 2);  // a dedicated server on Linux, open to all, the plain game
  } else if (request.starts_with("players")) {
    // The number of players takes one byte, so the format has room for 255.
    answer += "D" + Number(players, 1);
    for (std::uint32_t i = 0; i < players; ++i) {
      const SimulatedPlayer& player = server.players[i];
      // Players count from 1 here. A negative score goes out as its two's complement, so -1 is
      // four bytes of 0xFF. The time keeps the bit pattern of the float: 1.0 is sent as 00 00 80
      // 3F.
      answer += Number(i + 1, 1) + Text(player.name) + Number(std::uint32_t(player.score), 4) +
                Number(std::bit_cast<std::uint32_t>(player.seconds), 4);
    }
  } else if (request.starts_with("rules")) {
    answer += "E" + Number(std::uint32_t(server.rules.size()), 2);
    for (const auto& [key, value] : server.rules) answer += Text(key) + Text(value);
  } else {
    return {};
  }
  return {answer};
}

// ---- Shogo and Unreal

std::string Details(const SimulatedServer& server, std::uint16_t port) {
  return Pairs({{"hostname", server.name},
                {"hostport", std::to_string(port)},
                {"mapname", server.map},
                {"gametype", "Deathmatch"},
                {"numplayers", std::to_string(server.players.size())},
                {"maxplayers", std::to_string(server.most_players)},
                {"gamemode", "openplaying"}});
}

// Takes the players from `first` up to but not including `end`, and stops early when the list is
// shorter. The keys carry the place in the whole list, so a second datagram of eight starts with
// player_8 and not with player_0.
std::string Players(const SimulatedServer& server, std::size_t first, std::size_t end) {
  std::string text;
  for (std::size_t i = first; i < end && i < server.players.size(); ++i) {
    const SimulatedPlayer& player = server.players[i];
    const std::string number = "_" + std::to_string(i);
    text += Pairs({{"player" + number, player.name},
                   {"frags" + number, std::to_string(player.score)},
                   {"ping" + number, std::to_string(player.ping)}});
    if (server.game == Game::kUnreal) text += Pairs({{"team" + number, std::to_string(player.team)}});
  }
  return text;
}

std::vector<std::string> AnswerGamespy(const SimulatedServer& server, std::uint16_t port, std::string_view request) {
  const std::string end = "\\final\\\\queryid\\7.1";
  const std::size_t count = server.players.size();
  if (request.starts_with("\\info\\")) return {Details(server, port) + end};
  if (request.starts_with("\\rules\\")) return {Rules(server) + end};
  if (request.starts_with("\\status\\"))
    return {Details(server, port) + Rules(server) + Players(server, 0, count) + end};
  if (!request.starts_with("\\players\\")) return {};
  if (server.game == Game::kShogo) return {Players(server, 0, count) + end};
  std::vector<std::string> datagrams;
  // Twenty players at eight a datagram start at 0, 8 and 16 and give the query ids 7.1, 7.2 and
  // 7.3. The test for 0 produces one datagram even without players, which the line after the loop
  // needs. The step must be above 0, or the loop doesn't end.
  for (std::size_t first = 0; first < count || first == 0; first += server.players_a_datagram)
    datagrams.push_back(Players(server, first, first + server.players_a_datagram) + "\\queryid\\7." +
                        std::to_string(datagrams.size() + 1));
  // Only the last datagram carries \final\, which marks the list as complete.
  datagrams.back() += end;
  return datagrams;
}

// ---- Sin

std::vector<std::string> AnswerSin(const SimulatedServer& server, std::string_view request) {
  if (!request.starts_with("status")) return {};
  std::string answer =
      std::string(kPrefix) + "print\nInfo string length exceeded\n" +
      Pairs({{"hostname", server.name}, {"mapname", server.map}, {"maxclients", std::to_string(server.most_players)}}) +
      Rules(server) + "\n";
  // A line for each player, such as 12 40 "Ann" for a score of 12 and a ping of 40.
  for (const SimulatedPlayer& player : server.players)
    answer += std::to_string(player.score) + " " + std::to_string(player.ping) + " \"" + player.name + "\"\n";
  return {answer};
}

}  // namespace

std::vector<std::string> AnswerQuery(const SimulatedServer& server, std::uint16_t port, std::string_view request) {
  // Requests for these two games start with a backslash and a key, without the four bytes of 0xFF
  // that the other two need.
  if (server.game == Game::kShogo || server.game == Game::kUnreal) return AnswerGamespy(server, port, request);
  if (!request.starts_with(kPrefix)) return {};
  request.remove_prefix(kPrefix.size());
  return server.game == Game::kSin ? AnswerSin(server, request) : AnswerHalfLife(server, port, request);
}

GameServers::~GameServers() {
  for (SOCKET socket : sockets_) closesocket(socket);
}

std::uint16_t GameServers::Add(SimulatedServer server) {
  const Game game = server.game;
  // The handler owns the server's data, so the caller needn't keep it.
  return Add(game, [server = std::move(server)](std::uint16_t port, std::string_view request) {
    return AnswerQuery(server, port, request);
  });
}

std::uint16_t GameServers::Add(Game game, Answer answer) {
  constexpr std::uint32_t kLoopback = 0x7F000001;
  // In the order of the enumeration Game, whose value is the index.
  constexpr const char* kPlugins[] = {"GXHalfLife", "GXShogo", "GXUnreal", "GXSin"};
  SOCKET socket = CreateSocket(SOCK_DGRAM);
  SocketAddress address{kLoopback, 0};
  // Port 0 lets the system choose a free one, and getsockname reads back which it was. A failure
  // returns before anything is recorded.
  if (bind(socket, address) != 0 || getsockname(socket, &address) != 0) return closesocket(socket), std::uint16_t{0};
  SelectSocketEvents(socket, FD_READ, [answer = std::move(answer), port = address.port](SOCKET self, int, int) {
    char request[512];
    SocketAddress sender;
    const int size = recvfrom(self, request, sizeof request, 0, &sender);
    if (size < 0) return;
    for (const std::string& datagram : answer(port, {request, std::size_t(size)}))
      sendto(self, datagram.data(), int(datagram.size()), 0, sender);
  });
  sockets_.push_back(socket);
  configuration_ += std::string(kPlugins[int(game)]) + ".dll/127.0.0.1/" + std::to_string(address.port) + "\n";
  return address.port;
}
