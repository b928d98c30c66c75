// Game servers that answer the status queries of their games on the loopback address, but run no game. For trying the
// server browser without a network, and for tests.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/base/socket.h"

struct SimulatedPlayer {
  std::string name;
  int score = 0, ping = 0;
  float seconds = 0;  // since it joined
  int team = 0;
};

struct SimulatedServer {
  enum class Game { kHalfLife, kShogo, kUnreal, kSin };
  Game game;
  std::string name, map;
  int most_players = 16;
  std::vector<SimulatedPlayer> players;
  std::vector<std::pair<std::string, std::string>> rules;
  std::size_t players_a_datagram = 8;  // Unreal only
};

// The datagrams with which the server answers; none for a request that it doesn't know.
std::vector<std::string> AnswerQuery(const SimulatedServer& server, std::uint16_t port, std::string_view request);

class GameServers {
 public:
  GameServers() = default;
  ~GameServers();
  GameServers(const GameServers&) = delete;
  GameServers& operator=(const GameServers&) = delete;

  // Each answers the port on which the server listens, or 0 on failure.
  std::uint16_t Add(SimulatedServer server);
  using Answer = std::function<std::vector<std::string>(std::uint16_t port, std::string_view request)>;
  std::uint16_t Add(SimulatedServer::Game game, Answer answer);
  const std::string& Configuration() const { return configuration_; }  // the browser's list of them

 private:
  std::vector<SOCKET> sockets_;
  std::string configuration_;
};

// Some of each game, with players on most of them.
std::vector<SimulatedServer> SampleServers();
