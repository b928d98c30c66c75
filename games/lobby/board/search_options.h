// Sets the notice board's filter. It reports 1 for OK and 0 for CANCEL.
#pragma once

#include "games/lobby/board/proposal_filter.h"
#include "games/lobby/board/proposal_form.h"

namespace games {

class CSearchOptions : public ProposalForm {
 public:
  enum : unsigned { kBetween = 7078, kNow, kToday };

  CSearchOptions(CWnd* parent, const ProposalFilter& filter)
      : ProposalForm(parent, kIdSearchOptions), filter_(filter) {}
  const ProposalFilter& filter() const { return filter_; }

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnAccept() override;
  void ListGames();

  ProposalFilter filter_;
  std::vector<std::string> game_names_;  // one for each row
  CTSRadio now_{kTimeGroup}, today_{kTimeGroup};
  DateBoxes start_, end_;
};

}  // namespace games
