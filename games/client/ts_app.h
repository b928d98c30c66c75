// What all windows of the games client share. The program derives its application object from this class, and the
// libraries reach it through GetTSApp. Only the windows' thread uses it.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "games/client/dialog_ids.h"
#include "games/client/event_log.h"
#include "games/client/objects/player_details.h"
#include "games/client/settings/ts_registry.h"
#include "games/client/ts_state.h"
#include "platform/frame/win_app.h"

namespace games {

class CTSClientApi;

class CTSApp : public CWinApp {
 public:
  CTSApp();
  ~CTSApp() override;

  CTSDIALOG_ID TopDialogId() const { return open_dialogs.empty() ? kIdNone : open_dialogs.back(); }

  CTSPlayerDetails player;  // the logged-in player, as the server returned the details
  // What the player had typed about themselves when the connection was lost, without the password. The form takes it
  // back once it knows that it is for the same player.
  std::optional<CTSPlayerDetails> unsent_details;
  CTSEventLog event_log;
  std::string selected_protocol;  // for the next connection; empty means the channel's own
  CTSRegistry settings;
  CTSState state;
  std::vector<CTSDIALOG_ID> open_dialogs;  // in the order of opening
  // The dialog that the main window shows, hides and focuses as a whole. It is kept by its handle, since it may be
  // gone.
  HWND current_dialog = 0;
  std::shared_ptr<CTSClientApi> api;
};

// The running program's application object, or null.
CTSApp* GetTSApp();

// A system message box without an owner, for the times when there is no skinned window. Returns the button.
int ClientMessageBox(std::string_view text, UINT style);

}  // namespace games
