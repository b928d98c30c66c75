#include "games/client/api/api_lock.h"

#include <utility>
#include <vector>

#include "games/client/api/client_api.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/event_log.h"
#include "games/client/texts.h"
#include "outside/languages/english/client.h"

namespace games {
namespace {

struct TurnedAway {
  MSG request;
  unsigned timer;
};
std::vector<TurnedAway> turned_away;

void PostTurnedAway() {
  for (const auto& [request, timer] : std::exchange(turned_away, {})) {
    KillTimer(0, timer);
    if (IsWindow(request.hwnd)) PostMessage(request.hwnd, request.message, request.wParam, request.lParam);
  }
}

// Posted messages come before input, so posting at once would keep the user from closing the holder's message box. Once
// the API is free, they do come first: what the player did after he had asked must find that done.
void PostLater(const MSG& request) {
  constexpr unsigned kDelay = 50;
  turned_away.push_back({request, SetThreadTimer(kDelay, PostTurnedAway)});
}

}  // namespace

bool CTSApiLock::Lock(UINT message, WPARAM wparam, LPARAM lparam) {
  if (!api_ && message) ThrowFailException();
  if (!api_) return false;
  const auto now = std::chrono::steady_clock::now();
  window_ = dialog_ ? dialog_->m_hWnd : 0;
  if (api_->busy_) {
    if (!message) return false;
    if (player_ == Player::kWaits) api_->KeepPlayerWaiting();
    // A page or a line waits on, since nobody waits for it.
    if (player_ == Player::kWaits && now - api_->lock_start_ > api_->lock_timeout_) {
      api_->call_text_ = ClientText(text::kCallLock);
      api_->ThrowUnlessArrived(CTSClientApi::Outcome::kTimedOut);
    }
    PostLater({window_, message, wparam, lparam});
    return false;
  }

  locked_ = api_->busy_ = true;
  api_->lock_window_ = window_;
  api_->player_waits_ = player_ == Player::kWaits;
  api_->lock_start_ = now;
  api_->seen_ = 0;
  api_->fresh_ = 0;
  api_->round_failed_ = false;
  if (dialog_) api_->lock_holder_ = (window_ ? RuntimeClassName(*dialog_) + "::" : "") + dialog_->operation();
  if (window_ && dialog_->timer_id()) KillTimer(window_, dialog_->timer_id());
  return true;
}

void CTSApiLock::Unlock() {
  if (!locked_) return;
  locked_ = api_->busy_ = false;
  api_->lock_holder_.clear();
  PostTurnedAway();
  // The request may have stopped the timer for good, or closed the dialog.
  const auto* dialog = CWnd::FromHandle<CTSDialog>(window_);
  if (dialog && dialog->timer_id()) SetTimer(window_, dialog->timer_id(), api_->dialog_timer_interval());
}

}  // namespace games
