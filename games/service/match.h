// The players of a running game, and the router of its frames. Seats are numbered from 1.
//
// Frames for a seat wait until its player has sent one, since a client that still settles after its start probe would
// fail on them. When a player leaves, the others get an empty frame from that seat.
#pragma once

#include <deque>
#include <vector>

#include "games/service/visitor.h"

namespace games::service {

class Match {
 public:
  // Reserves the lowest free seat.
  int Seat(Visitor& player);
  int SeatOf(const Visitor& player) const;  // 0 for none
  int PlayerCount() const;

  void Route(const Visitor& sender, outside::GameFrame frame);
  void Leave(const Visitor& player);

 private:
  struct Place {
    Visitor* player = nullptr;
    bool listening = false;
    std::deque<outside::GameFrame> waiting;
  };

  void Deliver(const outside::GameFrame& frame);

  std::vector<Place> places_;
};

}  // namespace games::service
