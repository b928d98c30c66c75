/*
 * Gives players seats in a running game and passes their frames between them. Route stamps the
 * sender's seat on a frame, and Deliver sends it on or lets it wait. Seat has to come first, since
 * frames from somebody without a seat are dropped.
 */
#include "games/service/match.h"

#include <algorithm>
#include <utility>

namespace games::service {

using outside::GameFrame;

int Match::Seat(Visitor& player) {
  auto place = std::ranges::find(places_, nullptr, &Place::player);
  // Places are never removed, so a seat keeps its number: when 2 of 3 leaves, the next player gets
  // 2.
  if (place == places_.end()) place = places_.emplace(place);
  place->player = &player;
  return SeatOf(player);
}

int Match::SeatOf(const Visitor& player) const {
  const auto place = std::ranges::find(places_, &player, &Place::player);
  return place == places_.end() ? 0 : int(place - places_.begin()) + 1;
}

int Match::PlayerCount() const {
  return int(std::ranges::count_if(places_, [](const Place& place) { return place.player != nullptr; }));
}

void Match::Route(const Visitor& sender, GameFrame frame) {
  frame.source = SeatOf(sender);
  if (!frame.source) return;
  Place& place = places_[std::size_t(frame.source - 1)];
  // The first frame shows that the player listens, and releases what has waited, oldest first.
  if (!std::exchange(place.listening, true))
    for (const GameFrame& early : std::exchange(place.waiting, {})) sender.link.SendGameFrame(early);
  Deliver(frame);
}

void Match::Deliver(const GameFrame& frame) {
  constexpr std::size_t kMostWaiting = 4096;
  for (int seat = 1; seat <= std::ssize(places_); ++seat) {
    Place& place = places_[std::size_t(seat - 1)];
    const bool addressed =
        frame.destination == GameFrame::kAllOthers ? seat != frame.source : seat == frame.destination;
    if (!addressed || !place.player) continue;
    if (place.listening)
      place.player->link.SendGameFrame(frame);
    else if (place.waiting.size() < kMostWaiting)
      place.waiting.push_back(frame);
  }
}

void Match::Leave(const Visitor& player) {
  const int seat = SeatOf(player);
  if (!seat) return;
  // Clearing the place first frees the seat and drops its waiting frames.
  places_[std::size_t(seat - 1)] = {};
  Deliver({GameFrame::kAllOthers, seat});
}

}  // namespace games::service
