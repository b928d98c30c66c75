// The challenges on a proposal.
#include <algorithm>

#include "games/service/proposal.h"
#include "games/service/refusal.h"

namespace games::service {
namespace {

constexpr char kToPlay = 'P';  // the kind of every offer

// Gives the end if there is none. The auto& lets const methods and those that change an offer
// share it.
auto LocateOffer(auto& offers, std::string_view nickname) {
  return std::ranges::find_if(offers,
                              [&](const OfferRecord& offer) { return core::EqualsNoCase(offer.nickname, nickname); });
}

}  // namespace

Proposal::OfferStatus Proposal::StatusOf(std::string_view nickname) const {
  if (details_.proposer == nickname) return kProposer;
  const auto offer = LocateOffer(offers_, nickname);
  // kLooking stands for a player without an offer.
  return offer == offers_.end() ? kLooking : OfferStatus(offer->status);
}

OfferRecord Proposal::FindOffer(std::string_view challenger) const {
  const auto found = LocateOffer(offers_, challenger);
  Require(found != offers_.end(), reason::kNoSuchOffer);
  // A copy, since presence is worked out for each answer and not kept in the offer.
  OfferRecord offer = *found;
  const Visitor* visitor = roster_.Find(challenger);
  // Someone in another proposal's locker room is shown here as merely on line.
  const bool is_elsewhere = visitor && visitor->locker_room && visitor->locker_room != details_.id;
  offer.presence = is_elsewhere ? presence::kOnline : roster_.PresenceOf(challenger);
  return offer;
}

std::vector<OfferRecord> Proposal::Offers() const {
  std::vector<OfferRecord> offers;
  for (const OfferRecord& offer : offers_) offers.push_back(FindOffer(offer.nickname));
  return offers;
}

OfferRecord Proposal::AddOffer(const Visitor& challenger) {
  Require(details_.status == kOpen, reason::kNotOpen);
  Require(StatusOf(challenger.nickname) != kProposer, reason::kOwnProposal);
  auto offer = LocateOffer(offers_, challenger.nickname);
  // A second challenge reuses the offer and sets it back to pending, even if it was accepted or
  // rejected. insert returns a valid position after the vector has grown; the old one may not be.
  if (offer == offers_.end()) offer = offers_.insert(offer, {challenger.id, details_.id, challenger.nickname, kToPlay});
  offer->status = kPending;
  return FindOffer(challenger.nickname);
}

OfferRecord Proposal::DecideOffer(const Visitor& asker, std::string_view challenger, char status) {
  RequireProposer(asker);
  Require(details_.status == kOpen, reason::kNotOpen);
  Require(status == kAccepted || status == kRejected, reason::kNotUnderstood);
  // Throws if there is no offer, so that the position found below can be used without a check.
  const char before = FindOffer(challenger).status;
  // Accepting twice takes no second place. With 2 places and one accepted offer, 2 - 1 - 1 = 0:
  // that offer may be accepted again, another may not.
  Require(status != kAccepted || before == kAccepted || FreePlaces() > 0, reason::kNoPlaces);
  LocateOffer(offers_, challenger)->status = status;
  return FindOffer(challenger);
}

// Whoever has been seated in a game plays it, and is told so in place of a withdrawal.
OfferRecord Proposal::RemoveOffer(const Visitor& challenger) {
  Require(details_.status != kRunning, reason::kNotOpen);
  // Copied before the erase, for the answer.
  const OfferRecord offer = FindOffer(challenger.nickname);
  offers_.erase(LocateOffer(offers_, challenger.nickname));
  return offer;
}

ServerMessage Proposal::Choice(ServerCode code, std::string_view nickname) const {
  ServerMessage message(code);
  message.u.choice = {details_.id, nickname};
  return message;
}

void Proposal::Offer(const Visitor& challenger) {
  AddOffer(challenger);
  // The challenger and the proposer hear of it wherever they are, the others only in the room.
  Tell(Choice(ServerCode::Roffer, challenger.nickname), {&challenger, roster_.Find(details_.proposer)});
}

void Proposal::Decide(const Visitor& asker, std::string_view challenger, OfferStatus status) {
  // Takes the nickname as the offer has it, not as the asker wrote it.
  const Nickname nickname = DecideOffer(asker, challenger, status).nickname;
  const bool accepted = status == kAccepted;
  asker.Send(Choice(accepted ? ServerCode::Raccept : ServerCode::Rreject, nickname));
  Tell(Choice(accepted ? ServerCode::Lselect : ServerCode::Ldeselect, nickname), {&asker, roster_.Find(nickname)});
}

void Proposal::Retract(const Visitor& challenger) {
  // The client has usually deleted the offer already.
  if (LocateOffer(offers_, challenger.nickname) != offers_.end()) RemoveOffer(challenger);
  // Sent even if there was no offer left to remove.
  challenger.Send(MessageWithId(ServerCode::Rretract, details_.id));
  Tell(Choice(ServerCode::Rretraction, challenger.nickname), {&challenger});
}

}  // namespace games::service
