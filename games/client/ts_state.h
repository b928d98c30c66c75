// The client's connection state, with the timing and layout values that its windows share.
#pragma once

#include <string>

#include "platform/base/types.h"

namespace games {

// Over one connection the states follow in this order. They can be compared.
enum class CTSSTATE_STATE { kOffline = 1, kConnecting = 2, kConnected = 3, kLoggedIn = 4, kInGame = 5 };

enum class WindowState { kNormal = 0, kMaximised = 2 };

class CTSState {
 public:
  void SetState(CTSSTATE_STATE state) { state_ = state; }
  CTSSTATE_STATE GetState() const { return state_; }
  bool IsOnline() const { return state_ > CTSSTATE_STATE::kConnecting; }

  std::string nickname;
  unsigned connect_speed = 0;
  std::string language_code;
  HANDLE language_library = nullptr;
  int outstanding_calls = 0;  // the main window's Quit button is enabled only at 0

  bool skin_ready = false;
  bool restart_on_exit = false;
  bool new_user = false;           // the player is signing up
  bool setup_first = false;        // the user selection follows when the setup hub closes
  bool user_forums = false;        // the server lets users open chat rooms
  bool utc_dates = false;          // the server reads and writes dates in UTC, or else in its own local time
  bool html_lock = false;          // a page that needs the connection is on view
  int pending_locker_request = 0;  // 1 to 4: the locker room runs that request at its next tick

  unsigned poll_interval = 110;  // milliseconds
  int game_start_wait = 300;     // this and the time-outs are seconds
  int lock_timeout = 30;
  int call_timeout = 30;
  int answer_timeout = 30;

  int band_height = 18;
  bool high_resolution = true;  // the screen is not 640 x 480, so the title band is shown
  WindowState window_state = WindowState::kMaximised;

 private:
  CTSSTATE_STATE state_ = CTSSTATE_STATE::kOffline;
};

}  // namespace games
