// Which proposals a player wants listed. The filter begins with a nickname, for which the asker's own is taken:
//
//   nickname,MYDIARY                                  those that the player has made, challenged or is invited to
//   nickname,time,lowest,highest,game,proposer,club
//
// The time is NOW, TODAY, or two dates. The game is # for any game, * for the player's own, or a name. Proposer and
// club are * or a name. An empty filter lists all.
#pragma once

#include <limits>

#include "games/service/proposal.h"

namespace games::service {

class ProposalFilter {
 public:
  // Throws Refusal for a filter of another form.
  ProposalFilter(const Visitor& asker, std::string_view text, ProposalTime::Moment now);
  bool Matches(const Proposal& proposal) const;

 private:
  void ReadTime(std::vector<std::string>& fields);

  const Visitor& asker_;
  const ProposalTime::Moment now_;
  bool diary_ = false;
  ProposalTime::Moment from_ = 0, until_ = std::numeric_limits<ProposalTime::Moment>::max();
  int lowest_skill_ = std::numeric_limits<int>::min(), highest_skill_ = std::numeric_limits<int>::max();
  std::string game_, proposer_, club_;
};

}  // namespace games::service
