// Where the players of a proposal meet: they challenge, are accepted, chat, and start the game.
//
// To play, it asks the main window to run the game session, and waits for that session's report. A world game's room
// is never shown: it joins the game at once.
#pragma once

#include <memory>
#include <utility>

#include "games/client/objects/proposal.h"
#include "games/lobby/base/chat_list.h"
#include "games/lobby/base/lobby_dialog.h"
#include "games/lobby/locker/locker_players.h"

namespace games {

class CLockerRoomDlg : public LobbyDialog {
 public:
  enum Result : LPARAM { kLeft, kLost };
  enum : unsigned {
    kPlayerList = 8003,
    kChatList,
    kEntry,
    kRetract,
    kChallenge,
    kBack,
    kStart,
    kWithdraw,
    kParameterList,
    kShowPlayers,
    kShowParameters = 8014,
    kJoin = 8022,
    kPlaces = 8026,
    kGameFaq = 8029,
  };
  using Parameters = std::vector<std::pair<std::string, std::string>>;  // names and values

  // The room has been entered already. `listing` is the id of the panel to which its button leads back.
  CLockerRoomDlg(CWnd* parent, std::shared_ptr<CTSProposal> proposal, CTSDIALOG_ID listing);

  // What the game is launched with.
  const CTSProposal& proposal() const { return *proposal_; }
  int taken() const { return players_.CountTaken(); }
  std::int32_t proposer_id() const { return proposer_id_; }
  const std::string& launcher() const { return launcher_; }
  const std::string& game_path() const { return game_path_; }
  const Parameters& parameters() const { return parameters_; }

  const MessageMap& Messages() override;
  bool LetsPlayerGoOn(HWND control) const override { return IsChild(entry_, control); }

 private:
  enum class Play { kStart, kFollow, kJoin };

  bool IsProposer() const { return nickname() == proposal_->proposer; }
  bool IsOpen() const { return !proposal_->status || proposal_->status == CTSProposal::kOpen; }
  std::string key() const { return std::to_string(proposal_->id); }

  // ---- The window
  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT OnQuit(WPARAM child_id, LPARAM code);
  void OnConnectionLost() override { SendQuit(kLost); }
  void UpdateAccess(WPARAM enable, LPARAM) { EnableWindow(enable); }
  void UpdateButtons();
  void ShowHeader();
  void ListPlayers();
  void PutOutLights();
  void OnWithdrawn();
  void OnClickShow(UINT radio);
  void OnClickLockerrmPlayerlist();
  void OnRightButtonUpLockerrmPlayerlist();
  void OnClickLockerrmParameterlist();
  void OnClickLockerrmGameHelp();
  void OnClickChatList();

  // ---- locker_room_dlg_service.cpp: what is read from the service, and what it says
  void Refresh();
  void RefreshChat();
  std::vector<CTSChatMsg> TakeWaitingLines();
  void RefreshPlayers();
  void RefreshParameters();
  bool OnEvent(mtype kind) override;
  void UpdatePlayerStatus(mtype kind);
  void ProcessChatMessage();
  void AddChatLine(const CTSChatMsg& line);

  // ---- locker_room_dlg_requests.cpp: what the player does
  void PostOffer(std::string operation, Calls calls);
  void OnClickLockerrmChallenge();
  void OnClickLockerrmRetract();
  void Decide(const std::string& challenger, bool accepts);
  void OnClickLockerrmWithdraw();
  void ExitLocker();
  void OnOK() override;
  void SendLine(const std::string& line);
  void OnTimer(UINT timer);
  void OnClickLockerrmStart();
  void OnClickLockerrmJoingame() { PostPlay(Play::kJoin); }
  void PostPlay(Play how);
  void PlayGame(Play how);
  void FindGameFiles();

  const std::shared_ptr<CTSProposal> proposal_;
  const CTSDIALOG_ID listing_;
  GameAttrRecord attributes_;
  LockerPlayers players_;  // one for each row
  int all_places_ = 0;     // taken or not
  std::int32_t proposer_id_ = 0;
  Parameters parameters_;  // one for each row
  std::string launcher_, game_path_;
  std::string last_line_;
  std::string examined_;  // the player whose details are open
  // Another proposal has lit the light.
  bool offered_elsewhere_ = false, selected_elsewhere_ = false;

  CTSText game_, club_, proposer_, time_, skill_, places_, player_count_;
  CTSRadio show_players_{1}, show_parameters_{1};
  CTSListBox player_list_, parameter_list_;
  ChatList chat_;
  ChatEntry entry_;
  CTSButton start_, challenge_, join_, withdraw_, retract_;
};

}  // namespace games
