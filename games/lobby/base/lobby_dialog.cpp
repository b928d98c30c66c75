#include "games/lobby/base/lobby_dialog.h"

#include <algorithm>

#include "games/lobby/base/chat_list.h"
#include "games/lobby/base/game_help.h"
#include "games/news/fast_file.h"
#include "outside/skin/controls/edit_box.h"
#include "platform/window/hold_keys.h"
#include "platform/window/input_clock.h"

namespace games {
namespace {

constexpr UINT kRunRequestsMessage = kFirstRequestMessage;
constexpr UINT kPresses[] = {WM_LBUTTONDOWN, WM_RBUTTONDOWN, WM_LBUTTONDBLCLK};

bool CameBy(const MSG& message, const std::optional<DWORD>& time) { return time && int(message.time - *time) <= 0; }

// Where the player has clicked, another row may lie since. A list of what people say still finds the one that he saw.
bool MayHitAnotherRow(const MSG& press) {
  const auto* list = CWnd::FromHandle<CTSListBox>(press.hwnd);
  return list && !dynamic_cast<const ChatList*>(list) && list->HaveRowsMovedSince(press.time);
}

}  // namespace

const MessageMap& LobbyDialog::Messages() {
  static const MessageMap map{CTSDialog::Messages(),
                              {
                                  On(kRunRequestsMessage, &LobbyDialog::RunRequests),
                                  On(WM_TIMER, &LobbyDialog::OnTimer),
                                  On(WM_DESTROY, &LobbyDialog::OnDestroy),
                              }};
  return map;
}

void LobbyDialog::OnDestroy() {
  DropRequests();
  CTSDialog::OnDestroy();
}

// ---- Requests

void LobbyDialog::PostRequest(std::string operation, Calls calls, Afterwards afterwards) {
  Post({std::move(operation), std::move(calls), std::move(afterwards)});
}

void LobbyDialog::PostInBackground(std::string operation, Calls calls, Afterwards afterwards) {
  Post({std::move(operation), std::move(calls), std::move(afterwards), Player::kGoesOn});
}

// A run of requests is one outstanding call, which begins with the first and ends with the last.
void LobbyDialog::Post(PendingRequest request) {
  if (!IsBusy()) {
    EnableQuit(QuitCount::kHold);
    PostMessage(kRunRequestsMessage);
  } else if (request.player == Player::kWaits && requests_.back().player == Player::kGoesOn) {
    HoldInput(true);
    api()->KeepPlayerWaiting();
  }
  requests_.push_back(std::move(request));
}

void LobbyDialog::PostAction(std::function<void()> action) {
  PostRequest("", nullptr, [action = std::move(action)](bool) { action(); });
}

void LobbyDialog::DropRequests() {
  if (!IsBusy()) return;
  requests_.clear();
  HoldInput(false);
  EndEvent();
}

// The input of a disabled pop-up would be lost, and with it the beginning of a page that follows at once, or the click
// that says to whom it goes. What is typed for a panel comes to the main window, where it waits.
void LobbyDialog::HoldInput(bool on) {
  const bool is_new = std::exchange(holds_input_, on) != on;
  if (GetStyle() & WS_CHILD)
    EnableWindow(!on);
  else if (is_new)
    ::HoldInput(m_hWnd, on);
  if (is_new && !on) held_until_ = input::EventTime();
}

bool LobbyDialog::PlayerWaits() const {
  return std::ranges::any_of(requests_, [](const PendingRequest& r) { return r.player == Player::kWaits; });
}

bool LobbyDialog::PreTranslateMessage(const MSG& message) {
  return IsOutdated(message) || IsForLastRoom(message) || CTSDialog::PreTranslateMessage(message);
}

// Whether the player did it before he saw what a request has changed.
bool LobbyDialog::IsOutdated(const MSG& message) {
  const bool is_press = std::ranges::count(kPresses, message.message);
  const bool is_key = message.message == WM_KEYDOWN || message.message == WM_SYSKEYDOWN;
  if (is_press && CameBy(message, held_until_) && MayHitAnotherRow(message)) row_missed_until_ = held_until_;
  // What follows such a click isn't meant either, unless the player writes something.
  const bool is_for_row = CameBy(message, row_missed_until_) && !FromHandle<CTSEditBox>(::GetParent(message.hwnd));
  return (is_press || is_key) && (is_for_row || CameBy(message, refused_until_));
}

// See AwaitTyping.
bool LobbyDialog::IsForLastRoom(const MSG& message) {
  const auto is_pressed = [&](WPARAM key) { return message.message == WM_KEYDOWN && message.wParam == key; };
  // A click that has waited may have been meant for that room, too.
  const bool is_click = message.message == WM_LBUTTONDOWN && !CameBy(message, held_until_);
  if (is_click || is_pressed(VK_UP) || is_pressed(VK_DOWN)) typing_.Await(false);
  // Enter belongs to the line that is being typed, also after a pause.
  return (typing_.IsAwaited() && is_pressed(VK_RETURN)) || typing_.Drops(message);
}

void LobbyDialog::DropWaitingInput() { refused_until_ = input::EventTime(); }

LRESULT LobbyDialog::RunRequests(WPARAM, LPARAM) {
  if (!IsBusy() || is_running_) return 0;
  const HWND window = m_hWnd;
  const PendingRequest request = requests_.front();
  const bool waits = PlayerWaits();
  // It is disabled only now: a pop-up that asks while it opens would not become active otherwise.
  if (waits) HoldInput(true);
  operation_ = request.operation;
  bool succeeded = true;
  try {
    CTSApiLock lock(api(), this, waits ? Player::kWaits : Player::kGoesOn);
    if (request.calls && !lock.Lock(kRunRequestsMessage)) return 0;
    is_running_ = true;
    if (request.calls) request.calls();
  } catch (const CTSException&) {  // Whoever threw has told the player.
    succeeded = false;
  }
  // A message box may have let the window be closed, or its requests be dropped.
  if (!IsWindow(window)) return 0;
  is_running_ = false;
  if (!IsBusy()) return 0;
  EndRequest();
  if (request.afterwards) request.afterwards(succeeded);
  return 0;
}

void LobbyDialog::EndRequest() {
  requests_.erase(requests_.begin());
  if (holds_input_ && !PlayerWaits()) HoldInput(false);
  IsBusy() ? void(PostMessage(kRunRequestsMessage)) : EndEvent();
}

void LobbyDialog::Focus(CWnd& control) {
  const HWND top = GetTopLevelWindow(m_hWnd), focus = GetFocus();
  const bool is_elsewhere = focus && focus != top && focus != m_hWnd && !IsChild(m_hWnd, focus);
  if (!IsWindowVisible()) return;
  if (GetActiveWindow() == top) {
    if (!is_elsewhere) control.SetFocus();
  } else if (auto* awaited = dynamic_cast<skin::Control*>(&control)) {
    awaited->NoteFocus();
  }
}

CTSCensus LobbyDialog::ReadCensus() {
  CTSCensus census;
  Browse<CTSCensus>(browser::kCensus, "", "", [&](const CTSCensus& read) { census = read; });
  return census;
}

GameAttrRecord LobbyDialog::ReadGameAttributes(std::string_view game) {
  api()->FindObj(GameAttrRecord{.game = game}, text::kObjectGame);
  const auto* attributes = std::get_if<GameAttrRecord>(&api()->GetObject());
  return attributes ? *attributes : GameAttrRecord{};
}

// ---- Polling

void LobbyDialog::StartPolling(unsigned timer) {
  if (!StartTimer(timer)) OnConnectionLost();
}

bool LobbyDialog::OnEvent(mtype kind) { return api()->UpdateStatusControl(kind, nickname()); }

void LobbyDialog::OnTimer(UINT timer) {
  if (timer != timer_id() || IsBusy()) return;
  const HWND window = m_hWnd;
  if (!CheckParentalTime()) return CheckMessage();
  if (!IsWindow(window)) return;
  StopTimer();
  OnConnectionLost();
}

// An event that posts a request ends the round, so that later ones meet what the request has read.
void LobbyDialog::CheckMessage() {
  const HWND window = m_hWnd;
  operation_ = "CheckMessage";
  try {
    CTSApiLock lock(api(), this);
    if (!lock.Lock()) return;
    mtype kind = mtype::kNone;
    while (!IsBusy() && (kind = api()->GetAPIMessage()) != mtype::kNone && !IsErrorKind(kind))
      if (!OnEvent(kind)) api()->PushAPIMessage();
    if (!IsErrorKind(kind)) return;
  } catch (const CTSException&) {  // Another window has held the API for too long.
    return;
  }
  StopTimer();
  api()->ShowErrorMessage();
  if (IsWindow(window)) OnConnectionLost();
}

// ---- Checks

bool LobbyDialog::HasTimeToPlay(unsigned refusal) {
  constexpr int kTooFewMinutes = 5;
  const ParentalControl& parental = settings().parental;
  if (parental.password.empty() || (!parental.daily_limit && !parental.weekly_limit) || MinutesLeft() > kTooFewMinutes)
    return true;
  ShowMessageBox(refusal, MessageStyle::kTimedNotice);
  return false;
}

bool LobbyDialog::IsGameInstalled(std::string_view game, unsigned without_game, unsigned without_launcher) {
  const unsigned refusal = !settings().CheckGameExists(game)       ? without_game
                           : !settings().CheckLauncherExists(game) ? without_launcher
                                                                   : 0;
  if (refusal) ShowMessageBox(refusal, MessageStyle::kNotice);
  return !refusal;
}

// ---- Other windows

void LobbyDialog::OpenChild(CTSDialog* child) {
  chained_child_ = child;
  child->Create();
}

void LobbyDialog::OpenPlayerDetails(CTSDIALOG_ID id, std::string_view player, unsigned actions, CTSUserArray* users) {
  details_factory_ = std::make_unique<CIFPlayerDetailsSvrFactory>();
  OpenChild(users ? &details_factory_->CreateObject(this, id, *users, player, actions)
                  : &details_factory_->CreateObject(this, id, player, actions));
}

void LobbyDialog::ClosePlayerDetails() {
  details_factory_.reset();
  Focus(*this);
}

void LobbyDialog::ShowGameHelp(std::string_view game) {
  const std::string page = FindGameHelpPage(game, kPagesArchive);
  AfxGetMainWnd()->SendMessage(kShowDialogMessage, kIdNews, page.empty() ? kHelpGames : LPARAM(page.c_str()));
}

std::string LobbyDialog::ConnectionName() const {
  const CTSRegistry& all = settings();
  const bool has_channel = !all.channels.empty() && !all.channel.empty();
  const std::string name = has_channel ? all.channel : all.HasOption(kOptionNoChannels) ? all.GetConnectionName() : "";
  return name.empty() ? name : "(" + name + ")";
}

}  // namespace games
