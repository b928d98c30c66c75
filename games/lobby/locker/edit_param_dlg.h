// Shows the values that a game's parameter can have. It reports 1 when the proposer has set one.
#pragma once

#include "games/client/objects/proposal.h"
#include "games/lobby/base/lobby_dialog.h"

namespace games {

class CEditParamDlg : public LobbyDialog {
 public:
  enum : unsigned { kAccept = 8029, kCancel, kValues = 8034 };

  CEditParamDlg(CWnd* parent, const CTSProposal& proposal, std::string name, std::string value);
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  void RefreshParamValues();
  void OnChosen() { accept_.SetEnabled(!may_change_ || list_.GetListIndex() != CTSListBox::kNone); }
  void UpdateParamVal();
  void OnCancel() override { SendQuit(0); }

  const CTSProposal proposal_;
  const std::string name_, value_;
  const bool may_change_;
  std::vector<std::string> values_;  // one for each row
  CTSText name_text_;
  CTSListBox list_;
  CTSButton accept_;
};

}  // namespace games
