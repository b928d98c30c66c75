/*
 * Keeps two lists of hands, the player's and the opponent's, and works out score, state and result
 * from them at each call. Choose adds to the first list, Frame writes all of it out, and Receive
 * replaces the second with what the opponent's frame tells. A throw counts once both lists have
 * it.
 */
#include "games/sample/duel.h"

#include <algorithm>

namespace games::sample {
namespace {

constexpr char kHandsMark = 'M', kFirstHand = '0';

}  // namespace

bool Duel::Choose(Hand hand) {
  if (state() != State::kChoosing) return false;
  own_.push_back(hand);
  return true;
}

// Paper and then stone give "M10". Before the first hand the frame is a bare "M", which still
// tells the opponent that we have arrived.
std::string Duel::Frame() const {
  std::string frame(1, kHandsMark);
  for (Hand hand : own_) frame += char(kFirstHand + int(hand));
  return frame;
}

bool Duel::Receive(std::string_view frame) {
  if (IsOver()) return false;
  if (frame.empty()) {
    interruption_ = State::kOpponentLeft;
    return true;
  }
  if (frame.front() != kHandsMark) return false;
  // Read into a list of its own, so that a bad digit halfway leaves other_ as it was.
  std::vector<Hand> hands;
  for (char digit : frame.substr(1)) {
    if (digit < kFirstHand || digit >= kFirstHand + kHands) return false;
    hands.push_back(Hand(digit - kFirstHand));
  }
  // A hand that was played can't be changed, and nobody is more than one throw ahead.
  if (hands.size() < other_.size() || hands.size() > own_.size() + 1 ||
      !std::equal(other_.begin(), other_.end(), hands.begin()))
    return false;
  // The first frame counts as a change even when it is a bare "M", since it ends the wait for the
  // opponent's arrival.
  const bool changed = !opponent_arrived_ || hands != other_;
  opponent_arrived_ = true;
  other_ = std::move(hands);
  return changed;
}

Duel::Score Duel::score() const {
  Score score;
  for (std::size_t i = 0; i < Throws(); ++i) {
    score.own += Beats(own_[i], other_[i]);
    score.other += Beats(other_[i], own_[i]);
  }
  return score;
}

// The score comes before an interruption, so a duel that is won stays won if the line is lost
// afterwards. IsOver relies on the order of the enum: the states that end a game start at kWon.
Duel::State Duel::state() const {
  if (score().own >= WinsNeeded()) return State::kWon;
  if (score().other >= WinsNeeded()) return State::kLost;
  if (interruption_) return *interruption_;
  if (own_.size() == Throws()) return State::kChoosing;
  return opponent_arrived_ ? State::kWaitingForHand : State::kWaitingForArrival;
}

std::optional<Duel::Throw> Duel::LastThrow() const {
  if (Throws() == 0) return std::nullopt;
  return Throw{own_[Throws() - 1], other_[Throws() - 1]};
}

std::optional<Hand> Duel::PendingHand() const {
  return own_.size() > Throws() ? std::optional(own_.back()) : std::nullopt;
}

std::string Duel::Result() const {
  const std::string points = std::to_string(score().own) + "-" + std::to_string(score().other);
  switch (state()) {
    case State::kWon:
      return "won " + points;
    case State::kLost:
      return "lost " + points;
    case State::kOpponentLeft:
      return "opponent left " + points;
    case State::kLineLost:
      return "line lost " + points;
    default:
      return "left " + points;
  }
}

}  // namespace games::sample
