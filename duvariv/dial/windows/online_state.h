// Whether the program is online, and every way from one state to the other.
//
//   offline -> dialling (the dial dialog) -> online -> closing connections -> offline
//
// A transition runs dialogs, under which further requests arrive. Those are dropped, not queued.
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "core/base/locks.h"
#include "duvariv/dial/connections/dial_session.h"
#include "duvariv/dial/windows/dial_dialog.h"

namespace duvariv {

class LineWatch;
class OnlineWork;

// It exists exactly while the program is online.
inline constexpr char kOnlineMutex[] = "LarkmoorDuvarivOnline";

class OnlineState {
 public:
  enum class Request { kByUser, kAutomatic };  // an automatic one dials at once, and never disconnects
  enum class Tools { kCloseUnasked, kAskFirst };

  OnlineState(Configuration& configuration, CallLog& calls, OnlineWork& work);
  ~OnlineState();

  bool IsOnline() const { return is_online_; }
  // False while a dropped line waits to be redialled.
  bool HasLine() const { return is_online_ && (watch_ || !session_.controller()); }
  bool IsDialling() const { return session_.IsBusy() && !IsHangingUp(); }
  bool IsHangingUp() const { return session_.state() == DialSession::State::kHangingUp; }
  bool IsInTransition() const { return transition_guard_.IsSet(); }
  bool IsClosing() const { return is_closing_; }
  // The last call has failed, and the dial dialog waits for the user.
  bool HasGivenUp() const {
    return dial_dialog_ && session_.state() == DialSession::State::kIdle && session_.failure();
  }

  void ToggleOnline(Request request);
  void Disconnect(Tools tools);
  // Offers to connect, for a command that needs it. `title` is the number of the command's name.
  bool RequireOnline(unsigned title);
  // Another program wants a connection ("" for the one in use). False when that was refused, or left to the dial
  // dialog.
  bool OnConnectRequest(const std::string& connection);
  void OnDialFailed();
  // Starts the time check, mail and news. Going online does so, unless the account has yet to be signed up.
  void StartOnlineWork();

  // False when the user would rather keep a tool's session, and with it the program.
  [[nodiscard]] bool OnAppClosing();
  // The user's session ends, and the program with it. Waits until no server may still be taking a message, since that
  // would be sent again, but no longer than `most`.
  void OnSessionEnding(std::chrono::milliseconds most);
  void CancelClosing() { is_closing_ = false; }

  void NetworkActivity();
  unsigned IdleSecondsLeft() const;
  std::optional<LineCounters> LineStatistics() const;

 private:
  void GoOnline(Request request);
  void GoOffline();
  void StopOnlineWork();
  void ReleaseConnectRequest();
  bool MayGoOnline();
  bool RunDialDialog(DialDialog::Mode mode);
  void WatchLine();
  void SetOnline();
  bool MayCloseTools();  // asks the user about each kind that is active
  void CloseTools();
  void AwaitConnections(const std::function<bool()>& have_ended);
  void AwaitWork();
  void EndOnline();
  void AutomaticShutdown();
  void ShowLine(std::string_view text);

  Configuration& configuration_;
  OnlineWork& work_;
  DialSession session_;
  DialDialog* dial_dialog_ = nullptr;  // while it is up
  std::unique_ptr<LineWatch> watch_;
  HANDLE online_mutex_ = nullptr;
  FlagLock transition_guard_, request_guard_;
  bool is_online_ = false, is_closing_ = false, exits_after_disconnect_ = false, is_request_handed_over_ = false;
};

}  // namespace duvariv
