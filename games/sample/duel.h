// The rules of stone, paper, scissors, as one of the two players sees a game. Whoever wins more than half of the rounds
// has won; a drawn round is played again.
//
// Game frames can get lost, so each one tells all that its sender has played: "M", then a digit from 0 to 2 for each
// hand. A frame may be repeated at any time.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace games::sample {

// Each beats the one before it, and the first beats the last.
enum class Hand { kStone, kPaper, kScissors };
constexpr int kHands = 3;
constexpr bool Beats(Hand hand, Hand other) { return (int(other) + 1) % kHands == int(hand); }

class Duel {
 public:
  enum class State { kWaitingForArrival, kChoosing, kWaitingForHand, kWon, kLost, kOpponentLeft, kLineLost };
  struct Throw {
    Hand own, other;
  };
  struct Score {
    int own = 0, other = 0;
  };

  explicit Duel(int rounds) : rounds_(rounds) {}

  // False unless it is the player's turn.
  bool Choose(Hand hand);
  std::string Frame() const;
  // Returns whether anything has changed. An empty frame says that the opponent has left.
  bool Receive(std::string_view frame);
  void LoseLine() { interruption_ = interruption_.value_or(State::kLineLost); }

  State state() const;
  bool IsOver() const { return state() >= State::kWon; }
  int rounds() const { return rounds_; }
  int WinsNeeded() const { return rounds_ / 2 + 1; }
  Score score() const;
  std::optional<Throw> LastThrow() const;
  // The player's hand in the throw under way.
  std::optional<Hand> PendingHand() const;
  bool OpponentHasChosen() const { return other_.size() > own_.size(); }
  // For the games client: "won 2-1", "lost 0-2", and for a game that didn't reach its end "left 1-0" and the like.
  std::string Result() const;

 private:
  std::size_t Throws() const { return std::min(own_.size(), other_.size()); }

  const int rounds_;
  std::vector<Hand> own_, other_;
  bool opponent_arrived_ = false;
  std::optional<State> interruption_;
};

}  // namespace games::sample
