// Calling, waiting and the stored events.
#include "games/client/api/client_api.h"

#include <algorithm>
#include <thread>
#include <utility>

#include "games/client/client_messages.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/texts.h"
#include "outside/languages/english/client.h"
#include "platform/frame/win_app.h"
#include "platform/window/system_commands.h"

namespace games {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// The communications API must be polled. A quick answer is seen at once, and a long wait costs next to nothing.
constexpr Clock::duration kShortestPause = 20us, kLongestPause = 25ms;
constexpr Clock::duration kPaintAfter = 50ms;
constexpr int kMostAtOnce = 1000;  // A service that sends events without a pause must not hold the window.

void ServePainting() {
  constexpr int kMostAtOnce = 100;  // a window that never validates itself must not keep the wait from ending
  MSG message;
  for (int i = 0; i < kMostAtOnce && PeekMessage(&message, 0, WM_PAINT, WM_PAINT, PM_REMOVE); i++)
    DispatchMessage(message);
}

// Its work may need the API, or show a box.
bool IsWindowTimer(const MSG& message) { return message.message == WM_TIMER && message.hwnd; }

// Under a question, the request couldn't end. So only what never leads to one is served before that.
bool MayGoOn(const MSG& message) {
  switch (message.message) {
    case WM_SYSCOMMAND:
    case WM_SYSKEYDOWN:
    case WM_SYSKEYUP:
    case WM_RBUTTONDOWN:
    case WM_RBUTTONUP:
    case WM_RBUTTONDBLCLK:
    case WM_NCLBUTTONDOWN:
    case WM_NCLBUTTONDBLCLK:
      return false;
    case WM_KEYUP:
      if (message.wParam == VK_APPS) return false;
      [[fallthrough]];
    case WM_KEYDOWN:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
      for (HWND window = message.hwnd; window; window = GetParent(window))
        if (const auto* dialog = CWnd::FromHandle<CTSDialog>(window)) return dialog->LetsPlayerGoOn(message.hwnd);
      return false;
  }
  return true;
}

bool ReportsBrokenLink(const tsEvent& event) {
  const int code = event.kind == mtype::kError ? event.error : ts_error::kOk;
  return code == ts_error::kLinkLost || code == ts_error::kAborted || code == ts_error::kServiceFailed;
}

// Whether the player has closed the main window. It would hear of that only after the request, which a silent service
// can hold up for long.
bool TakeClosing() {
  const CWnd* main = AfxGetMainWnd();
  MSG message;
  return main && PeekMessage(&message, *main, WM_SYSCOMMAND, WM_SYSCOMMAND, PM_REMOVE) &&
         SystemCommandOf(message.wParam) == SC_CLOSE;
}

void SendToMainWindow(UINT message, WPARAM wparam, LPARAM lparam) {
  if (const CWnd* main = AfxGetMainWnd()) main->SendMessage(message, wparam, lparam);
}

}  // namespace

CTSClientApi::CTSClientApi(int answer_timeout, int lock_timeout, unsigned dialog_timer_interval, int call_timeout)
    : answer_timeout_(answer_timeout),
      lock_timeout_(lock_timeout),
      call_timeout_(call_timeout),
      dialog_timer_interval_(dialog_timer_interval),
      watch_(tsAbort) {}

int CTSClientApi::Call(const std::function<int()>& call) {
  CreateTimeoutThread();
  const int code = call();
  DestroyTimeoutThread();
  return code;
}

void CTSClientApi::CreateTimeoutThread() {
  if (watch_.Begin(call_timeout_)) return;
  ShowMessage(ClientText(text::kNoTimeoutThread));
  ThrowFailException();
}

void CTSClientApi::DestroyTimeoutThread() {
  if (!watch_.End()) ThrowUnlessArrived(Outcome::kTimedOut);
}

std::optional<EventStore::Entry> CTSClientApi::Receive() {
  tsEvent fresh;
  if (tsRecv(&fresh) == mtype::kNone) return {};
  if (fresh.kind == mtype::kPlay && awaited_ != mtype::kPlay) {
    // The game was given up when its start timed out. Without this, the line would stay in play mode.
    tsEndplay(false);
    return {};
  }
  if (fresh.kind == mtype::kPlay) playing_ = true;
  if (fresh.kind == mtype::kEndplay || fresh.kind == mtype::kConnected) playing_ = false;
  return store_.Number(std::move(fresh));
}

void CTSClientApi::ServeLine() {
  for (int i = 0; i < kMostAtOnce && !playing_; i++) {
    std::optional<EventStore::Entry> fresh = Receive();
    // A broken link is reported at every call, so the next poll or wait finds it too.
    if (!fresh || ReportsBrokenLink(fresh->event)) return;
    store_.Put(std::move(*fresh));
  }
}

bool CTSClientApi::PopAPIMessage(const EventStore::Wanted& wanted) {
  std::optional<EventStore::Entry> stored = store_.TakeFirst(wanted);
  if (stored) current_ = std::move(*stored);
  return stored.has_value();
}

void CTSClientApi::ServePlayer() {
  MSG next;
  for (int i = 0; i < kMostAtOnce && !player_waits_; i++) {
    if (!PeekMessage(&next, 0, 0, 0, PM_NOREMOVE) || IsWindowTimer(next)) return;
    if (next.message == WM_QUIT || !MayGoOn(next)) return KeepPlayerWaiting();
    // A click that has just come would be served before a painting.
    if (!PeekMessage(&next, next.hwnd, next.message, next.message, PM_REMOVE)) continue;
    if (!AfxPreTranslateMessage(next)) {
      TranslateMessage(next);
      DispatchMessage(next);
    }
    if (!IsWindow(lock_window_)) ThrowFailException();  // The connection may have ended, and its windows with it.
  }
}

