// The game of a proposal, from its start to the results. A proposal has one match, which shares its id.
#include "games/service/proposal.h"
#include "games/service/refusal.h"

namespace games::service {

void Proposal::Start(const Visitor& asker) {
  RequireProposer(asker);
  RequireInRoom(asker);
  Require(details_.status == kOpen, reason::kNotOpen);
  // A client that is elsewhere drops Lstart, so it gets no seat.
  std::vector<Visitor*> players{roster_.Find(asker.nickname)};
  for (const OfferRecord& offer : offers_) {
    Visitor* player = roster_.Find(offer.nickname);
    if (offer.status == kAccepted && player && player->locker_room == details_.id) players.push_back(player);
  }
  Require(std::ssize(players) >= game_.attributes.minPlayers, reason::kTooFewPlayers);

  // Without this, those who were not chosen would wait on, since nothing else tells them that the game has begun.
  for (OfferRecord& offer : offers_) {
    if (offer.status != kPending) continue;
    offer.status = kRejected;
    Tell(Choice(ServerCode::Ldeselect, offer.nickname), {roster_.Find(offer.nickname)});
  }
  details_.status = kRunning;
  ServerMessage notice(ServerCode::Lstart);
  notice.u.match = {details_.id, details_.id};
  for (Visitor* player : players) {
    match_.Seat(*player);
    player->Send(notice);
  }
}

void Proposal::Play(Visitor& player, Entry entry) {
  RequireInRoom(player);
  Require(details_.status == kRunning && !player.link.IsInPlay(), reason::kNotRunning);
  int seat = match_.SeatOf(player);
  if (!seat) {
    Require(entry == Entry::kJoin && (IsWorldGame() || game_.attributes.joinWhileRunning == 'Y'), reason::kNoSeat);
    Require(FreePlaces() > 0, reason::kNoPlaces);
    seat = match_.Seat(player);
  }
  player.playing = true;
  results_.try_emplace(player.nickname.Text(), InstancePlayerRecord{player.id, details_.id, player.nickname});
  player.link.BeginPlay(seat);
  // The link holds this back, so it is the first message after the game.
  ServerMessage end(ServerCode::Lendplay);
  end.u.match.matchid = details_.id;
  player.Send(end);
}

void Proposal::LeaveGame(Visitor& player) {
  match_.Leave(player);
  player.playing = false;
  if (details_.status == kRunning && match_.PlayerCount() == 0 && !IsWorldGame()) details_.status = kPlayed;
}

// Whoever came back earlier still sees the player in the game.
void Proposal::ReturnFromGame(Visitor& player) {
  LeaveGame(player);
  for (Visitor* visitor : room_)
    if (visitor != &player) visitor->Send(player.Arrival(ServerCode::Larrived, details_.id));
}

InstancePlayerRecord Proposal::StoreResult(const Visitor& player, const InstancePlayerRecord& result) {
  const auto stored = results_.find(player.nickname.View());
  Require(stored != results_.end(), reason::kNoSeat);
  stored->second.result = result.result;
  return stored->second;
}

InstancePlayerRecord Proposal::FindResult(std::string_view nickname) const {
  const auto stored = results_.find(nickname);
  Require(stored != results_.end(), reason::kNotFound);
  return stored->second;
}

}  // namespace games::service
