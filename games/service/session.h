// One client's stay: the CHAP exchange, the greeting, the player's login, then its requests.
#pragma once

#include "games/service/listings.h"

namespace games::service {

class Session final : private ClientLink::Listener {
 public:
  explicit Session(Lobby& lobby) : lobby_(lobby), link_(*this) {}
  ~Session() { LogOut(); }

  ClientLink& link() { return link_; }
  bool IsLoggedIn() const { return visitor_.has_value(); }

  // Everybody waits while a password is hashed. So a request with one, and what follows it, is held back until the
  // session is given a turn. Turns are given one at a time, the lowest number first.
  bool WaitsForTurn() const { return !held_.empty(); }
  std::uint64_t turn() const { return turn_; }
  void TakeTurn();

 private:
  enum class Stage { kNew, kChallenged, kAuthenticated, kGreeted, kServing };

  void OnMessage(const EngineMessage& message) override;
  void OnGameFrame(outside::GameFrame frame) override;
  void OnGameLeft() override;

  void Challenge(const std::string& name);
  void CheckResponse(std::string_view response);
  void Greet();
  void Serve(const EngineMessage& message);
  void Answer(const ServerMessage& request);
  void AnswerVisitor(Visitor& visitor, const ServerMessage& request);
  void LogIn(const PlayerRecord& login);
  void LogOut();
  Visitor& LoggedIn();

  Lobby& lobby_;
  ClientLink link_;
  Stage stage_ = Stage::kNew;
  std::string chap_name_, challenge_;
  std::optional<Visitor> visitor_;
  std::deque<EngineMessage> held_;
  std::uint64_t turn_ = 0;
  bool has_turn_ = false;
  Listings listings_;
};

}  // namespace games::service