// After kArrived and kError the event is the current one.
CTSClientApi::Outcome CTSClientApi::Await(const EventStore::Wanted& wanted, std::chrono::seconds limit,
                                          const bool* cancel) {
  const Clock::time_point start = Clock::now();
  for (bool found = PopAPIMessage(wanted); !found;) {
    if (cancel && (!AfxServeWaitingMessages() || *cancel)) return Outcome::kCancelled;
    std::optional<EventStore::Entry> fresh = Receive();
    if (fresh && (wanted(fresh->event) || IsErrorKind(fresh->event.kind))) {
      current_ = std::move(*fresh);
      if (IsErrorKind(event().kind)) return Outcome::kError;
      break;
    }
    if (fresh) store_.Put(std::move(*fresh));
    const Clock::duration waited = Clock::now() - start;
    if (waited > limit) return Outcome::kTimedOut;
    if (fresh) continue;
    if (waited > kPaintAfter) {
      player_waits_ ? ServePainting() : ServePlayer();
      if (TakeClosing()) {
        tsAbort();
        link_error_shown_ = true;  // The player has ended the connection himself.
      }
    }
    std::this_thread::sleep_for(std::clamp(waited / 4, kShortestPause, kLongestPause));
  }
  LogMessage(event().kind);
  return Outcome::kArrived;
}

void CTSClientApi::ThrowUnlessArrived(Outcome outcome) {
  if (outcome == Outcome::kArrived) return;
  if (outcome == Outcome::kTimedOut) {
    ShowTimeoutMessage();
    ThrowTimeException();
  }
  ShowErrorMessage();
  ThrowFailException();
}

void CTSClientApi::ExpectEvent(mtype kind) {
  awaited_ = kind;
  const Outcome outcome = Await([=](const tsEvent& event) { return event.kind == kind; }, answer_timeout_);
  awaited_ = mtype::kNone;
  ThrowUnlessArrived(outcome);
}

// Also those that have arrived but were not fetched yet.
void CTSClientApi::DropEvents(mtype first, mtype last) {
  ServeLine();
  store_.Drop([=](const tsEvent& event) { return event.kind >= first && event.kind <= last; });
}

mtype CTSClientApi::GetAPIMessage() {
  std::optional<EventStore::Entry> next;
  if (!std::exchange(round_failed_, false)) {
    next = store_.TakeAfter(seen_);
    if (!next && fresh_ < kMostAtOnce) next = Receive(), fresh_++;
  }
  if (!next) fresh_ = 0;
  seen_ = next ? next->serial : 0;
  if (!next) return mtype::kNone;
  current_ = std::move(*next);
  round_failed_ = event().kind == mtype::kError;  // it would come again and again
  return event().kind;
}

bool CTSClientApi::UpdateStatusControl(mtype kind, std::string_view own_nickname) {
  if (kind == mtype::kPager) {
    const CTSPagerMsg page = GetPagerMsg();
    SendToMainWindow(kPagerMessage, WPARAM(&page), 0);
    return true;
  }
  if (kind != mtype::kOffer && kind != mtype::kSelect) return false;
  const bool own = event().nickname == own_nickname;
  if (own == (kind == mtype::kSelect)) {
    LogMessage(kind);
    SendToMainWindow(kStatusMessage, own ? kSetSelectionLight : kSetOfferLight, true);
  } else {
    PushAPIMessage();
  }
  return true;
}

unsigned CTSClientApi::ResetMessageQueue() {
  return store_.Drop([](const tsEvent&) { return true; });
}

unsigned CTSClientApi::ResetBrowsers() {
  for (int handle = 0; handle < kBrowseHandles; handle++)
    if (browse_slots_[std::size_t(handle)]) tsReaderClose(handle);
  store_.Drop([](const tsEvent& event) { return event.kind >= mtype::kOpen && event.kind <= mtype::kClose; });
  return unsigned(std::exchange(browse_slots_, {}).count());
}

const ObjectRecord& CTSClientApi::GetObject() const {
  if (event().record) return *event().record;
  ShowMessage(GetApiErrorString(ts_error::kBadInput));
  ThrowFailException();
}

void CTSClientApi::GetUser(CTSPLAYER_TYPE how, CTSUser& user) const {
  (how == CTSPLAYER_TYPE::kOffer ? user.proposal_id : user.id) = event().id;
  user.nickname = event().nickname;
}

CTSChatMsg CTSClientApi::GetChatMsg(ChatKind how) const {
  CTSChatMsg message;
  message.kind = how;
  message.nickname = event().nickname;
  message.text = event().text;
  if (how == ChatKind::kRoomLine) {
    message.id = event().id;
    message.addressee = event().addressee;
  }
  return message;
}

CTSPagerMsg CTSClientApi::GetPagerMsg() const {
  return {event().nickname, event().addressee, event().letter, event().text};
}

int CTSClientApi::CheckConnection() {
  switch (tsTick()) {
    case ts_tick::kLinkLost:
      return ts_error::kLinkLost;
    case ts_tick::kAborted:
      return ts_error::kAborted;
    case ts_tick::kServiceFailed:
      return ts_error::kServiceFailed;
    default:
      return ts_error::kOk;
  }
}

bool CTSClientApi::IsLinkBroken() const { return ReportsBrokenLink(event()); }

}  // namespace games
