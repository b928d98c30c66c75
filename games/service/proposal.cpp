/*
 * Runs one proposed game and its locker room: its status, its parameters, its chat and who is
 * there. Requests check their conditions with Require before they change anything, and notices to
 * the room go out through Tell. The list room_ and a visitor's locker_room go together: Enter sets
 * both, and Remove, which Leave also uses, clears both. The roster and the game's rules are held
 * by reference and have to outlive the proposal.
 */
#include "games/service/proposal.h"

#include <algorithm>

#include "games/service/refusal.h"

namespace games::service {

Proposal::Proposal(const Roster& roster, const GameRules& game, const ProposalRecord& details, ProposalTime time)
    : roster_(roster), game_(game), details_(details), time_(time) {
  // Ids count from 1 in the order of the rules, which ChangeParameter relies on. Each starts with
  // its rule's first value, so a rule needs at least one.
  for (const GameRules::Parameter& parameter : game.parameters)
    parameters_.push_back({int(parameters_.size()) + 1, details.id, parameter.name, parameter.values.front()});
}

ProposalRecord Proposal::Record(const Visitor& reader) const {
  ProposalRecord record = details_;
  record.time = time_.Text(reader.clock);
  record.places = std::int16_t(FreePlaces());
  record.presence = IsWorldGame() ? presence::kOnline : roster_.PresenceOf(details_.proposer);
  // The notice board has no picture for a proposer in a chat room.
  if (record.presence == presence::kChatRoom) record.presence = presence::kOnline;
  return record;
}

int Proposal::FreePlaces() const {
  // A running game counts those in the match. Otherwise 4 places with two accepted offers leave 4
  // - 1 - 2 = 1, where the 1 taken off is the proposer.
  if (details_.status == kRunning) return details_.places - match_.PlayerCount();
  return details_.places - 1 - int(std::ranges::count(offers_, char(kAccepted), &OfferRecord::status));
}

void Proposal::RequireProposer(const Visitor& asker) const {
  Require(asker.nickname == details_.proposer, reason::kProposerOnly);
}

void Proposal::RequireInRoom(const Visitor& visitor) const {
  Require(visitor.locker_room == details_.id, reason::kNotInLockerRoom);
}

void Proposal::Tell(const ServerMessage& message, std::initializer_list<const Visitor*> others) const {
  for (const Visitor* visitor : room_) visitor->Send(message);
  // Those in the room have had it already, and would get it twice.
  for (const Visitor* other : others)
    if (other && other->locker_room != details_.id) other->Send(message);
}

void Proposal::SetStatus(const Visitor& asker, char status) {
  RequireProposer(asker);
  // Only Start makes it run, and what has ended stays so.
  Require(
      status == details_.status || (IsOnBoard() && (status == kWithdrawn || status == kPlayed || status == kExpired)),
      reason::kNotOpen);
  details_.status = status;
}

void Proposal::Cancel(const Visitor& asker) {
  RequireProposer(asker);
  RequireInRoom(asker);
  Require(details_.status != kRunning, reason::kNotOpen);
  // The asker is in the room, so Rwithdrawn reaches them before Lcancel.
  Withdraw();
  asker.Send(MessageWithId(ServerCode::Lcancel, details_.id));
}

void Proposal::Withdraw() {
  details_.status = kWithdrawn;
  Tell(MessageWithId(ServerCode::Rwithdrawn, details_.id));
}

void Proposal::Enter(Visitor& visitor) {
  Require(!visitor.locker_room, reason::kInLockerRoom);
  Require(details_.status != kWithdrawn, reason::kNoSuchProposal);
  room_.push_back(&visitor);
  visitor.locker_room = details_.id;
  visitor.Send(MessageWithId(ServerCode::Rlockin, details_.id));
  // The newcomer is in the room by now, and gets this notice too, after Rlockin.
  Tell(visitor.Arrival(ServerCode::Larrived, details_.id));
}

void Proposal::Leave(Visitor& visitor) {
  RequireInRoom(visitor);
  Remove(visitor);
  // In this order, since the client's room process ends with Rlockout.
  visitor.Send(visitor.Departure(ServerCode::Lleft, details_.id));
  visitor.Send(MessageWithId(ServerCode::Rlockout, details_.id));
}

void Proposal::Remove(Visitor& visitor) {
  LeaveGame(visitor);
  // room_ holds bare pointers, so a visitor has to be removed before it is destroyed. This comes
  // before Tell, which then reaches only the others.
  std::erase(room_, &visitor);
  visitor.locker_room = 0;
  Tell(visitor.Departure(ServerCode::Lleft, details_.id));
}

ChatRecord Proposal::RecordChat(const Visitor& speaker, std::string_view text) {
  constexpr std::size_t kMostLines = 50;
  RequireInRoom(speaker);
  // The newest line is in front and gives the next id. The 51st line pushes out the first, leaving
  // ids 2 to 51.
  chat_.push_front({chat_.empty() ? 1 : chat_.front().id + 1, details_.id, speaker.nickname, text});
  if (chat_.size() > kMostLines) chat_.pop_back();
  return chat_.front();
}

void Proposal::Say(const Visitor& speaker, std::string_view text) const {
  ServerMessage line(ServerCode::Lmessage);
  line.u.msg = {speaker.nickname, text};
  Tell(line);
}

ParameterRecord Proposal::FindParameter(std::string_view name) const {
  for (const ParameterRecord& parameter : parameters_)
    if (core::EqualsNoCase(parameter.name, name)) return parameter;
  throw Refusal{reason::kBadParameter};
}

ParameterRecord Proposal::ChangeParameter(const Visitor& asker, std::string_view name, std::string_view value) {
  RequireProposer(asker);
  Require(details_.status == kOpen, reason::kNotOpen);
  // The value ends up on the command line of every player's game.
  const GameRules::Parameter* rule = game_.FindParameter(name);
  Require(rule && std::ranges::any_of(rule->values, [&](const ParameterText& listed) { return listed == value; }),
          reason::kBadParameter);
  // The rule's index is also that of its record: the third rule belongs to parameters_[2], with id
  // 3.
  ParameterRecord& parameter = parameters_[std::size_t(rule - game_.parameters.data())];
  parameter.value = value;
  return parameter;
}

void Proposal::SetParameter(const Visitor& asker, std::string_view name, std::string_view value) {
  // Throws before the notice if the change is refused.
  const ParameterRecord parameter = ChangeParameter(asker, name, value);
  ServerMessage notice(ServerCode::Lsetparam);
  notice.u.param = {details_.id, parameter.name, parameter.value};
  Tell(notice);
}

}  // namespace games::service
