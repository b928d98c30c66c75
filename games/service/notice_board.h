// All proposals. One that has left the board is kept until its locker room is empty. Requests throw Refusal.
#pragma once

#include <map>

#include "games/service/clubs.h"
#include "games/service/proposal.h"

namespace games::service {

class NoticeBoard {
 public:
  NoticeBoard(const ServiceSettings& settings, const Roster& roster, const Clubs& clubs, const PlayerFile& players);

  ProposalRecord Create(const Visitor& proposer, const ProposalRecord& wanted);
  // A proposal for one opponent or one club is there only for them and its proposer.
  Proposal& Get(const Visitor& asker, int id);
  // The proposal in whose locker room the visitor is.
  Proposal& RoomOf(const Visitor& visitor);
  const Proposal* FindRoomOf(const Visitor& visitor) const;
  std::vector<ProposalRecord> List(const Visitor& asker, std::string_view filter);

  void Leave(Visitor& visitor, int id);
  // Also withdraws the visitor's proposals for now, which nobody could start.
  void LogOut(Visitor& visitor);

 private:
  bool IsFor(const Proposal& proposal, const Visitor& visitor) const;
  void Sweep();

  const ServiceSettings& settings_;
  const Roster& roster_;
  const Clubs& clubs_;
  const PlayerFile& players_;
  std::map<int, Proposal> proposals_;
  int last_id_ = 0;
};

}  // namespace games::service
