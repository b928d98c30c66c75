// A game from its start to its end: the line is handed to the game's process, and taken back afterwards.
#pragma once

#include "games/app/session/game_watch.h"
#include "games/app/session/launch_line.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/objects/proposal.h"

namespace games {

// The proposal and the launch are const, so StartPlay and EndPlay get the same answer from
// UsesRouter.
class CGameSessionDlg : public CTSDialog {
 public:
  enum Result : LPARAM { kLineLost = 0, kBackInLobby = 1 };
  static constexpr UINT kCancelGameMessage = WM_APP + 8;

  CGameSessionDlg(CWnd* main_window, CTSProposal proposal, GameLaunch launch)
      : CTSDialog(main_window, kChildStyle, kIdGameSession),
        proposal_(std::move(proposal)),
        launch_(std::move(launch)) {}
  ~CGameSessionDlg() override;
  const MessageMap& Messages() override;

 private:
  skin::Form Layout() override;
  bool OnInitDialog() override;
  LRESULT PlayGame(WPARAM, LPARAM);
  void StartProcess(const std::vector<std::string>& arguments);
  // Only the watch is told. The process is ended and the line taken back in EndGame, once the
  // watch has reported.
  void OnCancelGame() { watch_.Cancel(); }
  LRESULT OnGameOver(WPARAM took_line, LPARAM);
  LRESULT EndGame(WPARAM took_line, LPARAM);
  void SetGameRunning(bool running);
  bool TakeLineBack();
  void SetStatus(unsigned text_id);
  // Every type except kOwnLineGame goes by the router.
  bool UsesRouter() const { return proposal_.type != CTSProposal::kOwnLineGame; }

  const CTSProposal proposal_;
  const GameLaunch launch_;
  // Null until CreateProcess succeeds. The dialog owns the handle and closes it in the destructor.
  HANDLE process_ = nullptr;
  GameWatch watch_;
  CTSText heading_{CTSText::kHeading, CTSText::kCentre}, game_{CTSText::kHeading, CTSText::kCentre};
  CTSText status_{CTSText::kValue, CTSText::kCentre}, wait_{CTSText::kValue, CTSText::kCentre};
};

}  // namespace games
