// The base of the lobby's windows: their requests to the service, and their polling for its events.
//
//   void OnRefresh() {
//     PostRequest("UpdateCensus", [this] { census_ = ReadCensus(); }, [this](bool) { ShowCensus(); });
//   }
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "games/client/api/api_lock.h"
#include "games/client/api/browser.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/news/player_details.h"
#include "outside/skin/typing_pause.h"

namespace games {

class LobbyDialog : public CTSDialog {
 public:
  using CTSDialog::CTSDialog;

  // Whether a request is waiting or running.
  bool IsBusy() const { return !requests_.empty(); }
  const MessageMap& Messages() override;
  bool PreTranslateMessage(const MSG& message) override;

 protected:
  using Calls = std::function<void()>;
  using Afterwards = std::function<void(bool succeeded)>;

  // What is typed or clicked waits until `calls` have had the API. A CTSException ends them. `afterwards` runs either
  // way, once the API is free and the focus is back. Requests run in the order of their posting.
  void PostRequest(std::string operation, Calls calls, Afterwards afterwards = {});
  // The same for what the player needn't wait for, such as a line that he has sent. He goes on meanwhile, so `calls`
  // use what was there when he asked, and `afterwards` leaves him where he is.
  void PostInBackground(std::string operation, Calls calls, Afterwards afterwards = {});
  // Runs it from the message loop, in its turn among the requests, but without the API.
  void PostAction(std::function<void()> action);
  void DropRequests();
  // For what the player has typed and clicked until now, expecting that a request would succeed. What he says in a room
  // that he can't enter would otherwise choose another one from the list, and be said there.
  void DropWaitingInput();
  // For a list of rooms that opens: what the player goes on typing for the last room must not open another one.
  void AwaitTyping() { typing_.Await(true); }

  // Call it with the API held. `visit` gets each record as it arrives, so a failure leaves what was read.
  template <class Object, class Visit>
  void Browse(browser kind, std::string_view key1, std::string_view key2, Visit visit) {
    Object object;
    CTSBrowser list(api(), Object::kName);
    list.Open(object, kind, key1, key2);
    while (list.Next()) visit(object);
  }
  CTSCensus ReadCensus();
  GameAttrRecord ReadGameAttributes(std::string_view game);

  // Called at each tick for each event, with the API held. Returning false puts the event back.
  virtual bool OnEvent(mtype kind);
  virtual void OnConnectionLost() { PostMessage(kQuitMessage); }
  void StartPolling(unsigned timer);
  void CheckMessage();  // A tick does this. It may close the window.

  // Each tells the player, and returns false, when something stands in the way.
  [[nodiscard]] bool HasTimeToPlay(unsigned refusal);
  [[nodiscard]] bool IsGameInstalled(std::string_view game, unsigned without_game, unsigned without_launcher);

  void OpenChild(CTSDialog* child);
  // It is the chained child until ClosePlayerDetails. With `users` it can set their ignore flags.
  void OpenPlayerDetails(CTSDIALOG_ID id, std::string_view nickname, unsigned actions, CTSUserArray* users = nullptr);
  void ClosePlayerDetails();
  void ShowGameHelp(std::string_view game);

  // If the player is in another window, the control gets the keyboard when they come back.
  void Focus(CWnd& control);
  std::string ConnectionName() const;  // in brackets, or empty
  const std::string& nickname() const { return state().nickname; }

  void OnTimer(UINT timer);
  void OnDestroy();

 private:
  struct PendingRequest {
    std::string operation;
    Calls calls;
    Afterwards afterwards;
    Player player = Player::kWaits;
  };

  void Post(PendingRequest request);
  LRESULT RunRequests(WPARAM, LPARAM);
  void EndRequest();
  bool PlayerWaits() const;
  bool IsOutdated(const MSG& message);
  bool IsForLastRoom(const MSG& message);
  void HoldInput(bool on);

  std::vector<PendingRequest> requests_;
  bool is_running_ = false;
  bool holds_input_ = false;
  std::optional<DWORD> held_until_, refused_until_, row_missed_until_;  // the last times
  skin::TypingPause typing_;
  std::unique_ptr<CIFPlayerDetailsSvrFactory> details_factory_;
};

}  // namespace games
