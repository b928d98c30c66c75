// A dialog's requests, its poll timer, and what it tells the player and the main window.
#include "games/client/api/api_lock.h"
#include "games/client/api/client_api.h"
#include "games/client/dialogs/message_box.h"
#include "games/client/dialogs/ts_dialog.h"
#include "games/client/texts.h"
#include "outside/languages/english/skin.h"

namespace games {

namespace {
HWND MainWindow() { return AfxGetMainWnd() ? AfxGetMainWnd()->m_hWnd : 0; }
}  // namespace

bool CTSDialog::PostEvent(UINT message, WPARAM wparam) {
  // Hold and disabling come before the post, so the dialog takes no second click while the request
  // waits. EndEvent undoes the three steps in reverse order.
  EnableQuit(QuitCount::kHold);
  EnableWindow(false);
  SendMessage(kUpdateAccessMessage, false);
  return PostMessage(message, wparam);
}

void CTSDialog::EndEvent() {
  SendMessage(kUpdateAccessMessage, true);
  EnableWindow();
  EnableQuit(QuitCount::kRelease);
}

LRESULT CTSDialog::Request(std::string operation, const std::function<void()>& calls, WhenHeld when_held) {
  // Saved at the start, because the calls may handle other messages and may even close the dialog.
  // The copy still tells which window to check afterwards.
  const MSG request = GetCurrentMessage();
  operation_ = std::move(operation);
  CTSApiLock lock(api(), this);
  try {
    try {
      // On false the same message comes again later, so EndEvent is skipped and the dialog stays
      // disabled until then.
      if (!lock.Lock(request.message, request.wParam, request.lParam)) return 0;
    } catch (const CTSException&) {  // The holder is waiting in a message box.
      // Rethrowing leads to the outer catch, which skips the calls. With kGoOn they are made
      // without the lock, but only if the window still exists.
      if (when_held == WhenHeld::kGiveUp || !IsWindow(request.hwnd)) throw;
    }
    calls();
  } catch (const CTSException&) {  // Whoever threw has told the player.
  }
  if (IsWindow(request.hwnd)) EndEvent();  // A message box may have let the dialog be closed.
  return 0;
}

void CTSDialog::EnableQuit(QuitCount change) {
  constexpr std::string_view kWhere = "CTSDialog::EnableQuit";
  // The count is shared by all dialogs, and the main window hears only of its ends. Two holds make
  // 1 and 2 and post one disabling; two releases make 1 and 0 and post one enabling.
  int& count = state().outstanding_calls;
  switch (change) {
    case QuitCount::kHold:
      if (++count == 1) PostToMainWnd(kEnableQuitMessage, false);
      return;
    case QuitCount::kRelease:
      if (count == 0) LogError("button integrity fail", kWhere);
      // A release too many is logged and leaves the count at 0, so that the next hold still
      // reaches 1 and disables Quit.
      count = std::max(count - 1, 0);
      break;
    case QuitCount::kReset:
      // One outstanding call is accepted silently at a reset. A count of 3 logs "2 outstanding
      // before reset".
      if (count > 1) LogError(std::to_string(count - 1) + " outstanding before reset", kWhere);
      count = 0;
      break;
  }
  if (count == 0) PostToMainWnd(kEnableQuitMessage, true);
}

void CTSDialog::LogError(std::string_view text, std::string_view where) const {
  if (api()) api()->LogError(text, where);
}

bool CTSDialog::StartTimer(unsigned id) {
  // A dialog has one timer at a time. If one is running, it goes on under its old id and the new
  // id is ignored.
  if (timer_id_) return true;
  if (!m_hWnd) {
    ShowMessageBox(text::kTimerFailed);
    return false;
  }
  timer_id_ = id;
  SetTimer(id, api() ? api()->dialog_timer_interval() : state().poll_interval);
  return true;
}

// The lock or a message box may have stopped the window's timer already, so not finding it is no fault.
void CTSDialog::StopTimer() {
  if (timer_id_) KillTimer(std::exchange(timer_id_, 0));
}

bool CTSDialog::CheckParentalTime() {
  const ParentalControl& parental = settings().parental;
  // The cheap tests come first, so the main window is asked for the minutes only if there are a
  // password and a limit.
  if (parental.password.empty() || (!parental.daily_limit && !parental.weekly_limit) || MinutesLeft() != 0)
    return false;
  ShowMessageBox(text::kParentalTimeExpired, MessageStyle::kTimedNotice);
  return true;
}

// ---- Messages

int CTSDialog::WithoutTimer(const std::function<int()>& wait) {
  // The dialog may be deleted while the box is open. The copied handle is therefore tested before
  // timer_id_ is read again.
  const HWND window = m_hWnd;
  // The id is kept while the timer rests, so it can be restarted. If StopTimer runs in the
  // meantime, the id is 0 and the timer stays off.
  if (timer_id_) KillTimer(timer_id_);
  const int answer = wait();
  if (IsWindow(window) && timer_id_) SetTimer(timer_id_, state().poll_interval);
  return answer;
}

int CTSDialog::ShowMessageBox(std::string_view text, MessageStyle style, std::string* input) {
  return WithoutTimer([&] { return CTSClientApi::ShowMessage(text, style, input); });
}

int CTSDialog::ShowMessageBox(unsigned text_id, MessageStyle style, std::string* input) {
  return ShowMessageBox(LoadLangString(text_id), style, input);
}

int CTSDialog::ShowListBox(std::string_view text, std::vector<std::string> rows) {
  // The factory owns the box, so it has to live until Show has returned.
  CIFMessageBoxSvrFactory factory;
  CIFMessageBox& box = factory.CreateObject();
  box.SetList(std::move(rows));
  return WithoutTimer([&] { return box.Show(text, MessageStyle::kList); });
}

std::string CTSDialog::LoadLangString(unsigned id) const { return ClientText(id); }

void CTSDialog::PostToMainWnd(UINT message, WPARAM wparam, LPARAM lparam) const {
  if (MainWindow()) ::PostMessage(MainWindow(), message, wparam, lparam);
}

void CTSDialog::SendToMainWnd(StatusRequest request, LPARAM value) const {
  ::SendMessage(MainWindow(), kStatusMessage, request, value);
}

void CTSDialog::ShowPager(char mark, const std::string& name) const {
  ::SendMessage(MainWindow(), kShowDialogMessage, kIdPager, LPARAM((mark + name).c_str()));
}

int CTSDialog::MinutesLeft() const {
  int minutes = 0;
  // SendMessage returns only when the message has been handled, so a pointer to a local variable
  // may be passed. The same holds for ServerClock.
  SendToMainWnd(kGetMinutesLeft, LPARAM(&minutes));
  return minutes;
}

std::int64_t CTSDialog::ServerClock() const {
  std::int64_t seconds = 0;
  SendToMainWnd(kGetServerClock, LPARAM(&seconds));
  return seconds;
}

}  // namespace games
