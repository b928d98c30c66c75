/*
 * Keeps the proposals in a map by their ids and decides who may see them. Create checks a request
 * in full before it adds anything; Get looks up one proposal and refuses those it isn't for. A
 * visitor's locker_room is the id of a proposal here, so Leave and Sweep erase a proposal only
 * when its room is empty. Sweep runs when a list is asked for, at a logout and when a limit is
 * reached.
 */
#include "games/service/notice_board.h"

#include "games/service/names.h"
#include "games/service/proposal_filter.h"
#include "games/service/refusal.h"
#include "platform/base/clock.h"

namespace games::service {
namespace {

constexpr std::int16_t kLowestSkill = 1, kHighestSkill = 10;
constexpr std::size_t kMostProposals = 20'000;
constexpr int kMostOfOnePlayer = 50;

}  // namespace

NoticeBoard::NoticeBoard(const ServiceSettings& settings, const Roster& roster, const Clubs& clubs,
                         const PlayerFile& players)
    : settings_(settings), roster_(roster), clubs_(clubs), players_(players) {
  // The world game, if the settings have a known one, is entered as running and gets id 1. Ids
  // start at 1 in any case, which leaves 0 to mean none.
  const GameRules* world = settings.FindGame(settings.world_game);
  if (!world) return;
  const ProposalRecord details{.id = ++last_id_,
                               .proposer = kServiceName,
                               .game = world->attributes.game,
                               .places = std::int16_t(world->attributes.maxPlayers),
                               .lowestSkill = kLowestSkill,
                               .highestSkill = kHighestSkill,
                               .status = Proposal::kRunning,
                               .type = Proposal::kWorldGame};
  proposals_.try_emplace(details.id, roster, *world, details, ProposalTime());
}

ProposalRecord NoticeBoard::Create(const Visitor& proposer, const ProposalRecord& wanted) {
  const GameRules* game = settings_.FindGame(wanted.game);
  Require(game, reason::kNoSuchGame);
  Require(wanted.places >= game->attributes.minPlayers && wanted.places <= game->attributes.maxPlayers,
          reason::kBadPlayerCount);
  Require(wanted.opponent.empty() || players_.IdOf(wanted.opponent), reason::kNoSuchPlayer);
  Require(wanted.club.empty() || clubs_.HasMember(wanted.club, proposer.nickname), reason::kNoSuchClub);
  const std::optional<ProposalTime> time = ProposalTime::Parse(wanted.time, proposer.clock, GetSystemSeconds());
  Require(time && !time->HasExpired(GetSystemSeconds()), reason::kBadTime);
  const auto is_proposers = [&](const auto& entry) {
    return entry.second.details().proposer == proposer.nickname && entry.second.IsOnBoard();
  };
  // Sweep walks through the whole map, so here it runs only at a limit. The count is then taken
  // again, as old proposals may have gone.
  if (std::ranges::count_if(proposals_, is_proposers) >= kMostOfOnePlayer) Sweep();
  Require(std::ranges::count_if(proposals_, is_proposers) < kMostOfOnePlayer, reason::kTooManyOfYours);
  if (proposals_.size() >= kMostProposals) Sweep();
  Require(proposals_.size() < kMostProposals, reason::kFull);

  // The lowest skill is brought into range first, because it is the lower bound for the highest: 8
  // to 3 becomes 8 to 8, and 0 to 99 becomes 1 to 10.
  const std::int16_t lowest = std::clamp(wanted.lowestSkill, kLowestSkill, kHighestSkill);
  const int id = ++last_id_;
  // The remainder keeps playValue within 16 bits: id 32767 gives 0 and 32768 gives 1.
  const ProposalRecord details{.id = id,
                               .proposer = proposer.nickname,
                               .game = game->attributes.game,
                               .club = wanted.club,
                               .opponent = core::ToUpper(wanted.opponent),
                               .places = wanted.places,
                               .lowestSkill = lowest,
                               .highestSkill = std::clamp(wanted.highestSkill, lowest, kHighestSkill),
                               .status = Proposal::kOpen,
                               .type = Proposal::kOrdinaryGame,
                               .playValue = std::int16_t(id % std::numeric_limits<std::int16_t>::max())};
  return proposals_.try_emplace(id, roster_, *game, details, *time).first->second.Record(proposer);
}

bool NoticeBoard::IsFor(const Proposal& proposal, const Visitor& visitor) const {
  const ProposalRecord& details = proposal.details();
  // Whoever is in the locker room keeps access, whatever the proposal says. An opponent goes
  // before a club, so with both set the club's other members are left out.
  if (details.proposer == visitor.nickname || visitor.locker_room == details.id) return true;
  if (!details.opponent.empty()) return details.opponent == visitor.nickname;
  return details.club.empty() || clubs_.HasMember(details.club, visitor.nickname);
}

Proposal& NoticeBoard::Get(const Visitor& asker, int id) {
  const auto found = proposals_.find(id);
  Require(found != proposals_.end(), reason::kNoSuchProposal);
  Require(IsFor(found->second, asker), reason::kNotForYou);
  return found->second;
}

Proposal& NoticeBoard::RoomOf(const Visitor& visitor) {
  Require(visitor.locker_room, reason::kNotInLockerRoom);
  // The lookup would throw for an erased proposal, so nothing may erase one with visitors in its
  // room.
  return proposals_.at(visitor.locker_room);
}

const Proposal* NoticeBoard::FindRoomOf(const Visitor& visitor) const {
  return visitor.locker_room ? &proposals_.at(visitor.locker_room) : nullptr;
}

std::vector<ProposalRecord> NoticeBoard::List(const Visitor& asker, std::string_view filter) {
  const ProposalFilter wanted(asker, filter, GetSystemSeconds());
  // Sweeping first keeps expired proposals with empty rooms out of the list.
  Sweep();
  std::vector<ProposalRecord> found;
  for (const auto& [id, proposal] : proposals_)
    if (proposal.IsOnBoard() && IsFor(proposal, asker) && wanted.Matches(proposal))
      found.push_back(proposal.Record(asker));
  return found;
}

void NoticeBoard::Leave(Visitor& visitor, int id) {
  Proposal& proposal = Get(visitor, id);
  proposal.Leave(visitor);
  // One still on the board stays for others. Erasing ends the reference, so it comes last.
  if (!proposal.IsOnBoard() && proposal.room().empty()) proposals_.erase(id);
}

void NoticeBoard::LogOut(Visitor& visitor) {
  // The visitor goes out of the room first, so that the Sweep at the end can erase a proposal
  // whose room this leaves empty.
  if (visitor.locker_room) RoomOf(visitor).Remove(visitor);
  for (auto& [id, proposal] : proposals_)
    if (proposal.details().proposer == visitor.nickname && proposal.details().status == Proposal::kOpen &&
        proposal.time().is_now())
      proposal.Withdraw();
  Sweep();
}

void NoticeBoard::Sweep() {
  const ProposalTime::Moment now = GetSystemSeconds();
  std::erase_if(proposals_, [now](const auto& entry) {
    const Proposal& proposal = entry.second;
    return proposal.room().empty() && (!proposal.IsOnBoard() || proposal.time().HasExpired(now));
  });
}

}  // namespace games::service
