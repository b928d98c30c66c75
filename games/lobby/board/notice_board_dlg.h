// Lists the proposals: as the notice board those that fit its filter, and as the diary those that concern the player.
//
// The main window makes it once. Entering a proposal asks the main window to open its locker room; this panel then
// waits for that room's report.
#pragma once

#include <memory>

#include "games/client/objects/proposal.h"
#include "games/lobby/base/lobby_dialog.h"
#include "games/lobby/board/proposal_filter.h"

namespace games {

class CNoticeBoardDlg : public LobbyDialog {
 public:
  enum class ShowType { kBoard = 1, kNewProposal, kDiaryIfAny, kDiary };
  enum Result : LPARAM { kLost = 0, kToChatArea = 5 };
  enum : unsigned {
    kProposalList = 7002,
    kCreate = 7003,
    kRefresh = 7007,
    kDiary = 7008,
    kSearch = 7011,
    kChatArea = 7018,
    kNoticeBoard = 7019,
    kUsers = 7023,
  };

  explicit CNoticeBoardDlg(CWnd* parent);

  void Show(ShowType type);
  void Hide();
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  LRESULT OnQuit(WPARAM child_id, LPARAM code);
  void UpdateAccess(WPARAM enable, LPARAM) { EnableWindow(enable); }
  bool IsDiary() const { return dialog_id() == kIdDiary; }

  void ShowAs(CTSDIALOG_ID id);
  void CheckMydiary();
  void Refresh();
  void RefreshFilter();
  void UpdateProposals();
  void AddProposal(const CTSProposal& proposal);
  std::shared_ptr<CTSProposal> TakeSelection();

  void OnClickListing(UINT button);
  void OnClickNbCreateprop();
  void OnClickNbEditsearch();
  void OnClickNbChat() { SendQuit(kToChatArea); }
  void OnClickNbProps();
  void OnRightButtonUpNbProps();
  void EnterLockerRoom(const std::shared_ptr<CTSProposal>& proposal);

  void OpenForm(CTSDialog* form);
  void CloseChild();
  void OnFormClosed(bool accepted);

  ProposalFilter filter_;
  std::vector<std::shared_ptr<CTSProposal>> proposals_;  // one for each row
  bool has_form_ = false;                                // It is the chained child, and shows in this panel's place.
  bool is_stale_ = false;                                // The list was not read before the form was opened.
  CTSListBox list_;
  CTSBitmapButton refresh_{"Refresh"};
  CTSButton diary_, notice_board_, search_;
  CTSText title_{CTSText::kTitle}, connection_{CTSText::kLabel};
  CTSText users_, players_, count_, game_, club_, proposer_, time_, skill_;
};

}  // namespace games
