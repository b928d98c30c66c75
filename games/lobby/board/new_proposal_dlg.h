// Proposes a game. It reports 1 once the proposal is made, and 0 for CANCEL.
#pragma once

#include <memory>

#include "games/client/objects/proposal.h"
#include "games/lobby/board/proposal_form.h"

namespace games {

class CNewProposalDlg : public ProposalForm {
 public:
  enum : unsigned { kNow = 7054, kAt = 7056, kHour = 7062, kMinute, kMostPlayers, kGameFaq = 8029 };

  explicit CNewProposalDlg(CWnd* parent) : ProposalForm(parent, kIdNewProposal) {}
  // As the service returned it. Null for a proposal that is not for now.
  const std::shared_ptr<CTSProposal>& created() const { return created_; }
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void OnAccept() override;
  void OnOK() override { accept_.GetEnabled() ? OnAccept() : OnCancel(); }

  std::string game() const;  // empty: none
  void UpdatePlayers();
  bool CheckPlayers();
  void CreateProposal(const std::string& time);
  void OnClickGameHelp() { ShowGameHelp(game()); }

  std::vector<std::string> game_names_;  // one for each row
  GameAttrRecord attributes_;            // of the selected game
  std::shared_ptr<CTSProposal> created_;
  CTSRadio now_{kTimeGroup};
  DateBoxes date_;
  TwoDigitBox hour_, minute_;
  CTSEditBox most_players_;
};

}  // namespace games
